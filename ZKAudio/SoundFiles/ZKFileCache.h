#pragma once

#include "ZKAudio/Processing/ZKHandOver.h"
#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/System/ZKTimerService.h"

#include <atomic>
#include <cstddef>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <set>
#include <vector>

/// What one reader will need soon. The reader moves it along, on the audio thread too; the next pass looks at it.
struct ZKFileCacheRequest {
    struct Blocks {
        int32_t first;
        int32_t last;
    };
    static constexpr Blocks none = {-1, -1};

    /// Both ends in one: a pass never sees one of the old range and one of the new.
    std::atomic<Blocks> blocks{none};
    bool isActive = false; ///< handed out; the cache's own
};

/// Keeps blocks of a file in memory for readers that must not wait for the disk, such as the audio thread. Each reader
/// has a request that says what it will need. Refill passes load what is missing, in the place of what nobody needs any
/// more.
///
/// A reader finds a block whole or not at all: a pass publishes anew which blocks there are, and fills no buffer in
/// which somebody may still be reading.
class ZKFileCache : public ZKObject {
    ZK_OBJECT(ZKFileCache, ZKObject)
    /// A buffer for one block. It is free when no table of blocks holds it, not even an old one.
    using Slot = std::shared_ptr<std::byte[]>;
    /// The slot of each block, or null.
    using BlockTable = std::vector<Slot>;

public:
    ZKFileCache* initWithFile(ZKFile* file);
    /// For a source of that length. 0 stands for the usual number of requests.
    virtual void setup(int64_t byteCount, int32_t requestCapacity);

    // -- Loading, on any thread but the audio thread

    /// Loads the requested blocks that are missing.
    virtual void refill();
    void refillNow() { refill(); }
    /// The timer makes a pass five times a second. It belongs to the main thread.
    void startRefillTimer();
    void stopRefillTimer();

    /// Null when there are too many.
    ZKFileCacheRequest* addRequest();
    /// The reader must have let go of it: the next one gets it.
    void removeRequest(ZKFileCacheRequest* request);

    void startTimeMeasurement();
    /// The seconds that passes have taken since the measurement was started.
    double getMeasuredTime() const;

    // -- Reading, on any thread

    /// Finds blocks, which stay as they are for as long as this object lives: the time of a copy.
    class Reader {
    public:
        explicit Reader(const ZKFileCache& cache) noexcept : _blocks(cache._blocks.read()) {}
        /// Null for a block that is not in memory.
        const std::byte* find(int64_t block) const noexcept { return findSlotOfBlock(*_blocks, block); }

    private:
        ZKPublished<BlockTable>::Reader _blocks;
    };

protected:
    void setBlockSize(int32_t byteCount) { _blockSize = byteCount; }
    /// Fills the buffer, with zeros where there is nothing to load. False for what should be tried again later: its
    /// disk may come back.
    virtual bool loadBlock(int32_t block, std::byte* buffer);
    /// Calls the function with the blocks of each request that names some.
    void forEachRequest(const std::function<void(ZKFileCacheRequest::Blocks)>& function);

private:
    static std::byte* findSlotOfBlock(const BlockTable& blocks, int64_t block) noexcept {
        const auto index = static_cast<size_t>(block);
        return index < blocks.size() ? blocks[index].get() : nullptr;
    }

    std::vector<bool> findRequestedBlocks();
    void forgetOtherBlocks(const std::vector<bool>& isRequested);
    bool load(int32_t block);
    void loadUnreadBlocks();
    Slot findFreeSlot();
    Slot addSlot();

    ZKRef<ZKFile> _file;
    int32_t _blockSize = 0;
    int32_t _blockCount = 0;
    int32_t _requestCapacity = 0;

    /// Held by a pass, of which there is one at a time. The members that follow are the pass's own.
    mutable std::mutex _passLock;
    std::vector<Slot> _cache;
    ZKPublished<BlockTable> _blocks;
    std::set<int32_t> _unreadBlocks; ///< those of the table that could not be read
    int32_t _passCount = 0;          ///< while there are any
    double _measuredTime = 0;

    /// Held for a moment, so that a new reader need not wait for a pass.
    std::mutex _requestLock;
    std::deque<ZKFileCacheRequest> _requests;

    ZKRepeatingCall _refillTimer;
};
