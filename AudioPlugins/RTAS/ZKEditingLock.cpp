/*
 * A lock that one thread can hold several times and that serves threads in the order of their
 * coming. Who must wait draws a number from `_nextTurn` and sleeps until `_turn` reaches it; the
 * present holder just raises its count. A `ZKEditingPause` gives up the whole count and later
 * draws a new number, behind those who already wait.
 */
#include "AudioPlugins/RTAS/ZKEditingLock.h"

#include <utility>

// It is there until the process ends: some hosts still call then.
ZKEditingLock& ZKGetEditingLock() {
    static auto& lock = *new ZKEditingLock;
    return lock;
}

void ZKEditingLock::lock() { take(1); }

bool ZKEditingLock::try_lock_for(std::chrono::seconds longestStandstill) {
    std::unique_lock state(_mutex);
    if (_holder != std::this_thread::get_id() && !waitForTurn(state, longestStandstill))
        return false;
    _holder = std::this_thread::get_id();
    ++_holdCount;
    return true;
}

bool ZKEditingLock::waitForTurn(std::unique_lock<std::mutex>& state, std::chrono::seconds longestStandstill) {
    const uint64_t turn = _nextTurn++;
    while (turn != _turn) {
        // The thread sanitizer doesn't see a wait by any other clock.
        const auto end = std::chrono::system_clock::now() + longestStandstill;
        // The limit starts anew whenever a turn ends: with 60 seconds, three turns of 50 seconds
        // each are waited out.
        if (!_turnDidEnd.wait_until(state, end, [this, present = _turn] { return present != _turn; })) {
            _abandonedTurns.insert(turn);
            return false;
        }
    }
    return true;
}

void ZKEditingLock::unlock() {
    const std::lock_guard state(_mutex);
    if (--_holdCount == 0)
        endTurn();
}

void ZKEditingLock::take(int32_t times) {
    std::unique_lock state(_mutex);
    if (_holder != std::this_thread::get_id()) {
        // The number is drawn once, when the lambda is made, and not at each wake-up.
        _turnDidEnd.wait(state, [this, turn = _nextTurn++] { return turn == _turn; });
        _holder = std::this_thread::get_id();
    }
    _holdCount += times;
}

/// How often this thread has held it.
int32_t ZKEditingLock::letGo() {
    const std::lock_guard state(_mutex);
    if (_holder != std::this_thread::get_id())
        return 0;
    endTurn();
    return std::exchange(_holdCount, 0);
}

void ZKEditingLock::endTurn() {
    _holder = {};
    // Numbers that were given up must be skipped, or those behind them would wait forever. When
    // turn 4 ends and 5 and 6 are abandoned, 7 is next.
    do
        ++_turn;
    while (_abandonedTurns.erase(_turn) > 0);
    _turnDidEnd.notify_all();
}

ZKEditingPause::~ZKEditingPause() {
    if (_holdCount > 0)
        ZKGetEditingLock().take(_holdCount);
}
