#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <set>
#include <thread>

/// Held by whoever edits: by the calls with which hosts set up an instance and end it, read and replace its state, and
/// run its editor, and by what must be prepared before a file is rendered, on whatever thread that is. Controls are
/// read and moved without it. All instances share it, as they share their sounds. A thread may hold it several times,
/// since hosts call back.
///
/// Who comes first has the first turn, so that several files that are rendered at once and the user interface get on
/// together.
class ZKEditingLock {
public:
    void lock();
    /// False when nobody's turn has ended for that long.
    bool try_lock_for(std::chrono::seconds longestStandstill);
    void unlock();

private:
    friend class ZKEditingPause;

    void take(int32_t times);
    int32_t letGo();
    bool waitForTurn(std::unique_lock<std::mutex>& state, std::chrono::seconds longestStandstill);
    void endTurn();

    std::mutex _mutex; ///< for the rest, and never held for long
    std::condition_variable _turnDidEnd;
    uint64_t _turn = 0;
    uint64_t _nextTurn = 0;
    std::set<uint64_t> _abandonedTurns;
    std::thread::id _holder;
    int32_t _holdCount = 0;
};

ZKEditingLock& ZKGetEditingLock();

/// Lets others have their turn while whoever edits calls the host. It may wait there for a file that is being rendered,
/// or for the user. Anything may change meanwhile, since the host may also call back.
class ZKEditingPause {
public:
    ZKEditingPause() : _holdCount(ZKGetEditingLock().letGo()) {}
    ~ZKEditingPause();
    ZKEditingPause(const ZKEditingPause&) = delete;
    ZKEditingPause& operator=(const ZKEditingPause&) = delete;

private:
    int32_t _holdCount;
};
