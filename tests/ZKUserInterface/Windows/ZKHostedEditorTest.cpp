/*
 * Opens editors inside a window that belongs to somebody else and checks who gets the keyboard,
 * the keys and the clicks. Host, editor and panels share the desktop of the fixture: the tests
 * move its keyboard and pointer, then read the result from the keys the host holds, the log of a
 * sample view or the text of a field. Input meant for the middle of a running call is queued with
 * later() before that call. The host begins at {200, 100}, so a pointer at {900, 600} is over
 * {700, 500} of the editor.
 */
#include "ZKUserInterface/Windows/ZKHostedEditor.h"

#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>
#include <set>

namespace {

/// A window that is none of ours.
class SampleHostWindow : platform::WindowHandler {
public:
    explicit SampleHostWindow(platform::WindowSystem& desktop)
        : _window(desktop.createWindow({.frame = {200, 100, 800, 600}, .title = "Host"}, *this)) {
        _window->show();
    }
    platform::Window* operator->() const { return _window.get(); }

    // A key is in here from its KeyDown until its KeyUp comes to the host. Declared before the
    // window, so that it still exists while the window is destroyed.
    std::set<platform::Key> heldKeys;

private:
    bool handleInput(const platform::InputEvent& input) override {
        if (input.kind == platform::InputEvent::Kind::KeyDown)
            heldKeys.insert(input.key);
        if (input.kind == platform::InputEvent::Kind::KeyUp)
            heldKeys.erase(input.key);
        return false;
    }

    std::unique_ptr<platform::Window> _window;
};

// Brings no application along: a test that runs panels or short cuts has to make one first.
class ZKHostedEditorTest : public testing::Test, protected WindowFixture {};

TEST_F(ZKHostedEditorTest, MayGoWhileItIsIdle) {
    const auto controller = ZKNew<ZKViewController>();
    auto editor = std::make_unique<ZKHostedEditor>();
    ASSERT_TRUE(editor->open(controller, window->getRootView()->getPlatformWindow()->handle(), [] {}));
    // The timer is due at once and fires within idle(), so the editor is destroyed while its own
    // method still runs. Nothing in idle() may touch the editor after its timers have run.
    ZKTimer::scheduledTimerWithFunction(
        [](void* place) { static_cast<std::unique_ptr<ZKHostedEditor>*>(place)->reset(); }, &editor, 0, false);
    editor->idle();
    EXPECT_FALSE(editor);
    EXPECT_FALSE(controller->isViewInstalled());
}

TEST_F(ZKHostedEditorTest, LeavesTheKeysToThePanelThatStillAsks) {
    const auto application = ZKNew<ZKApplication>();
    const SampleHostWindow host(desktop);
    const auto controller = ZKNew<ZKViewController>();
    ZKHostedEditor editor;
    ASSERT_TRUE(editor.open(controller, host->handle(), [] {}));
    const ZKRef<ZKWindow> panel = ZKNew<ZKWindow>();
    const ZKRef<ZKWindow> question = ZKNew<ZKWindow>();
    for (ZKWindow* asking : {panel.get(), question.get()}) {
        asking->initWithStyleMask(ZKWindow::Panel);
        asking->makeKeyAndOrderFront();
        application->beginModalActivity(asking);
    }
    // Answers one question as the desktop would see it: the panel goes to the back first, so the
    // keyboard would fall to the host unless the application gives it to somebody else.
    const auto answer = [&](ZKWindow* asking) {
        panel->getRootView()->getPlatformWindow()->sendToBack(); // the desktop's next choice is the host
        application->endModalActivity(asking);
        asking->close();
    };
    // The inner question ends first. The panel is still asking then and must get the keys; only
    // when it has ended too may the host have them.
    answer(question);
    EXPECT_TRUE(panel->isActive());
    answer(panel);
    EXPECT_TRUE(host->hasKeyboard());
}

TEST_F(ZKHostedEditorTest, TakesNoKeysWhileAPanelAsks) {
    const auto application = ZKNew<ZKApplication>();
    const SampleHostWindow host(desktop);
    const auto controller = ZKNew<ZKViewController>();
    const auto view = SampleView::make({0, 0, 800, 600});
    view->takesKeys = true;
    controller->getView()->setFrame(view->getFrame());
    controller->getView()->addSubview(view);
    ZKHostedEditor editor;
    ASSERT_TRUE(editor.open(controller, host->handle(), [] {}));
    view->getRootView()->makeFirstResponder(view);
    // Gives the host the keyboard while the pointer is over the editor, and returns what the view
    // got of the key. The log is emptied by that, so the two calls don't mix.
    const auto pressKeyOverEditor = [&] {
        host->takeKeyboard();
        desktop.movePointer({900, 600});
        desktop.pressKey(platform::Key::Escape, u"\x1b");
        return view->takeLog();
    };
    const ZKRef<ZKWindow> panel = ZKNew<ZKWindow>();
    panel->initWithStyleMask(ZKWindow::Panel);
    panel->makeKeyAndOrderFront();
    // Runs inside runModalForWindow. The same key that finds the view after the panel is closed
    // must not reach it here.
    desktop.later([&] {
        EXPECT_EQ(pressKeyOverEditor(), "");
        application->stopModal(1);
    });
    EXPECT_EQ(application->runModalForWindow(panel), 1);
    panel->close();
    EXPECT_NE(pressKeyOverEditor(), "");
}

// Many hosts play notes by the keys of the computer.
TEST_F(ZKHostedEditorTest, LetsTheHostKnowWhenAKeyIsLetGoThatItHasHeardGoDown) {
    const auto application = ZKNew<ZKApplication>();
    const SampleHostWindow host(desktop);
    const auto controller = ZKNew<ZKViewController>();
    const auto view = SampleView::make({0, 0, 800, 600});
    controller->getView()->setFrame(view->getFrame());
    controller->getView()->addSubview(view);
    ZKHostedEditor editor;
    ASSERT_TRUE(editor.open(controller, host->handle(), [] {}));
    ZKShortCutHandler::getSharedShortCutHandler()->addDefaultShortCut(
        ZKEvent::createKeyEventWithKeyDescription("Command-a"_zk), "ZKSelectAll"_zk);
    constexpr platform::PixelPoint place{900, 600};
    const auto hold = [&] {
        host->takeKeyboard();
        desktop.movePointer(place);
        const platform::InputEvent press = desktop.holdKey(platform::Key::A, u"a");
        EXPECT_TRUE(host.heldKeys.contains(platform::Key::A));
        return press;
    };
    platform::InputEvent press = hold();
    // Ctrl goes down between press and release, so the release looks like the short cut for
    // selecting all. The host heard the press and would hold the key for good if it missed the
    // release.
    desktop.holdModifiers(platform::ControlModifier);
    desktop.letKeyGo(press);
    desktop.holdModifiers(0);
    EXPECT_TRUE(host.heldKeys.empty()) << "with Ctrl it is a short cut";

    press = hold();
    // Queued before the mouse button goes down, so that the key is let go while the press is still
    // being handled. The check comes second, as the queue keeps its order.
    desktop.later([&] { desktop.letKeyGo(press); });
    desktop.later([&] {
        EXPECT_TRUE(host.heldKeys.empty()) << "while a knob is turned";
        desktop.release(place);
    });
    desktop.press(place);
    EXPECT_TRUE(host.heldKeys.empty());
}

// Some desktops give the keyboard to the host with each click, right before the click itself.
TEST_F(ZKHostedEditorTest, KeepsOnWritingWhereTheUserClicksIntoTheText) {
    const SampleHostWindow host(desktop);
    const auto controller = ZKNew<ZKViewController>();
    const auto field = ZKNew<ZKTextField>();
    controller->getView()->setFrame({0, 0, 800, 600});
    controller->getView()->addSubview(field);
    field->setFrame({0, 0, 100, 18});
    ZKHostedEditor editor;
    ASSERT_TRUE(editor.open(controller, host->handle(), [] {}));
    const auto click = [&](platform::PixelPoint place) {
        host->takeKeyboard();
        desktop.click(place);
    };
    click({210, 109});
    desktop.type(u"Bass");
    // Six pixels into the field, which is near the start of the text. The 5 characters show that
    // nothing was replaced, and the ending "ass" that the new one was not put at the end.
    click({206, 109});
    desktop.type(u"_");
    EXPECT_TRUE(field->isEditing());
    EXPECT_TRUE(field->getTitle()->hasSuffix("ass"_zk));
    EXPECT_EQ(field->getTitle()->getLength(), 5);

    // The host takes the keyboard again, but now no click follows. Once some time has passed,
    // idle() has to end the editing.
    host->takeKeyboard();
    desktop.passTime(0.3);
    editor.idle();
    EXPECT_FALSE(field->isEditing()) << "the user writes somewhere else";
}

} // namespace
