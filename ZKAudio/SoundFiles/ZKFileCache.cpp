/*
 * Compares the blocks that readers request with those in the published table, and loads the
 * difference in passes. A pass collects the requests, drops unrequested blocks if it needs others,
 * fills free buffers and publishes them, then now and then retries what could not be read.
 * `_passLock` is held for the whole pass, disk access included, while `_requestLock` guards the
 * list of requests briefly, so requests can come and go during a pass.
 */
#include "ZKAudio/SoundFiles/ZKFileCache.h"

#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKMemory.h"

#include <algorithm>

ZK_DESCRIBE(ZKFileCache);

ZKFileCache* ZKFileCache::initWithFile(ZKFile* file) {
    _file = file;
    // Must precede `setup`, which divides by the block size.
    setBlockSize(ZKFile::getCacheBlockSize());
    setup(file->getLength(), 0);
    return this;
}

void ZKFileCache::setup(int64_t byteCount, int32_t requestCapacity) {
    constexpr int32_t usualRequestCapacity = 20480;
    constexpr int64_t greatestByteCount = int64_t{1} << 31;
    // The extra block takes the remainder: 100000 bytes in blocks of 32768 give 3 + 1 = 4. A
    // length of 0 is treated as 2 GiB.
    _blockCount = static_cast<int32_t>((byteCount == 0 ? greatestByteCount : byteCount) / _blockSize) + 1;
    _requestCapacity = requestCapacity == 0 ? usualRequestCapacity : requestCapacity;
}

// -- Passes

void ZKFileCache::startRefillTimer() {
    constexpr double interval = 0.2;
    if (!_refillTimer.isRunning())
        _refillTimer.start(interval, [this] { refill(); });
}

void ZKFileCache::stopRefillTimer() { _refillTimer.stop(); }

void ZKFileCache::refill() {
    const std::lock_guard pass(_passLock);
    const double startTime = ZKGetTime();
    const std::vector<bool> isRequested = findRequestedBlocks();
    std::vector<int32_t> missingBlocks;
    // A block that could not be read is in the table too, so it is not missing here;
    // `loadUnreadBlocks` sees to it.
    for (size_t block = 0; block < isRequested.size(); ++block)
        if (isRequested[block] && !findSlotOfBlock(_blocks.get(), static_cast<int64_t>(block)))
            missingBlocks.push_back(static_cast<int32_t>(block));
    // Forgetting comes before loading, so that buffers can be used again. When nothing is missing,
    // old blocks stay, and a reader that goes back still finds them.
    if (!missingBlocks.empty())
        forgetOtherBlocks(isRequested);
    for (int32_t block : missingBlocks)
        load(block);
    loadUnreadBlocks();
    _measuredTime += ZKGetTime() - startTime;
}

std::vector<bool> ZKFileCache::findRequestedBlocks() {
    std::vector<bool> isRequested;
    forEachRequest([&](ZKFileCacheRequest::Blocks blocks) {
        // Clipped to the source: with 8 blocks, a request for 3 to 10 marks 3 to 7. The result
        // ends at the highest block marked or clipped to, and callers take what lies beyond as not
        // requested.
        const auto end = static_cast<size_t>(std::min(blocks.last, _blockCount - 1)) + 1;
        if (end > isRequested.size())
            isRequested.resize(end);
        for (auto block = static_cast<size_t>(blocks.first); block < end; ++block)
            isRequested[block] = true;
    });
    return isRequested;
}

void ZKFileCache::forgetOtherBlocks(const std::vector<bool>& isRequested) {
    _blocks.change([&](BlockTable& blocks) {
        for (size_t block = 0; block < blocks.size(); ++block)
            if (block >= isRequested.size() || !isRequested[block])
                blocks[block] = nullptr;
    });
    // Otherwise the retries would load blocks that nobody requests any more.
    std::erase_if(_unreadBlocks, [&](int32_t block) {
        const auto index = static_cast<size_t>(block);
        return index >= isRequested.size() || !isRequested[index];
    });
}

/// A loop asks for the same blocks all the time. The first of them tells whether the disk is back.
void ZKFileCache::loadUnreadBlocks() {
    constexpr int32_t passesBetweenAttempts = 10; // two seconds
    if (_unreadBlocks.empty() || ++_passCount % passesBetweenAttempts != 0)
        return;
    // A copy, because `load` changes the set during the walk. `all_of` stops at the first block
    // that fails again, which spares waiting for the others.
    const std::set<int32_t> blocks = _unreadBlocks;
    std::ranges::all_of(blocks, [this](int32_t block) { return load(block); });
}

bool ZKFileCache::load(int32_t block) {
    const Slot slot = findFreeSlot();
    const bool isRead = loadBlock(block, slot.get());
    if (isRead)
        _unreadBlocks.erase(block);
    else
        _unreadBlocks.insert(block);
    // Published after the buffer is filled, so no reader meets a half-loaded block. A failed block
    // is published as well, with what `loadBlock` has left in it.
    _blocks.change([&](BlockTable& blocks) {
        const auto index = static_cast<size_t>(block);
        if (index >= blocks.size())
            blocks.resize(index + 1);
        blocks[index] = slot;
    });
    return isRead;
}

bool ZKFileCache::loadBlock(int32_t block, std::byte* buffer) {
    int32_t length = _blockSize;
    _file->readBytesAtPosition(int64_t{block} * _blockSize, buffer, &length);
    // The read sets `length` to what it got. In a file of 100000 bytes with blocks of 32768, block
    // 3 gets 1696 bytes and 31072 zeros.
    std::fill(buffer + length, buffer + _blockSize, std::byte());
    return true;
}

ZKFileCache::Slot ZKFileCache::findFreeSlot() {
    // Old tables keep their buffers in use until they are collected. After that, a count of 1
    // means that `_cache` alone holds the buffer, so no reader can be in it.
    _blocks.collect();
    const auto slot = std::ranges::find_if(_cache, [](const Slot& candidate) { return candidate.use_count() == 1; });
    return slot != _cache.end() ? *slot : addSlot();
}

ZKFileCache::Slot ZKFileCache::addSlot() { return _cache.emplace_back(new std::byte[static_cast<size_t>(_blockSize)]); }

// -- Requests

ZKFileCacheRequest* ZKFileCache::addRequest() {
    const std::lock_guard guard(_requestLock);
    auto request = std::ranges::find(_requests, false, &ZKFileCacheRequest::isActive);
    if (request == _requests.end()) {
        if (std::ssize(_requests) >= _requestCapacity) {
            ZKError("ZKFileCache: To many file requesters.");
            return nullptr;
        }
        // A deque leaves its elements in place when it grows at the end, so the pointers handed
        // out earlier stay valid.
        _requests.emplace_back();
        request = std::prev(_requests.end());
    }
    request->isActive = true;
    return &*request;
}

void ZKFileCache::removeRequest(ZKFileCacheRequest* request) {
    if (!request)
        return;
    const std::lock_guard guard(_requestLock);
    // The next owner of this request must not start with the old range.
    request->blocks = ZKFileCacheRequest::none;
    request->isActive = false;
}

// The function runs under `_requestLock` and must not add or remove requests, which would lock the
// same mutex again.
void ZKFileCache::forEachRequest(const std::function<void(ZKFileCacheRequest::Blocks)>& function) {
    const std::lock_guard guard(_requestLock);
    for (const ZKFileCacheRequest& request : _requests) {
        // Loaded once, so that the range checked is also the range passed on, even if the reader
        // moves it meanwhile.
        const ZKFileCacheRequest::Blocks blocks = request.blocks;
        if (request.isActive && blocks.first >= 0 && blocks.first <= blocks.last)
            function(blocks);
    }
}

// -- Time

void ZKFileCache::startTimeMeasurement() {
    // Waits for a running pass to end, so its time is not counted in the new measurement.
    const std::lock_guard guard(_passLock);
    _measuredTime = 0;
}

double ZKFileCache::getMeasuredTime() const {
    const std::lock_guard guard(_passLock);
    return _measuredTime;
}
