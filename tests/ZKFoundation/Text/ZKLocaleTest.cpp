/*
 * Checks how locales are chosen by the user's language and how translations and settings are
 * looked up. SetUp fixes the language through LC_ALL and creates an English, a German and an empty
 * French locale, in that order, and the tests then ask for texts through the current locale or a
 * particular one. Both the environment variable and the current locale are shared by the process,
 * so TearDown resets them.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Text/Texts.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

ZKLocale* createLocale(ZKString* name, ZKDictionary* translations) {
    ZKDictionary* dictionary = ZKDictionary::createWithObjectsAndKeys(name, "Name"_zk, translations, "Translations"_zk);
    return ZKNew<ZKLocale>()->initWithNameAndDictionary(name, dictionary);
}

class ZKLocaleTest : public testing::Test {
protected:
    void SetUp() override {
        ZKPoolScope pool;
        setenv("LC_ALL", "de_AT.UTF-8", 1);
        ZKLocale::setCurrentLocale(nullptr);
        english = createLocale("English"_zk, ZKDictionary::createWithObjectsAndKeys("Quit now"_zk, "Quit"_zk));
        // With no current locale set, the English one serves until the German one, matching
        // LC_ALL, is created.
        EXPECT_EQ(ZKLocale::getCurrentLocale(), english);
        // Keys may carry a table name after two slashes. The empty text and the %s in place of %i
        // are deliberate: both entries have to be passed over.
        german =
            createLocale("German"_zk, ZKDictionary::createWithObjectsAndKeys(
                                          "Abbrechen"_zk, "Cancel // Alerts"_zk, "Zurück"_zk, "Cancel // Buttons"_zk,
                                          ""_zk, "Quit"_zk, "Ja"_zk, "Yes"_zk, "Jawohl"_zk, "Yes // Alerts"_zk,
                                          "%i Spuren"_zk, "%i tracks"_zk, "Spur %s"_zk, "Track %i"_zk));
        french = createLocale("French"_zk, nullptr);
    }
    void TearDown() override {
        ZKLocale::setCurrentLocale(nullptr);
        unsetenv("LC_ALL");
    }

    ZKLocale* english = nullptr;
    ZKLocale* german = nullptr;
    ZKLocale* french = nullptr;
};

TEST_F(ZKLocaleTest, FollowsTheUsersLanguage) {
    ZKPoolScope pool;
    EXPECT_EQ(textOf(ZKLocale::getSystemLanguageName()), "German");
    EXPECT_EQ(ZKLocale::getCurrentLocale(), german);
    EXPECT_EQ(ZKLocale::getDefaultLocale(), english);
    EXPECT_TRUE(ZKLocale::getLocaleNames()->containsObject("French"_zk));
    EXPECT_NE(ZKLocale::getLocaleWithName("French"_zk), nullptr);
    EXPECT_EQ(ZKLocale::getLocaleWithName("Klingon"_zk), nullptr);
    setenv("LC_ALL", "pt_BR", 1);
    // The name is worked out anew after LC_ALL has changed, and pt_BR yields English.
    EXPECT_EQ(textOf(ZKLocale::getSystemLanguageName()), "English");
}

TEST_F(ZKLocaleTest, FindsTheNearestTranslation) {
    ZKPoolScope pool;
    // An entry for the requested table beats the plain one, so Yes gives Jawohl in Alerts but Ja
    // in Menus. Without a table, entries that belong to one are not searched, and Cancel comes
    // back as its own key.
    for (auto [key, table, expected] : {
             std::tuple{"Cancel", "Alerts", "Abbrechen"},
             {"Cancel", "Menus", "Abbrechen"}, // of the first table that has it
             {"Cancel", nullptr, "Cancel"},
             {"Yes", "Alerts", "Jawohl"},
             {"Yes", "Menus", "Ja"},
             {"Quit", nullptr, "Quit now"}, // an empty one is none
             {"Help", "Menus", "Help"},
             {"%i tracks", nullptr, "%i Spuren"},
             {"Track %i", nullptr, "Track %i"}, // would print a number as a text
         })
        EXPECT_EQ(textOf(ZKLocalizedString(key, table)), expected);
    EXPECT_EQ(textOf(french->getLocalizedString("Quit"_zk, nullptr)), "Quit now");
    ZKLocale::setCurrentLocale(nullptr);
    // This compares pointers, not texts: the key string itself is returned.
    EXPECT_EQ(ZKLocalizedString("Yes", "Alerts"), "Yes"_zk);
}

TEST_F(ZKLocaleTest, AsksTheDefaultLocaleForMissingSettings) {
    ZKPoolScope pool;
    EXPECT_EQ(textOf(ZKCast<ZKString>(french->getObjectForKey("Name"_zk))), "French");
    ZKRef<ZKLocale> bare = ZKNew<ZKLocale>();
    bare->initWithNameAndDictionary("Bare"_zk, ZKNew<ZKDictionary>());
    // The empty dictionary has no name, so the answer comes from the default locale; a key missing
    // there too gives null.
    EXPECT_EQ(textOf(ZKCast<ZKString>(bare->getObjectForKey("Name"_zk))), "English");
    EXPECT_EQ(bare->getObjectForKey("Missing"_zk), nullptr);
    EXPECT_THROW(bare->getObjectForKey(nullptr), ZKException*);
}

} // namespace
