/*
 * Fires an action or a function through a timer of the main event loop, and runs the post event
 * processing after it. A scheduled timer retains itself, so nobody else has to hold it; invalidate
 * gives that reference back and has to undo all that schedule does.
 */
#include "ZKUserInterface/Application/ZKTimer.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Application/ZKResponder.h"

ZK_DESCRIBE(ZKTimer);

ZKTimer* ZKTimer::scheduledTimerWithActionName(ZKString* actionName, ZKResponder* target, double interval,
                                               bool repeats) {
    ZKRef<ZKTimer> timer = ZKNew<ZKTimer>();
    timer->scheduleWithActionName(actionName, target, interval, repeats);
    return timer.autorelease();
}

ZKTimer* ZKTimer::scheduledTimerWithFunction(Function function, void* argument, double interval, bool repeats) {
    ZKRef<ZKTimer> timer = ZKNew<ZKTimer>();
    timer->scheduleWithFunction(function, argument, interval, repeats);
    return timer.autorelease();
}

void ZKTimer::scheduleWithActionName(ZKString* actionName, ZKResponder* target, double interval, bool repeats) {
    ZKAssert(actionName != 0);
    ZKAssert(target != 0);
    schedule(interval, repeats);
    _actionName = actionName;
    _target = target;
    // Clearing the other kind lets a timer be scheduled anew either way without fire doing both.
    _function = nullptr;
    _argument = nullptr;
}

void ZKTimer::scheduleWithFunction(Function function, void* argument, double interval, bool repeats) {
    ZKAssert(function != 0);
    schedule(interval, repeats);
    _actionName = nullptr;
    _target = nullptr;
    _function = function;
    _argument = argument;
}

void ZKTimer::schedule(double interval, bool repeats) {
    // Ends a former run first, so that there is one reference and one exit handler for each run.
    invalidate();
    retain();
    _repeats = repeats;
    _timer = ZKEventLoop::getMainLoop().startTimer(interval, [this] { fire(); });
    ZKTask::getCurrentTask()->addExitHandler(invalidateAtExit, this);
}

void ZKTimer::invalidateAtExit(void* timer) { static_cast<ZKTimer*>(timer)->invalidate(); }

void ZKTimer::invalidate() {
    if (!isScheduled())
        return;
    ZKEventLoop::getMainLoop().stopTimer(std::exchange(_timer, 0));
    ZKTask::getCurrentTask()->removeExitHandler(invalidateAtExit, this);
    // Not released at once, because the caller may still be inside a method of this timer.
    autorelease();
}

void ZKTimer::fire() {
    if (!isScheduled())
        return;
    const ZKPoolScope pool;
    pool->setDrainThreshold(10);
    const ZKRef<ZKTimer> self = this;
    // Before the action, so that the action can schedule this timer again without having that
    // undone. The target and the function stay set, and self keeps the timer alive.
    if (!_repeats)
        invalidate();
    // Holds the target while it acts, even if the action schedules the timer for another one.
    if (_target && _actionName)
        ZKRef<ZKResponder>(_target)->performAction(ZKAction::actionWithName(_actionName));
    if (_function)
        _function(_argument);
    ZKRunPostEventProcessing(ZKEvent::getTimerEvent());
}

void ZKTimer::releaseObjects() {
    invalidate();
    Inherited::releaseObjects();
}
