/*
 * Runs what follows an event, a timer or an idle call. ZKRunPostEventProcessing keeps a cycle from
 * starting inside itself, and runCycle then notifies the observers of activities 0 to 9 around the
 * delivery of notifications and the drawing of windows. At its end finishAction closes the user's
 * action, unless the event leaves it open. The observer lists, the drag flag and the deferred
 * timer are shared by the whole process and have no lock, so they belong to one thread; only the
 * note about memory is atomic. noteDrag has to come before the cycle, because finishAction and
 * ZKEndCommand read its flag.
 */
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Documents/ZKDocument.h"

#include <array>
#include <atomic>
#include <optional>
#include <vector>

namespace {

// -- Observers

using Observers = std::array<ZKRef<ZKList>, 10>;

Observers& getObservers() {
    // Allocated once and never freed, so an observer can still be removed while static objects are
    // destroyed at exit.
    static Observers& observers = *[] {
        auto* lists = new Observers;
        for (ZKRef<ZKList>& list : *lists)
            list = ZKNew<ZKList>();
        return lists;
    }();
    return observers;
}

// The order is used as the index of the list without a check, so it has to be from 0 to 9.
void addObserver(ZKRunLoopObserver* observer) { getObservers()[observer->getOrder()]->addObject(observer); }

void removeObserver(ZKRunLoopObserver* observer) {
    getObservers()[observer->getOrder()]->removeObjectIfPresent(observer);
}

// From the last registered to the first: one that fires once leaves the list meanwhile.
void notifyObservers(int32_t activity) {
    const ZKRef<ZKList> observers = getObservers()[activity];
    // The count can shrink during the walk. With three observers, if the one at index 2 removes
    // two of them, the count is 1: index 1 is skipped and index 0 is still called. One that is
    // appended meanwhile waits for the next time.
    for (int32_t index = observers->getCount(); index-- > 0;)
        if (index < observers->getCount()) {
            // Keeps the observer alive when it takes itself off the list while it fires.
            const ZKRef<ZKRunLoopObserver> observer = ZKCast<ZKRunLoopObserver>(observers->getObjectAtIndex(index));
            ZKEnter([&] { observer->fire(activity); });
        }
}

// -- The end of a user's action

void drainPool() {
    if (ZKAutoreleasePool* pool = ZKAutoreleasePool::getCurrentPool())
        pool->drain();
}

// Null while no update is waiting.
ZKRef<ZKTimer>& deferredUpdate() {
    static ZKRef<ZKTimer>& timer = *new ZKRef<ZKTimer>;
    return timer;
}

void cancelDeferredUpdate() {
    if (const ZKRef<ZKTimer> timer = std::exchange(deferredUpdate(), nullptr))
        timer->invalidate();
}

// Does the drawing and the closing that a deferred event has put off. While a modal window runs,
// both are left to a later cycle.
void updateLater(void*) {
    ZKApplication* application = ZKApplication::getApplication();
    if (!deferredUpdate() || !application || application->isRunningModally())
        return;
    deferredUpdate() = nullptr;
    application->updateWindows();
    drainPool();
    application->processPendingUpdates();
}

// While a button is held or time merely passes, the action goes on and its undo frame stays open.
bool endsAction(ZKEvent* event, bool isFollowingPointer) {
    switch (event->getType()) {
    case ZKEvent::TimerTick:
    case ZKEvent::MouseDown:
    case ZKEvent::MouseMoved:
    case ZKEvent::DeferredUpdate: return false;
    case ZKEvent::KeyDown:
    case ZKEvent::KeyRepeat:
    case ZKEvent::KeyUp:
    case ZKEvent::FlagsChanged:
    // A key pressed during a drag leaves the action open; the same key without a drag ends it.
    case ZKEvent::ScrollWheel: return !isFollowingPointer;
    // A type that is added to ZKEvent ends the action unless it is listed above.
    default: return true;
    }
}

/// Since the last event of the user; what he sends by other means can come in between.
bool isDragging = false;

// The flag outlasts moves and ticks, as these don't end an action. A null event clears nothing.
void noteDrag(ZKEvent* event, bool isFollowingPointer) {
    const ZKEvent::Type type = event ? event->getType() : ZKEvent::NoType;
    if (type == ZKEvent::MouseDown || isFollowingPointer)
        isDragging = true;
    else if (event && endsAction(event, isFollowingPointer))
        isDragging = false;
}

void finishAction(ZKApplication* application, ZKEvent* event, bool isFollowingPointer) {
    // An event that leaves the action open gets neither the draining of the pool here nor
    // activities 7 to 9.
    if (event && !endsAction(event, isFollowingPointer)) {
        if (!isDragging)
            ZKEndCommand(); // what has happened by itself may have closed a step, and the user's next one is another
        return;
    }
    // Activities 7 and 8 enclose the draining, so they are left out where there is no event or no
    // pool.
    if (event && ZKAutoreleasePool::getCurrentPool()) {
        notifyObservers(7);
        drainPool();
        notifyObservers(8);
    } else {
        drainPool();
    }
    if (event)
        notifyObservers(9);
    // Comes after the observers, so that what they have changed is there when the pending updates
    // are processed.
    if (application)
        application->processPendingUpdates();
    // The cycle has just done what the timer was waiting for. A call without an event leaves the
    // timer running.
    if (event)
        cancelDeferredUpdate();
}

// -- One cycle

std::atomic<bool> lacksMemory = false;

void tellOfLackOfMemory(ZKApplication* application) {
    constexpr int32_t memory = 0;
    // Reads and clears in one step: a note that another thread makes after this stays for the next
    // cycle, and several notes before it lead to one call.
    if (lacksMemory.exchange(false))
        ZKEnter([=] { application->handleLowResources(memory); });
}

void deliverNotifications() {
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    if (!center->hasQueuedNotifications())
        return;
    notifyObservers(2);
    center->fireQueuedNotifications();
    notifyObservers(3);
}

void runCycle(ZKEvent* event, bool isFollowingPointer) {
    ZKApplication* application = ZKApplication::getApplication();
    // Such an event is not followed by drawing or by activities 4 to 6; the timer at the end makes
    // up for that.
    const bool isDeferred = event && event->getType() == ZKEvent::DeferredUpdate;
    notifyObservers(0);
    if (application) {
        tellOfLackOfMemory(application);
        application->afterEventProcessing();
    }
    notifyObservers(1);
    deliverNotifications();
    if (application && !isDeferred) {
        notifyObservers(4);
        notifyObservers(5);
        application->updateWindows();
        notifyObservers(6);
    }
    // Asked only now, since an observer or a notification may have opened or closed a modal
    // window. While one runs, the action stays open.
    if (!application || !application->isRunningModally())
        finishAction(application, event, isFollowingPointer);
    if (isDeferred) {
        // Each deferred event starts the wait anew. If they come at 0, 0.05 and 0.08 seconds,
        // there is one update, at about 0.18.
        cancelDeferredUpdate();
        deferredUpdate() = ZKNew<ZKTimer>();
        deferredUpdate()->scheduleWithFunction(updateLater, nullptr, 0.1, false);
    }
}

} // namespace

void ZKInstallRunLoopObservers() { ZKSetRunLoopObserverHooks(addObserver, removeObserver); }

void ZKNoteLackOfMemory() { lacksMemory = true; }

bool ZKIsDragging() { return isDragging; }

namespace {

/// Another program may be in front, and then there is no current undo manager.
std::vector<ZKRef<ZKUndoManager>> findClosedSteps(ZKApplication* application) {
    std::vector<ZKRef<ZKUndoManager>> closed;
    const auto add = [&](ZKUndoManager* undoManager) {
        // A manager whose registration is disabled counts as one with a closed step.
        if (undoManager && undoManager->isUndoRegistrationDisabled())
            closed.emplace_back(undoManager);
    };
    add(ZKUndoManager::getCurrentUndoManager());
    for (ZKDocument* document : ZKEach<ZKDocument>(application->getDocuments()))
        add(document->getUndoManager());
    return closed;
}

} // namespace

void ZKEndCommand() {
    ZKApplication* application = ZKApplication::getApplication();
    if (!application || application->isRunningModally())
        return;
    const std::vector<ZKRef<ZKUndoManager>> closed = findClosedSteps(application);
    // Outside a drag the closed steps are finished along with the pending updates. In a drag,
    // registration is enabled again instead, so that later changes are still recorded. If nothing
    // was closed, nothing happens.
    if (!closed.empty() && !isDragging)
        return application->processPendingUpdates();
    for (ZKUndoManager* undoManager : closed)
        undoManager->enableUndoRegistration(); // the drag goes on with its step
}

// Who is notified may ask the user something. Until that is answered, others hear of what happens as ever.
void ZKRunPostEventProcessing(ZKEvent* event, bool isFollowingPointer) {
    // An empty optional means that no cycle runs, and one that holds null means a cycle without a
    // modal window. A nested call for the same window, or again for none, returns at once. If a
    // window was opened meanwhile, the value goes from null to that window, and back to null when
    // the inner cycle ends.
    static std::optional<const ZKWindow*> runningForQuestion; // or for none
    const ZKApplication* application = ZKApplication::getApplication();
    const ZKWindow* question = application ? application->getModalWindow() : nullptr;
    if (runningForQuestion == question)
        return;
    noteDrag(event, isFollowingPointer);
    if (event && event->isMouseEvent() && event->getType() != ZKEvent::ScrollWheel)
        ZKEvent::setLastMouseLocation(event->getMouseLocation());
    const auto former = std::exchange(runningForQuestion, question);
    const ZKRef<ZKEvent> keptEvent = event; // other events may come meanwhile
    const ZKScopeExit end([former] { runningForQuestion = former; });
    runCycle(event, isFollowingPointer);
}
