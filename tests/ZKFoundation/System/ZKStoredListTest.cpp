/*
 * Lets several programs share one stored list without undoing each other's changes. Each Program
 * reads the list once, edits its own copy and passes the whole copy to ZKStoredList::write(),
 * which carries only that program's changes over into what is stored. getStored() then reads the
 * list with a new ZKStoredList, as the next program would. An optional Identify function tells
 * which entries are the same.
 */
#include "ZKFoundation/System/ZKStoredList.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <cstdlib>
#include <gmock/gmock.h>

using namespace testing;

namespace {

/// An effect, say, of which a program knows whether it is switched on.
class SampleEffect : public ZKObject {
    ZK_OBJECT(SampleEffect, ZKObject)
public:
    // The values carry no keys, so initWithCoder() has to read them in the same order, name before
    // state.
    void encodeWithCoder(ZKCoder* coder) override {
        coder->encodeObject(name);
        coder->encodeObject(state);
    }
    void initWithCoder(ZKCoder* coder) override {
        name = coder->decodeObjectOfKind<ZKString>();
        state = coder->decodeObjectOfKind<ZKString>();
    }

    ZKRef<ZKString> name;
    ZKRef<ZKString> state = ""_zk;
};
ZK_DESCRIBE(SampleEffect);

std::string getName(ZKObject* effect) { return textOf(static_cast<SampleEffect*>(effect)->name); }

/// One of the programs that are open, with what it knows.
class Program {
public:
    explicit Program(ZKStoredList::Identify identify) : _stored("Effects"_zk, identify) {
        // read() gives null when nothing is stored, and then the empty list made with the member
        // stays in use.
        if (ZKList* read = _stored.read())
            _effects = read;
    }
    void add(ZKString* name) {
        const ZKRef<SampleEffect> effect = ZKNew<SampleEffect>();
        effect->name = name;
        _effects->addObject(effect);
        _stored.write(_effects);
    }
    void remove(int32_t index) {
        _effects->removeObjectAtIndex(index);
        _stored.write(_effects);
    }
    void change(int32_t index, ZKString* state) {
        // The effect is changed in place and the list still holds the same object, so write() has
        // to find the change by looking at the contents.
        _effects->getObjectAtIndex<SampleEffect>(index)->state = state;
        _stored.write(_effects);
    }

private:
    ZKStoredList _stored;
    ZKRef<ZKList> _effects = ZKNew<ZKList>();
};

class ZKStoredListTest : public Test {
protected:
    ZKStoredListTest() {
        setenv("ORVO_SETTINGS_FOLDER", folder.path().c_str(), 1);
        ZKPreferences::setRegistryPath("HKEY_CURRENT_USER\\Software\\StoredListTest"_zk);
        // The shared preferences outlive a test, so an earlier list could still be in their
        // memory.
        ZKPreferences::getDefaultPreferences()->setObjectForKey(nullptr, "Effects"_zk);
    }
    ~ZKStoredListTest() override {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        ZKPreferences::setRegistryPath(nullptr);
        unsetenv("ORVO_SETTINGS_FOLDER");
    }
    /// What the next program finds.
    static std::string getStored() {
        // Saves first, so that all that the programs have written is in the store before it is
        // read.
        EXPECT_TRUE(ZKPreferences::getDefaultPreferences()->save());
        std::string text;
        for (SampleEffect* effect : ZKEach<SampleEffect>(ZKStoredList("Effects"_zk).read()))
            text += textOf(effect->name) + textOf(effect->state) + " ";
        return text;
    }

    ZKPoolScope pool;
    TestFolder folder;
};

TEST_F(ZKStoredListTest, KeepsWhatAnotherProgramHasStored) {
    // The outcome must be the same whether entries are told apart by name or with no function at
    // all.
    for (const ZKStoredList::Identify identify : {ZKStoredList::Identify(getName), ZKStoredList::Identify()}) {
        ZKPreferences::getDefaultPreferences()->setObjectForKey(nullptr, "Effects"_zk);
        Program first(identify);
        for (ZKString* name : {"Echo"_zk, "Hall"_zk, "Gate"_zk})
            first.add(name);
        EXPECT_EQ(getStored(), "Echo Hall Gate ");
        Program second(identify);
        // The second program starts from Echo, Hall and Gate. It changes Hall, appends Wah and
        // removes Echo, which leaves "Hall+ Gate Wah".
        second.change(1, "+"_zk);
        second.add("Wah"_zk);
        second.remove(0);
        EXPECT_EQ(getStored(), "Hall+ Gate Wah ");
        // Indexes count in a program's own copy. The first one still holds Echo, Hall and Gate, so
        // 2 is Gate. Its old Echo does not return, and its plain Hall does not replace "Hall+".
        first.change(2, "-"_zk);
        first.add("Fuzz"_zk);
        EXPECT_EQ(getStored(), "Hall+ Gate- Wah Fuzz ");
        // Still Gate, as the first program never took over Wah. For the second, 2 is Wah, and
        // writing its copy, which has Gate in it, does not bring Gate back.
        first.remove(2);
        second.change(2, "+"_zk);
        EXPECT_EQ(getStored(), "Hall+ Wah+ Fuzz ");
    }
}

TEST_F(ZKStoredListTest, HoldsTwoAlikeUnlessTheyAreTheSame) {
    // Both programs read the empty list before either adds, so neither knows of the other's entry.
    // With no function to identify them, the two count as different effects.
    Program first(nullptr);
    Program second(nullptr);
    first.add("Knobs"_zk);
    second.add("Knobs"_zk);
    EXPECT_EQ(getStored(), "Knobs Knobs ");
    // Takes out one of the two equal entries and leaves the other program's in place.
    first.remove(0);
    EXPECT_EQ(getStored(), "Knobs ");
    Program(getName).add("Knobs"_zk); // as both programs find the same effect
    EXPECT_EQ(getStored(), "Knobs ");
}

} // namespace
