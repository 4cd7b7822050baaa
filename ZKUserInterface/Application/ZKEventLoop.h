#pragma once

#include "ZKFoundation/System/ZKTimerService.h"

#include <functional>
#include <map>
#include <memory>

/// Waits for input and for the time at which something is due, and brings both to those who wait for them. There is
/// one, on the thread of the user interface.
///
/// A program of our own runs it to the end. In a host the host's loop runs, and calls `processWaiting` when it is idle.
/// Whatever waits for the user in the middle of its work, such as a menu, an alert or a drag, calls `runOnce` again and
/// again until it has its answer: so the host's windows stay alive too.
class ZKEventLoop : public ZKTimerService {
public:
    static ZKEventLoop& getMainLoop();

    /// Lets a host's own loop run once. Called by `runOnce`; empty takes it away.
    void setHostLoop(std::function<void()> runHostLoopOnce) { _runHostLoopOnce = std::move(runHostLoopOnce); }

    /// Called once, when the desktop has gone while the program runs, wherever it waits just now.
    void setDesktopLossHandler(std::function<void()> handler) {
        _desktopDidGo = std::move(handler);
        _isDesktopLossTold = false;
    }
    /// For whoever notices it first, and for whoever can't go on after it: that may be in the middle of what is done
    /// about it, which would never be finished.
    void tellOfDesktopLoss();

    /// Called whenever something has come or was due, also while the program waits for the user in the middle of its
    /// work. It may not wait itself.
    void setWatcher(std::function<void()> watcher) { _watcher = std::move(watcher); }

    /// Hands over what has come by now, without waiting.
    void processWaiting() { processInput(0); }
    /// Waits until something comes, for no longer than that. False when nothing came.
    bool runOnce(double longestWait);

    /// For waits that take the input themselves, such as a drag: lets timers, the watcher and the host go on.
    void letOthersRun();

    double getTime() const;

    int32_t startTimer(double seconds, Function function) override;
    void stopTimer(int32_t timer) override;

private:
    struct Timer {
        double interval;
        double due;
        std::shared_ptr<Function> function;
    };

    bool processInput(double longestWait);
    bool callDueTimers();
    double getTimeUntilNextTimer() const;

    std::map<int32_t, Timer> _timers;
    int32_t _lastTimer = 0;
    std::function<void()> _runHostLoopOnce;
    std::function<void()> _desktopDidGo;
    bool _isDesktopLossTold = false;
    std::function<void()> _watcher;
};
