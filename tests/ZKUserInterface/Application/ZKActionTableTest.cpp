/*
 * Checks a table that maps action names to functions, conditions and undo titles. A Jukebox asks
 * its table first and hands what that does not settle to the base class, which passes it on to the
 * Cellar. Both keep a log, so a test can read who has acted and in which order.
 */
#include "ZKUserInterface/Application/ZKActionTable.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKResponder.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Whoever comes next: everything is enabled there.
class Cellar : public ZKResponder {
public:
    void performAction(ZKAction* action) override { log += action->getName()->getUTF8String() + "; "; }
    bool validateAction(ZKString*) override { return true; }
    std::string log;
};

class Jukebox : public ZKResponder {
public:
    ZKResponder* getNextResponder() override { return cellar; }
    void performAction(ZKAction* action) override {
        if (!getActions().perform(this, action))
            ZKResponder::performAction(action);
    }
    bool validateAction(ZKString* name) override {
        // An empty optional means that the table has no answer, which is not the same as false:
        // false disables the action here, though the Cellar would enable it.
        const std::optional<bool> isEnabled = getActions().isEnabled(this, name);
        return isEnabled ? *isEnabled : ZKResponder::validateAction(name);
    }
    // The table calls this after an action that has a title and did not return false.
    void finishUndoStep(const char* title) { log += std::string("(") + title + ") "; }

    int coinCount = 0;
    std::string log;
    ZKRef<Cellar> cellar = ZKNew<Cellar>();

private:
    static const ZKActionTable<Jukebox>& getActions() {
        static const ZKActionTable<Jukebox> playing = {
            {"play", &Jukebox::play, &Jukebox::hasCoins, "Playing"},
            {"stop", [](Jukebox& self) { self.log += "stop "; }},
            {"skip", [](Jukebox&) { return false; }, nullptr, "Skipping"}, // there is no other song
            {"refill", nullptr, [](Jukebox&) { return false; }},
        };
        static const ZKActionTable<Jukebox> paying = {
            {"pay", [](Jukebox& self) { ++self.coinCount; }, ZKAlways},
        };
        // Refers to the two tables by address; all three are static, so the addresses stay valid.
        static const ZKActionTable<Jukebox> all = {&playing, &paying};
        return all;
    }
    bool hasCoins() const { return coinCount > 0; }
    void play(ZKAction* action) { log += "play " + std::to_string(action->getTag()) + ' '; }
};

class ZKActionTableTest : public Test {
protected:
    void perform(ZKString* name) { jukebox->performAction(ZKAction::actionWithName(name)); }

    ZKPoolScope pool;
    ZKRef<Jukebox> jukebox = ZKNew<Jukebox>();
};

TEST_F(ZKActionTableTest, PerformsWhatItListsAndNamesWhatHasChanged) {
    // Paying comes first, so that there is a coin when play is performed. Skip returns false and
    // leaves no title, while refill has no function and dance no entry, so both end up in the
    // Cellar.
    for (ZKString* name : {"pay"_zk, "play"_zk, "skip"_zk, "stop"_zk, "refill"_zk, "dance"_zk})
        perform(name);
    EXPECT_EQ(jukebox->coinCount, 1);
    EXPECT_EQ(jukebox->log, "play 0 (Playing) stop ");
    EXPECT_EQ(jukebox->cellar->log, "refill; dance; ");
}

TEST_F(ZKActionTableTest, SaysWhenAnActionIsEnabledOrLeavesItToTheNextResponder) {
    EXPECT_FALSE(jukebox->validateAction("play"_zk));
    EXPECT_FALSE(jukebox->validateAction("refill"_zk));
    for (ZKString* name : {"pay"_zk, "stop"_zk, "dance"_zk})
        EXPECT_TRUE(jukebox->validateAction(name)) << name->getUTF8String();
    perform("pay"_zk);
    EXPECT_TRUE(jukebox->validateAction("play"_zk));
}

} // namespace
