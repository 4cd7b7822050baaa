#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/System/ZKTimerService.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

/// The blocks that one reader will need soon. Its owner writes it at any time, and the cache reads it.
struct ZKFileCacheRequest {
    struct Blocks {
        int32_t first = -1; ///< -1 for none
        int32_t last = -1;
    };

    std::atomic<bool> isActive{false};
    std::atomic<Blocks> blocks{Blocks()};
};

/// Keeps blocks of a file in memory for readers that must not wait for the disk, such as the audio thread. Each reader
/// has a request that says what it will need; a timer loads what is missing.
class ZKFileCache : public ZKObject {
    ZK_OBJECT(ZKFileCache, ZKObject)
public:
    /// For a source of that length. 0 stands for the usual number of requests.
    virtual void setup(int64_t byteCount, int32_t requestCapacity);
    /// Loads the requested blocks that are missing. Any thread but the audio thread.
    virtual void refill();
    void refillNow() { refill(); }

    void startRefillTimer();
    void stopRefillTimer();

    /// Null when there are too many.
    ZKFileCacheRequest* addRequest();
    void removeRequest(ZKFileCacheRequest* request);

    /// Each answers -1 when there is none.
    int32_t findSlotOfBlock(int32_t block) const;
    int32_t findFreeSlot();
    int32_t addSlot();

    void startTimeMeasurement();

    void releaseObjects() override;
};
