/*
 * Runs several tracks with open editors on a desktop in memory, and checks that rendering, the
 * host and the user don't block or break each other. One test lets a random host and user act by
 * turns while the tracks are busy; calls from a waiting editor come back into the fixture, which
 * then acts again from inside. The others render a song on a second thread while the plug-in calls
 * its host or asks the user, or take the window and the host away in the middle of such a call.
 * What this thread does to editors happens under the editing lock, which has to be free where
 * another thread is to have its turn.
 */
#include "BusyTrack.h"
#include "Common/Model/SXModelServices.h"
#include "Host/HostWindow.h"
#include "Orvo/Engine/OVSoundbankWriter.h"
#include "Platform/UserInterface/memory/MemoryWindowSystem.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "tests/BuiltFiles.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKUserInterface/Answers.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <map>

namespace {

using platform::Key;
using platform::PixelPoint;
using platform::PointerButton;

/// Has a soundbank, whatever was done to the user's before.
class ProductWithSoundbank : public EditableProduct {
public:
    // The soundbank is written while the recordings it is made from still exist, into a folder
    // that lives as long as the product. The resource packet is shared by the whole application,
    // so the destructor takes it back.
    ProductWithSoundbank() {
        const SampleBeats recordings;
        recordings.writeBeats("Deep.wav", 120, 150);
        recordings.writeBeats("High.wav", 90, 600);
        OVSoundbankWriter("org.orvo.beats"_zk, "Beats"_zk, nullptr).write(recordings.pathOf(), getSoundbankPath());
        ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket))));
    }
    ~ProductWithSoundbank() override { ZKApplication::setResourcePacket(nullptr); }

    // The base class launches first; then whatever the shared registry lists gives way to the one
    // soundbank made here. The registry is told of the change before it mounts.
    void launch() override {
        EditableProduct::launch();
        const ZKPoolScope pool;
        OVSoundbankRegistry* registry = OVSoundbankRegistry::getSharedRegistry();
        registry->getSoundbanks()->removeAllObjects();
        registry->getSoundbanks()->addObject(OVSoundbank::createSoundbankWithPath(getSoundbankPath()));
        registry->soundbanksDidChange(registry);
        registry->mountSoundbanks();
    }

private:
    ZKFilePath* getSoundbankPath() const {
        return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(_folder / "Beats.vaspen"));
    }

    TestFolder _folder;
};

/// Writes down what the user does to controls, and does something itself, once, when the plug-in tells it of that or
/// lets it run.
class SurprisingHost : public HostInstance {
public:
    using HostInstance::HostInstance;

    void controlTouched(int32_t control) override { hear("touched"); }
    void controlChanged(int32_t control, double value) override { hear("changed"); }
    void controlReleased(int32_t control) override { hear("released"); }
    // The surprise comes first and the host is used after it, so a surprise for "loop" must not
    // delete the host, unlike those for the other events.
    void runLoopOnce() override {
        surprise("loop");
        HostInstance::runLoopOnce();
    }

    std::map<std::string, std::function<void()>> surprises;
    const std::shared_ptr<std::string> log = std::make_shared<std::string>(); ///< outlives it

private:
    // Written down before the surprise, after which the host and its members may be gone.
    void hear(const std::string& event) {
        *log += event + " ";
        surprise(event);
    }
    // It may be the end of this.
    void surprise(const std::string& event) {
        // Taking the entry out of the map makes it happen once, also if it leads to the same event
        // again. It also keeps the function alive in this local while it runs, even when it
        // deletes the host and the map with it. An event without an entry does nothing.
        if (const auto once = surprises.extract(event))
            std::as_const(once.mapped())();
    }
};

/// Tracks that come and go, with their editors, under the hands of somebody who does anything at all.
class PlugInEditorsThreadsTest : public testing::Test {
protected:
    struct Track {
        Track(EditableProduct& product, uint32_t seed) : busy(product, seed) {}
        BusyTrack busy;
        // Declared after the track it shows, so that it is destroyed before it.
        std::unique_ptr<HostWindow> window;
    };

    PlugInEditorsThreadsTest() {
        // The settings folder and the desktop are in place before the group is opened, so that the
        // plug-in finds these and not the user's own.
        setenv("ORVO_SETTINGS_FOLDER", settings.path().c_str(), 1);
        platform::WindowSystem::install(&desktop);
        SampleInstrument instrument;
        ZKFilePath* beats = recordings.writeBeats("beats.wav", 100);
        ZKFilePath* melody = recordings.write("melody.wav", {45, 48, 50, 45, 52, 47, 50, 43});
        for (const int32_t key : {60, 61, 62}) {
            instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(key == 61 ? melody : beats), key);
            // The states grow with the instrument: key 60, then 60 and 61, then all three. The
            // last one is what new tracks and rendered files start from.
            states.push_back(makeSessionState(instrument));
        }
        CTemplateGroup::open();
    }
    ~PlugInEditorsThreadsTest() override {
        // Tracks hold instances and windows, so they go before the group is closed and the desktop
        // is taken away. The pool is drained while there still is a desktop, for objects that have
        // waited in it until now.
        tracks.clear();
        CTemplateGroup::close();
        pool->drain();
        platform::WindowSystem::install(nullptr);
        unsetenv("ORVO_SETTINGS_FOLDER");
    }

    int32_t pick(int32_t count) { return static_cast<int32_t>(random() % static_cast<uint32_t>(count)); }

    // -- The host

    void addTrack() {
        // At most three tracks at a time; a request for a fourth does nothing.
        if (tracks.size() == 3)
            return;
        tracks.push_back(std::make_unique<Track>(product, random()));
        tracks.back()->busy.instance.setState(states.back());
        tracks.back()->busy.start();
    }

    void removeTrack() {
        // Needs at least one track. It leaves the list before it is stopped, so that nothing that
        // happens meanwhile can pick it again. The pause ends before the track itself is deleted,
        // as locals go in reverse order.
        const std::unique_ptr<Track> track = std::move(tracks[static_cast<size_t>(pick(getCount()))]);
        std::erase(tracks, nullptr);
        const ZKEditingPause pause; // a track that is offline waits for its turn
        track->busy.stop();
    }

    void openOrCloseEditor(Track& track) {
        if (track.window) {
            // Moved out first, so that the track already counts as having no window while this one
            // closes.
            const std::unique_ptr<HostWindow> window = std::move(track.window);
            return;
        }
        track.window = std::make_unique<HostWindow>(track.busy.instance, "Track");
        // While the editor waits in the host's loop, the fixture goes on acting through liveOn.
        track.busy.instance.setLoop([this] { liveOn(); });
    }

    void useHost() {
        if (tracks.empty() || pick(15) == 0)
            return addTrack();
        Track& track = *tracks[static_cast<size_t>(pick(getCount()))];
        HostInstance& instance = track.busy.instance;
        switch (pick(10)) {
        case 0: return pick(3) == 0 ? removeTrack() : void();
        case 1:
        // A closed editor opens at once, but an open one closes only one time in three, so that
        // the user mostly has something to use.
        case 2: return track.window && pick(3) > 0 ? void() : openOrCloseEditor(track);
        case 3: instance.setState(states[static_cast<size_t>(pick(3))]); break;
        // Replaces only one of the first two states. The last must stay as it was made, since
        // renderFile and addTrack count on it.
        case 4: states[static_cast<size_t>(pick(2))] = instance.getState(); break;
        // Controls 2 to 9, with values from 0 to 1 including both ends, as 99 / 99 is 1.
        case 5: instance.getProcess().setControlValue(2 + pick(8), pick(100) / 99.0); break;
        case 6: track.busy.instrument->setProgram(ZKNew<OVProgram>()); break;
        case 7: instance.setOffline(pick(3) == 0); break;
        default: instance.getProcess().idle(); break;
        }
    }

    // -- The user

    PixelPoint pickPoint() {
        const std::vector<platform::Window*> windows = desktop.visibleWindows();
        if (windows.empty())
            return {};
        // Mostly in the one in front, where menus and questions are.
        const platform::Window& window =
            *(pick(3) > 0 ? windows.back() : windows[static_cast<size_t>(pick(static_cast<int32_t>(windows.size())))]);
        const PixelPoint origin = window.screenOrigin();
        const platform::PixelRect frame = window.frame();
        // A window without width or height counts as one pixel, because pick can't take 0. In one
        // 800 wide the point lies 0 to 799 from its left edge.
        return {origin.x + pick(std::max(frame.width, 1)), origin.y + pick(std::max(frame.height, 1))};
    }

    void useHands() {
        desktop.passTime(0.1);
        constexpr Key keys[] = {Key::Escape, Key::Enter, Key::Tab, Key::Delete, Key::Up, Key::Down, Key::Left};
        // Numbers 6 to 9 have no case, so four actions in ten are plain clicks.
        switch (pick(10)) {
        case 0: return desktop.click(pickPoint(), PointerButton::Right);
        case 1: return desktop.click(pickPoint(), PointerButton::Left, 2);
        case 2: return desktop.dragPointer(pickPoint(), pickPoint());
        case 3: return desktop.turnWheel(pickPoint(), pick(7) - 3);
        case 4: return desktop.pressKey(keys[pick(static_cast<int32_t>(std::size(keys)))]);
        case 5: return desktop.type(u"4");
        default: return desktop.click(pickPoint());
        }
    }

    /// While the instrument waits for an answer.
    void liveOn() {
        const std::lock_guard turn(ZKGetEditingLock());
        // Counts the turns within one step of the test, which sets it back to 0, so a long test
        // alone can't reach the limit.
        ASSERT_LT(++waitCount, 20000) << "It waits for ever.";
        // Returns before depth is raised, so there is nothing to lower again.
        if (pick(10) == 0)
            return desktop.release(desktop.pointerPosition()); // nobody holds a button for ever
        // What is done here may open another question, which waits by calling this again. From the
        // fourth level on only Escape and Enter are pressed, to answer questions and not to raise
        // new ones. Above that the host, the two keys and the hands get about a third each.
        if (++depth > 3)
            desktop.pressKey(pick(2) == 0 ? Key::Escape : Key::Enter);
        else if (pick(3) == 0)
            useHost();
        else if (pick(2) == 0)
            desktop.pressKey(pick(2) == 0 ? Key::Escape : Key::Enter);
        else
            useHands();
        --depth;
    }

    // -- Files

    /// On a thread of its own, for which this one waits.
    std::vector<float> renderFile(const HostSong& song) const {
        HostInstance instance(CTemplateGroup::getGroup()->types[1], 44100);
        instance.setState(states.back());
        instance.setOffline(true);
        // Long enough for eight beats. With a tempo of 150 for the first four and 75 for the rest,
        // that is 1.6 + 3.2 = 4.8 seconds, or about 211680 frames.
        std::vector<float> left(static_cast<size_t>(song.getSecondsAt(8) * 44100)), right(left.size());
        float* const channels[] = {left.data(), right.data()};
        // The thread is joined in the same statement, so the buffers and the instance it refers to
        // outlive it. If it needed something this thread holds, neither would go on.
        std::thread([&] { instance.play(song, 0, channels, static_cast<int32_t>(left.size())); }).join();
        return left;
    }

    int32_t getCount() const { return static_cast<int32_t>(tracks.size()); }

    // Members are destroyed in reverse order: the desktop outlives everything that may have a
    // window on it, and the product outlives the tracks made from it.
    platform::MemoryWindowSystem desktop;
    TestFolder settings;
    ZKPoolScope pool;
    std::mt19937 random{static_cast<uint32_t>(testing::UnitTest::GetInstance()->random_seed())};
    SampleFileChooser files;
    SampleBeats recordings;
    std::vector<std::vector<std::byte>> states;
    ProductWithSoundbank product;
    std::vector<std::unique_ptr<Track>> tracks;
    int32_t waitCount = 0;
    int32_t depth = 0;
};

// With --gtest_shuffle and --gtest_repeat each round is another one.
TEST_F(PlugInEditorsThreadsTest, LetTheHostAndTheUserDoAnythingMeanwhile) {
    for (int32_t step = 0; step < 150 && !HasFatalFailure(); ++step) {
        const ZKPoolScope stepPool;
        // Sleeps before the lock is taken, since the lock is then held to the end of the step.
        std::this_thread::sleep_for(std::chrono::milliseconds(1)); // tracks that are offline have their turn
        const std::lock_guard turn(ZKGetEditingLock()); // the user's hands reach the editor while the host is idle
        waitCount = 0;
        if (pick(3) == 0)
            useHost();
        else
            useHands();
        // Being idle may lead to liveOn, which adds and removes tracks. An index compared with the
        // current size bears that; an iterator would not.
        for (size_t index = 0; index < tracks.size(); ++index) // which may become fewer
            tracks[index]->busy.instance.getProcess().idle();
    }
    // After all that, a new track from the same product must still play a plain session with one
    // phrase on key 60. So nothing that was done before may have spoilt what the tracks share.
    tracks.clear();
    addTrack();
    tracks.back()->busy.stop();
    EXPECT_TRUE(tracks.back()->busy.plays(makeSessionState([&] {
        SampleInstrument instrument;
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.pathOf("beats.wav")), 60);
        return instrument;
    }())));
}

// Also where the host waits for the file itself.
TEST_F(PlugInEditorsThreadsTest, LetFilesBeRenderedWhileTheyCallTheHost) {
    SampleSong written;
    written.addTempo(0, 150);
    written.addTempo(4, 75);
    written.addNote(0, 3.5, 61);
    written.addNote(4, 3.5, 61);
    const HostSong song = written.read();
    // Rendered before there is any editor, as the measure for the later ones. It must be audible,
    // or else two silent files would pass as equal.
    const std::vector<float> expected = renderFile(song);
    EXPECT_GT(std::ranges::max(expected), 0.1f);

    std::vector<float> file;
    const auto exportSong = [&] { file = renderFile(song); };
    SurprisingHost host(CTemplateGroup::getGroup()->types[1], 44100);
    HostWindow window(host, "Track");
    const PixelPoint origin = window.getWindow().screenOrigin();
    const auto press = [&](int32_t x, int32_t y) {
        const std::lock_guard turn(ZKGetEditingLock());
        // Should the click open something that waits, the loop lets go of the button and presses
        // Escape, so that click returns.
        host.setLoop([&] {
            desktop.release(desktop.pointerPosition());
            desktop.pressKey(Key::Escape);
        });
        desktop.click({origin.x + x, origin.y + y});
        host.getProcess().idle();
    };
    // Set before the press, as the loop runs during it. If the plug-in never called the loop, the
    // file would stay empty and differ from the expected one.
    host.surprises["loop"] = exportSong;
    press(590, 96); // a menu
    EXPECT_TRUE(file == expected);
    // Otherwise the next comparison could pass with the file from the first export.
    file.clear();
    press(194, 106); // the page with the parameters
    host.surprises["changed"] = exportSong;
    press(306, 255);
    EXPECT_TRUE(file == expected);
}

// Without an editor there is no host that lets others go on meanwhile.
TEST_F(PlugInEditorsThreadsTest, LetFilesBeRenderedWhileTheyAskTheUser) {
    SampleSong written;
    written.addNote(0, 3.5, 61);
    const HostSong song = written.read();
    HostInstance exported(CTemplateGroup::getGroup()->types[1], 44100);
    exported.setState(states.back());
    exported.setOffline(true);
    // Written by the rendering thread and read by this one.
    std::atomic<bool> isRendered{false};
    std::thread thread;
    bool wasRenderedInTime = false;
    const auto giveUpTime = std::chrono::steady_clock::now() + std::chrono::seconds(8);
    desktop.whenWaitedFor([&] {
        // A thread stays joinable after its work is done, until it is joined, so later calls only
        // look whether it has finished.
        if (!thread.joinable())
            thread = std::thread([&] {
                std::vector<float> left(4410), right(4410);
                float* const channels[] = {left.data(), right.data()};
                exported.play(song, 0, channels, 4410);
                isRendered = true;
            });
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        // Read before the button is pressed, and this is the value the test checks. A rendering
        // that ends only once the question is answered doesn't count. After eight seconds the
        // question is answered anyway, so that a blocked rendering fails the test and doesn't hang
        // it.
        wasRenderedInTime = isRendered;
        if (wasRenderedInTime || std::chrono::steady_clock::now() > giveUpTime)
            pressButton(desktop, "Quit");
    });
    {
        // Held while the question is open, and given back at the end of this block, before the
        // join. A rendering that still waited for it could otherwise never end.
        const std::lock_guard turn(ZKGetEditingLock()); // as when a session is loaded
        SXModelServices::get()->ask(nullptr, "The soundbank requires a newer version."_zk,
                                    ZKList::createWithObjects("Quit"_zk));
    }
    // The function refers to locals of this test, so the desktop must not keep it.
    desktop.whenWaitedFor({});
    thread.join();
    EXPECT_TRUE(wasRenderedInTime);
}

// A host hears of no more once its window has gone, except that nobody holds the control any more.
TEST_F(PlugInEditorsThreadsTest, MayGoWhileTheyTellTheHostOfAParameter) {
    const HostInstance other(CTemplateGroup::getGroup()->types[1], 44100); // so that the plug-in stays
    const auto listen = [&](const char* event, bool removesTrack) {
        auto host = std::make_unique<SurprisingHost>(CTemplateGroup::getGroup()->types[1], 44100);
        auto window = std::make_unique<HostWindow>(*host, "Track");
        const PixelPoint origin = window->getWindow().screenOrigin();
        // A share of its own, because the host may be gone when the log is returned.
        const std::shared_ptr<std::string> log = host->log;
        const std::lock_guard turn(ZKGetEditingLock());
        desktop.click({origin.x + 194, origin.y + 106}); // the page with the parameters
        host->getProcess().idle();
        host->surprises[event] = [&] {
            // The window goes first, as it was made for the host, and its closing may still tell
            // the host that the control was released.
            window = nullptr;
            if (removesTrack)
                host = nullptr;
        };
        // One drag gives the whole sequence: touched, changed, released. The window is gone
        // afterwards only if the event really came.
        desktop.dragPointer({origin.x + 306, origin.y + 255}, {origin.x + 306, origin.y + 225});
        EXPECT_FALSE(window) << event;
        return *log;
    };
    // Gone at the touch, the host hears of no change but still of the release. The same holds when
    // the host itself is deleted right after the window.
    EXPECT_EQ(listen("touched", false), "touched released ");
    EXPECT_EQ(listen("changed", false), "touched changed released ");
    EXPECT_EQ(listen("touched", true), "touched released ");
    EXPECT_EQ(listen("changed", true), "touched changed released ");
    // Here the whole drag is heard, perhaps with several changes, so only the end of the log is
    // certain.
    EXPECT_TRUE(listen("released", true).ends_with("changed released "));
}

} // namespace
