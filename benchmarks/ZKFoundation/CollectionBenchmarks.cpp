#include "ZKFoundation/ZKFoundation.h"
#include "benchmarks/Support/Comparison.h"

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

namespace {

struct Peer {
    virtual ~Peer() = default;
    int32_t value = 0;
};

// Keys as programs have them: with a beginning in common.
std::string makeKey(int32_t number) { return "preference." + std::to_string(number * 7919); }

} // namespace

ZK_COMPARE("look up 1000 strings in a dictionary", 1.5) {
    ZKPoolScope pool;
    ZKRef<ZKDictionary> dictionary = ZKNew<ZKDictionary>();
    dictionary->setUsesHashIndex(true);
    std::unordered_map<std::string, std::shared_ptr<Peer>> map;
    ZKRef<ZKList> keys = ZKNew<ZKList>();
    std::vector<std::string> peerKeys;
    for (int32_t number = 0; number < 1000; ++number) {
        const std::string key = makeKey(number);
        dictionary->setObjectForKey(ZKNumber::createWithInt(number), ZKString::createWithCString(key.c_str()));
        map[key] = std::make_shared<Peer>();
        // Callers bring keys of their own, which are only equal.
        keys->addObject(ZKString::createWithCString(key.c_str()));
        peerKeys.push_back(key);
    }
    compare(
        [&] {
            size_t found = 0;
            for (ZKObject* key : *keys)
                found += dictionary->getObjectForKey(key) != nullptr;
            return found;
        },
        [&] {
            size_t found = 0;
            for (const std::string& key : peerKeys)
                found += map.find(key)->second != nullptr;
            return found;
        });
}

ZK_COMPARE("walk a list of 10,000", 1.2) {
    ZKPoolScope pool;
    ZKRef<ZKList> list = ZKNew<ZKList>();
    std::vector<std::shared_ptr<Peer>> peers;
    for (int32_t number = 0; number < 10000; ++number) {
        list->addObject(ZKNumber::createWithInt(number));
        peers.push_back(std::make_shared<Peer>());
    }
    compare(
        [&] {
            int64_t sum = 0;
            for (ZKObject* object : *list)
                sum += object->getRetainCount();
            return sum;
        },
        [&] {
            int64_t sum = 0;
            for (const std::shared_ptr<Peer>& peer : peers)
                sum += peer->value;
            return sum;
        });
}
