#include "ZKUserInterface/Application/ZKEventLoop.h"

#include "Platform/Clock.h"
#include "Platform/UserInterface/WindowSystem.h"
#include "ZKFoundation/Runtime/ZKEntry.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace {

// A host's loop has a life of its own, of which nobody tells us: it gets its turn this often.
constexpr double longestWaitInHost = 0.01;

platform::Milliseconds getMilliseconds(double seconds) {
    return seconds < 1e6 ? platform::Milliseconds(static_cast<int64_t>(std::ceil(std::max(0.0, seconds) * 1000)))
                         : platform::forever;
}

} // namespace

ZKEventLoop& ZKEventLoop::getMainLoop() {
    static ZKEventLoop loop;
    return loop;
}

double ZKEventLoop::getTime() const {
    const platform::WindowSystem* windows = platform::WindowSystem::current();
    return windows ? windows->now() : platform::monotonicSeconds();
}

bool ZKEventLoop::runOnce(double longestWait) {
    if (!_runHostLoopOnce)
        return processInput(longestWait);
    _runHostLoopOnce();
    return processInput(std::min(longestWait, longestWaitInHost));
}

void ZKEventLoop::letOthersRun() {
    if (_runHostLoopOnce)
        _runHostLoopOnce();
    if (_watcher)
        ZKEnter(_watcher);
    callDueTimers();
}

namespace {

// Other threads have told of something, such as a note from a keyboard, and woken this one.
void deliverNotifications() {
    if (ZKNotificationCenter::getDefaultCenter()->hasQueuedNotifications())
        ZKEnter([] { ZKRunPostEventProcessing(ZKEvent::getTimerEvent()); });
}

} // namespace

bool ZKEventLoop::processInput(double longestWait) {
    const platform::Milliseconds wait = getMilliseconds(std::min(longestWait, getTimeUntilNextTimer()));
    platform::WindowSystem* windows = platform::WindowSystem::current();
    bool hasCome = false;
    if (windows && windows->isOpen())
        hasCome = windows->processInput(wait);
    else
        platform::sleepFor(std::min(wait, platform::Milliseconds(100)));
    if (windows && !windows->isOpen() && !_isDesktopLossTold)
        tellOfDesktopLoss();
    if (_watcher)
        ZKEnter(_watcher);
    deliverNotifications();
    return callDueTimers() || hasCome;
}

void ZKEventLoop::tellOfDesktopLoss() {
    _isDesktopLossTold = true;
    if (const auto handler = _desktopDidGo)
        ZKEnter(handler);
}

// -- Timers

double ZKEventLoop::getTimeUntilNextTimer() const {
    double due = std::numeric_limits<double>::infinity();
    for (const auto& [number, timer] : _timers)
        due = std::min(due, timer.due);
    return due - getTime();
}

int32_t ZKEventLoop::startTimer(double seconds, Function function) {
    const double interval = std::max(0.0, seconds);
    _timers[++_lastTimer] = {interval, getTime() + interval, std::make_shared<Function>(std::move(function))};
    return _lastTimer;
}

void ZKEventLoop::stopTimer(int32_t timer) { _timers.erase(timer); }

// Each timer is called once at most, however late it is: what it missed is not made up for. A call may stop any timer,
// also the one that is running, and run the loop again.
bool ZKEventLoop::callDueTimers() {
    const double now = getTime();
    const int32_t lastTimer = _lastTimer; // those that begin meanwhile wait for the next time
    bool hasCalled = false;
    for (auto place = _timers.begin(); place != _timers.end() && place->first <= lastTimer;) {
        const int32_t number = place->first;
        Timer& timer = place->second;
        if (timer.due <= now) {
            timer.due = now + timer.interval;
            hasCalled = true;
            ZKEnter([function = timer.function] { (*function)(); });
        }
        place = _timers.upper_bound(number);
    }
    return hasCalled;
}
