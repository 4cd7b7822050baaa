/*
 * Runs SXSoundFileOverView in a test window and checks its pixels, shared pictures, selection,
 * notifications and archiving. The fixture writes sounds into a folder, show puts a view of one at
 * the window's corner, and Listener collects notifications as words until take is called. Views
 * share pictures through static caches, which the fixture empties after a test. When notes are
 * shown, pixel 0 is the first note and not the beginning of the file, so the same time lies 20
 * pixels further left than in the plain waveform.
 */
#include "Common/UserInterface/SoundFiles/SXSoundFileOverView.h"

#include "Common/Model/SourceWaves/SXMidiFileFromSxdReader.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "SampleSound.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "tests/Common/Model/SampleArchive.h"
#include "tests/Common/UserInterface/SampleImages.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Alpha is the highest byte, followed by red, green and blue.
constexpr platform::Color white = 0xFFFFFFFF;
constexpr platform::Color cursor = 0xFF00007F;
constexpr platform::Color selection = 0xFF7F7FFF;

/// Four notes of half a second, from half a second on.
constexpr SampleSound::Note notes[] = {{0.5, 0.5, 60}, {1, 0.5, 64}, {1.5, 0.5, 67}, {2, 0.5, 72}};

// Counts the drags instead of starting them, so that a test can go on with the pointer afterwards.
class OverView : public SXSoundFileOverView {
public:
    int dragCount = 0;

protected:
    void startDraggingFile(ZKEvent*) override { ++dragCount; }
};

/// Writes down what the views tell.
class Listener : public ZKObject {
public:
    Listener() {
        for (const auto& [name, word] : words)
            ZKNotificationCenter::getDefaultCenter()->addObserver(this, ZKString::createWithCString(name));
    }
    // The words are added as the notifications arrive, so a test checks their order as well as
    // their number.
    void handleNotification(ZKNotification* notification) override {
        for (const auto& [name, word] : words)
            if (notification->getName()->isEqualToCString(name))
                log += word;
    }
    // Queued notifications are delivered first, or they would be missing here and turn up in a
    // later call. Reading empties the log.
    std::string take() {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        return std::exchange(log, {});
    }

private:
    static constexpr std::pair<const char*, const char*> words[] = {
        {"ZKSoundFileOverviewDidClickNotification", "click "},
        {"SXSoundFileOverViewDidSelectNotification", "selected "},
        {"ZKSoundFileBrowserRequestsPlayNotification", "play "},
        {"SXSoundFileOverViewDidLoadImageNotification", "loaded "},
    };
    std::string log;
};

class SXSoundFileOverViewTest : public Test, protected WindowFixture, protected SampleImages {
protected:
    // Requests and caches are static and would reach into the next test. This runs before the base
    // SampleImages takes the resource packet away.
    ~SXSoundFileOverViewTest() override {
        SXSoundFileOverView::cancelImageRequests();
        SXSoundFileOverView::purgeImageCache();
        SXSoundFileOverView::purgeFileInfoCaches();
    }

    /// A sound of three seconds, with notes if there are any.
    ZKFilePath* writeSound(const std::string& name, double timeOffset = 0.5, int32_t beatsPerBar = 4) {
        // The default offset is the start of the first note, which puts that note at pixel 0 when
        // notes are shown.
        ZKFilePath* path = pathOf(folder / name);
        SampleSound::write(path, 3, notes);
        SampleSound::writeAnalysis(path, notes, timeOffset, beatsPerBar);
        return path;
    }
    /// At the window's upper left corner, 40 pixels a second.
    ZKRef<OverView> show(ZKFilePath* path, int32_t mode = SXSoundFileOverView::WaveformOfNotes) {
        // The height of 34 and the 40 pixels a second are also what tests give to getImage and
        // isImageCached to find the picture this view draws. The width has room for 3.75 seconds,
        // more than the sound lasts.
        ZKRef<OverView> view = ZKNew<OverView>();
        view->setFrame({0, 0, 150, 34});
        view->setFilePath(path);
        view->setDisplayMode(mode);
        view->setPixelsPerSecond(40);
        // The picture is made while drawing, so it is there when show returns. A test of later
        // drawing has to switch this on again.
        view->setLoadsImagesAsynchronously(false);
        view->setDrawsBackground(true);
        view->setBackgroundColor(ZKColor::colorWithRGB(1, 1, 1));
        window->getRootView()->addSubview(view);
        window->displayIfNeeded();
        return view;
    }
    // One round of the event loop. The tests count on one waiting picture being drawn in it.
    void passTime() {
        desktop.passTime(0.02);
        ZKEventLoop::getMainLoop().processWaiting();
    }

    TestFolder folder;
    ZKRef<Listener> listener = ZKNew<Listener>();
};

} // namespace

TEST_F(SXSoundFileOverViewTest, ShowsTheWaveformOrTheNotesOfASound) {
    ZKFilePath* path = writeSound("Take.wav");
    // Goes through the modes by number, so they have to follow one another from Waveform to
    // WaveformOfNotes.
    for (int32_t mode = SXSoundFileOverView::Waveform; mode <= SXSoundFileOverView::WaveformOfNotes; ++mode) {
        const ZKRef<OverView> view = show(path, mode);
        keepPicture(window->getRootView()->getPlatformWindow()->picture(), "overview-" + std::to_string(mode));
        view->removeFromSuperview();
    }
    const ZKRef<OverView> plain = show(path, SXSoundFileOverView::Waveform);
    // Pixel 10 is 0.25 s, before the first note, and 22 is 0.55 s, just inside it. Row 17 is the
    // middle of the height, and pixel 120 is 3 s.
    EXPECT_EQ(pixel(10, 17), 0xFF4C4C4C) << "silence is a line";
    EXPECT_EQ(pixel(10, 15), white);
    EXPECT_EQ(pixel(22, 5), 0xFF4C4C4C) << "the first note is loud";
    EXPECT_EQ(pixel(120, 17), white) << "the sound has ended";
    plain->removeFromSuperview();

    // So near that single waves would be seen, there is nothing to see.
    for (const int32_t mode : {SXSoundFileOverView::Waveform, SXSoundFileOverView::WaveformWithScoreNotes}) {
        plain->setDisplayMode(mode);
        // Nine samples to a pixel. The picture itself has no ground, so a column without a
        // waveform is 0 throughout.
        const platform::Surface* picture = plain->getImage(34, SampleSound::sampleRate / 9.0F)->getSurface();
        for (int y = 0; y < 34; ++y)
            EXPECT_EQ(picture->pixel(20, y), 0U) << y;
    }

    // The first note begins the picture, and the last one lies an octave, three and a half lines, higher.
    const ZKRef<OverView> notesView = show(path);
    // The last note starts 1.5 s after the first, at pixel 60. The bar line at 80 is two seconds
    // after it, where the last note ends.
    EXPECT_EQ(pixel(2, 26), 0xFF000000);
    EXPECT_EQ(pixel(62, 15), 0xFF000000);
    EXPECT_EQ(pixel(30, 11), 0xFF999999) << "the staff";
    EXPECT_EQ(pixel(80, 20), 0xFF666666) << "a bar";
}

TEST_F(SXSoundFileOverViewTest, SharesPicturesAndDrawsThemAgainWhenTheyWereCutOff) {
    ZKFilePath* path = writeSound("Take.wav");
    const ZKRef<OverView> view = show(path);
    const ZKRef<OverView> other = show(path);
    // Pictures are compared by address: views that agree in file, height, scale and colours have
    // to get the same object, and another colour needs another one.
    ZKImage* picture = view->getImage(34, 40);
    EXPECT_EQ(other->getImage(34, 40), picture);
    // Three seconds less the half second before the notes, and 20 pixels more: 120.
    EXPECT_EQ(picture->getSize().width, 2.5 * 40 + 20) << "with room for the last note";
    other->setWaveformSplitFrontColor(ZKColor::colorWithRGB(1, 0, 0));
    EXPECT_NE(other->getImage(34, 40), picture);

    // The limit counts when a picture is drawn. One that was cut off at 60 still serves a limit of
    // 50, but for 80 it has to be drawn again, wider.
    view->setMaximumImageWidth(60);
    EXPECT_EQ(view->getImage(34, 40), picture) << "it was not cut off";
    EXPECT_EQ(view->getImage(20, 40)->getSize().width, 60);
    view->setMaximumImageWidth(50);
    EXPECT_EQ(view->getImage(20, 40)->getSize().width, 60);
    view->setMaximumImageWidth(80);
    EXPECT_EQ(view->getImage(20, 40)->getSize().width, 80);

    // A hundred are kept.
    for (float height = 101; height <= 199; ++height) {
        // These 99 heights and the pictures before them are more than a hundred. The one 34 high
        // has to outlast them although it is older, while the one 20 high gives way.
        view->getImage(height, 40);
        EXPECT_TRUE(view->isImageCached(34, 40)) << "it is in use";
    }
    EXPECT_FALSE(view->isImageCached(20, 40));
    EXPECT_TRUE(view->isImageCached(102, 40));
}

// Those of one maker are built alike.
TEST_F(SXSoundFileOverViewTest, TellsTheSoundsOfTwoLibrariesApart) {
    // Both archives hold a sound at the same inner path, /Bass/Take.wav, so that path alone cannot
    // tell their pictures apart.
    std::vector<ZKRef<ZKFileArchive>> libraries;
    std::vector<const ZKImage*> pictures;
    for (const size_t noteCount : {4, 2}) {
        const auto duration = static_cast<double>(noteCount);
        // The second round writes over these files, which are just the source for the archive:
        // four notes in 4 s, then two in 2 s.
        SampleSound::write(pathOf(folder / "Take.wav"), duration, std::span(notes).first(noteCount));
        SampleSound::writeAnalysis(pathOf(folder / "Take.wav"), std::span(notes).first(noteCount), 0.5);
        const std::string name = std::to_string(noteCount) + ".sbl";
        ZKFileArchive* library = libraries.emplace_back(ZKNew<ZKFileArchive>());
        library->openForWriting(pathOf(folder / name));
        SXSourceWavePool::getSharedPool()->resetArchiveEntry(library, ZKString::createWithUTF8String(name));
        for (const char* file : {"Take.wav", "Take.wav.sxd"})
            library->createFileData(ZKString::createWithFormat("/Bass/%s", file), dataOf(folder.read(file)));
        const ZKRef<OverView> view = show(library->getFilePathForPosixPath("/Bass/Take.wav"_zk));
        // What is known about a sound, such as its length, must not be mixed up either.
        EXPECT_EQ(view->getDuration(), duration);
        pictures.push_back(view->getImage(34, 40));
    }
    EXPECT_NE(pictures[0], pictures[1]);
}

TEST_F(SXSoundFileOverViewTest, DrawsPicturesLaterOneAfterTheOther) {
    ZKFilePath* first = writeSound("First.wav");
    // Shown without a file, as show would draw a picture at once, before asynchronous loading is
    // switched on.
    const ZKRef<OverView> view = show(nullptr);
    ZKRef<OverView> leaving = show(nullptr);
    leaving->setLoadsImagesAsynchronously(true);
    view->setLoadsImagesAsynchronously(true);
    // Both views ask for the first sound, then one of them turns to the second and leaves. That
    // makes two pictures to draw, not three.
    leaving->setFilePath(first);
    leaving->display();
    view->setFilePath(first);
    view->display();
    leaving->setFilePath(writeSound("Second.wav"));
    leaving->display();
    EXPECT_EQ(pixel(2, 26), white);
    leaving->removeFromSuperview();
    leaving = nullptr;

    // The first sound's picture is still wanted by the other view, though the one that asked first
    // has turned away.
    passTime();
    EXPECT_EQ(listener->take(), "loaded ");
    EXPECT_TRUE(view->isImageCached(34, 40));
    view->display();
    EXPECT_EQ(pixel(2, 26), 0xFF000000);
    // The second sound's picture is drawn as well, although its view was let go.
    passTime();
    EXPECT_EQ(listener->take(), "loaded ");
    passTime();
    EXPECT_EQ(listener->take(), "");

    view->setFilePath(writeSound("Third.wav"));
    view->display();
    // The waiting picture belongs to the mode before, so the request is dropped before its turn
    // comes.
    view->setDisplayMode(SXSoundFileOverView::Waveform);
    passTime();
    EXPECT_EQ(listener->take(), "") << "it is not waited for any more";
}

TEST_F(SXSoundFileOverViewTest, ShowsWhatItCanOfMissingAndDamagedSounds) {
    ZKFilePath* missing = pathOf(folder / "Missing.wav");
    const ZKRef<OverView> view = show(missing);
    EXPECT_EQ(view->getDuration(), 0);
    // The answer as long as there is no file to ask.
    EXPECT_EQ(view->getSampleRate(), 44100);
    EXPECT_EQ(view->getImage(34, 40), nullptr);
    view->setSelectedPixelRange(true, true, 10, 50);
    EXPECT_EQ(view->getSelectedTimeRange(), (SXSoundFileOverView::Range{0, 0}));
    // The file appears after the view has looked for it in vain, so that failure must not be
    // remembered.
    SampleSound::write(missing, 3, notes);
    EXPECT_EQ(view->getDuration(), 3) << "it is there now";
    EXPECT_EQ(view->getSampleRate(), SampleSound::sampleRate);

    ZKFilePath* damaged = pathOf(folder / "Damaged.wav");
    SampleSound::write(damaged, 3, notes);
    // MThd is how a MIDI file begins, but nothing readable follows. The view then has no notes and
    // still has to give a picture.
    SampleSound::writeEntries(damaged, dataOf("MThd, and nothing of it is true"));
    view->setFilePath(damaged);
    EXPECT_FALSE(view->hasNotes());
    EXPECT_NE(view->getImage(34, 40), nullptr);
    EXPECT_EQ(view->getImage(0, 40), nullptr);

    // Zero beats to a bar, and below an offset of 1e300 seconds, far too large for an integer,
    // must not keep the picture from being drawn.
    view->setFilePath(writeSound("No beats.wav", 0.5, 0));
    EXPECT_NE(view->getImage(34, 40), nullptr);
    view->setFilePath(writeSound("Far away.wav", 1e300));
    EXPECT_NE(view->getImage(34, 40), nullptr);
}

TEST_F(SXSoundFileOverViewTest, SelectsWithThePointerAndSnapsToNotes) {
    using Range = SXSoundFileOverView::Range;
    const ZKRef<OverView> view = show(writeSound("Take.wav"));
    // The window's content begins at 300, 200. A note is 20 pixels long, and the first one begins at 0.
    const auto drag = [&](int from, int to) {
        desktop.dragPointer({300 + from, 210}, {300 + to, 210});
        return view->getSelectedTimeRange();
    };
    // From 8 to 32 lie 12 of the 20 pixels of each of the first two notes, so both are taken
    // whole, from 0 to 40. A range is a start and a length, and its time includes the half second
    // before the notes.
    EXPECT_EQ(drag(8, 32), (Range{0.5, 1})) << "more than half of two notes";
    EXPECT_EQ(view->getSelectedPixelRange(), (Range{0, 40}));
    EXPECT_EQ(listener->take(), "click selected ");
    EXPECT_EQ(drag(58, 42), (Range{1.5, 0.5})) << "backwards";
    EXPECT_EQ(drag(12, 15).length, 0) << "too little of a note";
    // 15 pixels of the last note are covered, and the selection ends with it at 2.5 s.
    EXPECT_EQ(drag(65, 2000), (Range{2, 0.5})) << "beyond the end";
    desktop.holdModifiers(platform::ShiftModifier);
    // Pixel 25 lies in the second note, which starts at 1 s. The end stays at 2.5 s, where the
    // selection before had it.
    EXPECT_EQ(drag(25, 25), (Range{1, 1.5})) << "the start moves";
    desktop.holdModifiers(0);

    view->setDisplayMode(SXSoundFileOverView::Waveform);
    // A press inside a selection drags it away, as seen below. This click beyond the notes keeps
    // the old selection from being under the press at 40.
    desktop.click({420, 210});
    // Pixel 0 is now the beginning of the file, so 40 and 80 are simply 1 s and 2 s.
    EXPECT_EQ(drag(40, 80), (Range{1, 1})) << "without notes it stays as it is";
    listener->take();
    // Pixel 50 lies inside the selection from 40 to 80.
    desktop.dragPointer({350, 210}, {360, 210});
    EXPECT_EQ(view->dragCount, 1) << "the selection was dragged away";
    // Pixel 20 lies outside the selection, but the pointer leaves the view downwards, which drags
    // the sound instead of selecting.
    desktop.dragPointer({320, 210}, {321, 300});
    EXPECT_EQ(view->dragCount, 2) << "the sound was dragged away";
    EXPECT_EQ(listener->take(), "click click ") << "and nothing was selected";
    desktop.click({320, 210}, platform::PointerButton::Left, 2);
    EXPECT_EQ(listener->take(), "click play ");
    // Without a sound not even the click is told.
    view->setFilePath(nullptr);
    desktop.click({320, 210});
    EXPECT_EQ(listener->take(), "");
}

TEST_F(SXSoundFileOverViewTest, ShowsThePlayPositionInsteadOfTheSelection) {
    const ZKRef<OverView> view = show(writeSound("Take.wav"));
    // The last two numbers are start and length, so the selection covers 60 to 75.
    view->setSelectedPixelRange(false, true, 60, 15);
    window->displayIfNeeded();
    EXPECT_EQ(pixel(70, 2), selection);
    // Three seconds lie at (3 - 0.5) * 40 = 100 when notes are shown and at 3 * 40 = 120 in the
    // plain waveform below.
    view->setPlayCursorSample(3 * SampleSound::sampleRate);
    window->displayIfNeeded();
    EXPECT_EQ(pixel(100, 2), cursor) << "half a second of the sound lies before the notes";
    EXPECT_EQ(pixel(70, 2), white);
    view->setDisplayMode(SXSoundFileOverView::Waveform);
    view->setPlayCursorSample(3 * SampleSound::sampleRate);
    window->displayIfNeeded();
    EXPECT_EQ(pixel(120, 2), cursor);
    view->hidePlayCursor();
    view->setSelectedPixelRange(false, true, 50, 0);
    window->displayIfNeeded();
    EXPECT_EQ(pixel(50, 2), cursor) << "an empty selection is a line";
}

TEST_F(SXSoundFileOverViewTest, IsArchivedWithoutItsSound) {
    const ZKRef<OverView> view = show(writeSound("Take.wav"));
    view->removeFromSuperview();
    // The last two numbers are the pixel range that the copy is asked for below.
    view->setSelection(1, 2, 3, 4);
    view->setStaffColor(ZKColor::colorWithRGB(1, 0, 0));
    const ZKRef<SampleArchive> archive = SampleArchive::create();
    view->encodeWithCoder(archive);
    // A plain view can read what an OverView wrote, since that subclass archives nothing of its
    // own.
    const ZKRef<SXSoundFileOverView> copy = ZKNew<SXSoundFileOverView>();
    copy->initWithCoder(archive);
    // Reading has to take as many values as writing put in, so a value added to one side has to be
    // added to the other.
    EXPECT_TRUE(archive->isReadToItsEnd());
    EXPECT_EQ(copy->getFilePath(), nullptr);
    EXPECT_EQ(copy->getDisplayMode(), SXSoundFileOverView::WaveformOfNotes);
    EXPECT_EQ(copy->getSelectedPixelRange(), (SXSoundFileOverView::Range{3, 4}));
}
