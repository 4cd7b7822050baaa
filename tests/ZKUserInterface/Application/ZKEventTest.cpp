/*
 * Checks key events as shortcuts: how a description such as "Command-Shift-z" is read, written
 * back, compared and archived. Parsing gives a character and a set of flags, and an event made
 * from them has to match the event of a real key press, which carries other text and names Ctrl
 * differently. Stored descriptions have to stay readable, also in older spellings.
 */
#include "ZKUserInterface/Application/ZKEvent.h"
#include "Platform/UserInterface/Input.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

namespace {

ZKEvent* makeKey(const char* description) {
    return ZKEvent::createKeyEventWithKeyDescription(ZKString::createWithUTF8String(description));
}

TEST(ZKEvent, ReadsKeysInWords) {
    ZKPoolScope pool;
    // The flags are added up: Command is 2 and Shift 4, so Command-Shift-z gives 6 in either
    // order. Letters are returned as capitals, and F12 gives the number 12 as its character, while
    // a lone F is the letter. A description that fails, such as Command-Escape, keeps the flags
    // read before the unknown name but has no character. A minus at the end can be the key itself,
    // as in Command--.
    static constexpr struct {
        const char* text;
        bool isValid;
        char16_t character;
        int32_t flags;
    } cases[] = {
        {"Command-Shift-z", true, u'Z', 6},
        {"Shift-Command-z", true, u'Z', 6},
        {"Alt-F12", true, 12, 136},
        {"F", true, u'F', 0},
        {"F0", false, 0, 0},
        {"Command-Esc", true, 27, 2},
        {"Command-Escape", false, 0, 2},
        {"1 (Num)", true, u'1', 32},
        {"Command-", true, 0, 2},
        {"Control-Left", true, 0, 16 + 256},
        {"Control-+", true, u'+', 16},
        {"Command--", true, u'-', 2},
        {"Control-\u00BB", true, u'+', 16}, // as they were stored once
        {"Control-\u00BC", true, u',', 16},
        {"Control-\u00BD", true, u'-', 16},
        {"", false, 0, 0},
    };
    for (const auto& expected : cases) {
        const auto key = ZKEvent::parseKeyDescription(ZKString::createWithUTF8String(expected.text));
        EXPECT_EQ(key.isValid, expected.isValid) << expected.text;
        EXPECT_EQ(key.character, expected.character) << expected.text;
        EXPECT_EQ(key.flags, expected.flags) << expected.text;
    }
}

TEST(ZKEvent, StoredDescriptionsGiveTheSameKeyAgain) {
    ZKPoolScope pool;
    // Each text has to come back unchanged, so names and order must already be in the form that is
    // stored.
    for (const char* text : {"Command-N", "Command-Alt-Shift-Left", "F5", "7 (Num)", "Control-Return", "Backspace"}) {
        EXPECT_EQ(makeKey(text)->getStoredKeyDescription()->getUTF8String(), text);
        EXPECT_TRUE(makeKey(text)->isEqual(makeKey(text)));
    }
    // What the user sees differs from what is stored: Command is shown as Control.
    EXPECT_TRUE(makeKey("Command-N")->getDisplayKeyDescription()->isEqual("Control-N"_zk));
}

TEST(ZKEvent, TwoKeysAreEqualWhenTheyMeanTheSameShortcut) {
    ZKPoolScope pool;
    const auto key = [](ZKEvent::Type type, ZKString* typed, int32_t flags, char16_t title) {
        return ZKEvent::createKeyEvent(type, typed, flags, title);
    };
    // The typed text counts only if both sides have one, and the title is compared without regard
    // to case. So null and "x" agree, but "y" and "x" don't.
    EXPECT_TRUE(key(ZKEvent::KeyDown, nullptr, 2, u'n')->isEqual(key(ZKEvent::KeyDown, "x"_zk, 2, u'N')));
    EXPECT_FALSE(key(ZKEvent::KeyDown, "y"_zk, 2, u'n')->isEqual(key(ZKEvent::KeyDown, "x"_zk, 2, u'N')));
    EXPECT_FALSE(key(ZKEvent::KeyDown, nullptr, 2, u'N')->isEqual(key(ZKEvent::KeyDown, nullptr, 4, u'N')));
    // Events for a released key aren't equal even if their contents are the same.
    EXPECT_FALSE(key(ZKEvent::KeyUp, nullptr, 2, u'N')->isEqual(key(ZKEvent::KeyUp, nullptr, 2, u'N')));
    // For an arrow key the flag says it all, so different text and titles don't matter.
    EXPECT_TRUE(key(ZKEvent::KeyDown, "a"_zk, ZKEvent::LeftKey, 0)
                    ->isEqual(key(ZKEvent::KeyDown, "b"_zk, ZKEvent::LeftKey, 7)));
}

TEST(ZKEvent, APressedCtrlIsMeantByBothOfItsNames) {
    ZKPoolScope pool;
    // The press reports Command and the text "=", although the key is Plus. It has to match the
    // shortcut all the same.
    const ZKRef<ZKEvent> pressed = ZKEvent::createKeyEvent(ZKEvent::KeyDown, "="_zk, ZKEvent::CommandKey,
                                                           static_cast<char16_t>(platform::Key::Plus));
    for (const char* text : {"Command-+", "Control-+", "Control-\u00BB"}) {
        EXPECT_TRUE(makeKey(text)->isEqual(pressed)) << text;
        // Equal objects need equal hashes, or a shortcut stored in a table under one name wouldn't
        // be found by the press.
        EXPECT_EQ(makeKey(text)->getHash(), pressed->getHash()) << text;
    }
    EXPECT_EQ(pressed->getDisplayKeyDescription()->getUTF8String(), "Control-+");
    EXPECT_FALSE(makeKey("Command--")->isEqual(pressed));
    EXPECT_FALSE(makeKey("Alt-+")->isEqual(pressed));
}

TEST(ZKEvent, ShortcutsSurviveAnArchive) {
    ZKPoolScope pool;
    const auto archiver = ZKNew<ZKArchiver>();
    ZKData* data = archiver->getDataForRootObject(makeKey("Command-Shift-N"));
    const auto unarchiver = ZKNew<ZKUnarchiver>();
    // The event that comes back is a new object, so this compares by contents.
    EXPECT_TRUE(makeKey("Command-Shift-N")->isEqual(unarchiver->getRootObjectForData(data)));
}

} // namespace
