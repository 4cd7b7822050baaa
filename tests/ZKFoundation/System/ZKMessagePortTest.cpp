/*
 * Sends requests from clients to a named server port and compares the answers, within one process,
 * between two processes and from several threads. The fixture names the port and creates the
 * server, whose callback builds its answer from the request and the context. Its helper turns a
 * raised exception into the exception's name, so that answers and failures can be compared alike.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/Child.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

namespace {

// Given in seconds, and atomic because the callback may run on another thread than the test.
std::atomic<double> timeToAnswer = 0;

ZKData* answer(ZKMessagePort* port, ZKData* request) {
    const std::string text = bytesOf(request);
    if (text == "slow")
        ZKThread::sleepForSeconds(timeToAnswer);
    if (text == "raise")
        ZKRaiseExceptionWithName("ZKKeyValueCodingException");
    if (text == "empty")
        return nullptr;
    return dataOf(text + " for " + ZKCast<ZKString>(port->getContext())->getCString());
}

class ZKMessagePortTest : public testing::Test {
protected:
    ZKRef<ZKMessagePort> createServer(ZKString* context = "you"_zk) {
        return ZKMessagePort::createServerPort(name, answer, 16, 5, context);
    }
    std::string ask(ZKMessagePort* client, const std::string& text, double timeout = 30) {
        try {
            return bytesOf(client->sendMessage(dataOf(text), timeout));
        } catch (ZKException* exception) {
            return exception->getName()->getCString();
        }
    }

    // The pool must come before the name, which is created while the fixture's members are set up.
    ZKPoolScope pool;
    // The process id keeps test runs at the same time apart; the space, slash and umlaut check
    // that such characters are allowed.
    ZKRef<ZKString> name = ZKString::createWithFormat("Test of ports %i/ü", getpid());
};

TEST_F(ZKMessagePortTest, AnswersEachRequest) {
    EXPECT_EQ(ZKMessagePort::connectToPort(name), nullptr);
    const ZKRef<ZKMessagePort> server = createServer();
    const ZKRef<ZKMessagePort> client = ZKMessagePort::connectToPort(name);
    EXPECT_EQ(ask(client, "news"), "news for you");
    EXPECT_EQ(ask(client, "empty"), "(none)");
    // The oversized request arrives without its bytes, but is answered: "(none) for you" has 14
    // characters and fits into 16.
    EXPECT_EQ(ask(client, "longer than a port of this size can carry"), "(none) for you");
    // With " for you" the answer has 9 + 8 = 17 characters, one more than the 16 that fit.
    EXPECT_EQ(ask(client, "an answer"), "(none)") << "one that would be too long";
    EXPECT_EQ(ask(client, "more"), "more for you");
}

TEST_F(ZKMessagePortTest, ALateAnswerIsNotTakenForTheNext) {
    const ZKRef<ZKMessagePort> server = createServer();
    const ZKRef<ZKMessagePort> client = ZKMessagePort::connectToPort(name);
    timeToAnswer = 0.2;
    // The client gives up after 0.01 seconds, while the answer takes 0.2. It then arrives late and
    // must not be returned for "next".
    EXPECT_EQ(ask(client, "slow", 0.01), "ZKMessagePortTimeoutException");
    EXPECT_EQ(ask(client, "next"), "next for you");
}

TEST_F(ZKMessagePortTest, ANameHasOneServerAtATime) {
    ZKRef<ZKMessagePort> server = createServer();
    const ZKRef<ZKMessagePort> client = ZKMessagePort::connectToPort(name);
    EXPECT_EQ(createServer(), nullptr);
    server = nullptr;
    // The pool may still hold a reference to the server, which would keep the name taken.
    pool->drain();
    EXPECT_EQ(ask(client, "news", 0.01), "ZKMessagePortDisconnectException");
    server = createServer("me"_zk);
    // The client from before finds the new server under the same name without connecting again.
    EXPECT_EQ(ask(client, "news"), "news for me");
}

TEST_F(ZKMessagePortTest, ConnectsProcesses) {
    Child serving([&] {
        ZKPoolScope childPool;
        const ZKRef<ZKMessagePort> server = createServer();
        ZKThread::sleepForSeconds(100);
        return true;
    });
    ZKRef<ZKMessagePort> client;
    // The child needs some time to create its port, and until then connecting gives null.
    while (!client)
        client = ZKMessagePort::connectToPort(name);
    EXPECT_EQ(ask(client, "news"), "news for you");
    // A killed process cannot sign off, so the client has to notice by itself that the server has
    // gone.
    serving.kill();
    EXPECT_EQ(ask(client, "news", 0.01), "ZKMessagePortDisconnectException");
}

TEST_F(ZKMessagePortTest, ClientsTakeTurns) {
    const ZKRef<ZKMessagePort> server = createServer();
    std::vector<std::thread> threads;
    for (char letter = 'a'; letter < 'e'; ++letter)
        threads.emplace_back([=, this] {
            // Autorelease pools belong to a thread, so the fixture's pool does not serve this one.
            ZKPoolScope threadPool;
            const ZKRef<ZKMessagePort> client = ZKMessagePort::connectToPort(name);
            for (int i = 0; i < 100; ++i)
                EXPECT_EQ(ask(client, {letter}), std::string{letter} + " for you");
        });
    for (std::thread& thread : threads)
        thread.join();
}

} // namespace
