#include "ZKUserInterface/Application/ZKDeviceSteps.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Panels/ZKAlertPanel.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <map>

namespace {

constexpr double rest = 1; // in seconds; whoever waits longer has finished

/// When each control that moves has last moved.
std::map<const void*, double>& getMovements() {
    static auto& movements = *new std::map<const void*, double>;
    return movements;
}

/// Runs while a step is open.
ZKTimer* getTimer() {
    static auto& timer = *new ZKRef<ZKTimer>(ZKNew<ZKTimer>());
    return timer;
}

void endStepAtRest(void*) { ZKEndDeviceStep(); }

// It repeats: a drag or a question may keep the step open.
void keepStepOpen() { getTimer()->scheduleWithFunction(endStepAtRest, nullptr, rest, true); }

bool isAskingBeforeStep = false;

/// Whether something runs that goes on with the open step. A message that came up between two steps does not.
bool isInterruptingStep(const ZKApplication* application) {
    const ZKWindow* window = application->getActivityWindow();
    const auto* message = window ? ZKCast<ZKAlertPanel>(window->getWindowController()) : nullptr;
    return application->isRunningModally() && (message ? message->interruptsStep() : !isAskingBeforeStep);
}

bool isOpenIn(ZKUndoManager* undoManager) {
    return undoManager && (undoManager->hasUncommittedChanges() || undoManager->isUndoRegistrationDisabled());
}

} // namespace

void ZKBeginDeviceStep() {
    ZKEndDeviceStep();
    getMovements().clear(); // what still moves begins another one after it
    keepStepOpen();
}

void ZKContinueDeviceStep(const void* control) {
    const double now = ZKEventLoop::getMainLoop().getTime();
    std::map<const void*, double>& movements = getMovements();
    std::erase_if(movements, [now](const auto& movement) { return now - movement.second >= rest; });
    if (!movements.contains(control))
        ZKEndDeviceStep();
    movements[control] = now;
    keepStepOpen();
}

bool ZKIsStepOpen() {
    ZKApplication* application = ZKApplication::getApplication();
    for (ZKDocument* document : ZKEach<ZKDocument>(application->getDocuments()))
        if (isOpenIn(document->getUndoManager()))
            return true;
    return isOpenIn(ZKUndoManager::getCurrentUndoManager()) || isInterruptingStep(application);
}

void ZKAskBeforeStep(const std::function<void()>& ask) {
    const bool interruptsStep = ZKIsStepOpen();
    {
        const ZKScopedValue asking(isAskingBeforeStep, !interruptsStep);
        ask();
    }
    if (!interruptsStep)
        ZKEndDeviceStep();
}

void ZKTakeOpenStepBack(ZKUndoManager* undoManager) {
    if (undoManager && !getTimer()->isScheduled())
        undoManager->undoCurrentFrame();
}

void ZKEndDeviceStep() {
    ZKApplication* application = ZKApplication::getApplication();
    const bool isAsking = application && application->isRunningModally(); // which has ended any drag
    if (!getTimer()->isScheduled() || (isAsking ? isInterruptingStep(application) : ZKIsDragging()))
        return;
    getTimer()->invalidate();
    if (application)
        application->processPendingUpdates();
}
