/*
 * Hands out the timer service in use, and supplies a clock moved by hand and an owner for one
 * repeating call. Timer numbers start at 1, so ZKRepeatingCall can use 0 for not running.
 */
#include "ZKFoundation/System/ZKTimerService.h"

#include "ZKFoundation/Runtime/ZKEntry.h"

#include <algorithm>
#include <utility>

namespace {

ZKTimerService* installedService = nullptr;

} // namespace

ZKTimerService& ZKTimerService::getCurrentService() {
    static ZKTimerService* const standstill = new ZKManualTimerService; // for the life of the process
    return installedService ? *installedService : *standstill;
}

void ZKTimerService::installService(ZKTimerService* service) { installedService = service; }

int32_t ZKManualTimerService::startTimer(double seconds, Function function) {
    _timers[++_lastTimer] = {seconds, _now + seconds, std::make_shared<Function>(std::move(function))};
    return _lastTimer;
}

void ZKManualTimerService::stopTimer(int32_t timer) { _timers.erase(timer); }

void ZKManualTimerService::advance(double seconds) {
    const double end = _now + seconds;
    while (!_timers.empty()) {
        Timer& next = std::ranges::min_element(_timers, {}, [](auto& entry) { return entry.second.due; })->second;
        if (next.due > end)
            break;
        // The clock stands at the due time during the call, so a timer started there counts from
        // that moment. Intervals of 2 and 3 under advance(6) give calls at 2, 3, 4, 6 and 6.
        _now = next.due;
        // Moved on before the call, because afterwards the entry may be erased.
        next.due += next.interval;
        // The function may stop its timer.
        const std::shared_ptr<Function> function = next.function;
        ZKEnter([&] { (*function)(); });
    }
    _now = end;
}

void ZKRepeatingCall::start(double seconds, ZKTimerService::Function function) {
    stop();
    // Kept for stop, since the number belongs to this service even if another is installed
    // meanwhile.
    _service = &ZKTimerService::getCurrentService();
    _timer = _service->startTimer(seconds, std::move(function));
}

void ZKRepeatingCall::stop() {
    if (_timer)
        _service->stopTimer(std::exchange(_timer, 0));
}
