/*
 * Sends key events made from short descriptions through a handler and reads from a recording
 * responder which actions came out. Settings lie in a temporary product folder, under a registry
 * path of the tests' own. The handler can be replaced in the middle of a test while the default
 * preferences stay, so what still works afterwards has passed through them or comes from the
 * defaults that are added again.
 */
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"

#include "ZKUserInterface/Actions/ZKActionPool.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "tests/ZKUserInterface/Application/SampleProduct.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Writes down what it performs.
class SamplePlayer : public ZKResponder {
public:
    void performAction(ZKAction* action) override {
        // Gives "wind+ " or "wind- " if the action says whether its key is down, and a plain
        // "ZKCut " if it says nothing of it.
        log += action->getName()->getUTF8String();
        if (ZKObject* isPressed = action->getUserInfo()->getObjectForKey("keyPressed"_zk))
            log += ZKBoolFromObject(isPressed) ? "+" : "-";
        log += " ";
    }
    bool validateAction(ZKString*) override { return isReady; }
    std::string takeLog() { return std::exchange(log, {}); }

    std::string log;
    bool isReady = true;
};

// These events carry no text, only flags and the key's character, so they are told apart by those
// two.
ZKEvent* key(const char* description, ZKEvent::Type type = ZKEvent::KeyDown) {
    const auto parsed = ZKEvent::parseKeyDescription(ZKString::createWithUTF8String(description));
    return ZKEvent::createKeyEvent(type, nullptr, parsed.flags, parsed.character);
}

class ZKShortCutHandlerTest : public Test {
protected:
    // The folder and the registry path are set before the preferences are used, and both entries
    // are cleared before a handler exists. Otherwise the keys of one test could turn up in the
    // next.
    ZKShortCutHandlerTest() {
        setenv("ORVO_SETTINGS_FOLDER", product.folder.path().c_str(), 1);
        ZKPreferences::setRegistryPath("HKEY_CURRENT_USER\\Software\\ShortCuts"_zk);
        ZKPreferences::getDefaultPreferences()->setObjectForKey(nullptr, "ZKShortCuts"_zk);
        ZKPreferences::getDefaultPreferences()->setObjectForKey(nullptr, "ZKActionsWithoutShortCut"_zk);
        restart();
    }
    // Delivers what is still queued while this test's path and folder are in force, so that it
    // doesn't arrive in the next test.
    ~ZKShortCutHandlerTest() override {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        ZKPreferences::setRegistryPath(nullptr);
        unsetenv("ORVO_SETTINGS_FOLDER");
    }
    // Stands for a new start of the program. The defaults are added each time and must not
    // displace what the user has stored.
    void restart() {
        handler = ZKNew<ZKShortCutHandler>();
        handler->addDefaultShortCut(key("Command-x"), "ZKCut"_zk);
        handler->addDefaultShortCut(key("Command-c"), "ZKCopy"_zk);
        handler->addDefaultShortCut(key("F2"), "play"_zk);
    }
    // The log is emptied with each call, so the answer belongs to this key alone; "" means that
    // nothing was performed.
    std::string press(const char* description, ZKEvent::Type type = ZKEvent::KeyDown) {
        handler->handleEventForResponder(key(description, type), player);
        return player->takeLog();
    }

    // Members are destroyed from the last to the first: the player and the handler are let go
    // before the product folder and the pool.
    ZKPoolScope pool;
    SampleProductFolder product;
    ZKRef<ZKShortCutHandler> handler;
    ZKRef<SamplePlayer> player = ZKNew<SamplePlayer>();
};

TEST_F(ZKShortCutHandlerTest, SendsTheActionsOfKeys) {
    EXPECT_EQ(press("Command-x"), "ZKCut ");
    // A held key performs an ordinary action again, unlike the one below that also hears of the
    // release.
    EXPECT_EQ(press("Command-x", ZKEvent::KeyRepeat), "ZKCut ");
    EXPECT_EQ(press("Command-x", ZKEvent::KeyUp), "");
    EXPECT_EQ(press("x"), "");
    player->isReady = false;
    // Raises the flag by hand. If it is down afterwards, the handler has lowered it, although the
    // responder refused the action.
    product.application->keyEventDidArrive();
    EXPECT_EQ(press("Command-x"), "");
    EXPECT_FALSE(product.application->hasKeyEventArrived()) << "the key is taken all the same";
}

TEST_F(ZKShortCutHandlerTest, TellsSomeActionsWhenTheirKeyIsLetGo) {
    // With both types the action is performed twice for one keystroke, on the way down and on the
    // way up. Repeats in between are swallowed.
    ZKList* types =
        ZKList::createWithObjects(ZKNumber::createWithInt(ZKEvent::KeyDown), ZKNumber::createWithInt(ZKEvent::KeyUp));
    ZKActionPool::getSharedActionPool()->addActionWithInfoAndEventTypes("wind"_zk, "Wind"_zk, "F5"_zk, nullptr, types);
    handler->loadActionPoolShortCuts(ZKActionPool::getSharedActionPool());
    EXPECT_EQ(press("F5"), "wind+ ");
    EXPECT_EQ(press("F5", ZKEvent::KeyRepeat), "");
    EXPECT_EQ(press("F5", ZKEvent::KeyUp), "wind- ");
    EXPECT_EQ(press("F5", ZKEvent::KeyUp), "") << "it may have gone down in a text";

    // The release is sent without the modifier, as when Command is let go first. "Command-w" has
    // to end with a plain "w" all the same.
    for (const char* description : {"Command-F5", "w", "Command-w"}) {
        handler->setKeyForAction(key(description), "wind"_zk);
        EXPECT_EQ(press(description), "wind+ ");
        // Letting go of another key in between must not end the action.
        EXPECT_EQ(press("c", ZKEvent::KeyUp), "");
        // Skips the 8 characters of "Command-": "Command-F5" becomes "F5", while "w" stays as it
        // is.
        const char* keyAlone = description + (std::string_view(description).starts_with("Command-") ? 8 : 0);
        EXPECT_EQ(press(keyAlone, ZKEvent::KeyUp), "wind- ") << description;
    }
}

TEST_F(ZKShortCutHandlerTest, KeepsTheUsersKeys) {
    // Command-x is the default of "ZKCut". "ZKCopy" takes it and gives up Command-c in exchange,
    // so "ZKCut" is left without a key.
    handler->setKeyForAction(key("Command-x"), "ZKCopy"_zk);
    EXPECT_EQ(press("Command-x"), "ZKCopy ");
    EXPECT_EQ(press("Command-c"), "");
    EXPECT_FALSE(handler->getKeyForAction("ZKCut"_zk));
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    EXPECT_TRUE(preferences->save());
    // Puts what a fresh object has read from the store in place of the keys in memory. The new
    // handler thus works with keys that were really written and read, not with the live objects.
    preferences->setObjectForKey(ZKNew<ZKPreferences>()->getObjectForKey("ZKShortCuts"_zk), "ZKShortCuts"_zk);
    restart();
    EXPECT_EQ(press("Command-x"), "ZKCopy ");
    EXPECT_FALSE(handler->getKeyForAction("ZKCut"_zk)) << "its key is taken";
    handler->resetToFactoryDefaults();
    EXPECT_EQ(press("Command-x") + press("Command-c"), "ZKCut ZKCopy ");
}

// Caps Lock is on, or the user writes in another alphabet.
TEST_F(ZKShortCutHandlerTest, KnowsAKeyWhateverItTypes) {
    // The text is what the key types, the title the character that names the key. With Caps Lock
    // on, the key Y types "Y" instead of "y" under the same title.
    const auto type = [](const char* text, char16_t title, int32_t flags = 0) {
        return ZKEvent::createKeyEvent(ZKEvent::KeyDown, ZKString::createWithUTF8String(text), flags, title);
    };
    const auto getAction = [&](ZKEvent* typed) {
        ZKString* action = handler->getActionForKey(typed);
        return action ? action->getUTF8String() : "";
    };
    handler->setKeyForAction(type("y", u'Y'), "play"_zk);
    EXPECT_EQ(getAction(type("Y", u'Y')), "play");
    EXPECT_EQ(getAction(type("н", u'Y')), "play");
    // The same text under another title is another key.
    EXPECT_EQ(getAction(type("y", u'Z')), "");
    // Cyrillic text under the title Y is still the key that "play" has, so "play" loses it.
    handler->setKeyForAction(type("н", u'Y'), "ZKCut"_zk);
    EXPECT_EQ(getAction(type("y", u'Y')), "ZKCut");
    EXPECT_FALSE(handler->getKeyForAction("play"_zk));
    // Without a title only the text is left to go by: "ö" finds the action and "ä" adds nothing to
    // the sum.
    handler->setKeyForAction(type("ö", 0), "play"_zk);
    EXPECT_EQ(getAction(type("ö", 0)) + getAction(type("ä", 0)), "play");

    // Two actions on what is one key to the handler: flags and title agree, only the texts differ.
    // "ZKCut" has to win, whether the keys come from a file or from the preferences.
    const ZKRef<ZKDictionary> formerKeys = ZKNew<ZKDictionary>();
    formerKeys->setObjectForKey("play"_zk, type("Y", u'Y', ZKEvent::ShiftKey));
    formerKeys->setObjectForKey("ZKCut"_zk, type("Н", u'Y', ZKEvent::ShiftKey));
    ZKNew<ZKArchiver>()->getDataForRootObject(formerKeys)->writeToFile(product.pathOf("former.shortcuts"));
    EXPECT_TRUE(handler->importFromFile(product.pathOf("former.shortcuts")));
    EXPECT_EQ(press("Shift-y"), "ZKCut ");
    // Clears what the import has set, so that the second way, through the preferences, is tested
    // by itself.
    handler->resetToFactoryDefaults();
    ZKPreferences::getDefaultPreferences()->setObjectForKey(formerKeys, "ZKShortCuts"_zk);
    restart();
    EXPECT_EQ(getAction(type("y", u'Y', ZKEvent::ShiftKey)), "ZKCut");
    // Having no stored key left, "play" falls back to its default, F2.
    EXPECT_EQ(press("F2"), "play ") << "which has lost its key to the other one";
}

// Many keyboards have "[" on the key "8" and "@" on the "Q", where nothing but the text tells the two apart.
TEST_F(ZKShortCutHandlerTest, TellsApartTheSignsOfOneKey) {
    struct Sign {
        const char* text;
        char16_t title;
    };
    constexpr std::pair<Sign, Sign> signs[] = {
        {{"8", u'8'}, {"[", u'8'}}, {{"q", u'Q'}, {"@", u'Q'}}, {{"=", u'+'}, {"+", u'+'}}};
    const auto type = [](const Sign& sign) {
        return ZKEvent::createKeyEvent(ZKEvent::KeyDown, ZKString::createWithUTF8String(sign.text), 0, sign.title);
    };
    for (const auto& [first, second] : signs) {
        SCOPED_TRACE(second.text);
        handler->setKeyForAction(type(first), "play"_zk);
        // Here a different text does make a different key, unlike "y" and "Y" above: with "8" set,
        // "[" under the same title finds nothing.
        EXPECT_FALSE(handler->getActionForKey(type(second)));
        handler->setKeyForAction(type(second), "ZKCut"_zk);
        // Both signs have to survive being stored and read as two keys.
        restart();
        // The literal is asked, not the action, because the answer may be null.
        EXPECT_TRUE("play"_zk->isEqual(handler->getActionForKey(type(first))));
        EXPECT_TRUE("ZKCut"_zk->isEqual(handler->getActionForKey(type(second))));
    }
}

TEST_F(ZKShortCutHandlerTest, KeepsTheKeysThatAnotherProgramHasStored) {
    handler->setKeyForAction(key("F6"), "play"_zk);
    ZKPreferences::getDefaultPreferences()->save();
    // Stands for the other program. It is made after the save and so starts with F6 among its
    // keys.
    const ZKRef<ZKPreferences> other = ZKNew<ZKPreferences>();
    const ZKRef<ZKDictionary> keys =
        ZKDictionary::createWithDictionary(ZKCast<ZKDictionary>(other->getObjectForKey("ZKShortCuts"_zk)));
    // Moves "ZKCut" from Command-x to F7 in a copy of the stored keys, without telling the
    // handler.
    keys->removeObjectForKey(key("Command-x"));
    keys->setObjectForKey("ZKCut"_zk, key("F7"));
    other->setObjectForKey(keys, "ZKShortCuts"_zk);
    other->save();
    // Setting one key has to start from what is stored now. If the handler wrote back only the
    // keys it knew, F7 would be lost.
    handler->setKeyForAction(key("F8"), "ZKCopy"_zk);
    EXPECT_EQ(press("F6") + press("F7") + press("F8"), "play ZKCut ZKCopy ");
}

TEST_F(ZKShortCutHandlerTest, ExchangesFiles) {
    ZKFilePath* path = product.pathOf("mine.shortcuts");
    handler->setKeyForAction(key("F1"), "ZKCut"_zk);
    EXPECT_TRUE(handler->exportToFile(path));
    handler->resetToFactoryDefaults();
    EXPECT_TRUE(handler->importFromFile(path));
    EXPECT_EQ(press("F1") + press("Command-c"), "ZKCut ZKCopy ");

    product.write("damaged.shortcuts", "no archive");
    EXPECT_FALSE(handler->importFromFile(product.pathOf("damaged.shortcuts")));
    // This one is a proper archive, but its root is a text instead of a dictionary.
    ZKNew<ZKArchiver>()->getDataForRootObject("a text"_zk)->writeToFile(product.pathOf("damaged.shortcuts"));
    EXPECT_FALSE(handler->importFromFile(product.pathOf("damaged.shortcuts")));
    EXPECT_FALSE(handler->importFromFile(product.pathOf("missing.shortcuts")));
    // Three failed imports have left the keys of the good one in place.
    EXPECT_EQ(press("F1"), "ZKCut ");
}

TEST_F(ZKShortCutHandlerTest, SharesItsKeysWithMenus) {
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    const ZKRef<ZKMenu> edit = ZKNew<ZKMenu>();
    menu->addItemWithTitle("Edit"_zk, nullptr)->setSubmenu(edit);
    ZKMenuItem* cut = edit->addItemWithKeyEquivalent("Cut"_zk, "ZKCut"_zk, "Command-k"_zk);
    edit->addItemWithKeyEquivalent("Save"_zk, "save"_zk, "Command-s"_zk);
    // Only the outer menu is handed over, so the handler has to go down into the submenu to find
    // both items.
    handler->loadMenuShortCuts(menu);
    // "save" had no key and takes the menu's. "ZKCut" already has Command-x, so the menu's
    // Command-k does nothing.
    EXPECT_EQ(press("Command-s") + press("Command-x") + press("Command-k"), "save ZKCut ");
    handler->updateMenuKeyEquivalents(menu);
    // The item now shows the handler's key instead of its own Command-k, with the letter in upper
    // case.
    EXPECT_EQ(cut->getKeyEquivalent()->getUTF8String(), "Command-X");
    handler->setKeyForAction(key("Command-x"), "save"_zk);
    handler->updateMenuKeyEquivalents(menu);
    // An action that has lost its key must not go on showing the old one.
    EXPECT_EQ(cut->getKeyEquivalent(), nullptr);
}

TEST_F(ZKShortCutHandlerTest, LeavesActionsWithoutTheKeysThatTheUserHasTakenAway) {
    // A null key takes the key away. This has to be stored too, or the defaults added by restart()
    // would bring Command-x back.
    handler->setKeyForAction(nullptr, "ZKCut"_zk);
    restart();
    EXPECT_EQ(press("Command-x") + press("Command-c"), "ZKCopy ");
    handler->resetToFactoryDefaults();
    // Shows that the reset has also cleared the stored entry, not just the handler's own state.
    restart();
    EXPECT_EQ(press("Command-x"), "ZKCut ");
}

} // namespace
