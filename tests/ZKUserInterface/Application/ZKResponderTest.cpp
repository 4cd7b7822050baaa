/*
 * Checks how actions, events and the question for the selected object travel along a chain of
 * responders, and where an action takes its name, title, tag and value from. The chain is two
 * sample responders that count what they perform, so the counts show who was reached. The last
 * test needs no chain: it gives one action several senders, one after the other, and looks at
 * whose answer counts.
 */
#include "ZKUserInterface/Application/ZKActionSender.h"
#include "tests/ZKUserInterface/Application/SampleResponders.h"

#include <gtest/gtest.h>

namespace {

/// Two responders, the second of which comes after the first.
class ZKResponderTest : public testing::Test {
protected:
    ZKResponderTest() { first->next = second; }

    // Declared first and so destroyed last, after the responders.
    ZKPoolScope pool;
    ZKRef<SampleResponder> first = ZKNew<SampleResponder>();
    ZKRef<SamplePanel> second = ZKNew<SamplePanel>();
};

TEST_F(ZKResponderTest, AnActionEndsWithTheFirstThatKnowsIt) {
    first->performAction(ZKAction::actionWithName("play"_zk));
    EXPECT_EQ(first->playCount, 1);
    EXPECT_EQ(second->playCount, 0);
    for (int time = 1; time <= 2; ++time) { // the second time the first one is known not to have it
        first->performAction(ZKAction::actionWithName("open"_zk));
        EXPECT_EQ(second->openCount, time);
    }
    // An unknown name and an action without any name both run off the end of the chain, and
    // neither may raise.
    first->performAction(ZKAction::actionWithName("nobodyKnowsThis"_zk));
    first->performAction(ZKNew<ZKAction>());
}

// Both responders count the first "fail", as the exception of the first does not keep the action
// from the second. When the same name comes again, the first is passed over and its count stays 1.
TEST_F(ZKResponderTest, AnActionThatRaisesGoesOnAndNeverComesBack) {
    first->performAction(ZKAction::actionWithName("fail"_zk));
    EXPECT_EQ(first->failCount, 1);
    EXPECT_EQ(second->failCount, 1);
    first->performAction(ZKAction::actionWithName("fail"_zk));
    EXPECT_EQ(first->failCount, 1);
}

/// Lets its owner go, and so itself, while it works.
class ShortLivedResponder : public ZKResponder {
public:
    explicit ShortLivedResponder(ZKRef<ZKResponder>& owner) : _owner(&owner) {}
    void performAction(ZKAction*) override { leave(); }
    void handleEvent(ZKEvent*) override { leave(); }

private:
    // Clearing the owner may drop the last reference to this object, yet the next line still
    // writes to a member. It works if whoever called performAction or handleEvent holds a
    // reference until the call returns.
    void leave() {
        *_owner = nullptr;
        _owner = nullptr; // in memory that must still be ours
    }
    ZKRef<ZKResponder>* _owner;
};

TEST_F(ZKResponderTest, TheNextResponderMayGoWhileItWorks) {
    ZKRef<ZKResponder> last;
    const auto replaceLast = [&] {
        // The new object gets the address of the very variable that will own it, so that it can
        // empty it later.
        last = ZKNew<ShortLivedResponder>(last);
        first->next = last;
    };
    replaceLast();
    first->performAction(ZKAction::actionWithName("open"_zk));
    EXPECT_FALSE(last);
    replaceLast();
    // The first responder hands the event on as it is, and the last one does not look at it, so
    // null will do.
    first->handleEvent(nullptr);
    EXPECT_FALSE(last);
}

TEST_F(ZKResponderTest, EitherFormOfTheSelectionGivesTheOther) {
    const auto object = ZKNew<ZKObject>();
    const auto other = ZKNew<ZKObject>();
    EXPECT_FALSE(first->getSelectedObject());
    // The second responder's selection is set too, so that it has an answer when the first has no
    // single object.
    second->selection = ZKList::createWithObjects(other);
    first->selection = ZKList::createWithObjects(object);
    EXPECT_EQ(first->getSelectedObject(), object);
    first->selection->addObject(other); // two are no single one: the next responder is asked
    EXPECT_EQ(first->getSelectedObject(), other);
}

// -- What an action says of its sender

class SampleSender : public ZKObject, public ZKActionSender {
public:
    SampleSender(const char* name, int32_t tag, const char* title) : _name(name), _tag(tag), _title(title) {}
    ZKString* getActionName() override { return _name ? ZKString::createWithCString(_name) : nullptr; }
    int32_t getTag() override { return _tag; }
    // Ten times the tag, so a value also tells which sender it came from: 20 is the sender with
    // tag 2.
    int32_t getIntValue() override { return _tag * 10; }
    ZKString* getTitle() override { return ZKString::createWithCString(_title); }

private:
    const char* _name;
    int32_t _tag;
    const char* _title;
};

TEST(ZKAction, AsksItsSendersInTurn) {
    ZKPoolScope pool;
    const auto action = ZKNew<ZKAction>();
    EXPECT_FALSE(action->getName());
    EXPECT_FALSE(action->getTitle());
    EXPECT_EQ(action->getTag(), 0);

    const auto item = ZKNew<SampleSender>("open", 1, "Open...");
    const auto button = ZKNew<SampleSender>("press", 2, "Files");
    const auto matrix = ZKNew<SampleSender>(nullptr, 3, "");
    action->setMenuItem(reinterpret_cast<ZKMenuItem*>(item.get()));
    EXPECT_EQ(action->getTag(), 1);
    // The item itself would answer 10. A menu item gives the action its name and tag but no value.
    EXPECT_EQ(action->getIntValue(), 0);
    action->setControl(reinterpret_cast<ZKControl*>(button.get()));
    // With both set, the name still comes from the menu item, while title, tag and value now come
    // from the control.
    EXPECT_TRUE(action->getName()->isEqual("open"_zk));
    EXPECT_TRUE(action->getTitle()->isEqual("Files"_zk));
    EXPECT_EQ(action->getTag(), 2);
    EXPECT_EQ(action->getIntValue(), 20);
    action->setMatrixController(reinterpret_cast<ZKMatrixController*>(matrix.get()));
    // The matrix has no name to give, so "open" stays, but its value of 30 goes before the
    // control's 20.
    EXPECT_TRUE(action->getName()->isEqual("open"_zk));
    EXPECT_EQ(action->getIntValue(), 30);
    // A name set on the action itself goes before those of all senders.
    action->setName("save"_zk);
    EXPECT_TRUE(action->getName()->isEqual("save"_zk));
}

} // namespace
