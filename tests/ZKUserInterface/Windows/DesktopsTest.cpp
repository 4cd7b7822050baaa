/*
 * Plays one session of clicks, keys, drags and drops twice, on a desktop kept in memory and on an
 * X server, and expects the same log and the same pixels after every step. A Hand hides how the
 * input is made: by calls to the memory desktop, or by xdotool and X messages. Session opens the
 * window, performs the steps and records a Moment after each. Sessions work on whichever window
 * system is installed, so one must be installed before a session begins and outlive it. A second
 * test uses the server alone, to check which window holds the keyboard when the server's reports
 * come late.
 */
#include "Platform/UserInterface/memory/MemoryWindowSystem.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "tests/Platform/TestFolder.h"
#include "tests/Platform/UserInterface/TestDesktop.h"
#include "tests/ZKUserInterface/Controls/SampleGallery.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

using platform::PixelPoint;

namespace {

/// What a person does before a desktop. Places are those of the screen.
class Hand {
public:
    // Both implementations must lead to the same events at the controls, or the two recordings
    // differ.
    virtual ~Hand() = default;
    /// Presses the button at the first place, goes on to the others and lets it go at the last.
    virtual void drag(const std::vector<PixelPoint>& places) = 0;
    virtual void doubleClick(PixelPoint place) = 0;
    virtual void turnWheelUp(PixelPoint place) = 0;
    /// Letters, or the name of a key.
    virtual void press(const std::string& key) = 0;
    virtual void resize(platform::Window& window, int width, int height) = 0;
    virtual void dropFile(const std::string& path, PixelPoint place) = 0;
    virtual void close(platform::Window& window) = 0;
};

class HandInMemory : public Hand {
public:
    explicit HandInMemory(platform::MemoryWindowSystem& desktop) : _desktop(desktop) {}

    // The moves and the release are queued before the press, because a control may follow the
    // pointer from within the press and use up the steps there. The loop afterwards delivers those
    // that no control took. The list must not be empty.
    void drag(const std::vector<PixelPoint>& places) override {
        for (const PixelPoint place : places)
            _desktop.later([=, this] { _desktop.movePointer(place); });
        _desktop.later([=, this] { _desktop.release(places.back()); });
        _desktop.press(places.front());
        while (_desktop.hasStepsLeft())
            _desktop.processInput(platform::Milliseconds(0));
    }
    void doubleClick(PixelPoint place) override {
        _desktop.click(place);
        // The second click says itself that it is number 2; no time between the clicks is
        // involved.
        _desktop.click(place, platform::PointerButton::Left, 2);
    }
    void turnWheelUp(PixelPoint place) override {
        // The pointer is brought there first, as on the server, where xdotool turns the wheel
        // wherever the pointer is.
        _desktop.movePointer(place);
        _desktop.turnWheel(place, 1);
    }
    void press(const std::string& key) override {
        if (key == "Return")
            _desktop.pressKey(platform::Key::Enter, u"\r");
        else if (key == "Tab")
            _desktop.pressKey(platform::Key::Tab, u"\t");
        else
            _desktop.type(std::u16string(key.begin(), key.end()));
    }
    void resize(platform::Window& window, int width, int height) override {
        _desktop.resizeByHand(window, width, height);
    }
    void dropFile(const std::string& path, PixelPoint place) override {
        auto data = std::make_shared<platform::TransferData>();
        data->setFiles({path});
        _desktop.dropFromOutside(place, data);
    }
    void close(platform::Window& window) override { _desktop.pressCloseButton(window); }

private:
    platform::MemoryWindowSystem& _desktop;
};

/// A window at the lower right of the screen out of which a file can be dragged.
class FileWindow : public platform::WindowHandler {
public:
    static constexpr PixelPoint place{1200, 700};

    // The window is created by the member initializers, with this object as its handler, and is
    // shown once the data names the file. A press can thus not find the data empty.
    FileWindow(platform::WindowSystem& desktop, const std::string& path) : _desktop(desktop) {
        _data->setFiles({path});
        _window->show();
    }
    bool handleInput(const platform::InputEvent& event) override {
        // The press alone starts the drag; where it goes is up to the pointer's later moves. Other
        // events are just taken.
        if (event.kind == platform::InputEvent::Kind::ButtonDown)
            _desktop.drag(*_window, _data, platform::CopyDragOperation, nullptr, {}, nullptr);
        return true;
    }

private:
    platform::WindowSystem& _desktop;
    std::shared_ptr<platform::TransferData> _data = std::make_shared<platform::TransferData>();
    std::unique_ptr<platform::Window> _window =
        _desktop.createWindow({.frame = {place.x - 10, place.y - 10, 20, 20}}, *this);
};

class HandOnServer : public Hand {
public:
    explicit HandOnServer(TestDesktop& server) : _server(server) {}

    // Collects the whole gesture as the arguments of a single xdotool run. As in memory, the
    // pointer is pressed at the first place and then moved to every place, including the first.
    void drag(const std::vector<PixelPoint>& places) override {
        std::vector<std::string> arguments = moveTo(places.front());
        append(arguments, {"mousedown", "1"});
        for (const PixelPoint place : places) {
            append(arguments, moveTo(place));
            // The pause lets the program see the places one by one; moves that follow at once
            // could be merged into one.
            append(arguments, {"sleep", "0.05"});
        }
        append(arguments, {"mouseup", "1"});
        _server.run("xdotool", arguments);
    }
    void doubleClick(PixelPoint place) override {
        std::vector<std::string> arguments = moveTo(place);
        // Button 1 twice, 50 milliseconds apart, which is close enough together to count as a
        // double click.
        append(arguments, {"click", "--repeat", "2", "--delay", "50", "1"});
        _server.run("xdotool", arguments);
    }
    void turnWheelUp(PixelPoint place) override {
        std::vector<std::string> arguments = moveTo(place);
        // X has no wheel events in its core protocol: button 4 stands for one notch up.
        append(arguments, {"click", "4"});
        _server.run("xdotool", arguments);
    }
    void press(const std::string& key) override {
        // xdotool presses a key by its name with "key", but writes out letters with "type", which
        // would spell the word Return.
        const bool isNamed = key == "Return" || key == "Tab";
        _server.run("xdotool", {isNamed ? "key" : "type", key});
    }
    void resize(platform::Window& window, int width, int height) override {
        // With --sync, xdotool waits until the window's size has really changed.
        _server.run("xdotool", {"windowsize", "--sync", std::to_string(window.handle()), std::to_string(width),
                                std::to_string(height)});
    }
    void dropFile(const std::string& path, PixelPoint place) override {
        // A drag between programs needs a window to start from, which must live until the drop is
        // over. The settling before the drag lets it appear on the screen, or the press would miss
        // it.
        const FileWindow source(*_server.system, path);
        _server.settle();
        // Comes in from 40 to the right and gives the target twice, so that the pointer has moved
        // over it and rested there before the button is let go.
        drag({FileWindow::place, {place.x + 40, place.y}, place, place});
    }
    void close(platform::Window& window) override {
        platform::XConnection& connection = _server.system->connection();
        const auto handle = static_cast<xcb_window_t>(window.handle());
        // Asks the window to close as a window manager does on a click on the close button. The
        // window is not destroyed from outside; its own code decides.
        connection.sendMessage(handle, handle, connection.atom("WM_PROTOCOLS"),
                               {connection.atom("WM_DELETE_WINDOW"), 0, 0, 0, 0});
        _server.settle();
    }

private:
    static std::vector<std::string> moveTo(PixelPoint place) {
        return {"mousemove", std::to_string(place.x), std::to_string(place.y)};
    }
    static void append(std::vector<std::string>& arguments, const std::vector<std::string>& more) {
        arguments.insert(arguments.end(), more.begin(), more.end());
    }

    TestDesktop& _server;
};

/// What there was to see and to hear after a step.
struct Moment {
    std::string step;
    // Holds what the gallery's controls reported during this step alone, as note takes the log
    // each time.
    std::string log;
    // Empty for the step "close", after which there is no picture to read.
    std::vector<platform::Color> pixels;
};

/// Somebody uses a window that has every control.
class Session {
public:
    // The settle function waits until the desktop has dealt with what was asked of it. It is
    // called after showing the window and again after taking the keyboard, so that both are done
    // before the first step. In memory there is nothing to wait for, and the function is empty.
    explicit Session(const std::function<void()>& settle) {
        ZKInstallRunLoopObservers();
        window->initWithStyleMask(ZKWindow::DocumentStyle);
        window->setContentSize({620, 400});
        gallery->fill(window);
        window->makeKeyAndOrderFront();
        window->setFrameOrigin({300, 200});
        settle();
        getPlatformWindow().takeKeyboard(); // as desktops do it
        settle();
    }
    ~Session() {
        // The order matters: first the window is let go, then the notifications still queued are
        // delivered, then the pool is emptied. The application and the gallery still exist
        // meanwhile, as members are destroyed after this body.
        window = nullptr;
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        pool->drain();
    }

    // Returns a copy of the moments, which therefore outlive the session. The names of the steps
    // also go into the names of the pictures kept.
    std::vector<Moment> run(Hand& hand, const std::string& file, const std::string& name) {
        // The state before any step, against which the first step is compared.
        note("begin");
        const auto doStep = [&](const char* step, const std::function<void()>& act) {
            act();
            note(step);
            keepPicture(getPlatformWindow().picture(), "session-" + name + "-" + step);
        };
        doStep("button", [&] { hand.drag({at(40, 44)}); });
        doStep("switch", [&] { hand.drag({at(90, 44)}); });
        doStep("radio button", [&] { hand.drag({at(190, 44)}); });
        // The press opens the menu, and the drag ends on an item, so letting go chooses it.
        doStep("pop-up button", [&] { hand.drag({at(40, 70), at(44, 80), at(44, 86)}); });
        doStep("pull-down button", [&] { hand.drag({at(130, 70), at(134, 80), at(134, 90)}); });
        doStep("slider", [&] { hand.drag({at(106, 98), at(80, 98), at(60, 98)}); });
        doStep("dial", [&] { hand.drag({at(196, 102), at(196, 90), at(196, 82)}); });
        doStep("scroller", [&] { hand.drag({at(60, 144), at(80, 144), at(100, 144)}); });
        doStep("text field", [&] {
            hand.doubleClick(at(100, 17));
            hand.press("120");
            hand.press("Return");
        });
        doStep("combo box", [&] {
            hand.doubleClick(at(200, 17));
            hand.press("reel");
            hand.press("Tab");
        });
        doStep("text", [&] {
            hand.drag({at(60, 220)});
            // Eight new lines push the text up. Otherwise the wheel step below might have nothing
            // to scroll back to.
            for (int line = 0; line < 8; ++line)
                hand.press("Return");
            hand.press("bass");
        });
        doStep("wheel", [&] { hand.turnWheelUp(at(60, 230)); });
        // From here on no insertion point blinks.
        doStep("selected text", [&] { hand.drag({at(30, 187), at(60, 187), at(90, 187)}); });
        // These are places of the screen, not of the first page as in the other steps. With the
        // window at (300, 200), the drag begins at (485, 205) in it and goes down by 75.
        doStep("splitter", [&] { hand.drag({{785, 405}, {785, 450}, {785, 480}}); });
        doStep("file", [&] { hand.dropFile(file, at(270, 120)); });
        doStep("size", [&] { hand.resize(getPlatformWindow(), 700, 500); });
        hand.close(getPlatformWindow());
        // The window object is still held by this session, so it can be asked after it was closed.
        // The answer takes the place of the log.
        _moments.push_back({"close", window->isVisible() ? "still there" : "closed", {}});
        return _moments;
    }

private:
    platform::Window& getPlatformWindow() const { return *window->getRootView()->getPlatformWindow(); }

    /// A place among the controls.
    PixelPoint at(float x, float y) const {
        // Converted anew for each call, so the place is right wherever the page lies at that
        // moment. Fractions are cut off to get whole pixels.
        const ZKPoint point = gallery->firstPage->convertPointToScreen({x, y});
        return {static_cast<int>(point.x), static_cast<int>(point.y)};
    }

    void note(const char* step) {
        // What is still waiting to be drawn must be drawn first, or the pixels would show the
        // state before the step.
        window->displayIfNeeded();
        _moments.push_back({step, gallery->takeLog(), readPixels(getPlatformWindow().picture())});
    }

    // Declared before the other objects, so that they are created within this pool and destroyed
    // before it.
    ZKPoolScope pool;
    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKRef<ZKWindow> window = ZKNew<ZKWindow>();
    ZKRef<SampleGallery> gallery = ZKNew<SampleGallery>();
    std::vector<Moment> _moments;
};

TEST(Desktops, ShowTheSameAndTellTheSame) {
    const ZKPoolScope pool;
    const ProductLook look;
    const TestFolder folder;
    const std::string file = folder / "Picture.png";
    const auto picture = platform::Surface::create(30, 20, false);
    picture->clear(0xFFFF0000);
    // Both sessions drop this same file, a plain red picture of 30 by 20.
    cairo_surface_write_to_png(picture->handle(), file.c_str());

    std::vector<Moment> expected;
    {
        platform::MemoryWindowSystem desktop({0, 0, 1280, 800});
        platform::WindowSystem::install(&desktop);
        HandInMemory hand(desktop);
        // The session is a temporary and ends with this statement, before the desktop it used is
        // destroyed at the end of the block.
        expected = Session([] {}).run(hand, file, "memory");
    }
    TestDesktop server;
    ASSERT_TRUE(server.isOpen());
    platform::WindowSystem::install(server.system.get());
    HandOnServer hand(server);
    // Here too the session has ended before the window system is taken out in the next line.
    const std::vector<Moment> moments = Session([&] { server.settle(); }).run(hand, file, "server");
    platform::WindowSystem::install(nullptr);

    // Must hold before the loop, which uses one index for both lists.
    ASSERT_EQ(moments.size(), expected.size());
    for (size_t i = 0; i < moments.size(); ++i) {
        EXPECT_EQ(moments[i].log, expected[i].log) << moments[i].step;
        EXPECT_TRUE(moments[i].pixels == expected[i].pixels) << moments[i].step;
        // Two desktops on which a step has no effect would also agree. So each step after the
        // first entry has to change the log or the picture.
        EXPECT_TRUE(i == 0 || moments[i].log != "" || moments[i].pixels != moments[i - 1].pixels)
            << moments[i].step << " does nothing";
    }
}

// As when a file panel closes, and the song that was chosen in it opens.
TEST(Desktops, KeepTheNewestWindowThoughTheyTellLateWhoGotTheKeyboardBefore) {
    const ZKPoolScope pool;
    const ProductLook look;
    TestDesktop server;
    ASSERT_TRUE(server.isOpen());
    platform::WindowSystem::install(server.system.get());
    {
        const ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
        // Shows a window and makes it the key window without waiting for the server, so the
        // program's view may be ahead of the server's.
        const auto open = [](int32_t styleMask) {
            ZKRef<ZKWindow> window = ZKNew<ZKWindow>();
            window->initWithStyleMask(styleMask);
            window->makeKeyAndOrderFront();
            return window;
        };
        // Gives a window the keyboard and waits until the news of it has arrived.
        const auto use = [&](ZKWindow* window) {
            window->getRootView()->getPlatformWindow()->takeKeyboard();
            server.settle();
        };
        const ZKRef<ZKWindow> song = open(ZKWindow::DocumentStyle);
        use(song);
        const ZKRef<ZKWindow> panel = open(ZKWindow::Panel);
        use(panel);
        panel->close();
        // Opened with no settling since the panel closed. What the server tells about the earlier
        // windows arrives in the next line, when the new song is already key, and must not take
        // that away from it.
        const ZKRef<ZKWindow> newSong = open(ZKWindow::DocumentStyle);
        server.settle();
        EXPECT_TRUE(newSong->isKeyWindow());
        use(newSong);
        // The other side of the rule: when the keyboard really moves to an older window, that
        // window must become key.
        use(song);
        EXPECT_TRUE(song->isKeyWindow());

        const ZKRef<ZKWindow> otherPanel = open(ZKWindow::Panel);
        use(otherPanel);
        otherPanel->close();
        // Three changes now follow the closing of the panel without waiting: a window brought
        // forward, a question opened and its modal activity begun. The late reports all come in at
        // the settling below.
        newSong->makeKeyAndOrderFront();
        const ZKRef<ZKWindow> question = open(ZKWindow::Panel);
        application->beginModalActivity(question);
        server.settle();
        EXPECT_TRUE(question->isActive()) << "Return answers it";
        application->endModalActivity(question);
        for (ZKWindow* window : {question.get(), song.get(), newSong.get()})
            window->close();
        // Delivers what the closing has queued while the application and the window system are
        // still there.
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    }
    platform::WindowSystem::install(nullptr);
}

} // namespace
