#pragma once

#include "Platform/Threads.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <atomic>
#include <vector>

/// A thread, and what the runtime keeps for it: its pools, its notification centre. A thread that the system did not
/// start gets its record at its first question and loses it when it ends.
class ZKThread : public ZKObject {
    ZK_OBJECT(ZKThread, ZKObject)
public:
    using Function = void (*)(void* argument);

    /// For the library's entry. The language itself keeps a place for each thread: nothing is set up or taken down.
    static bool initializeThreading() { return true; }
    static void finalizeThreading() {}
    static bool isMultiThreaded() { return true; }

    /// Never null. Takes no lock once the thread has its record.
    static ZKThread* getCurrentThread() { return _currentThread ? _currentThread : adoptCurrentThread(); }
    /// Starts a thread; answers it once it can be found among all threads. The caller owns the answer.
    static ZKThread* createThread(Function function, void* argument);

    static void yield();
    static void sleepForSeconds(double seconds);
    /// Ends the calling thread, which the system must have started.
    [[noreturn]] static void exit();

    /// Levels 0 above normal, 1 below normal, 2 highest, 3 idle, 4 lowest, 63 time critical; any other is normal.
    void setPriority(int32_t level);
    bool isRunning() const { return _isRunning; }
    /// Waits until the thread's function has returned.
    void join();
    uint32_t getThreadId() const { return _threadId; }

    ZKNotificationCenter* getNotificationCenter();
    bool hasNotificationCenter() const { return _notificationCenter != nullptr; }
    void setMainThread(bool isMainThread) { _isMainThread = isMainThread; }
    bool isMainThread() const { return _isMainThread; }

    // All threads, in the order in which they came; between lockThreadMap and unlockThreadMap.
    static void lockThreadMap();
    static void unlockThreadMap();
    static int32_t getThreadCount();
    static ZKThread* getThreadAtIndex(int32_t index);

    /// The innermost pool stands last.
    std::vector<ZKAutoreleasePool*>& getAutoreleasePools() { return _autoreleasePools; }
    /// The exception on its way to a handler; pools that end meanwhile keep it alive.
    ZKException* getRaisedException() const { return _raisedException; }
    void setRaisedException(ZKException* exception) { _raisedException = exception; }

    void initObject() override {}
    void releaseObjects() override;

private:
    static ZKThread* adoptCurrentThread();
    void attachToCurrentThread();
    void detachFromCurrentThread();
    bool start();
    void run();
    ZKRef<ZKNotificationCenter> takeNotificationCenter();

    static constinit thread_local ZKThread* _currentThread;

    uint32_t _threadId = 0;
    Function _function = nullptr;
    void* _argument = nullptr;
    std::vector<ZKAutoreleasePool*> _autoreleasePools;
    ZKRef<ZKNotificationCenter> _notificationCenter;
    ZKRef<ZKException> _raisedException;
    bool _isMainThread = false;
    std::atomic<bool> _isRunning{false};
    platform::Thread _thread;
};
