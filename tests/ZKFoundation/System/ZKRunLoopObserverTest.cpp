/*
 * Follows a ZKRunLoopObserver from registering to its end. The observer knows no run loop itself:
 * two hooks are told when it is added and removed, and here they keep the list registered. The
 * tests call fire() in place of the loop, and the delegate and the function note in called what
 * reached them.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Global because the hooks and the observer's function are lambdas without captures. The
// constructor empties both lists for each test.
std::vector<ZKRunLoopObserver*> registered;
std::vector<std::string> called;

class Delegate : public ZKObject, public ZKRunLoopObserverDelegate {
    ZK_OBJECT(Delegate, ZKObject)
public:
    void runLoopObserverDidFire(ZKRunLoopObserver* observer, int32_t order) override {
        called.push_back("delegate " + std::to_string(order));
    }
};
ZK_DESCRIBE(Delegate);

class ZKRunLoopObserverTest : public Test {
protected:
    ZKRunLoopObserverTest() {
        registered.clear();
        called.clear();
        // Both ways of being told are set, and each firing uses the delegate first and then the
        // function.
        observer->setDelegate(delegate);
        observer->setFunction(
            [](ZKRunLoopObserver* fired, int32_t order) { called.push_back("function " + std::to_string(order)); });
    }
    // The hooks outlast a test, and the last test needs them to be absent whatever ran before it.
    ~ZKRunLoopObserverTest() override { ZKSetRunLoopObserverHooks(nullptr, nullptr); }
    void installHooks() {
        ZKSetRunLoopObserverHooks([](ZKRunLoopObserver* added) { registered.push_back(added); },
                                  [](ZKRunLoopObserver* removed) { std::erase(registered, removed); });
    }

    ZKPoolScope pool;
    ZKRef<Delegate> delegate = ZKNew<Delegate>();
    ZKRef<ZKRunLoopObserver> observer = ZKNew<ZKRunLoopObserver>();
};

TEST_F(ZKRunLoopObserverTest, FiresUntilItIsUnregistered) {
    installHooks();
    observer->setOrder(4);
    observer->registerObserver();
    EXPECT_TRUE(observer->isRegistered());
    EXPECT_THAT(registered, ElementsAre(observer.get()));
    // The order is fixed while the observer is registered: the call throws and 4 remains.
    EXPECT_THROW(observer->setOrder(5), ZKException*);
    EXPECT_EQ(observer->getOrder(), 4);

    observer->fire(4);
    observer->fire(4);
    EXPECT_THAT(called, ElementsAre("delegate 4", "function 4", "delegate 4", "function 4"));

    observer->unregister();
    EXPECT_FALSE(observer->isRegistered());
    EXPECT_TRUE(registered.empty());
}

TEST_F(ZKRunLoopObserverTest, FiresOnceWhenItDoesNotRepeat) {
    installHooks();
    observer->setRepeats(false);
    observer->registerObserver();
    // The observer takes itself out after this one firing, through the same hook that unregister()
    // uses.
    observer->fire(0);
    EXPECT_FALSE(observer->isRegistered());
    EXPECT_TRUE(registered.empty());
    // Just the fixture's own reference is left, so firing and unregistering have not kept the
    // delegate.
    EXPECT_EQ(delegate->getRetainCount(), 1);
}

TEST_F(ZKRunLoopObserverTest, IsNotRegisteredBeforeThereIsARunLoop) {
    // Without hooks registering has no effect, but it does not throw.
    observer->registerObserver();
    EXPECT_FALSE(observer->isRegistered());
}

} // namespace
