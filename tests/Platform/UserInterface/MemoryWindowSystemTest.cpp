/*
 * Runs windows that exist in memory only, and plays a user by laying down pointer steps. The
 * InputLog writes what its window is told into one text, which the tests compare and then take
 * away. Input may be worked off inside a handler too, so some tests wait or drag from within a
 * button press.
 */
#include "Platform/UserInterface/memory/MemoryWindowSystem.h"

#include <gtest/gtest.h>

using namespace platform;

namespace {

class InputLog : public WindowHandler {
public:
    bool handleInput(const InputEvent& event) override {
        // The kind of the event is the index, so the names must keep the order of
        // InputEvent::Kind.
        static constexpr const char* names[] = {"move", "down", "up", "wheel", "key", "keyup"};
        log += std::string(names[static_cast<int>(event.kind)]) + " " + std::to_string(event.position.x) + "," +
               std::to_string(event.position.y) + "; ";
        // Called after the log is written, so that a handler that waits for an entry finds its own
        // event there already.
        if (onInput)
            onInput(event);
        return true;
    }
    void keyboardDidChange(bool hasKeyboard) override { log += hasKeyboard ? "keyboard; " : "no keyboard; "; }
    void pointerDidLeave() override { log += "leave; "; }
    uint8_t dragDidMove(const Drag&) override { return CopyDragOperation; }
    uint8_t drop(const Drag& drag) override {
        log += "drop " + drag.data->text() + "; ";
        return CopyDragOperation;
    }

    // Empties the log as well, so that the next comparison sees what came since.
    std::string takeLog() { return std::exchange(log, {}); }

    std::function<void(const InputEvent&)> onInput;
    std::string log;
};

class MemoryWindowSystemTest : public testing::Test {
protected:
    MemoryWindowSystemTest() {
        window->show();
        // Whatever showing the window has logged is thrown away, and a test begins with an empty
        // log.
        handler.takeLog();
    }

    // The window is made from the two members before it and goes before them, so it must stay the
    // last.
    MemoryWindowSystem desktop;
    InputLog handler;
    std::unique_ptr<Window> window = desktop.createWindow({.frame = {100, 50, 200, 100}, .title = "Song"}, handler);
};

TEST_F(MemoryWindowSystemTest, SendsThePointerToTheFrontWindow) {
    InputLog childHandler;
    const auto child = desktop.createWindow(
        {.kind = WindowKind::Embedded, .frame = {10, 10, 20, 20}, .parent = window->handle()}, childHandler);
    child->show();
    // The child lies at 10,10 in a window at 100,50: 115 - 100 - 10 and 65 - 50 - 10 both give 5.
    desktop.click({115, 65});
    EXPECT_EQ(childHandler.takeLog(), "move 5,5; down 5,5; up 5,5; ");
    // This place is outside the child, which hears that the pointer left it, and 1,2 inside the
    // window around it.
    desktop.click({101, 52});
    EXPECT_EQ(childHandler.takeLog(), "leave; ");
    EXPECT_EQ(handler.takeLog(), "move 1,2; down 1,2; up 1,2; ");
}

TEST_F(MemoryWindowSystemTest, GivesAWaitingProgramTheStepsLaidDown) {
    // The button press does not return until its release is in the log, as a program does that
    // tracks a drag in a loop of its own.
    handler.onInput = [&](const InputEvent& event) {
        if (event.kind == InputEvent::Kind::ButtonDown)
            while (handler.log.find("up") == std::string::npos)
                desktop.processInput(forever);
    };
    // The way of four pixels is cut into four moves, from 10,10 to 14,14 inside the window.
    desktop.dragPointer({110, 60}, {114, 64});
    EXPECT_EQ(handler.takeLog(), "move 10,10; down 10,10; move 11,11; move 12,12; move 13,13; move 14,14; up 14,14; ");
    EXPECT_FALSE(desktop.hasStepsLeft());
    // Waiting forever with no steps left could not end, so it throws.
    EXPECT_THROW(desktop.processInput(forever), std::logic_error);
}

TEST_F(MemoryWindowSystemTest, DragsDataBetweenWindows) {
    InputLog target;
    const auto other = desktop.createWindow({.frame = {400, 50, 50, 50}}, target);
    other->show();
    other->acceptDrops(true);
    handler.onInput = [&](const InputEvent& event) {
        if (event.kind == InputEvent::Kind::ButtonDown) {
            auto data = std::make_shared<TransferData>();
            data->setText("Bass");
            // The drag works off the remaining steps itself and returns after the drop, still
            // inside the press.
            EXPECT_EQ(desktop.drag(*window, data, CopyDragOperation, nullptr, {}, nullptr), CopyDragOperation);
        }
    };
    desktop.dragPointer({110, 60}, {410, 60});
    EXPECT_NE(target.log.find("drop Bass"), std::string::npos);
}

TEST(TransferDataTest, HoldsAnEmptyText) {
    TransferData data;
    // An empty text is still a text: the format must be found.
    data.setText("");
    ASSERT_TRUE(data.find(TransferData::textFormat));
    EXPECT_EQ(data.text(), "");
}

TEST(TransferDataTest, NamesFilesAsOtherProgramsDo) {
    TransferData data;
    // Percent sign, space, number sign and a letter outside ASCII need escaping in a file address,
    // and must come back unchanged.
    data.setFiles({"/music/50% lo\xC3\xA4ud #1.wav", "/b"});
    EXPECT_EQ(data.files(), (std::vector<std::string>{"/music/50% lo\xC3\xA4ud #1.wav", "/b"}));
    // A comment line and an address that is no file are left out, and %20 becomes a space.
    const std::string_view foreign = "# comment\nfile:///a%20b\nhttp://example.com/x\n";
    data.set(std::string(TransferData::filesFormat),
             {reinterpret_cast<const std::byte*>(foreign.data()),
              reinterpret_cast<const std::byte*>(foreign.data()) + foreign.size()});
    EXPECT_EQ(data.files(), std::vector<std::string>{"/a b"});
}

} // namespace
