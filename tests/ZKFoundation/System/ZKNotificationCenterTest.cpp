/*
 * Adds listeners to a notification centre, posts to them at once or through the queue, and
 * compares the list of names they leave behind. The fixture owns the centre, the usual sender and
 * that list, to which its listeners write. A listener can also run a reaction while it is being
 * called, which lets the tests add, remove, free, post or raise in the middle of a delivery.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <functional>
#include <gmock/gmock.h>

using namespace testing;

namespace {

// Notes who is called, and does something then.
class Listener : public ZKObject {
    ZK_OBJECT(Listener, ZKObject)
public:
    // The name and the notification are noted before the reaction runs, so they are there even if
    // the reaction raises.
    void handleNotification(ZKNotification* notification) override {
        log->push_back(name);
        received = notification;
        if (reaction)
            reaction();
    }

    std::string name;
    std::vector<std::string>* log = nullptr;
    std::function<void()> reaction;
    ZKRef<ZKNotification> received;
};
ZK_DESCRIBE(Listener);

class ZKNotificationCenterTest : public Test {
protected:
    // A null sender means that the listener hears everyone. The caller must keep the returned
    // reference, because the centre doesn't keep its observers alive.
    ZKRef<Listener> listener(const std::string& name, ZKObject* observedSender = nullptr) {
        const auto listener = ZKNew<Listener>();
        listener->name = name;
        listener->log = &called;
        center->addObserver(listener, "Changed"_zk, observedSender);
        return listener;
    }
    void post() { center->postNotification("Changed"_zk, sender, nullptr, ZKPostNow); }

    // Declared first and therefore destroyed last, so that a pool is still in place when the other
    // members let go of their objects.
    ZKPoolScope pool;
    ZKRef<ZKNotificationCenter> center = ZKNew<ZKNotificationCenter>();
    ZKRef<ZKObject> sender = ZKNew<ZKObject>();
    std::vector<std::string> called;
};

TEST_F(ZKNotificationCenterTest, CallsMatchingObserversTheLastAddedFirst) {
    const auto other = ZKNew<ZKObject>();
    const auto forAny = listener("any");
    const auto forSender = listener("sender", sender);
    const auto forOther = listener("other", other);
    center->addObserver(forAny, "Closed"_zk, nullptr);
    // This name is created separately from the literal, and has to match it by its text.
    center->addObserver(forAny, ZKString::createWithCString("Changed"), nullptr);

    const auto info = ZKNew<ZKDictionary>();
    center->postNotification("Changed"_zk, sender, info, ZKPostNow);
    // From the last added to the first: the second registration of "any" for this name, then
    // "sender", then the first of "any". The one for "Closed" and the one for another sender are
    // passed over.
    EXPECT_THAT(called, ElementsAre("any", "sender", "any"));
    EXPECT_EQ(forSender->received->getSender(), sender);
    EXPECT_EQ(forSender->received->getUserInfo(), info);
    EXPECT_TRUE(forSender->received->getName()->isEqual("Changed"_zk));
}

TEST_F(ZKNotificationCenterTest, RemovesWhatMatches) {
    // The listener is registered twice, for any sender and for this one. The result is how many of
    // the two registrations are left after the removal.
    const auto removeAndPost = [&](ZKString* name, ZKObject* ofSender) {
        const auto first = listener("any");
        center->addObserver(first, "Changed"_zk, sender);
        center->removeObserver(first, name, ofSender);
        called.clear();
        post();
        return called.size();
    };
    EXPECT_EQ(removeAndPost(nullptr, nullptr), 0U);
    // Null matches anything here, so the registration for the particular sender goes as well.
    EXPECT_EQ(removeAndPost("Changed"_zk, nullptr), 0U);
    // Naming the sender removes only the registration made for it, and the one for any sender
    // still answers.
    EXPECT_EQ(removeAndPost("Changed"_zk, sender), 1U);
    EXPECT_EQ(removeAndPost("Closed"_zk, nullptr), 2U);
}

TEST_F(ZKNotificationCenterTest, ObserversComeAndGoWhileANotificationIsOnItsWay) {
    const auto last = listener("last");
    const auto removed = listener("removed");
    const auto first = listener("first");
    ZKRef<Listener> late;
    // As the last one added, this listener is called first and changes the list while the others
    // are still waiting. The removed one must be skipped, and the new one has to wait for the next
    // post.
    first->reaction = [&] {
        center->removeObserver(first);
        center->removeObserver(removed);
        late = listener("late");
    };
    post();
    EXPECT_THAT(called, ElementsAre("first", "last"));
    called.clear();
    post();
    EXPECT_THAT(called, ElementsAre("late", "last"));
}

TEST_F(ZKNotificationCenterTest, AnObserverThatRemovesAnEarlierOneIsNotCalledAgain) {
    const auto earlier = listener("earlier");
    const auto removing = listener("removing");
    const auto afterwards = listener("afterwards");
    // The earlier observer is still waiting when it is removed. Taking it out moves the later
    // entries, and a delivery that lost its place would call this listener twice.
    removing->reaction = [&] { center->removeObserver(earlier); };
    post();
    EXPECT_THAT(called, ElementsAre("afterwards", "removing"));
}

TEST_F(ZKNotificationCenterTest, ForgetsObjectsThatHaveGone) {
    auto gone = listener("gone");
    auto goesMeanwhile = listener("goes meanwhile");
    // Nothing holds this sender beyond the statement, so the registration outlives it. It must not
    // turn into one for any sender.
    auto onlyForGoneSender = listener("only for a sender that has gone", ZKNew<ZKObject>());
    const auto staying = listener("staying");
    // The last added is called first, so the other listener disappears before its turn comes.
    staying->reaction = [&] { goesMeanwhile = nullptr; };
    gone = nullptr;
    post();
    EXPECT_THAT(called, ElementsAre("staying"));

    center->removeObserver(staying);
    center->postNotification("Changed"_zk, sender);
    EXPECT_FALSE(center->hasQueuedNotifications()) << "nobody is left who could hear it";
}

TEST_F(ZKNotificationCenterTest, AHandlerThatRaisesLeavesTheCentreInOrder) {
    const auto raising = listener("raising");
    raising->reaction = [&] {
        // It removes itself before raising, so the second post finds nobody. That post must still
        // work although the first was cut short, and the list keeps its single entry.
        center->removeObserver(raising);
        ZKRaiseExceptionWithName("ZKKeyValueCodingException");
    };
    EXPECT_THROW(post(), ZKException*);
    post();
    EXPECT_THAT(called, ElementsAre("raising"));
}

TEST_F(ZKNotificationCenterTest, QueuedNotificationsReplaceEqualOnes) {
    const auto other = ZKNew<ZKObject>();
    const auto any = listener("any");
    // The mask says what makes two notifications equal: with 3 both name and sender have to agree,
    // with 1 the name is enough. With 0 or 2 both notifications stay in the queue.
    const auto countAfterPostingFrom = [&](ZKObject* secondSender, int32_t mask) {
        center->postNotification("Changed"_zk, sender, nullptr, ZKPostWhenIdle, mask);
        center->postNotification("Changed"_zk, secondSender, nullptr, ZKPostWhenIdle, mask);
        called.clear();
        center->fireQueuedNotifications();
        // Where two become one, it is the later that remains, as its sender shows.
        EXPECT_EQ(any->received->getSender(), secondSender);
        return called.size();
    };
    EXPECT_EQ(countAfterPostingFrom(sender, 3), 1U);
    EXPECT_EQ(countAfterPostingFrom(other, 3), 2U);
    EXPECT_EQ(countAfterPostingFrom(other, 1), 1U);
    EXPECT_EQ(countAfterPostingFrom(sender, 0), 2U);
    EXPECT_EQ(countAfterPostingFrom(sender, 2), 2U);
}

TEST_F(ZKNotificationCenterTest, FiresWhatIsQueuedMeanwhile) {
    const auto any = listener("any");
    // The first and second call each queue another notification and the third doesn't, so a single
    // firing makes three calls and leaves the queue empty.
    any->reaction = [&] {
        if (called.size() < 3)
            center->postNotification("Changed"_zk, sender);
    };
    center->postNotification("Changed"_zk, sender);
    EXPECT_TRUE(called.empty());
    center->fireQueuedNotifications();
    EXPECT_EQ(called.size(), 3U);
    EXPECT_FALSE(center->hasQueuedNotifications());
}

// Says goodbye, at once and at idle time.
class Farewell : public ZKObject {
    ZK_OBJECT(Farewell, ZKObject)
public:
    // Runs while the object is being taken apart, so the queued notification would outlast its
    // sender.
    void releaseObjects() override {
        if (!center)
            return;
        center->postNotification("Changed"_zk, this, nullptr, ZKPostNow);
        center->postNotification("Changed"_zk, this);
    }
    ZKNotificationCenter* center = nullptr;
};
ZK_DESCRIBE(Farewell);

TEST_F(ZKNotificationCenterTest, WhoIsGoingIsHeardAtOnceOnly) {
    const auto any = listener("any");
    auto farewell = ZKNew<Farewell>();
    farewell->center = center;
    // This is the last reference, so both notifications are posted here. Only the immediate one is
    // heard, as the other has lost its sender by the time the queue is fired.
    farewell = nullptr;
    center->fireQueuedNotifications();
    EXPECT_THAT(called, ElementsAre("any"));
    // The listener still has the notification, but that has not kept the sender alive and now
    // gives null.
    EXPECT_EQ(any->received->getSender(), nullptr);
}

TEST_F(ZKNotificationCenterTest, LogsWhatItCannotPost) {
    const auto any = listener("any");
    const auto logOf = [](auto work) {
        internal::CaptureStdout();
        work();
        return internal::GetCapturedStdout();
    };
    EXPECT_EQ(logOf([&] { center->postNotification(nullptr, sender); }),
              "ZKNotificationCenter: Cannot post notification with notificationName == 0\n");
    EXPECT_EQ(logOf([&] { center->postNotification("Changed"_zk, nullptr); }),
              "ZKNotificationCenter: Cannot post notification with sender == 0\n");
    EXPECT_EQ(logOf([&] { center->postNotification("Changed"_zk, sender, nullptr, ZKPostASAP); }),
              "postNotification(..., ZKPostASAP) is obsolete. Use ZKNotificationCenter::getDistributedCenter()\n");
    EXPECT_EQ(logOf([&] { ZKNotificationCenter::getDistributedCenter()->postNotification("Changed"_zk, sender); }),
              "Cannot create notification event.\n");
    // 17 is none of the posting styles used above, and the notification is neither delivered nor
    // queued.
    center->postNotification("Changed"_zk, sender, nullptr, 17);
    EXPECT_TRUE(called.empty());
    EXPECT_FALSE(center->hasQueuedNotifications());
}

TEST_F(ZKNotificationCenterTest, DescribesItselfAndItsNotifications) {
    // Without a listener the notification would not be queued, and the description would have
    // nothing to count.
    const auto any = listener("any");
    center->postNotification("Changed"_zk, sender);
    EXPECT_STREQ(center->getObjectDescription()->getCString(), "NotificationCenter (1 notifications left)");

    const auto notification = ZKNew<ZKNotification>();
    // The name is simply left out when it is missing, hence the space at the start, while sender
    // and information have words to replace them.
    EXPECT_STREQ(notification->getObjectDescription()->getCString(), " from anyone with no special information");
    notification->setName("Changed"_zk);
    notification->setSender("me"_zk);
    notification->setUserInfo("this"_zk);
    EXPECT_STREQ(notification->getObjectDescription()->getCString(), "Changed from me with this");
}

} // namespace
