/*
 * Serves small objects from blocks that the same thread has freed before, so that most of them
 * need neither the system nor a lock. Blocks lie in piles by rounded size: freeing puts a block on
 * top of its pile, allocating takes the top one. A thread's piles open with its first free of a
 * small block, and closeMemory empties them when the thread ends.
 */
#include "ZKFoundation/Runtime/ZKObjectMemory.h"

#include "Platform/Threads.h"

#include <cstdint>
#include <new>

// Sanitizers must see every object come and go.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)

void* ZKAllocateObject(size_t size) { return ::operator new(size); }

void ZKFreeObject(void* block, size_t size) noexcept { ::operator delete(block); }

#else

namespace {

struct FreeBlock {
    FreeBlock* next;
};

// The free blocks of one size.
struct Pile {
    FreeBlock* top;
    int32_t count;
};

constexpr size_t sizeStep = 16; // what the allocator aligns to
constexpr size_t pileCount = 12;
constexpr size_t greatestSize = sizeStep * pileCount;
constexpr int32_t greatestCount = 4096;

struct ThreadMemory {
    enum State : uint8_t { Unused, Open, Closed };

    Pile piles[pileCount];
    State state;
};
constinit thread_local ThreadMemory memory{};

void closeMemory(void*) {
    memory.state = ThreadMemory::Closed;
    for (Pile& pile : memory.piles)
        while (FreeBlock* block = pile.top) {
            pile.top = block->next;
            ::operator delete(block);
        }
}

// False on a thread that is ending: its last objects go straight to the system.
bool openMemory() {
    if (memory.state == ThreadMemory::Unused) {
        memory.state = ThreadMemory::Open;
        platform::atThreadExit(closeMemory, nullptr);
    }
    return memory.state == ThreadMemory::Open;
}

// Sizes 1 to 16 share pile 0, 17 to 32 pile 1, and 177 to 192 pile 11.
Pile& pileFor(size_t size) { return memory.piles[(size - 1) / sizeStep]; }

} // namespace

void* ZKAllocateObject(size_t size) {
    if (size > greatestSize)
        return ::operator new(size);
    Pile& pile = pileFor(size);
    if (FreeBlock* block = pile.top) {
        pile.top = block->next;
        --pile.count;
        return block;
    }
    // The block gets the full size of its pile, because it may come back for a larger object: 20
    // bytes become 32, enough for 17 to 32.
    return ::operator new((size + sizeStep - 1) / sizeStep * sizeStep);
}

void ZKFreeObject(void* block, size_t size) noexcept {
    if (size <= greatestSize && (memory.state == ThreadMemory::Open || openMemory())) {
        Pile& pile = pileFor(size);
        if (pile.count < greatestCount) {
            // The link to the next block lies in the freed block itself, so a pile needs no memory
            // of its own.
            pile.top = ::new (block) FreeBlock{pile.top};
            ++pile.count;
            return;
        }
    }
    ::operator delete(block);
}

#endif
