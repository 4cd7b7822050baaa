/*
 * Four threads send their own number a hundred times each to one server that returns the request
 * unchanged. An answer that reached the wrong client would carry another number.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>
#include <thread>
#include <unistd.h>

namespace {

TEST(ZKMessagePort, ClientsTakeTurns) {
    ZKPoolScope pool;
    ZKString* name = ZKString::createWithFormat("Test of turns %i", getpid());
    const ZKRef<ZKMessagePort> server = ZKMessagePort::createServerPort(
        name, [](ZKMessagePort*, ZKData* request) { return request; }, 16, 5, nullptr);
    std::vector<std::thread> threads;
    for (int32_t number = 0; number < 4; ++number)
        threads.emplace_back([=] {
            ZKPoolScope threadPool;
            ZKMessagePort* client = ZKMessagePort::connectToPort(name);
            for (int i = 0; i < 100; ++i) {
                // A pool for each turn frees request and reply at once, instead of keeping a
                // hundred of each until the thread ends.
                ZKPoolScope turnPool;
                const ZKLockedBytes reply(client->sendMessage(ZKData::createWithBytes(&number, sizeof number), 60));
                EXPECT_EQ(*reinterpret_cast<int32_t*>(reply.data()), number);
            }
        });
    for (std::thread& thread : threads)
        thread.join();
}

} // namespace
