#include "ZKFoundation/Runtime/ZKThread.h"

#include "Platform/Errors.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKEntry.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"

#include <mutex>

ZK_DESCRIBE(ZKThread);

constinit thread_local ZKThread* ZKThread::_currentThread = nullptr;

namespace {

struct ThreadMap {
    std::recursive_mutex lock;
    std::vector<ZKThread*> threads;
};

// Lives for ever: threads may end after everything else.
ThreadMap& threadMap() {
    static ThreadMap& map = *new ThreadMap;
    return map;
}

// Set when the thread's record has gone. An object that goes still later may ask for a record again.
constinit thread_local bool hasEnded = false;

// Travels from ZKThread::exit to the beginning of the thread.
struct ThreadExit {};

platform::ThreadPriority priorityForLevel(int32_t level) {
    switch (level) {
    case 0: return platform::ThreadPriority::aboveNormal;
    case 1: return platform::ThreadPriority::belowNormal;
    case 2: return platform::ThreadPriority::highest;
    case 3: return platform::ThreadPriority::idle;
    case 4: return platform::ThreadPriority::lowest;
    case 63: return platform::ThreadPriority::timeCritical;
    default: return platform::ThreadPriority::normal;
    }
}

} // namespace

// -- The record of a thread

ZKThread* ZKThread::adoptCurrentThread() {
    ZKThread* thread = (new ZKThread)->init();
    thread->_threadId = platform::currentThreadId();
    thread->attachToCurrentThread();
    const std::lock_guard lock(threadMap().lock);
    threadMap().threads.push_back(thread);
    return thread;
}

void ZKThread::attachToCurrentThread() {
    _currentThread = this;
    if (!hasEnded)
        platform::atThreadExit([](void* record) { static_cast<ZKThread*>(record)->detachFromCurrentThread(); }, this);
}

void ZKThread::detachFromCurrentThread() {
    // Nobody would deliver what is posted here from now on, even if the record lives on.
    ZKEnter([this] { takeNotificationCenter(); });
    _currentThread = nullptr;
    hasEnded = true;
    release();
}

void ZKThread::releaseObjects() {
    const std::lock_guard lock(threadMap().lock);
    std::erase(threadMap().threads, this);
}

// -- Threads that the system starts

ZKThread* ZKThread::createThread(Function function, void* argument) {
    ZKRef<ZKThread> thread = ZKNew<ZKThread>();
    thread->_function = function;
    thread->_argument = argument;
    if (thread->start())
        return thread.detach();
    ZKLog("CreateThread() failed. %d", platform::lastError());
    return nullptr;
}

bool ZKThread::start() {
    // The new thread begins by waiting for this lock.
    const std::lock_guard lock(threadMap().lock);
    _isRunning = true;
    _thread = platform::Thread::start([this] { run(); });
    if (!_thread) {
        _isRunning = false;
        return false;
    }
    retain(); // for the thread itself
    _threadId = _thread.id();
    threadMap().threads.push_back(this);
    return true;
}

void ZKThread::run() {
    lockThreadMap(); // until `start` has completed the record
    unlockThreadMap();
    attachToCurrentThread();
    ZKEnter([this] {
        try {
            _function(_argument);
        } catch (const ThreadExit&) {
        }
    });
    _isRunning = false;
}

void ZKThread::exit() {
    ZKAssert(getCurrentThread()->isRunning());
    throw ThreadExit();
}

void ZKThread::join() {
    if (this != _currentThread)
        _thread.join();
}

void ZKThread::yield() { platform::sleepFor(platform::Milliseconds(0)); }

void ZKThread::sleepForSeconds(double seconds) {
    ZKAssert(seconds >= 0);
    platform::sleepFor(platform::Milliseconds(ZKTruncate<int64_t>(seconds * 1000)));
}

void ZKThread::setPriority(int32_t level) {
    const platform::ThreadPriority priority = priorityForLevel(level);
    if (this == _currentThread)
        platform::setCurrentThreadPriority(priority);
    else if (_thread)
        _thread.setPriority(priority);
}

// -- The thread's notification centre, which other threads look at when they post to all

ZKNotificationCenter* ZKThread::getNotificationCenter() {
    if (!_notificationCenter) {
        ZKRef<ZKNotificationCenter> center = ZKNew<ZKNotificationCenter>();
        const std::lock_guard lock(threadMap().lock);
        _notificationCenter = center;
    }
    return _notificationCenter;
}

ZKRef<ZKNotificationCenter> ZKThread::takeNotificationCenter() {
    const std::lock_guard lock(threadMap().lock);
    return std::move(_notificationCenter);
}

// -- All threads

void ZKThread::lockThreadMap() { threadMap().lock.lock(); }

void ZKThread::unlockThreadMap() { threadMap().lock.unlock(); }

int32_t ZKThread::getThreadCount() { return static_cast<int32_t>(threadMap().threads.size()); }

ZKThread* ZKThread::getThreadAtIndex(int32_t index) {
    return index >= 0 && index < getThreadCount() ? threadMap().threads[static_cast<size_t>(index)] : nullptr;
}
