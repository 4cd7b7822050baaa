/*
 * Sends texts between the two ends of a ZKProcessBridge, a host and its clients, which find each
 * other by a key. A client sends a request, the host receives it and answers, and the client's
 * receive() ends the exchange whether or not an answer came. Both calls return a number of bytes,
 * and 0 when nothing was carried.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/Child.h"

#include <gtest/gtest.h>
#include <memory>

namespace {

class ZKProcessBridgeTest : public testing::Test {
protected:
    static std::string receive(ZKProcessBridge& bridge, int32_t timeout = 0) {
        // receive() is not told the size of the buffer, so it must have room for maximumLength
        // bytes before it is cut to what arrived.
        std::string buffer(ZKProcessBridge::maximumLength, ' ');
        buffer.resize(static_cast<size_t>(bridge.receive(buffer.data(), timeout)));
        return buffer;
    }
    static int32_t send(ZKProcessBridge& bridge, const std::string& text) {
        return bridge.send(text.data(), static_cast<int32_t>(text.size()));
    }

    // The process id keeps test programs that run at the same time from meeting on one bridge.
    const uint32_t key = static_cast<uint32_t>(getpid());
    // Held by pointer so that a test can end the host and start another while the client lives on.
    std::unique_ptr<ZKProcessBridge> host = std::make_unique<ZKProcessBridge>(true, key);
    ZKProcessBridge client{false, key};
};

TEST_F(ZKProcessBridgeTest, CarriesRequestsAndAnswers) {
    EXPECT_EQ(receive(*host), "");
    EXPECT_EQ(send(client, "request"), 7);
    EXPECT_EQ(receive(*host), "request");
    EXPECT_EQ(send(*host, "answer"), 6);
    EXPECT_EQ(receive(client), "answer");

    const std::string longest(ZKProcessBridge::maximumLength, 'x');
    // One byte too many is refused as a whole and not cut off.
    EXPECT_EQ(send(client, longest + "x"), 0);
    EXPECT_EQ(send(client, longest), ZKProcessBridge::maximumLength);
    EXPECT_EQ(receive(*host), longest);
    EXPECT_EQ(send(*host, ""), 0);
    EXPECT_EQ(receive(client), "");
}

TEST_F(ZKProcessBridgeTest, ALateAnswerIsNotTakenForTheNext) {
    send(client, "first");
    EXPECT_EQ(receive(*host), "first");
    // With a timeout of 0 the client gives up at once, which frees it to send again.
    EXPECT_EQ(receive(client), "");
    send(client, "second");
    // The host still answers "first", but "second" is already waiting. The answer is refused, or
    // the client would take it for the reply to its new request.
    EXPECT_EQ(send(*host, "too late"), 0);
    EXPECT_EQ(receive(*host), "second");
    EXPECT_EQ(send(*host, "in time"), 7);
    EXPECT_EQ(receive(client), "in time");
}

TEST_F(ZKProcessBridgeTest, AClientKeepsOthersWaitingUntilItHasItsAnswer) {
    const auto otherClientSends = [&] {
        Child other([&] {
            ZKProcessBridge bridge(false, key);
            return send(bridge, "other") == 5;
        });
        return other.succeeds();
    };
    send(client, "request");
    EXPECT_FALSE(otherClientSends());
    // No answer has come, but asking for it ends the client's turn, and the other process can
    // send.
    receive(client);
    EXPECT_TRUE(otherClientSends());
}

TEST_F(ZKProcessBridgeTest, ASecondHostLeavesTheFirstAlone) {
    ZKProcessBridge second(true, key);
    EXPECT_FALSE(second.connect());
    send(client, "request");
    EXPECT_EQ(receive(second), "");
    EXPECT_EQ(receive(*host), "request");
}

TEST_F(ZKProcessBridgeTest, AClientFindsTheNextHost) {
    send(client, "request");
    host = nullptr;
    EXPECT_FALSE(ZKProcessBridge::isHostRunning(key));
    // Without a host a request fails with 0, and the same client object connects again once there
    // is a new one.
    EXPECT_EQ(send(client, "request"), 0);
    EXPECT_EQ(receive(client), "");
    host = std::make_unique<ZKProcessBridge>(true, key);
    EXPECT_TRUE(ZKProcessBridge::isHostRunning(key));
    EXPECT_EQ(send(client, "again"), 5);
    EXPECT_EQ(receive(*host), "again");
}

} // namespace
