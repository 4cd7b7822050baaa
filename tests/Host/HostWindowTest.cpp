/*
 * Opens a plug-in's editor in a host window and checks how keys, sizes, redrawing and control
 * changes pass between them, and that closing at awkward moments works. The product makes a
 * processor that names SampleEditorController as its editor, and tests reach that controller
 * through its static pointer. Most tests work a desktop held in memory, with pointer and keys
 * moved by calls; the last one uses a window server and a command-line tool. The product must be
 * installed and the group open before an instance is made, and the window goes before the
 * instance.
 */
#include "Host/HostWindow.h"

#include "AudioPlugins/AudioPlugins.h"
#include "Host/HostInstance.h"
#include "Platform/UserInterface/memory/MemoryWindowSystem.h"
#include "ZKAudio/UserInterface/ZKAudioUserInterface.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Views/ZKAtomicRootView.h"
#include "tests/Platform/UserInterface/TestDesktop.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Takes the Delete key, and shows a menu where it is clicked.
class SampleEditorView : public ZKView {
    ZK_OBJECT(SampleEditorView, ZKView)
public:
    SampleEditorView() {
        menu->addItemWithTitle("Play"_zk, "play"_zk);
        setContextMenu(menu);
    }
    // Says whether the key was taken. For a key other than Delete it answers no, which lets the
    // host have it.
    bool handleKeySequence(ZKString*, int32_t flags) override {
        const bool isDelete = flags & ZKEvent::DeleteKey;
        deleteCount += isDelete;
        return isDelete;
    }

    // Paints nothing and only notes what it was asked to draw, so what is seen in the window is
    // the ground behind it.
    void drawRect(ZKRect rect) override { drawnRects.push_back(rect); }

    ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    int deleteCount = 0;
    std::vector<ZKRect> drawnRects;
};

ZK_DESCRIBE(SampleEditorView);

/// Shows that view, with a text field on it. There is one at a time.
class SampleEditorController : public ZKAudioProcessorController {
    ZK_OBJECT(SampleEditorController, ZKAudioProcessorController)
public:
    SampleEditorController() { current = this; }
    ~SampleEditorController() override { current = nullptr; }
    // The field covers 10 to 110 across and 10 to 30 down. That is why tests click at 50, 20 to
    // reach it and at 200, 150 to reach the bare view.
    void loadView() override {
        view->setFrame({0, 0, 300, 200});
        field->setFrame({10, 10, 100, 20});
        view->addSubview(field);
        setView(view);
    }
    // Waits until the view is installed, since it needs the root view to name the responder.
    void viewWasInstalled() override { view->getRootView()->setDefaultFirstResponder(view); }

    // Null whenever no editor exists, which is how tests see that it was closed and released.
    static inline SampleEditorController* current = nullptr;
    ZKRef<SampleEditorView> view = ZKNew<SampleEditorView>();
    ZKRef<ZKTextField> field = ZKNew<ZKTextField>();
};

ZK_DESCRIBE(SampleEditorController);

class SampleProcessor : public ZKSimpleLimiter {
public:
    // The controller is named by a string, so this has to change together with the name of its
    // class.
    ZKString* getEditorControllerClassName() override { return "SampleEditorController"_zk; }
};

class SampleEditorProduct : public ZKPlugInProduct {
public:
    SampleEditorProduct() { install(this); }
    ~SampleEditorProduct() override { install(nullptr); }

    void launch() override {
        ZKInstallRunLoopObservers();
        application = ZKNew<ZKApplication>();
    }
    void shutDown() override { application = nullptr; }
    ZKRef<ZKAudioProcessor> createProcessor() override { return ZKNew<SampleProcessor>(); }

    ZKRef<ZKApplication> application;
};

/// Hears what the plug-in does with controls in its editor.
class ListeningInstance : public HostInstance {
public:
    enum ControlEvent : uint8_t { Touched, Changed, Released };
    using HostInstance::HostInstance;

    std::vector<ControlEvent> takeControlEvents() { return std::exchange(_events, {}); }
    void controlTouched(int32_t control) override { _events.push_back(Touched); }
    // Passes the change on to the host's own handling after noting it; touches and releases are
    // only noted.
    void controlChanged(int32_t control, double value) override {
        _events.push_back(Changed);
        HostInstance::controlChanged(control, value);
    }
    void controlReleased(int32_t control) override { _events.push_back(Released); }

private:
    std::vector<ControlEvent> _events;
};

class HostWindowTest : public Test {
protected:
    // The product is a member and so is already installed when the group opens. The instance is
    // optional because it can be made only after that.
    HostWindowTest() {
        CTemplateGroup::open();
        instance.emplace(CTemplateGroup::getGroup()->types[0], 48000);
    }
    // Takes things down in the reverse of their order: the window shows the instance's editor, the
    // instance comes from the group, and the desktop goes last, when the pool holds nothing more.
    ~HostWindowTest() override {
        window = nullptr;
        instance.reset();
        CTemplateGroup::close();
        pool->drain();
        platform::WindowSystem::install(nullptr);
    }
    static SampleEditorController& editor() { return *SampleEditorController::current; }
    // The parameter hides the member of the same name, so that a test can open the window on
    // another desktop.
    void open(platform::WindowSystem& desktop) {
        platform::WindowSystem::install(&desktop);
        window = std::make_unique<HostWindow>(*instance, "Track 1");
    }

    platform::MemoryWindowSystem desktop;
    ZKPoolScope pool;
    SampleEditorProduct product;
    std::optional<ListeningInstance> instance;
    std::unique_ptr<HostWindow> window;
};

TEST_F(HostWindowTest, KeysGoBackWhenNobodyTakesThem) {
    open(desktop);
    const platform::PixelRect frame = window->getWindow().frame();
    // Positions are those of the desktop, so the window's own corner is added.
    desktop.movePointer({frame.x + 200, frame.y + 150});
    desktop.pressKey(platform::Key::Delete);
    desktop.pressKey(platform::Key::Space, u" ");
    EXPECT_EQ(editor().view->deleteCount, 1);
    EXPECT_THAT(window->takeKeys(), ElementsAre(platform::Key::Space));
}

TEST_F(HostWindowTest, TheKeyboardIsTheHostsUntilATextIsEdited) {
    open(desktop);
    const platform::PixelRect frame = window->getWindow().frame();
    desktop.click({frame.x + 200, frame.y + 150});
    EXPECT_TRUE(window->getWindow().hasKeyboard());
    desktop.click({frame.x + 50, frame.y + 20});
    // While the field is edited the keyboard belongs to the editor, not to the host's window.
    EXPECT_FALSE(window->getWindow().hasKeyboard());
    // Moves the pointer off the field, so the text has to arrive by keyboard focus and not by
    // where the pointer is.
    desktop.movePointer({5, 5});
    desktop.type(u"Bass");
    desktop.pressKey(platform::Key::Enter, u"\r");
    EXPECT_EQ(editor().field->getTitle()->getUTF8String(), "Bass");
    EXPECT_TRUE(window->getWindow().hasKeyboard());
    // Neither the typed letters nor the Enter that ended the editing may reach the host as well.
    EXPECT_THAT(window->takeKeys(), IsEmpty());
}

TEST_F(HostWindowTest, ShowsOneColorBesideTheEditorWhereTheDesktopMakesItLarger) {
    open(desktop);
    const platform::Color ground = window->getWindow().picture().pixel(0, 0);
    EXPECT_NE(ground, 0xFFFFFFFF);
    // The editor stays 300 by 200, so the far corner at 999, 699 lies well outside it.
    desktop.resizeByHand(window->getWindow(), 1000, 700);
    EXPECT_EQ(window->getWindow().picture().pixel(999, 699), ground);
}

TEST_F(HostWindowTest, MayCloseWhileAMenuIsOpen) {
    open(desktop);
    const platform::PixelRect frame = window->getWindow().frame();
    // Both steps are queued before the press, since they have to run while its menu is open.
    desktop.later([&] { EXPECT_EQ(desktop.visibleWindows().size(), 3U); });
    desktop.later([&] { desktop.pressCloseButton(window->getWindow()); });
    desktop.press({frame.x + 200, frame.y + 150}, platform::PointerButton::Right);
    EXPECT_FALSE(SampleEditorController::current);
    // Of the three windows, the menu and the editor are gone, and the last stays until the
    // HostWindow is destroyed.
    EXPECT_EQ(desktop.visibleWindows().size(), 1U);
    // Without this, open() would make the new window before the assignment destroys the old one.
    window = nullptr;
    open(desktop); // and open again
    EXPECT_TRUE(editor().view->getRootView());
}

TEST_F(HostWindowTest, ClosesWhenItsDesktopIsGone) {
    open(desktop);
    EXPECT_TRUE(window->runOnce(platform::Milliseconds(0)));
    desktop.goAway();
    EXPECT_FALSE(window->runOnce(platform::Milliseconds(0)));
    // The editor is released although the HostWindow object still exists.
    EXPECT_FALSE(SampleEditorController::current);
}

TEST_F(HostWindowTest, MayRemoveThePlugInWhileAMenuIsOpen) {
    open(desktop);
    const platform::PixelRect frame = window->getWindow().frame();
    desktop.later([&] {
        // The window goes before the instance here too, as in the fixture's destructor, which
        // later finds both already empty.
        window = nullptr;
        instance.reset();
    });
    desktop.press({frame.x + 200, frame.y + 150}, platform::PointerButton::Right);
    EXPECT_TRUE(desktop.visibleWindows().empty());
}

TEST_F(HostWindowTest, HasAPartOfTheEditorDrawnAgain) {
    open(desktop);
    // Lets the first drawing happen, so that clearing the list leaves only what the redraw asks
    // for.
    window->runOnce(platform::Milliseconds(0));
    editor().view->drawnRects.clear();
    // The numbers are left, top, right and bottom, so 200 to 240 and 100 to 130 become a rectangle
    // of 40 by 30.
    instance->getProcess().redrawEditor(200, 100, 240, 130);
    EXPECT_THAT(editor().view->drawnRects, ElementsAre(ZKRect{200, 100, 40, 30}));
    window = nullptr;
    // No editor is open any more, and the call has only to return.
    instance->getProcess().redrawEditor(0, 0, 10, 10);
}

TEST_F(HostWindowTest, HearsTheSizeInTheDotsOfAFineScreen) {
    // Comes before the window is opened, so the editor is made for the finer screen from the
    // start.
    desktop.setScale({2});
    open(desktop);
    int32_t width = 0, height = 0;
    instance->getProcess().getEditorSize(&width, &height);
    EXPECT_EQ(width, 600);
    EXPECT_EQ(height, 400);
    EXPECT_TRUE(window->getWindow().frame().hasSizeOf({0, 0, 300, 200}));
    window->runOnce(platform::Milliseconds(0));
    editor().view->drawnRects.clear();
    instance->getProcess().redrawEditor(401, 200, 481, 260);
    // At two dots to a unit, 401 to 481 is 200.5 to 240.5. It is widened to whole units, 200 to
    // 241, so that no touched part is missed, which makes 41.
    EXPECT_THAT(editor().view->drawnRects, ElementsAre(ZKRect{200, 100, 41, 30}));
}

TEST_F(HostWindowTest, HearsOfWhatIsDoneToControls) {
    open(desktop);
    ZKAudioProcessor* processor = editor().getProcessor();
    const float range = processor->getParameterMaxValue(0) - processor->getParameterMinValue(0);
    // Takes a value from 0 to 1 and spreads it over the parameter's own range.
    const auto move = [&](float value, ZKActionPhase phase) {
        editor().setProcessorParameterAtIndex(processor->getParameterMinValue(0) + value * range, 0, phase);
    };
    move(0.25F, ZKActionPhase::Began);
    move(0.5F, ZKActionPhase::Continues);
    move(1, ZKActionPhase::Ended);
    using enum ListeningInstance::ControlEvent;
    // The first move gives a touch and a change, the second a change, and the last a change and a
    // release.
    EXPECT_THAT(instance->takeControlEvents(), ElementsAre(Touched, Changed, Changed, Changed, Released));
    EXPECT_FLOAT_EQ(processor->getParameterValue(0), processor->getParameterMaxValue(0));
}

TEST_F(HostWindowTest, HearsThatASliderIsLetGoWhenTheEditorIsClosed) {
    open(desktop);
    editor().setProcessorParameterAtIndex(0, 0, ZKActionPhase::Began);
    // Drops the touch and the change, so that only what closing causes is left to compare.
    instance->takeControlEvents();
    window = nullptr;
    EXPECT_THAT(instance->takeControlEvents(), ElementsAre(ListeningInstance::Released));
}

TEST_F(HostWindowTest, LivesInTheWindowOfAnotherProgram) {
    TestDesktop server;
    ASSERT_TRUE(server.isOpen());
    open(*server.system);
    // The window has to be in its place before its frame is read, as the mouse positions are
    // reckoned from it.
    server.settle();
    const platform::PixelRect frame = window->getWindow().frame();
    const auto at = [&](int x, int y) {
        return "mousemove " + std::to_string(frame.x + x) + " " + std::to_string(frame.y + y) + " ";
    };
    const auto hand = [&](const std::string& what) { server.run("sh", {"-c", "xdotool " + what}); };
    window->getWindow().takeKeyboard();
    // The pause gives the move time to arrive before the keys are pressed.
    hand(at(200, 150) + "sleep 0.1 key Delete key space");
    EXPECT_EQ(editor().view->deleteCount, 1);
    EXPECT_THAT(window->takeKeys(), ElementsAre(platform::Key::Space));
    hand(at(50, 20) + "click 1 sleep 0.1 type Bass");
    hand("key Return");
    EXPECT_EQ(editor().field->getTitle()->getUTF8String(), "Bass");
    // The server is local to this test and goes before the fixture's destructor runs, so the
    // window must be closed and the window system taken out here.
    window = nullptr;
    platform::WindowSystem::install(nullptr);
}

} // namespace
