#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

// -- Plain memory

void* ZKMalloc(size_t byteCount);
void* ZKRealloc(void* pointer, size_t byteCount);
void ZKFree(void* pointer);

/// Owns memory that ZKMalloc gave, such as bytes that a coder has read.
struct ZKFreeing {
    void operator()(void* pointer) const { ZKFree(pointer); }
};
using ZKOwnedMemory = std::unique_ptr<void, ZKFreeing>;

/// True when less than a twelfth of the machine's memory is left. Costs nothing to ask often.
bool ZKIsMemoryLow();

// -- Relocatable memory

/// A block that may move, when it is resized or lent to the swap file, unless somebody has locked it.
struct ZKMemoryHandle {
    void* data;
    int32_t size;
    int32_t lockCount;
};

/// Null after a fatal error, when the size is not above 0 or the memory is not there.
ZKMemoryHandle* ZKAllocateMemoryWithSize(int32_t size);
/// Keeps the content up to the smaller of the two sizes; the block stays as it was after a fatal error.
void ZKMemorySetSize(ZKMemoryHandle* handle, int32_t size);
int32_t ZKMemoryGetSize(const ZKMemoryHandle* handle);
void ZKMemoryLock(ZKMemoryHandle* handle);
void ZKMemoryUnlock(ZKMemoryHandle* handle);
bool ZKMemoryIsLocked(const ZKMemoryHandle* handle);
void ZKDisposeMemory(ZKMemoryHandle* handle);
/// Tells in the log how many of these blocks there are.
void ZKLogMemoryHandles();

// -- Byte order; in place, at any address

void* ZKSwapBytes16(void* value);
void* ZKSwapBytes32(void* value);
void* ZKSwapBytes64(void* value);

/// What numbers an array holds. Archives store the kind, too.
enum ZKSwapKind : int32_t {
    ZKSwapInt32 = 1,
    ZKSwapFloat = 2,
    ZKSwapInt16 = 3,
    ZKSwapDouble = 4,
};
/// Bytes at the end that make no whole element stay as they are, and so does an array of another kind.
void ZKSwapBytesArray(void* bytes, int32_t byteCount, int32_t kind);

// -- Time and the audio thread

/// Seconds since an arbitrary start; never goes back. Takes no lock.
double ZKGetTime();

/// Bracket what must not touch memory management, such as the processing of an audio buffer. Leaving the outermost
/// level writes to the log when the thread called ZKMalloc, ZKRealloc or ZKFree within it.
void ZKEnterInterruptLevel();
void ZKLeaveInterruptLevel();

/// Orders two int32_t for sorting: -1, 0 or 1.
int32_t ZKCompareInt32(const void* a, const void* b);
