#include "ZKFoundation/ZKFoundation.h"
#include "benchmarks/Support/Comparison.h"

#include <memory>
#include <thread>

namespace {

class Small : public ZKObject {
    ZK_OBJECT(Small, ZKObject)
public:
    int64_t value = 0;
};
ZK_DESCRIBE(Small);

struct Peer {
    virtual ~Peer() = default;
    int64_t value = 0;
};

// The peer counts without locked operations until a program has started a thread.
void becomeThreaded() {
    std::thread([] {}).join();
}

} // namespace

ZK_COMPARE("retain and release", 1.0) {
    becomeThreaded();
    const ZKRef<Small> object = ZKNew<Small>();
    const auto peer = std::make_shared<Peer>();
    compare(
        [&] {
            object->retain();
            benchmark::DoNotOptimize(object.get());
            object->release();
        },
        [&] {
            const std::shared_ptr<Peer> copy = peer;
            benchmark::DoNotOptimize(copy.get());
        });
}

ZK_COMPARE("create, autorelease and drain 1000 objects", 2.5) {
    becomeThreaded();
    const ZKPoolScope pool;
    compare(
        [&] {
            for (int i = 0; i < 1000; ++i)
                ZKNew<Small>().autorelease();
            pool->drain();
        },
        [&] {
            for (int i = 0; i < 1000; ++i)
                benchmark::DoNotOptimize(std::make_shared<Peer>().get());
        });
}
