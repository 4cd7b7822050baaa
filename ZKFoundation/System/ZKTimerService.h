#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>

/// Calls functions again and again on the main thread, between its events. The shell installs the one that belongs to
/// its run loop. Used on the main thread alone, most easily through ZKRepeatingCall.
class ZKTimerService {
public:
    using Function = std::function<void()>;

    virtual ~ZKTimerService() = default;

    /// Until one is installed, this is a ZKManualTimerService that nobody moves on.
    static ZKTimerService& getCurrentService();
    /// The service stays its owner's, and outlives the timers that it has started. Null takes it away again.
    static void installService(ZKTimerService* service);

    /// The first call comes when the interval has passed. Answers a number above 0.
    virtual int32_t startTimer(double seconds, Function function) = 0;
    /// The function is not called any more, not even when it has stopped itself.
    virtual void stopTimer(int32_t timer) = 0;
};

/// A clock that is moved on by hand, for tests.
class ZKManualTimerService : public ZKTimerService {
public:
    int32_t startTimer(double seconds, Function function) override;
    void stopTimer(int32_t timer) override;

    /// Makes all calls that are due in that time, in their order.
    void advance(double seconds);
    int32_t getTimerCount() const { return static_cast<int32_t>(_timers.size()); }

private:
    struct Timer {
        double interval;
        double due;
        std::shared_ptr<Function> function;
    };

    std::map<int32_t, Timer> _timers;
    double _now = 0;
    int32_t _lastTimer = 0;
};

/// One function that the current timer service calls, until this object stops it or goes.
class ZKRepeatingCall {
public:
    ZKRepeatingCall() = default;
    ~ZKRepeatingCall() { stop(); }
    ZKRepeatingCall(const ZKRepeatingCall&) = delete;
    ZKRepeatingCall& operator=(const ZKRepeatingCall&) = delete;

    void start(double seconds, ZKTimerService::Function function);
    void stop();
    bool isRunning() const { return _timer != 0; }

private:
    ZKTimerService* _service = nullptr;
    int32_t _timer = 0;
};
