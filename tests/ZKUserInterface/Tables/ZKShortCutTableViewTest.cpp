/*
 * Checks that the key equivalents of menus are found whatever a keyboard types, and that a short
 * cut table takes such keys from the menus while it has the keyboard. Both tests enter a menu of
 * one item into the accelerator table, press keys on the simulated desktop and read from the
 * sample data's log whether the item was chosen. The accelerator table is not tied to an object of
 * the test, so each test destroys it at its end.
 */
#include "ZKUserInterface/Tables/ZKShortCutTableView.h"

#include "ZKUserInterface/Application/ZKAccelerators.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "tests/ZKUserInterface/Tables/SampleTable.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Stands behind the table as its parent and writes down the key presses that reach it.
class SampleRecorder : public ZKView {
public:
    void handleEvent(ZKEvent* event) override {
        if (event->getType() == ZKEvent::KeyDown)
            keys += event->getStoredKeyDescription()->getUTF8String() + " ";
    }
    std::string keys;
};

TEST(ZKAccelerators, AreFoundOnEveryKeyboard) {
    using platform::ControlModifier, platform::Key, platform::ShiftModifier;
    const WindowFixture fixture;
    const ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    auto& desktop = const_cast<platform::MemoryWindowSystem&>(fixture.desktop);
    const ZKRef<SampleRows> data = ZKNew<SampleRows>();
    constexpr auto digit1 = static_cast<Key>('1');
    // An equivalent fits by the key, as when Plus types "=", or by the text, as when 1 with Shift
    // types "+". Plus with Shift typing "*" means something else. Both Command and Control in an
    // equivalent are met by the Control modifier.
    const struct {
        ZKString* keyEquivalent;
        Key key;
        const char16_t* text;
        int modifiers;
        bool isMeant;
    } cases[] = {
        {"Command-+"_zk, Key::Plus, u"+", ControlModifier, true},
        {"Command-+"_zk, Key::Plus, u"=", ControlModifier, true},
        {"Command-+"_zk, Key::Plus, u"+", ControlModifier | ShiftModifier, true},
        {"Command-+"_zk, digit1, u"+", ControlModifier | ShiftModifier, true},
        {"Command-+"_zk, Key::Plus, u"*", ControlModifier | ShiftModifier, false},
        {"Command--"_zk, Key::Minus, u"-", ControlModifier, true},
        {"Command-,"_zk, Key::Comma, u",", ControlModifier, true},
        {"Command-,"_zk, Key::Comma, u",", 0, false},
        {"Control-Left"_zk, Key::Left, u"", ControlModifier, true},
    };
    for (const auto& [keyEquivalent, key, text, modifiers, isMeant] : cases) {
        const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
        menu->addItemWithResponder("Click"_zk, "click"_zk, keyEquivalent, data);
        menu->setAutoenablesItems(false);
        ZKBuildAcceleratorTable(menu);
        desktop.holdModifiers(static_cast<uint8_t>(modifiers));
        desktop.pressKey(key, text);
        // Held modifiers stay down until they are let go, and would count for the next case.
        desktop.holdModifiers(0);
        EXPECT_EQ(data->takeLog(), isMeant ? "click; " : "") << keyEquivalent->getUTF8String() << " " << modifiers;
    }
    ZKDestroyAcceleratorTable();
}

TEST(ZKShortCutTableViewTest, GetsTheKeysOfMenus) {
    const WindowFixture fixture;
    const ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    auto& desktop = const_cast<platform::MemoryWindowSystem&>(fixture.desktop);
    const ZKRef<SampleRows> data = ZKNew<SampleRows>();
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    menu->addItemWithResponder("Click"_zk, "click"_zk, "Command-s"_zk, data);
    menu->setAutoenablesItems(false);
    ZKBuildAcceleratorTable(menu);

    const ZKRef<SampleRecorder> recorder = ZKNew<SampleRecorder>();
    recorder->setFrame({0, 0, 200, 100});
    const ZKRef<ZKShortCutTableView> table = ZKNew<ZKShortCutTableView>();
    table->setFrame({0, 0, 100, 50});
    // Keys that the table gets are passed on to its parent, where the recorder sees them.
    recorder->addSubview(table);
    fixture.window->addSubview(recorder);
    const auto pressKeys = [&] {
        desktop.holdModifiers(platform::ControlModifier);
        desktop.pressKey(static_cast<platform::Key>('S'), u"s");
        desktop.holdModifiers(0);
        return data->takeLog();
    };
    EXPECT_EQ(pressKeys(), "click; ");
    table->requestFirstResponder();
    // The menu item must stay silent now, while the press arrives at the recorder as a plain key
    // event.
    EXPECT_EQ(pressKeys(), "");
    EXPECT_EQ(recorder->keys, "Command-S ");
    // This takes the keyboard from the table, and the menu gets its key back.
    fixture.window->getRootView()->makeFirstResponder(fixture.window->getRootView());
    EXPECT_EQ(pressKeys(), "click; ");
    ZKDestroyAcceleratorTable();
}

} // namespace
