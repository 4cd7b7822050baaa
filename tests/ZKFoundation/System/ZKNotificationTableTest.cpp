/*
 * Exercises a table that pairs notification names and settings with the methods or lambdas that
 * answer them. Its observe() registers an object for the listed entries, answer() picks the entry
 * that fits an arriving notification, and ignore() ends the registration. Dog passes all that it
 * receives to its table and writes each outcome into heard, so the tests can compare both what ran
 * and in which order.
 */
#include "ZKFoundation/System/ZKNotificationTable.h"

#include "ZKFoundation/ZKFoundation.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

constexpr ZKSetting<bool> isTired{"DogIsTired"};
constexpr ZKSetting<bool> barksLoudly{"DogBarksLoudly"};

// Hears of doors, and of the bell of one house.
class Dog : public ZKObject {
    ZK_OBJECT(Dog, ZKObject)
public:
    void handleNotification(ZKNotification* notification) override {
        // False from answer() means that no entry fits, which leaves the notification to the
        // object itself.
        if (!getNotifications().answer(this, notification))
            heard.emplace_back("something else");
    }

    static const ZKNotificationTable<Dog>& getNotifications() {
        // Built at the first call and shared by all dogs. That works because the entries hold
        // pointers to members, not to one dog: &Dog::_house is looked up in the dog that is passed
        // in.
        static const ZKNotificationTable<Dog> notifications = {
            {"DoorOpened"_zk, &Dog::bark},
            {"DoorClosed"_zk, [](Dog& dog) { dog.heard.emplace_back("silence"); }},
            {"BellRang"_zk, &Dog::_house, &Dog::greet},
            {isTired, [](Dog& dog) { dog.heard.emplace_back("sleep"); }},
            {barksLoudly, &Dog::bark},
        };
        return notifications;
    }

    void setHouse(ZKObject* house) { _house = house; }

    std::vector<std::string> heard;

private:
    void bark() { heard.emplace_back("bark"); }
    void greet(ZKNotification* notification) {
        heard.push_back("greet " + ZKCast<ZKString>(notification->getUserInfo())->getUTF8String());
    }

    // Null until setHouse() is called, and then no sender fits the entry for "BellRang".
    ZKRef<ZKObject> _house;
};
ZK_DESCRIBE(Dog);

class ZKNotificationTableTest : public Test {
protected:
    void post(ZKString* name, ZKObject* sender) {
        // ZKPostNow delivers before the call returns, so the tests can read heard without firing a
        // queue.
        ZKNotificationCenter::getDefaultCenter()->postNotification(name, sender, "Ann"_zk, ZKPostNow);
    }
    void postAll(ZKObject* sender) {
        // "WindowOpened" is in no entry and must leave no trace after observe(). The others are
        // heard in this order.
        for (ZKString* name : {"BellRang"_zk, "DoorOpened"_zk, "WindowOpened"_zk, "DoorClosed"_zk})
            post(name, sender);
    }

    ZKPoolScope pool;
    ZKRef<ZKObject> house = ZKNew<ZKObject>();
    ZKRef<ZKObject> neighbours = ZKNew<ZKObject>();
    ZKRef<Dog> dog = ZKNew<Dog>();
};

TEST_F(ZKNotificationTableTest, AsksForWhatItListsAndAnswersIt) {
    dog->setHouse(house);
    postAll(house);
    EXPECT_THAT(dog->heard, IsEmpty());

    Dog::getNotifications().observe(dog);
    postAll(house);
    EXPECT_THAT(dog->heard, ElementsAre("greet Ann", "bark", "silence"));
    dog->heard.clear();
    // The doors are heard from any sender, but the bell only from _house, so the greeting is
    // missing here.
    postAll(neighbours);
    EXPECT_THAT(dog->heard, ElementsAre("bark", "silence"));

    dog->heard.clear();
    Dog::getNotifications().ignore(dog);
    postAll(house);
    EXPECT_THAT(dog->heard, IsEmpty());
}

TEST_F(ZKNotificationTableTest, TellsSettingsApart) {
    Dog::getNotifications().observe(dog);
    // All settings share one notification name, and only the "key" in the user info tells them
    // apart. A dog that observes two settings therefore also receives "CatIsTired", which answer()
    // has to turn down.
    const auto change = [this](const char* key) {
        ZKNotificationCenter::getDefaultCenter()->postNotification(
            ZKGetSettingDidChangeName(), neighbours,
            ZKDictionary::createWithObjectsAndKeys(ZKString::createWithCString(key), "key"_zk, nullptr), ZKPostNow);
    };
    change(isTired.key);
    change("CatIsTired");
    change(barksLoudly.key);
    EXPECT_THAT(dog->heard, ElementsAre("sleep", "something else", "bark"));
}

TEST_F(ZKNotificationTableTest, ASenderThatIsNotThereDoesNotStandForAll) {
    // No house is set. Had the null sender been registered as "any sender", the bell would arrive
    // and leave a third entry in heard.
    Dog::getNotifications().observe(dog);
    postAll(house);
    EXPECT_THAT(dog->heard, ElementsAre("bark", "silence"));
}

TEST_F(ZKNotificationTableTest, LeavesToOthersWhatItDoesNotList) {
    dog->setHouse(house);
    // Registered by hand and without a sender, so that notifications arrive which the table would
    // not have asked for.
    for (ZKString* name : {"WindowOpened"_zk, "BellRang"_zk})
        ZKNotificationCenter::getDefaultCenter()->addObserver(dog, name);
    post("WindowOpened"_zk, house);
    // The name is listed but the sender is not _house, so this counts as not listed.
    post("BellRang"_zk, neighbours);
    post("BellRang"_zk, house);
    EXPECT_THAT(dog->heard, ElementsAre("something else", "something else", "greet Ann"));
}

} // namespace
