/*
 * Checks how exceptions are raised, worded, logged and caught, and how ZKEnter keeps them from
 * leaving its block. Exceptions travel as pointers, and the handlers here never delete them. A
 * pool stands around each test that raises, outside the try block.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

namespace {

TEST(ZKException, ReachesTheInnermostHandlerFirst) {
    ZKPoolScope pool;
    ZKException* inner = nullptr;
    try {
        try {
            ZKRaiseException("ZKCodingException", "%@ is %i bytes short", "take.sar"_zk, 12);
        } catch (ZKException* exception) {
            inner = exception;
            // Rethrows the same pointer, which the outer handler compares with inner.
            throw;
        }
    } catch (ZKException* exception) {
        EXPECT_EQ(exception, inner);
        EXPECT_STREQ(exception->getName()->getCString(), "ZKCodingException");
        EXPECT_STREQ(exception->getReason()->getCString(), "take.sar is 12 bytes short");
    }
    // Without this the test would also pass if nothing had been raised, as the other checks stand
    // in a handler.
    EXPECT_TRUE(inner);
}

TEST(ZKException, OutlivesThePoolsThatItPasses) {
    ZKPoolScope pool;
    try {
        ZKPoolScope outer;
        ZKPoolScope inner;
        // Unwinding ends both inner pools before the handler runs, yet the exception and its
        // reason must still be there.
        ZKRaiseException("ZKTestException", "%s", std::string(100, 'x'));
    } catch (ZKException* exception) {
        // Another exception that comes and goes must not take the first one with it.
        try {
            ZKPoolScope other;
            ZKRaiseExceptionWithName("ZKOtherException");
        } catch (ZKException*) {
        }
        EXPECT_EQ(exception->getReason()->getLength(), 100);
    }
}

TEST(ZKException, NamesTheFailedAssertion) {
    ZKPoolScope pool;
    int32_t index = -1;
    int line = 0;
    try {
        // The assertion has to stay on the very next line, since the expected message contains its
        // number.
        line = __LINE__ + 1;
        ZKAssert(index >= 0);
        FAIL();
    } catch (ZKException* exception) {
        EXPECT_TRUE(exception->hasName("ZKAssertionException"));
        EXPECT_EQ(std::string(exception->getReason()->getCString()),
                  "Assertion failed in line " + std::to_string(line) + " of ZKExceptionTest.cpp: index >= 0.");
    }
}

TEST(ZKException, FindsTheFileNameInASourcePath) {
    // A separator counts only with something on both sides. So "a/b/" is cut after the first slash
    // and gives "b/", while "folder/" and "/file" stay whole.
    const std::pair<const char*, const char*> cases[] = {
        {"a/b/ZKList.cpp", "ZKList.cpp"},
        {"c:\\b\\ZKList.cpp", "ZKList.cpp"},
        {"ZKList.cpp", "ZKList.cpp"},
        {"folder/", "folder/"},
        {"/file", "/file"},
        {"a/b/", "b/"},
        {"/a", "/a"},
        {"", ""},
    };
    for (auto [path, name] : cases)
        EXPECT_STREQ(ZKGetSourceFileName(path), name) << path;
}

TEST(ZKException, IsLoggedUnlessCallersExpectIt) {
    ZKPoolScope pool;
    // Catches the exception itself, so what it returns is only the text printed while raising.
    auto logOf = [](const char* name) {
        testing::internal::CaptureStdout();
        try {
            ZKRaiseException(name, "because");
        } catch (ZKException*) {
        }
        return testing::internal::GetCapturedStdout();
    };
    EXPECT_EQ(logOf("ZKKeyValueCodingException"), "");
    EXPECT_EQ(logOf("ZKAssertionException"), "Realexception ZKAssertionException because\n");
}

// Holds a reference, because the name is checked after the handler has returned and the exception
// may be gone.
ZKRef<ZKString> reported;
int reportCount = 0;

TEST(ZKEntry, ReportsWhatNobodyCaughtAndLetsNothingOut) {
    ZKPoolScope pool;
    reportCount = 0;
    ZKSetUncaughtExceptionHandler([](ZKException* exception) {
        reported = exception->getName();
        ++reportCount;
    });
    bool wentOn = false;
    int result = ZKEnter([&] {
        ZKRef<ZKList> list = ZKNew<ZKList>();
        // The list has no such method, so invoke raises and the rest of the block is skipped.
        ZKMethodInvocation::createInvocation(list, "explode", "v")->invoke();
        wentOn = true;
        return 5;
    });
    // When the block doesn't finish, ZKEnter answers 0 instead of the block's 5.
    EXPECT_EQ(result, 0);
    EXPECT_FALSE(wentOn);
    EXPECT_EQ(reportCount, 1);
    EXPECT_STREQ(reported->getCString(), "ZKKeyValueCodingException");
    ZKEnter([] { throw 5; }); // as foreign code may do
    ZKSetUncaughtExceptionHandler(nullptr);
    // The thrown int reached the handler too, so that has to be given a ZKException even for
    // foreign types.
    EXPECT_EQ(reportCount, 2);
    EXPECT_EQ(ZKEnter([] { return 7; }), 7);
    // Releases the name here rather than when the process destroys its globals.
    reported = nullptr;
}

} // namespace
