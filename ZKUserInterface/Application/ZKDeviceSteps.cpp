#include "ZKUserInterface/Application/ZKDeviceSteps.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Application/ZKTimer.h"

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

bool ZKIsDeviceStepOpen() { return getTimer()->isScheduled(); }

void ZKEndDeviceStep() {
    ZKApplication* application = ZKApplication::getApplication();
    if (!getTimer()->isScheduled() || ZKIsDragging() || (application && application->isRunningModally()))
        return;
    getTimer()->invalidate();
    if (application)
        application->processPendingUpdates();
}
