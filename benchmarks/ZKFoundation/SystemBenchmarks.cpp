#include "ZKFoundation/ZKFoundation.h"
#include "benchmarks/Support/Comparison.h"

#include <functional>
#include <vector>

namespace {

class Listener : public ZKObject {
    ZK_OBJECT(Listener, ZKObject)
public:
    void handleNotification(ZKNotification* notification) override { sum += notification->getSender() != nullptr; }
    int64_t sum = 0;
};
ZK_DESCRIBE(Listener);

} // namespace

ZK_COMPARE("post to 10 observers at once", 5.0) {
    ZKPoolScope pool;
    const auto center = ZKNew<ZKNotificationCenter>();
    const auto sender = ZKNew<ZKObject>();
    std::vector<ZKRef<Listener>> listeners(10);
    std::vector<std::function<void(ZKObject*)>> functions;
    for (ZKRef<Listener>& listener : listeners) {
        listener = ZKNew<Listener>();
        center->addObserver(listener, "Changed"_zk);
        functions.emplace_back([target = listener.get()](ZKObject* from) { target->sum += from != nullptr; });
    }
    compare([&] { center->postNotification("Changed"_zk, sender, nullptr, ZKPostNow); },
            [&] {
                for (const auto& function : functions)
                    function(sender);
            });
}
