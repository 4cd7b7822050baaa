/*
 * Checks byte swapping, memory handles, the warnings about memory and the comparison for sorting.
 * Hooks and the interrupt level are state of the process or thread, so tests put them back or work
 * in a child. The sanitizer option above the tests makes impossible allocations answer null
 * instead of ending the run.
 */
#include "ZKFoundation/Runtime/ZKMemoryWarning.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/Child.h"

#include <algorithm>
#include <cstring>
#include <gtest/gtest.h>

/// Memory that isn't there is answered with null, as in the program, and ends no test.
extern "C" const char* __asan_default_options() { return "allocator_may_return_null=1"; }

namespace {

TEST(ZKMemory, SwapsWholeElementsOnly) {
    // The results show the element size of each kind: four bytes for 1 and 2, two for 3, eight for
    // 4. Bytes that fill no whole element stay as they are: kind 2 with 7 bytes turns "1234" round
    // and leaves "567". Unknown kinds and counts of zero or less change nothing.
    const struct {
        int32_t kind;
        int32_t byteCount;
        const char* result;
    } cases[] = {
        {1, 8, "43218765"}, {2, 7, "43215678"}, {3, 7, "21436578"}, {4, 8, "87654321"}, {4, 7, "12345678"},
        {3, 1, "12345678"}, {0, 8, "12345678"}, {5, 8, "12345678"}, {3, 0, "12345678"}, {1, -4, "12345678"},
    };
    for (const auto& each : cases) {
        // The leading space moves the digits one byte on, so that elements don't start at the
        // array's own alignment.
        char text[] = " 12345678";
        char* atOddAddress = text + 1;
        ZKSwapBytesArray(atOddAddress, each.byteCount, each.kind);
        EXPECT_STREQ(atOddAddress, each.result) << each.kind << " " << each.byteCount;
    }
}

TEST(ZKMemory, SwapsOneValueAndAnswersIt) {
    char text[] = "12345678";
    EXPECT_EQ(ZKSwapBytes16(text), text);
    EXPECT_STREQ(text, "21345678");
    // Turns round the four bytes from index 1: "1345" becomes "5431".
    ZKSwapBytes32(text + 1);
    EXPECT_STREQ(text, "25431678");
    ZKSwapBytes64(text);
    EXPECT_STREQ(text, "87613452");
}

TEST(ZKMemory, AHandleKeepsItsContentWhenItsSizeChanges) {
    ZKMemoryHandle* handle = ZKAllocateMemoryWithSize(4);
    std::memcpy(handle->data, "abcd", 4);
    // Growing may move the content, so data is read from the handle again afterwards.
    ZKMemorySetSize(handle, 100000);
    EXPECT_EQ(ZKMemoryGetSize(handle), 100000);
    EXPECT_EQ(std::memcmp(handle->data, "abcd", 4), 0);

    // Locks are counted: after two locks and one unlock the handle is still locked.
    ZKMemoryLock(handle);
    ZKMemoryLock(handle);
    ZKMemoryUnlock(handle);
    EXPECT_TRUE(ZKMemoryIsLocked(handle));
    ZKMemoryUnlock(handle);
    EXPECT_FALSE(ZKMemoryIsLocked(handle));
    ZKDisposeMemory(handle);
}

TEST(ZKMemory, MisuseIsAFatalErrorThatHarmsNothing) {
    // Static, because the hook can't capture; each child fills its own copy.
    static std::string message;
    const auto messageOf = [](void (*misuse)()) {
        // Fatal errors reach the hook once a process, so every misuse needs a new child.
        Child child([=] {
            ZKContinueAfterFatalErrors();
            ZKSetErrorHook([](const char* text) { message = text; });
            misuse();
            // A child can't hand back the text, so its exit code says which message came; 0 stands
            // for any other or none.
            _exit(message == "ZKMemoryHandle is nil."                                         ? 1
                  : message == "ZKAllocateMemoryWithSize(): size needs to be greater than 0." ? 2
                  : message == "ZKMemorySetSize(): size needs to be greater than 0."          ? 3
                                                                                              : 0);
            return true;
        });
        return child.wait();
    };
    EXPECT_EQ(messageOf([] { ZKMemoryLock(nullptr); }), 1);
    EXPECT_EQ(messageOf([] { ZKDisposeMemory(nullptr); }), 1);
    EXPECT_EQ(messageOf([] { ZKAllocateMemoryWithSize(0); }), 2);
    EXPECT_EQ(messageOf([] {
                  ZKMemoryHandle* handle = ZKAllocateMemoryWithSize(1);
                  ZKMemorySetSize(handle, -1);
                  ZKDisposeMemory(handle);
              }),
              3);
}

TEST(ZKMemory, TellsWhenTheAudioThreadManagesMemory) {
    testing::internal::CaptureStdout();
    // Were the level to fall below zero here, the two lines after the allocation would not bring
    // it back to where it started.
    ZKLeaveInterruptLevel(); // one too many changes nothing
    ZKFree(ZKMalloc(1));
    ZKEnterInterruptLevel();
    ZKLeaveInterruptLevel();
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");

    testing::internal::CaptureStdout();
    ZKEnterInterruptLevel();
    ZKEnterInterruptLevel();
    ZKFree(ZKMalloc(1));
    ZKLeaveInterruptLevel();
    ZKLeaveInterruptLevel();
    // The number is the depth of the nested calls. One allocation and one release give a single
    // line.
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "CAUTION: Memory was (de-)alloc'ed at interrupt level (2)\n");
}

TEST(ZKMemory, WarnsWhenThereIsNone) {
    static int warnings = 0;
    // Volatile, so the compiler can't know the size and judge or drop the calls on its account.
    static volatile size_t tooMuch = SIZE_MAX / 4;
    ZKSetMemoryWarningHook([] {
        ++warnings;
        // If this warned as well, the hook would call itself without end.
        EXPECT_EQ(ZKMalloc(tooMuch), nullptr); // which warns nobody
    });
    const ZKOwnedMemory memory(ZKMalloc(4));
    EXPECT_EQ(warnings, 0);
    EXPECT_EQ(ZKMalloc(tooMuch), nullptr);
    EXPECT_EQ(ZKRealloc(memory.get(), tooMuch), nullptr);
    // One warning comes from ZKMalloc and one from ZKRealloc; the failures inside the hook add
    // none.
    EXPECT_EQ(warnings, 2);

    ZKEnterInterruptLevel();
    EXPECT_EQ(ZKMalloc(tooMuch), nullptr);
    ZKLeaveInterruptLevel();
    // At interrupt level the allocation still answers null, but the hook isn't called.
    EXPECT_EQ(warnings, 2);
    ZKSetMemoryWarningHook(nullptr);
    EXPECT_EQ(ZKMalloc(tooMuch), nullptr);
}

TEST(ZKMemory, ComparesNumbersForSorting) {
    // The extremes catch a comparison by subtraction, which would overflow for INT32_MAX and -5.
    int32_t numbers[] = {3, INT32_MAX, -5, 3, INT32_MIN};
    std::qsort(numbers, std::size(numbers), sizeof *numbers, ZKCompareInt32);
    EXPECT_TRUE(std::ranges::is_sorted(numbers));
    // Sorted, the two equal threes stand at indices 2 and 3.
    EXPECT_EQ(ZKCompareInt32(&numbers[2], &numbers[3]), 0);
}

} // namespace
