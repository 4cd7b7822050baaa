/*
 * Checks what a coder does with a call it does not support, which depends on the kind of call. The
 * calls without a key print a line and give back zero, false or null, so the caller goes on; the
 * keyed calls and the one for a root object raise a ZKCodingException.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Runtime/Raised.h"

#include <functional>
#include <gmock/gmock.h>

using namespace testing;

namespace {

TEST(ZKCoder, SaysWhatItCannotDo) {
    ZKPoolScope pool;
    ZKRef<ZKArchiver> archiver = ZKNew<ZKArchiver>();
    ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    ZKRef<ZKKeyValueArchiver> keyed = ZKNew<ZKKeyValueArchiver>();
    internal::CaptureStdout();
    archiver->encodeInt64(1);
    EXPECT_EQ(unarchiver->decodeInt64(), 0);
    EXPECT_FALSE(keyed->decodeBool());
    EXPECT_EQ(keyed->decodeBytesWithReturnedLength(nullptr), nullptr);
    EXPECT_EQ(keyed->getVersionForClassname("ZKList"_zk), 0);
    // One line per call, in call order, naming the class of the coder that was asked and not the
    // base class.
    EXPECT_EQ(internal::GetCapturedStdout(), "encodeInt64() not implemented by ZKArchiver\n"
                                             "decodeInt64() not implemented by ZKUnarchiver\n"
                                             "decodeBool() not implemented by ZKKeyValueArchiver\n"
                                             "decodeBytesWithReturnedLength() not implemented by ZKKeyValueArchiver\n"
                                             "getVersionForClassname() not implemented by ZKKeyValueArchiver\n");
}

TEST(ZKCoder, RaisesWhenItIsAskedForKeysItDoesNotHave) {
    ZKPoolScope pool;
    ZKRef<ZKArchiver> archiver = ZKNew<ZKArchiver>();
    ZKRef<ZKCoder> coder = ZKNew<ZKCoder>();
    const std::pair<std::function<void()>, std::string> cases[] = {
        {[&] { archiver->encodeBoolForKey(true, "key"_zk); }, "encodeBoolForKey() not implemented by ZKArchiver"},
        {[&] { archiver->hasObjectForKey("key"_zk); }, "hasObjectForKey() not implemented by ZKArchiver"},
        {[&] { coder->getRootObjectForData(nullptr); }, "getRootObjectForData() not implemented by ZKCoder"},
    };
    // Just the start is compared, so text behind the reason does not matter.
    for (const auto& [call, reason] : cases)
        EXPECT_THAT(raisedBy(call), StartsWith("ZKCodingException: " + reason));
}

} // namespace
