/*
 * Wraps the C allocator, builds resizable handles on it, swaps byte order in place and reports
 * memory use during audio processing. The blocks of handles come from ZKMalloc, ZKRealloc and
 * ZKFree, so they are counted and warned about like plain memory. The interrupt level and its
 * count belong to the calling thread: entering raises the level, the allocation functions count
 * while it is above 0, and leaving the outermost level logs the count and clears it.
 */
#include "ZKFoundation/Runtime/ZKMemory.h"

#include "Platform/Clock.h"
#include "Platform/Memory.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKMemoryWarning.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"

#include <atomic>
#include <cstdlib>
#include <cstring>

namespace {

// Of the calling thread: others may manage memory while this one processes audio.
constinit thread_local int32_t interruptLevel = 0;
constinit thread_local int32_t memoryOperationCount = 0;

void countMemoryOperation() {
    if (interruptLevel > 0)
        ++memoryOperationCount;
}

std::atomic<void (*)()> memoryWarningHook{nullptr};

/// What was asked for, or null after a warning.
void* warnIfMissing(void* memory, size_t byteCount) {
    // Keeps a hook that itself runs out of memory from being called again on the same thread,
    // which could go on without end.
    static constinit thread_local bool isWarning = false;
    // Null is a valid answer to a request for 0 bytes, so that is no lack of memory. At interrupt
    // level the hook stays silent, and the caller just gets the null.
    if (memory || byteCount == 0 || interruptLevel > 0 || isWarning)
        return memory;
    isWarning = true;
    const ZKScopeExit end([] { isWarning = false; });
    if (auto* hook = memoryWarningHook.load())
        hook();
    return nullptr;
}

// Where fatal errors return, callers go on after this report, so each leaves or answers a neutral
// value when it is true.
bool isMissing(const ZKMemoryHandle* handle) {
    if (!handle)
        ZKError("ZKMemoryHandle is nil.");
    return !handle;
}

uint16_t swapped(uint16_t value) { return __builtin_bswap16(value); }
uint32_t swapped(uint32_t value) { return __builtin_bswap32(value); }
uint64_t swapped(uint64_t value) { return __builtin_bswap64(value); }

template <class Integer>
void* swapInPlace(void* value) {
    Integer integer;
    // Copied through a local integer because the address may not be aligned for the type.
    std::memcpy(&integer, value, sizeof integer);
    integer = swapped(integer);
    return std::memcpy(value, &integer, sizeof integer);
}

template <class Integer>
void swapElements(void* bytes, int32_t byteCount) {
    auto* element = static_cast<std::byte*>(bytes);
    // Counts whole elements: 10 bytes of 4-byte numbers give 2 rounds and leave the last 2 bytes
    // alone. A negative count gives no round.
    for (int32_t left = byteCount / static_cast<int32_t>(sizeof(Integer)); left > 0; --left) {
        swapInPlace<Integer>(element);
        element += sizeof(Integer);
    }
}

} // namespace

// -- Plain memory

void* ZKMalloc(size_t byteCount) {
    countMemoryOperation();
    return warnIfMissing(std::malloc(byteCount), byteCount);
}

void* ZKRealloc(void* pointer, size_t byteCount) {
    countMemoryOperation();
    return warnIfMissing(std::realloc(pointer, byteCount), byteCount);
}

void ZKFree(void* pointer) {
    countMemoryOperation();
    std::free(pointer);
}

void ZKSetMemoryWarningHook(void (*hook)()) { memoryWarningHook = hook; }

bool ZKIsMemoryLow() {
    constexpr double lowShare = 0.08f;
    return platform::freeMemoryShare() < lowShare;
}

// -- Relocatable memory

namespace {

// The first count falls when a handle is disposed of, the second never does: after three are made
// and one is disposed of, the log says 2 and 3 total.
std::atomic<int32_t> liveHandleCount{0};
std::atomic<int32_t> madeHandleCount{0};

} // namespace

void ZKLogMemoryHandles() { ZKLog("%i handles checked. (%i total)", liveHandleCount.load(), madeHandleCount.load()); }

ZKMemoryHandle* ZKAllocateMemoryWithSize(int32_t size) {
    // Checked before the cast, since a negative size would turn into a huge size_t.
    if (size <= 0) {
        ZKError("ZKAllocateMemoryWithSize(): size needs to be greater than 0.");
        return nullptr;
    }
    void* data = ZKMalloc(static_cast<size_t>(size));
    if (!data) {
        ZKError("ZKAllocateMemoryWithSize(): malloc() failed.");
        return nullptr;
    }
    ++liveHandleCount;
    ++madeHandleCount;
    return new ZKMemoryHandle{data, size, 0};
}

void ZKMemorySetSize(ZKMemoryHandle* handle, int32_t size) {
    if (isMissing(handle))
        return;
    if (size <= 0) {
        ZKError("ZKMemorySetSize(): size needs to be greater than 0.");
        return;
    }
    // A failed realloc leaves the old block valid, so the handle takes the new address and size
    // only after success.
    void* data = ZKRealloc(handle->data, static_cast<size_t>(size));
    if (!data) {
        ZKError("ZKMemorySetSize(): realloc() failed.");
        return;
    }
    handle->data = data;
    handle->size = size;
}

int32_t ZKMemoryGetSize(const ZKMemoryHandle* handle) { return isMissing(handle) ? 0 : handle->size; }

void ZKMemoryLock(ZKMemoryHandle* handle) {
    if (!isMissing(handle))
        ++handle->lockCount;
}

void ZKMemoryUnlock(ZKMemoryHandle* handle) {
    if (!isMissing(handle))
        --handle->lockCount;
}

// Locks nest: after two locks and one unlock the count is 1 and the block is still locked.
bool ZKMemoryIsLocked(const ZKMemoryHandle* handle) { return !isMissing(handle) && handle->lockCount > 0; }

void ZKDisposeMemory(ZKMemoryHandle* handle) {
    if (isMissing(handle))
        return;
    --liveHandleCount;
    ZKFree(handle->data);
    delete handle;
}

// -- Byte order

void* ZKSwapBytes16(void* value) { return swapInPlace<uint16_t>(value); }

void* ZKSwapBytes32(void* value) { return swapInPlace<uint32_t>(value); }

void* ZKSwapBytes64(void* value) { return swapInPlace<uint64_t>(value); }

void ZKSwapBytesArray(void* bytes, int32_t byteCount, int32_t kind) {
    switch (kind) {
    case ZKSwapInt32:
    // Floats are moved as integers of the same width, because a swapped pattern loaded as a float
    // may be a NaN whose bits change on the way.
    case ZKSwapFloat: swapElements<uint32_t>(bytes, byteCount); break;
    case ZKSwapInt16: swapElements<uint16_t>(bytes, byteCount); break;
    case ZKSwapDouble: swapElements<uint64_t>(bytes, byteCount); break;
    default: break;
    }
}

// -- Time and the audio thread

double ZKGetTime() { return platform::monotonicSeconds(); }

void ZKEnterInterruptLevel() { ++interruptLevel; }

void ZKLeaveInterruptLevel() {
    // A leave without an enter stays at 0, so the next enter still opens a level that counts.
    if (interruptLevel > 0)
        --interruptLevel;
    if (interruptLevel > 0 || memoryOperationCount == 0)
        return;
    // The level is 0 by now, so memory that the log itself asks for isn't counted.
    ZKLog("CAUTION: Memory was (de-)alloc'ed at interrupt level (%i)", memoryOperationCount);
    memoryOperationCount = 0;
}

int32_t ZKCompareInt32(const void* a, const void* b) {
    const int32_t first = *static_cast<const int32_t*>(a);
    const int32_t second = *static_cast<const int32_t*>(b);
    // A plain difference could overflow with numbers far apart. For 3 and 7 this gives 0 - 1 = -1.
    return (first > second) - (first < second);
}
