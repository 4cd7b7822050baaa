/*
 * Exports songs through the shared export panel, or straight through SXAudioExport, and checks the
 * files, alerts and transport state that result. The panel runs until it is closed, so a test
 * first queues with desktop.later what the user shall do, then calls runPanel, and looks at the
 * results after it has returned. Steps queued from within a step run later still, and that is how
 * a test reaches into an export that is under way. Small processors defined here give the mixer
 * echoes, hum or noise whose effect on a file's length and level can be foretold. The fixture
 * holds the steps that tests share, and gathers in questions the text of the alerts that
 * answerAlerts closes.
 */
#include "Common/Application/Export/SXAudioExport.h"
#include "Common/Application/Transport/SXSongTransport.h"
#include "Common/Application/Transport/SXTransportBarController.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXKeptAnalysis.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKAudio/Effects/ZKSimpleReverb.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKProgressBar.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "tests/Common/Application/Export/SampleExports.h"
#include "tests/Platform/OpenedElsewhere.h"
#include "tests/ZKAudio/PlugIns/SampleEffects.h"
#include "tests/ZKAudio/SoundFiles/SampleHostEditor.h"

#include <gmock/gmock.h>

#include <deque>
#include <filesystem>
#include <regex>

using namespace testing;

namespace {

/// A canyon: what it gets comes back once, so many seconds later. It needs some time, as good effects do.
class SampleEcho : public ZKAudioProcessor {
    // Each queue starts with as many silent frames as the delay has, and every frame adds one
    // sample and takes one away. So its length stays the same, and its front is what came in
    // exactly that many frames ago.
    ZK_OBJECT(SampleEcho, ZKAudioProcessor)
public:
    static constexpr double delay = 3.3; // more than a second after the song

    bool canProcessInPlace() override { return true; }
    void process(float** in, float** out, int32_t frames) override {
        // Makes the export last long enough for a test to step in while the effect still rings.
        platform::sleepFor(platform::Milliseconds(3));
        // There are two queues, so channels beyond the second are left alone.
        for (int32_t channel = 0; channel < std::min(getOutputChannelCount(), 2); ++channel) {
            std::deque<float>& way = _ways[channel];
            for (int32_t frame = 0; frame < frames; ++frame) {
                // The input is put away before the output is written, since both may be the same
                // buffer. From then on the sum reads the queue and not the input.
                way.push_back(in[channel][frame]);
                out[channel][frame] = way.back() + way.front();
                way.pop_front();
            }
        }
    }

private:
    std::deque<float> _ways[2] = {std::deque<float>(static_cast<size_t>(delay * ProgramWithSong::sampleRate)),
                                  std::deque<float>(static_cast<size_t>(delay* ProgramWithSong::sampleRate))};
};
ZK_DESCRIBE(SampleEcho);

/// An effect that may take long to start.
class SampleHall : public ZKSimpleReverb {
    // Counts calls so that tests can tell one start for many files from a start for each, and see
    // whether the reverb was cleared before an export. The sound is that of the plain reverb.
    ZK_OBJECT(SampleHall, ZKSimpleReverb)
public:
    void prepare() override {
        Inherited::prepare();
        ++startCount;
    }
    void reset() override {
        Inherited::reset();
        ++resetCount;
    }
    int32_t startCount = 0;
    int32_t resetCount = 0;
};
ZK_DESCRIBE(SampleHall);

/// A room that is never silent, as a microphone hears it.
class SampleRoom : public ZKAudioProcessor {
    // Adds a square wave of 0.01 to its input: 50 frames up, 50 frames down, begun anew with each
    // buffer. An export that waits for silence at this track's end would wait without end.
    ZK_OBJECT(SampleRoom, ZKAudioProcessor)
public:
    bool canProcessInPlace() override { return true; }
    void process(float** in, float** out, int32_t frames) override {
        for (int32_t channel = 0; channel < getOutputChannelCount(); ++channel)
            for (int32_t frame = 0; frame < frames; ++frame)
                out[channel][frame] = in[channel][frame] + (frame % 100 < 50 ? 0.01F : -0.01F);
    }
};
ZK_DESCRIBE(SampleRoom);

/// Hums from the first note on that it gets.
class SampleOrgan : public ZKAudioProcessor {
    // Makes a steady level of 0.5 that does not depend on its input, so any sound in a file shows
    // that a MIDI event has reached it.
    ZK_OBJECT(SampleOrgan, ZKAudioProcessor)
public:
    void process(float** in, float** out, int32_t frames) override {
        // The loop takes every waiting event, also after the first MIDI one. Once set, _hums stays
        // set for the life of the processor.
        while (const ZKAudioProcessorEvent* event = getNextEvent())
            _hums = _hums || event->isMidiEvent();
        for (int32_t channel = 0; channel < getOutputChannelCount(); ++channel)
            std::fill_n(out[channel], frames, _hums ? 0.5F : 0);
    }

private:
    bool _hums = false;
};
ZK_DESCRIBE(SampleOrgan);

/// A triangle of 459 Hz as IMA ADPCM, whose last block lacks some bytes.
std::string makeCutAdpcmWave() {
    // Each block has a head of 4 bytes and then two nibbles a byte: 4 + 960 / 2 = 484 bytes. The
    // head holds a sample of its own, which makes 961 samples a block, and 90 blocks last about
    // 1.96 seconds at 44100.
    constexpr int32_t blockCount = 90;
    constexpr int32_t nibblesInBlock = 960;
    constexpr int32_t blockLength = 4 + nibblesInBlock / 2;
    std::string bytes;
    // Appends the lowest bytes of a number with the least one first, as RIFF wants it.
    const auto add = [&](int32_t number, int32_t length) {
        for (int32_t i = 0; i < length; ++i)
            bytes += static_cast<char>(number >> 8 * i);
    };
    bytes += "RIFF";
    // What follows this field, were the file whole: 4 bytes of WAVE, 8 + 20 of the format chunk, 8
    // of the data chunk's head, and the 90 blocks. That makes 40 + 43560 = 43600.
    add(40 + blockCount * blockLength, 4);
    bytes += "WAVEfmt ";
    // The format chunk as pairs of value and length. The first is the chunk's own size, 20, which
    // is the sum of the lengths after it; 17 is the tag of IMA ADPCM, followed by one channel, the
    // rate, the bytes a second, the block length, 4 bits a sample, and 2 more bytes that hold the
    // samples in a block.
    for (const auto& [number, length] :
         {std::pair{20, 4}, {17, 2}, {1, 2}, {44100, 4}, {22050, 4}, {blockLength, 2}, {4, 2}, {2, 2}, {961, 2}})
        add(number, length);
    bytes += "data";
    add(blockCount * blockLength, 4);
    for (int32_t block = 0; block < blockCount; ++block) {
        // Written from the lowest byte on, this gives 0, 0, 40, 0: a first sample of zero, the
        // step index 40 and the reserved byte.
        add(40 << 16, 4); // from silence, with steps of a middle size, which these differences keep
        for (int32_t i = 0; i < nibblesInBlock; i += 2) {
            // The differences come as 3, 3, 4, which change the step index by -1, -1 and +2, so it
            // is back where it was after three samples. The sign bit 8 turns every 48 samples, so
            // a wave takes 96, and 44100 / 96 is about 459 Hz. A block holds ten whole waves.
            const auto getNibble = [](int32_t place) { return (place % 3 == 2 ? 4 : 3) | (place / 48 % 2 ? 8 : 0); };
            // The earlier sample lies in the lower half of the byte.
            add(getNibble(i) | getNibble(i + 1) << 4, 1);
        }
    }
    // The sizes in the head still count these 5 bytes, so the last block has 479 of the 484 that
    // are announced.
    return bytes.substr(0, bytes.size() - 5);
}

class SXExportPanelTest : public Test, protected SampleExports {
protected:
    /// The first happens while the panel is open, the other one while the song is written. Answers how long the file
    /// is.
    double exportWhile(bool isRealtime, const std::function<void()>& before, const std::function<void()>& meanwhile) {
        // A track that sends MIDI makes the export run in real time; otherwise it runs offline.
        phrase()->getTrackAtIndex(0)->getMelody()->getMidiOutput()->_setShouldSendMidi(isRealtime);
        const std::string name = isRealtime ? "Live.wav" : "Song.wav";
        chooser.answer = {folder / name};
        // The outer step runs while the panel is open. It queues meanwhile before it presses the
        // button, because the press does not return until the export is over; the queued step then
        // runs during the writing.
        desktop.later([&] {
            if (before)
                before();
            desktop.later(meanwhile);
            pressButton(desktop, "Save As ...");
        });
        // No Cancel is queued here: after an export that succeeds the panel closes by itself. One
        // that fails would leave it open.
        SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
        return ZKSoundFile::soundFileWithPath(pathOf(name))->getDuration();
    }
    /// Over "Song.wav", and gives up once the alert has come that says why.
    void failToExport(const char* form) {
        questions.clear();
        chooser.answer = {folder / "Song.wav"};
        // After a failure the panel stays open, so the last press has to close it, or runPanel
        // would not return. The alert itself is left to answerAlerts, which a test must have
        // started before.
        desktop.later([this, form] {
            pressButton(desktop, form);
            pressButton(desktop, "Save As ...");
            pressButton(desktop, "Cancel");
        });
        SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
        passTime(1);
    }
    void chooseAFileForEachNote() {
        // Runs once the panel is open. Whatever the test queues after this call, such as the press
        // that saves, finds the range chosen already.
        desktop.later([] {
            SXExportPanel* panel = SXExportPanel::getSharedPanel();
            panel->performAction(ZKAction::actionWithName("SXSelectSingleFilesAction"_zk));
            // The panel reads the range from the control of the action, so a pop-up button of its
            // own stands in for the one on screen. It needs FileForEachNote + 1 items, or the
            // index could not be selected.
            const ZKRef<ZKPopUpButton> range = ZKNew<ZKPopUpButton>();
            ZKAction* action = ZKAction::actionWithName("SXSelectTimeRangeAction"_zk);
            for (int32_t index = 0; index <= SXExportPanel::FileForEachNote; ++index)
                range->addItemWithTitle("Range"_zk);
            range->selectItemAtIndex(SXExportPanel::FileForEachNote);
            action->setControl(range);
            panel->performAction(action);
        });
    }
    /// All that come from now on.
    void answerAlerts(const char* button) {
        // Queues itself again after each look, so it goes on for the rest of the test. Call it
        // once for each test, before the panel runs.
        desktop.later([this, button] {
            if (program->getApplication()->isShowingAlert()) {
                // The text must be read before the button is pressed, since the press closes the
                // window it stands in.
                questions.push_back(findText(ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView()));
                pressButton(desktop, button);
            }
            answerAlerts(button);
        });
    }
    /// 1 at the last note's end; nothing while no sound is written.
    static std::optional<float> getShownProgress() {
        // Looks only at the direct subviews of the panel's root view. A bar that lies deeper would
        // not be found.
        for (ZKView* view : ZKEach<ZKView>(SXExportPanel::getSharedPanel()->getWindow()->getRootView()->getSubviews()))
            if (auto* bar = ZKCast<ZKProgressBar>(view))
                return bar->getFloatValue();
        return std::nullopt;
    }
    static bool showsProgress() { return getShownProgress().has_value(); }
    /// Does it once the last note has ended, and the effects ring out.
    void whenRinging(std::function<void()> act, int32_t looks = 4) {
        // Looks again at each turn, and counts a turn only while the bar stands above 0.99. With
        // no bar yet the value is taken as 0, so the wait may be queued before the export has
        // begun. After four counted looks act runs once, and the chain ends.
        desktop.later([this, act = std::move(act), looks] {
            if (looks == 0)
                return act();
            whenRinging(act, getShownProgress().value_or(0) > 0.99F ? looks - 1 : looks);
        });
    }
    void insertEffect(ZKAudioProcessor* processor) {
        // Adds another slot to the mixer at each call, but the processor goes into the first
        // insert of the first track. A second call therefore replaces the effect of the first one,
        // and nullptr takes it out.
        phrase()->getAudioMixer()->addInsertSlot();
        phrase()->getTrackAtIndex(0)->getMixerTrack()->getInsertAtIndex(0)->setProcessor(processor);
    }
    /// From which it goes on to the main output.
    ZKRef<ZKAudioMixerTrack> addGroup(ZKString* title = "Group"_zk) {
        const ZKRef<ZKAudioMixerTrack> group = ZKNew<ZKAudioMixerTrack>();
        group->setType(ZKAudioMixerGroupTrack);
        group->setChannelFormat(ZKAudioStereo);
        group->setTitle(title);
        phrase()->getAudioMixer()->_addTrack(group);
        return group;
    }
    // Writes the range without the panel, so no question comes and no choice of a former export
    // matters. Without ringsOut the file ends at end, whatever effects still sound.
    SXAudioExportPeaks exportTrack(ZKAudioMixerTrack* track, const char* name, double start, double end,
                                   bool ringsOut = false) {
        SXAudioExportRequest request = requestTrack(track, name, start, end);
        request.ringsOut = ringsOut;
        SXAudioExportPeaks peaks;
        EXPECT_TRUE(SXExportPanel::getSharedPanel()->exportAudio(phrase(), request, &peaks));
        return peaks;
    }
    // Answers whether the first second can be written. It leaves Track.wav behind, which the next
    // call replaces.
    bool canExport(ZKAudioMixerTrack* track, bool isMixdown = false) {
        SXAudioExportRequest request = requestTrack(track, "Track.wav", 0, 1);
        request.isMixdown = isMixdown;
        return SXExportPanel::getSharedPanel()->exportAudio(phrase(), request);
    }
    // Times are in seconds of the song. Fields that are not set here, such as isMixdown, layout
    // and sampleRate, keep the defaults of the request, and callers change them afterwards.
    SXAudioExportRequest requestTrack(ZKAudioMixerTrack* track, const char* name, double start, double end) const {
        return {.mixerTracks = ZKList::createWithObjects(track),
                .path = pathOf(name),
                .fileFormat = ZKSoundFileWAVE,
                .sampleFormat = ZKAudioFloat32,
                .start = start,
                .end = end};
    }
    /// In a song of its own, which is saved and closed.
    void useInOtherSong(const std::string& name, const std::function<void(SXMelodyNote*)>& edit) {
        const ZKPoolScope iteration; // the song goes with its window
        program->open({folder / name});
        passTime(1);
        auto* song = program->getApplication()->getDocuments()->getLastObject<SXArrangementDocument>();
        // In a helper this leaves only the helper and not the test: the edit is skipped, and the
        // test goes on with a failure noted.
        ASSERT_NE(song, document);
        edit(song->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>()->getFirstNote());
        EXPECT_TRUE(song->writeToFile(pathOf("Other.sar")));
        song->closeWindows();
        passTime(2);
    }
    static void correctByAnOctave(SXMelodyNote* note) {
        // 1200 cents are an octave. The notes are found again with this correction and then
        // written to the file beside the sound, as the test reads the correction there and not in
        // memory.
        note->_setPitchDetectCorrection(1200);
        note->getSourceWave()->redetectNotePitches(ZKList::createWithObjects(note), false, false, true);
        SXSourceWavePool::getSharedPool()->writeEditedSXDFile(note->getSourceWave());
    }
    void giveUpAfterExport() {
        // Asks again at each turn until the export is over, then closes the panel. It has to be
        // queued before the press that saves, and its first look must come when the export runs
        // already, or it would press Cancel at once.
        desktop.later([this] {
            if (SXExportPanel::getSharedPanel()->isExporting())
                return giveUpAfterExport();
            pressButton(desktop, "Cancel");
        });
    }
    int32_t getSampleFormat(const char* name) const {
        return ZKSoundFile::soundFileWithPath(pathOf(name))->getSampleFormat();
    }
    std::vector<std::string> questions;
};

TEST_F(SXExportPanelTest, LaysItsFilesIntoTheTracksOfAnEditor) {
    // Must live until its messages are taken at the end; it receives what the panel sends to the
    // editor.
    const SampleHostEditor editor;
    set("SXShowsProToolsMenu", ZKNumber::createWithBool(true));
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav")));
    for (SXTrack* track : ZKEach<SXTrack>(phrase()->getTracks()))
        track->getMixerTrack()->setChannelFormat(ZKAudioStereo);
    // For single files the chosen path names a folder, not a file.
    chooser.answer = {folder / "Files"};
    desktop.later([this] { pressButton(desktop, "Save each track as a single file"); });
    desktop.later([this] { pressButton(desktop, "Spot To ProTools"); });
    desktop.later([this] {
        ZKView* content = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView();
        auto* layout = findViewWithTitle<ZKPopUpButton>(content, "Interleaved");
        // Setting the value alone does not stand for a click, so the action is sent as well.
        // Layout 1 writes a file for each side, which is why each track comes as an L and an R
        // file below.
        layout->setIntValue(1);
        layout->sendAction();
        keepPictureOfFrontWindow("ExportPanelSpotting");
        pressButton(desktop, "Save As ...");
    });
    SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
    std::vector<std::string> spotted;
    for (const std::string& message : editor.takeMessages()) {
        std::smatch found;
        // [^]* also passes line breaks, as the dot does not, since the fields may stand in
        // different lines of the message. The format then turns them round to name, stream and
        // track offset.
        ASSERT_TRUE(std::regex_search(
            message, found,
            std::regex("<trackOffset>(.*)</trackOffset>[^]*<stream>(.*)</stream>[^]*<name>(.*)</name>")));
        spotted.push_back(found.format("$3 $2 $1"));
    }
    // The offset counts channels and not tracks: Lead takes two, so Bass begins at 2. The stream
    // tells the sides apart, 1 for left and 2 for right.
    EXPECT_THAT(spotted, ElementsAre("Lead.L.wav 1 0", "Lead.R.wav 2 0", "Bass.L.wav 1 2", "Bass.R.wav 2 2"));
}

TEST_F(SXExportPanelTest, WritesWhatTheUserHears) {
    ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    chooser.answer = {folder / "Song.wav"};
    // Three steps in the order they are queued: a look at the open panel, the press that begins
    // the export, and a look while it runs. The third can only run in the middle of the second,
    // because the press does not return before the export is done.
    desktop.later([this] {
        keepPictureOfFrontWindow("ExportPanel");
        EXPECT_FALSE(showsProgress()) << "there is none yet";
    });
    desktop.later([this] { pressButton(desktop, "Save As ..."); });
    bool hasShownProgress = false;
    desktop.later([&] { hasShownProgress = showsProgress(); });
    SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
    EXPECT_TRUE(hasShownProgress);

    ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf("Song.wav"));
    ASSERT_TRUE(file);
    EXPECT_EQ(2, file->getChannelCount());
    const double duration = phrase()->getLastNoteEndTime() - phrase()->getFirstNoteStartTime();
    EXPECT_NEAR(duration, file->getDuration(), 0.05);
    // One place in each half second, so a note that is missing would be noticed.
    for (const double time : {0.1, 0.6, 1.1, 1.6})
        EXPECT_GT(getLevel(file, time), 0.02) << time;
    EXPECT_FALSE(SXExportPanel::getSharedPanel()->isExporting());
    // The export uses the transport and the mixer that the user plays with. Afterwards they must
    // be idle, without an end of the play range, and back on the default device.
    EXPECT_FALSE(transport->isPlaying());
    EXPECT_FALSE(transport->getPlayRangeEnd()) << "the user plays on beyond what was exported";
    EXPECT_EQ(ZKAudioDevice::getCurrentDefaultDevice(), phrase()->getAudioMixer()->getDevice());
}

TEST_F(SXExportPanelTest, CanOnlySaveTracksThatAreChosen) {
    // The save button must follow the choice of tracks. The first press leaves out the one track,
    // so nothing is chosen and the button is off; the second press takes it in again.
    std::vector<bool> canSave;
    const auto look = [&] {
        const ZKWindow* panel = SXExportPanel::getSharedPanel()->getWindow();
        canSave.push_back(findControl(panel->getRootView(), "performOK"_zk)->getIsEnabled());
    };
    desktop.later([&] {
        look();
        for (int32_t time = 0; time < 2; ++time) {
            pressButton(desktop, "Lead");
            look();
        }
        pressButton(desktop, "Cancel");
    });
    SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
    EXPECT_THAT(canSave, ElementsAre(true, false, true));
}

TEST_F(SXExportPanelTest, LeavesTheTransportAsItWas) {
    auto* bar = SXTransportBarController::getSharedController();
    const auto isEnabled = [bar](const char* action) {
        return findControl(bar->getWindow()->getRootView(), ZKString::createWithCString(action))->getIsEnabled();
    };
    // Runs with cycling on and off, since an export that just set one fixed value at its end would
    // pass one of the two.
    for (const bool cycles : {true, false}) {
        program->getApplication()->setLoopMode(cycles);
        exportTo("Song.wav");
        EXPECT_EQ(phrase()->getArrLoopMode(), cycles);
        EXPECT_EQ(ZKAudioTimeManager::getDefaultTimeManager()->getCycleMode(), cycles);
        // The bar's buttons are updated by queued notifications, so these must be sent before the
        // buttons are looked at.
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        for (const char* action :
             {"SXStopPlayingAction", "SXToggleRecordingAction", "SXTogglePunchInAction", "SXTogglePunchOutAction"})
            EXPECT_TRUE(isEnabled(action)) << action << ", " << cycles;
    }
}

TEST_F(SXExportPanelTest, WritesAFileForEachSideOfTheMix) {
    set("SXExportSoundFileLayout", ZKNumber::createWithInt(1));
    // The chosen name is Song.wav, but with this layout the side is put before the extension.
    exportTo("Song.wav");
    const ZKRef<ZKSoundFile> file = ZKSoundFile::soundFileWithPath(pathOf("Song.L.wav"));
    ASSERT_TRUE(file);
    EXPECT_TRUE(file->isSplitStereo());
    EXPECT_GT(getLevel(file, 0.6), 0.02);
}

TEST_F(SXExportPanelTest, AsksBeforeItReplacesTheFileOfASide) {
    set("SXExportSoundFileLayout", ZKNumber::createWithInt(1));
    // Only the right side exists. The question must name that file and not the chosen Song.wav,
    // which nobody would miss.
    folder.write("Song.R.wav", "of last year");
    std::string question;
    chooser.answer = {folder / "Song.wav"};
    // The first Cancel answers the question, the second closes the panel, which is still open. No
    // side may have been written by then, also not the left one that was free.
    desktop.later([&] {
        question = answerAlert(desktop, "Cancel", [this] { pressButton(desktop, "Save As ..."); });
        pressButton(desktop, "Cancel");
    });
    SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
    EXPECT_EQ(question, "Song.R.wav exists already. Do you want to replace it?");
    EXPECT_EQ(folder.read("Song.R.wav"), "of last year");
    EXPECT_FALSE(pathOf("Song.L.wav")->isFile());
}

TEST_F(SXExportPanelTest, ReplacesNoRecordingThatAnOpenSongPlays) {
    const std::string recording = folder.read("Lead.wav");
    // The link points to its own folder, so album/Lead.wav is the recording under another path. A
    // comparison of paths alone would not notice it.
    std::filesystem::create_directory_symlink(folder.path(), folder / "album");
    // A copy that this song does not use, but that is held open as if by another program.
    std::filesystem::copy(folder / "Lead.wav", folder / "Theirs.wav");
    const OpenedElsewhere theirs(folder / "Theirs.wav");
    for (const char* name : {"Lead.wav", "album/Lead.wav", "Theirs.wav"}) {
        chooser.answer = {folder / name};
        std::string refusal;
        desktop.later([&] {
            refusal = answerAlert(desktop, "OK", [this] { pressButton(desktop, "Save As ..."); });
            pressButton(desktop, "Cancel");
        });
        SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
        EXPECT_THAT(refusal, HasSubstr(std::filesystem::path(name).filename().string() + " cannot be replaced"));
        // Compared as a bool, so that a failure does not print the bytes of the whole sound.
        EXPECT_TRUE(folder.read(name) == recording) << name;
    }
}

TEST_F(SXExportPanelTest, ReplacesNoSoundThatSomebodyUsesMeanwhile) {
    answerAlerts("OK");
    for (const char* form : {"Stereo Mix", "Save each track as a single file"})
        for (const bool isNew : {false, true}) {
            SCOPED_TRACE(form);
            std::filesystem::remove(folder / "Song.wav");
            if (!isNew)
                folder.write("Song.wav", "of last year");
            folder.write("Song.wav.sxd", "and its notes");
            std::optional<OpenedElsewhere> theirs;
            // The outer step is queued before those of failToExport, the inner one after them. So
            // the inner step runs when the export has begun, and the file comes into use between
            // the check at the start and the replacement at the end.
            desktop.later([&] {
                desktop.later([&] {
                    EXPECT_TRUE(SXExportPanel::getSharedPanel()->isExporting());
                    // In the round with isNew nothing lay there when the export began, so the
                    // check at the end must also find a file that has come since.
                    theirs.emplace(folder.write("Song.wav", "of last year"));
                });
            });
            failToExport(form);
            // Both the sound and the notes beside it stay: neither may be replaced without the
            // other.
            EXPECT_EQ(folder.read("Song.wav"), "of last year");
            EXPECT_EQ(folder.read("Song.wav.sxd"), "and its notes");
            EXPECT_THAT(questions, ElementsAre(AllOf(HasSubstr("Export failed."), HasSubstr("opened meanwhile"))));
        }
}

TEST_F(SXExportPanelTest, GivesAFileThatItReplacesTheNotesOfTheNewSound) {
    SXMelody* melody = phrase()->getTrackAtIndex(0)->getMelody();
    for (const bool isMixdown : {true, false})
        for (const float change : {0.0F, 500.0F}) {
            // The shifts add up over the rounds, in cents. The first round only makes the file,
            // and each later one writes over a file that has its notes already. Those former notes
            // must not be shown with the new sound.
            melody->moveNotesPitch(melody->getMelodyNotes(), change, 0, false, nullptr, 0);
            desktop.later(
                [=, this] { pressButton(desktop, isMixdown ? "Stereo Mix" : "Save each track as a single file"); });
            exportTo("Song.wav");
            const ZKPoolScope iteration; // the song that is looked at goes with its window
            program->open({folder / "Song.wav"});
            auto* other = program->getApplication()->getDocuments()->getLastObject<SXArrangementDocument>();
            ASSERT_NE(other, document);
            SXMelody* found = other->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>();
            // The notes found in the file must lie within 20 cents of those in the song. Notes of
            // the former file would be about 500 off after a shift.
            EXPECT_NEAR(found->getFirstNote()->getPitch(), melody->getFirstNote()->getPitch(), 20) << change;
            other->closeWindows();
            passTime(2);
        }
}

TEST_F(SXExportPanelTest, KeepsNotesThatSomebodyHasCorrectedInTheFileThatItReplaces) {
    set("SXExportPanelIsWritingSXDs", ZKNumber::createWithBool(true));
    const std::string former = "Song.wav (former).sxd";
    for (const bool isMixdown : {false, true}) {
        SCOPED_TRACE(isMixdown);
        // Each round goes through the same steps: exports without corrections, a correction with
        // the same sound, then a new sound. Only the last may put the corrected notes aside under
        // the former name.
        const auto exportAgain = [&] {
            desktop.later(
                [=, this] { pressButton(desktop, isMixdown ? "Stereo Mix" : "Save each track as a single file"); });
            exportTo("Song.wav");
        };
        exportAgain();
        exportAgain();
        // Opened and saved without a change. Notes that were merely looked at do not count as
        // corrected.
        useInOtherSong("Song.wav", [](SXMelodyNote*) {});
        exportAgain();
        EXPECT_FALSE(std::filesystem::exists(folder / former)) << "nobody has corrected anything";
        useInOtherSong("Song.wav", correctByAnOctave);
        const std::string corrected = folder.read("Song.wav.sxd");
        // The song has not changed, so the written sound is the same and the corrected notes still
        // fit it.
        exportAgain();
        EXPECT_TRUE(folder.read("Song.wav.sxd") == corrected) << "the sound is the same";
        EXPECT_FALSE(std::filesystem::exists(folder / former));
        SXMelody* melody = phrase()->getTrackAtIndex(0)->getMelody();
        // 100 cents up make another sound, to which the corrected notes no longer belong. They are
        // kept under the former name, and only single tracks get new notes beside the sound at
        // once.
        melody->moveNotesPitch(melody->getMelodyNotes(), 100, 0, false, nullptr, 0);
        exportAgain();
        ASSERT_TRUE(std::filesystem::exists(folder / former));
        EXPECT_TRUE(folder.read(former) == corrected);
        EXPECT_EQ(std::filesystem::exists(folder / "Song.wav.sxd"), !isMixdown);
        // The notes that lie there now are not corrected by anybody, so a second former file must
        // not appear.
        exportAgain();
        EXPECT_FALSE(std::filesystem::exists(folder / "Song.wav (former 2).sxd"));
        // The next round expects that no such file exists.
        std::filesystem::remove(folder / former);
    }
}

TEST_F(SXExportPanelTest, BeginsAnewAfterOneThatWasStopped) {
    chooser.answer = {folder / "Stopped.wav"};
    // Both steps are queued before the press: Escape stops the export, and giveUpAfterExport
    // closes the panel, which remains open after a stop.
    desktop.later([this] {
        desktop.later([this] { desktop.pressKey(platform::Key::Escape, u"\x1b"); });
        giveUpAfterExport();
        pressButton(desktop, "Save As ...");
    });
    SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
    // A stopped export still leaves a file that can be opened, with what was written until then.
    EXPECT_LT(getDuration("Stopped.wav"), 1);

    const auto export_ = [this](const char* name) {
        return SXExportPanel::getSharedPanel()->exportAudio(
            phrase(), {.mixerTracks = ZKList::createWithObjects(phrase()->getTrackAtIndex(0)->getMixerTrack()),
                       .path = pathOf(name),
                       .fileFormat = ZKSoundFileWAVE,
                       .sampleFormat = ZKAudioInt16,
                       .start = 0,
                       .end = 2});
    };
    // The stop must not carry over into the next export, which has to reach its full two seconds.
    EXPECT_TRUE(export_("Whole.wav"));
    EXPECT_NEAR(getDuration("Whole.wav"), 2, 0.001);
}

// One recording that was edited is exported like it, unless there is more to be heard.
TEST_F(SXExportPanelTest, ProposesTheWholeSongAtTheFirstTime) {
    SXMelody* melody = phrase()->getTrackAtIndex(0)->getMelody();
    const auto exportFirst = [this](const char* name) {
        // A proposal depends on whether the song has been exported before. Without this the later
        // exports would take over the choices of the earlier ones.
        SXExportPanel::getSharedPanel()->setIsFirstExport(true);
        exportTo(name);
        return getDuration(name);
    };
    // The recording has 2.1 seconds, including the silence after its last note, and the file has
    // the same.
    EXPECT_NEAR(exportFirst("Alike.wav"), 2.1, 0.001);
    insertEffect(ZKNew<ZKSimpleReverb>());
    // With a reverb there is more to hear than the recording holds, so the file must go on beyond
    // its end.
    EXPECT_GT(exportFirst("Hall.wav"), 3);
    insertEffect(nullptr);

    ASSERT_TRUE(document->importSoundFile(writeMelody("Other.wav")));
    // Lead goes and Other is left, behind a new empty track at index 0. The proposal must find the
    // one recording wherever its track stands, and must not count the empty track.
    phrase()->removeTrack(phrase()->getTrackAtIndex(0));
    phrase()->addNewTrack();
    phrase()->moveTrackToIndex(phrase()->getTracks()->getLastObject<SXTrack>(), 0);
    // The former melody went with its track, so it must be fetched again before it is used.
    melody = phrase()->getTrackAtIndex(1)->getMelody();
    ASSERT_TRUE(melody->getFirstNote());
    EXPECT_NEAR(exportFirst("Second.wav"), 2.1, 0.001);

    // With the last note three seconds later the recording's length no longer fits. The file goes
    // from the first note to the end of the last one.
    melody->moveNotesTime(ZKList::createWithObjects(melody->getMelodyNotes()->getLastObject()), 0, 3);
    EXPECT_NEAR(exportFirst("Longer.wav"), phrase()->getLastNoteEndTime() - phrase()->getFirstNoteStartTime(), 0.001);
}

TEST_F(SXExportPanelTest, ProposesAllOfASongThatHasGrown) {
    SXExportPanel::getSharedPanel()->setIsFirstExport(true);
    exportTo("Before.wav");
    SXMelody* melody = phrase()->getTrackAtIndex(0)->getMelody();
    // This is no longer the first export. The range of the first one must not be kept once the
    // song goes on beyond it.
    melody->moveNotesTime(ZKList::createWithObjects(melody->getMelodyNotes()->getLastObject()), 0, 3);
    exportTo("Longer.wav");
    EXPECT_NEAR(getDuration("Longer.wav"), phrase()->getLastNoteEndTime() - phrase()->getFirstNoteStartTime(), 0.001);

    ASSERT_TRUE(document->importSoundFile(writeMelody("Second.wav")));
    exportTo("Both.wav");
    EXPECT_GT(getDuration("Both.wav"), 3) << "one mix, not a file for each track";
}

// Some talk that was cut away there is no silence in the file, unless the rest stayed where it was.
TEST_F(SXExportPanelTest, ProposesNoSilenceForALostBeginning) {
    SXMelody* melody = phrase()->getTrackAtIndex(0)->getMelody();
    const struct {
        const char* meaning;
        std::vector<int32_t> removed;
        int32_t firstMoved; ///< of the notes that are left
        double move;
        // The recording has 2.1 seconds and four notes. Where the first two are removed and the
        // rest moves up by one second, 1.1 are left; where the rest stays, the silence at the
        // beginning is meant and is kept.
        double duration;
    } cases[] = {
        {"the beginning, and the rest moved up", {0, 1}, 0, -1, 1.1},
        {"the beginning alone", {0, 1}, 0, 0, 2.1},
        {"the middle alone", {1, 2}, 1, 0, 2.1},
        {"the middle, and the rest moved up", {1, 2}, 1, -1, 2.1},
        {"nothing, but all moved up", {}, 0, -1, 2.1},
    };
    for (const auto& [meaning, removed, firstMoved, move, duration] : cases) {
        SCOPED_TRACE(meaning);
        // The frames are closed before and after the edits, so that one undo takes back the
        // removal and the move together and each case begins with the same four notes.
        ZKUndoManager* undoManager = phrase()->getUndoManager();
        undoManager->closeCurrentFrame();
        // The notes are gathered before one of them is removed, since a removal changes the places
        // of those behind it.
        ZKRef<ZKList> notes = ZKNew<ZKList>();
        for (const int32_t index : removed)
            notes->addObject(melody->getMelodyNotes()->getObjectAtIndex(index));
        if (!removed.empty())
            melody->removeNoteRuns(notes);
        // The index counts the notes that are left. With notes 1 and 2 removed, 0 and 3 remain,
        // and index 1 is the former note 3.
        melody->getMelodyNotes()
            ->getObjectAtIndex<SXMelodyNote>(firstMoved)
            ->getWaveSegment()
            ->shiftInPlayTime(0, move);
        undoManager->closeCurrentFrame();
        SXExportPanel::getSharedPanel()->setIsFirstExport(true);
        exportTo("Song.wav");
        EXPECT_NEAR(getDuration("Song.wav"), duration, 0.15);
        undoManager->undo();
        ASSERT_EQ(melody->getMelodyNotes()->getCount(), 4);
    }
}

TEST_F(SXExportPanelTest, ProposesTheSameForASongThatWasReverted) {
    set("SXExportSampleFormat", ZKNumber::createWithInt(ZKAudioInt24));
    // Saved before the first export, so reading it again brings back a song that has not been
    // exported yet. Both files must then have 16 bits although the preference says 24.
    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    for (const char* name : {"Before.wav", "After.wav"}) {
        exportByCommand(name);
        EXPECT_EQ(getSampleFormat(name), ZKAudioInt16) << name;
        ASSERT_TRUE(document->readFromFile(pathOf("Song.sar")));
    }
}

TEST_F(SXExportPanelTest, ProposesTheSameForASongAfterAnotherOne) {
    set("SXExportSampleFormat", ZKNumber::createWithInt(ZKAudioInt24));
    SXArrangementDocument* first = document;
    // Two songs take turns, so that choices of one export that were kept for the panel as a whole
    // would show in the next.
    program->getApplication()->newDocument();
    SXArrangementDocument* second = program->getApplication()->getDocuments()->getLastObject<SXArrangementDocument>();
    ASSERT_TRUE(second->importSoundFile(writeMelody("Bass.wav")));
    const std::pair<SXArrangementDocument*, const char*> exports[] = {
        {first, "Before.wav"}, {second, "Between.wav"}, {first, "After.wav"}};
    for (const auto& [song, name] : exports) {
        // The song is changed first, as editDocument and the export that follow are meant for it.
        document = song;
        editDocument();
        exportByCommand(name);
        EXPECT_EQ(getSampleFormat(name), ZKAudioInt16) << name;
    }
}

TEST_F(SXExportPanelTest, KeepsTheUsersChoicesForTheNextSong) {
    set("SXExportSampleFormat", ZKNumber::createWithInt(ZKAudioInt24));
    SXExportPanel::getSharedPanel()->setIsFirstExport(true);
    // A single recording is exported in its own length and with 16 bits, whatever the preference
    // says. The second export must propose the same, and neither may change the preference of 24
    // bits.
    for (const char* name : {"Alike.wav", "Again.wav"}) {
        exportTo(name);
        EXPECT_NEAR(getDuration(name), 2.1, 0.001) << name;
        EXPECT_EQ(getSampleFormat(name), ZKAudioInt16) << name;
    }
    // The next song may lie in the same memory.
    ASSERT_TRUE(document->importSoundFile(writeMelody("Second.wav")));
    SXExportPanel::getSharedPanel()->setIsFirstExport(true);
    // With two recordings there is no single one to follow, so the mix takes the user's own choice
    // of 24 bits.
    desktop.later([this] { pressButton(desktop, "Stereo Mix"); });
    exportTo("Both.wav");
    EXPECT_EQ(getSampleFormat("Both.wav"), ZKAudioInt24);

    program->getApplication()->newDocument();
    document = program->getApplication()->getDocuments()->getLastObject<SXArrangementDocument>();
    ASSERT_TRUE(document->importSoundFile(writeMelody("Bass.wav")));
    editDocument();
    SXMelody* melody = phrase()->getTrackAtIndex(0)->getMelody();
    // Makes the song longer than its recording, so that the usual choices hold and not those of
    // the recording. This song was never exported before, and still gets the 24 bits.
    melody->moveNotesTime(ZKList::createWithObjects(melody->getMelodyNotes()->getLastObject()), 0, 3);
    exportTo("Next.wav");
    EXPECT_NEAR(getDuration("Next.wav"), phrase()->getLastNoteEndTime() - phrase()->getFirstNoteStartTime(), 0.001);
    EXPECT_EQ(getSampleFormat("Next.wav"), ZKAudioInt24);
}

TEST_F(SXExportPanelTest, ProposesWhatAScriptHasSet) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Second.wav")));
    // Sets the panel before it is opened. What it proposes must be this and not the usual choice.
    SXExportPanel::getSharedPanel()->setFileSettings(pathOf("Files"), ZKSoundFileWAVE, ZKAudioInt24, 44100);
    exportTo("Files");
    EXPECT_EQ(getSampleFormat("Files/Second.wav"), ZKAudioInt24);
    exportTo("More files");
    // Files is a folder that the first export has made. The next question must begin beside it and
    // not within it.
    EXPECT_EQ(chooser.lastQuestion.folder, folder.path()) << "and not the folder of the first ones";
}

TEST_F(SXExportPanelTest, GivesEveryTrackAVisibleFile) {
    const ZKRef<ZKList> tracks = ZKNew<ZKList>();
    // Names that leave nothing to be seen get a number by the place of the track. Leading dots are
    // dropped, as they would hide the file, and so is an extension that is there already: ...Bass
    // becomes Bass.wav, and the track Bass.wav, whose name is then taken, becomes Bass_1.wav.
    for (const char* title : {"", "/", ".wav", "...Bass", "Bass.wav", "Solo"}) {
        const ZKRef<ZKAudioMixerTrack> track = ZKNew<ZKAudioMixerTrack>();
        track->setTitle(ZKString::createWithCString(title));
        tracks->addObject(track);
    }
    std::vector<std::string> names;
    for (ZKFilePath* path :
         ZKEach<ZKFilePath>(SXAudioExport::createTrackFilePaths(tracks, pathOf("Files"), ZKSoundFileWAVE)))
        names.push_back(path->getLastPathComponent()->getUTF8String());
    EXPECT_THAT(names, ElementsAre("Track 1.wav", "Track 2.wav", "Track 3.wav", "Bass.wav", "Bass_1.wav", "Solo.wav"));
}

TEST_F(SXExportPanelTest, KeepsTheTimingOfMidiWhenOtherChoicesChange) {
    desktop.later([this] {
        ZKView* content = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView();
        // A pop-up button is found by the title it shows. After the other choice has changed, it
        // must be found by the title of the second item.
        findViewWithTitle<ZKPopUpButton>(content, "As Specified in Tracks")->selectItemAtIndex(1);
        pressButton(desktop, "Save each track as a single file");
        EXPECT_TRUE(findViewWithTitle<ZKPopUpButton>(content, "Quantized for Notation"));
        pressButton(desktop, "Cancel");
    });
    SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Midi, phrase());
}

TEST_F(SXExportPanelTest, WritesAFileForEachNote) {
    chooseAFileForEachNote();
    exportTo("Take");
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(folder / "Take"))
        names.push_back(entry.path().filename());
    // The chosen name serves for the folder and, with a number, for each file in it. The directory
    // gives its entries in no certain order, so the order is not compared.
    EXPECT_THAT(names, UnorderedElementsAre("Take001.wav", "Take002.wav", "Take003.wav", "Take004.wav"));
}

TEST_F(SXExportPanelTest, LeavesNoEmptyFolderForWhoTriesAgain) {
    answerAlerts("OK");
    chooseAFileForEachNote();
    for (const int32_t kind : {SXExportPanel::Audio, SXExportPanel::Midi}) {
        questions.clear();
        chooser.answer = {folder / "Take"};
        desktop.later([&] {
            // The limit holds until the step ends, so it covers the export and nothing after it.
            // Ten bytes are too few for one file of either kind, and the folder that was made for
            // them must go again.
            const FullDisk disk(10);
            pressButton(desktop, "Save As ...");
            pressButton(desktop, "Cancel");
        });
        SXExportPanel::getSharedPanel()->runPanel(kind, phrase());
        EXPECT_THAT(questions, ElementsAre(HasSubstr("Export failed."))) << kind;
        EXPECT_FALSE(std::filesystem::exists(folder / "Take")) << kind;
    }
}

TEST_F(SXExportPanelTest, StartsEffectsOnceForAllNotesAndBeginsEachWithoutTheEchoOfTheLast) {
    const ZKRef<SampleHall> hall = ZKNew<SampleHall>();
    insertEffect(hall);
    ZKAudioMixerTrack* track = phrase()->getTrackAtIndex(0)->getMixerTrack();
    // The second note, because a tail of the first would be heard in it.
    SXMelodyNote* note = phrase()->getTrackAtIndex(0)->getMelody()->getFirstNote()->getNextNote();
    const int32_t startCount = hall->startCount;
    exportTrack(track, "Alone.wav", note->getStartTime(), note->getEndTime());
    // What a single file needs is measured and not assumed. The four notes together must not need
    // more, so the count from the start on is twice as much.
    const int32_t startsOfOneFile = hall->startCount - startCount;
    chooseAFileForEachNote();
    exportTo("Take");
    EXPECT_EQ(hall->startCount - startCount, 2 * startsOfOneFile);
    // The same bytes as when the note is exported alone: nothing of the reverb of the first note
    // may have got into the second file.
    EXPECT_TRUE(folder.read("Take/Take002.wav") == folder.read("Alone.wav"));
}

TEST_F(SXExportPanelTest, AsksOnceForAllFilesWhetherATrackThatClipsShallBeSofter) {
    // Loud enough for each of the four notes to clip. Only one question may come, and none for
    // each file.
    phrase()->getTrackAtIndex(0)->getMixerTrack()->setGainFloatValue(100);
    chooseAFileForEachNote();
    answerAlerts("No");
    exportTo("Take");
    EXPECT_THAT(questions, ElementsAre(HasSubstr("exceeded 0 db")));
}

TEST_F(SXExportPanelTest, CallsOnlyTracksTooLoudThatAreWritten) {
    ZKAudioMixerTrack* member = phrase()->getTrackAtIndex(0)->getMixerTrack();
    const ZKRef<ZKAudioMixerTrack> group = addGroup();
    member->setOutGroupTrack(group);
    member->setGainFloatValue(100);
    // The member alone is far too loud in both cases. At 0.001 the group brings it down to 100 *
    // 0.001 = 0.1 of its level, and since only the group is written, nothing clips in the file; at
    // 1 the group clips, and it alone is named.
    const auto findLoudTracks = [&](float groupGain) {
        group->setGainFloatValue(groupGain);
        const SXAudioExportPeaks peaks = exportTrack(group, "Group.wav", 0, 1);
        std::vector<ZKAudioMixerTrack*> tracks;
        for (const SXAudioExportPeaks::LoudTrack& loud : peaks.loudTracks)
            tracks.push_back(loud.track);
        return tracks;
    };
    EXPECT_THAT(findLoudTracks(0.001F), IsEmpty());
    EXPECT_THAT(findLoudTracks(1), ElementsAre(group.get()));
}

TEST_F(SXExportPanelTest, MakesOnlyTheTrackSofterThatWasTooLoudInItsGroup) {
    ZKAudioMixerTrack* member = phrase()->getTrackAtIndex(0)->getMixerTrack();
    const ZKRef<ZKAudioMixerTrack> group = addGroup();
    member->setOutGroupTrack(group);
    member->setGainFloatValue(100);
    // Chooses single files and then all tracks, so that both the member and its group are written
    // and both are too loud.
    desktop.later([] {
        for (const char* action : {"SXSelectSingleFilesAction", "ZKSelectAll"})
            SXExportPanel::getSharedPanel()->performAction(
                ZKAction::actionWithName(ZKString::createWithCString(action)));
    });
    answerAlerts("Yes");
    exportTo("Stems");
    EXPECT_THAT(questions, ElementsAre(HasSubstr("exceeded 0 db")));
    // The group is too loud only because of its member. Were both made softer, the group would
    // lose more than it has to, so its gain stays at 1.
    EXPECT_LT(member->getGainFloatValue(), 100);
    EXPECT_EQ(group->getGainFloatValue(), 1);
}

TEST_F(SXExportPanelTest, PlaysTheInstrumentsOfAGroup) {
    const ZKRef<ZKAudioMixerTrack> group = addGroup();
    const ZKRef<ZKAudioMixerTrack> instrument = ZKNew<ZKAudioMixerTrack>();
    instrument->setType(ZKAudioMixerInstrumentTrack);
    instrument->setChannelFormat(ZKAudioStereo);
    phrase()->getAudioMixer()->_addTrack(instrument);
    // The instrument sounds only after a MIDI event. A level in the file therefore shows that the
    // notes were sent to it, though only the group is exported.
    instrument->setOutProcessor(ZKNew<SampleOrgan>());
    instrument->setOutGroupTrack(group);
    SXMelodyMidiOutput* output = phrase()->getTrackAtIndex(0)->getMelody()->getMidiOutput();
    output->_setMidiSendInstrumentTrack(instrument);
    output->_setShouldSendMidi(true);
    // The events are made ready in the meantime, so they are waited for, up to 100 rounds of at
    // least 20 milliseconds each. An export before that could miss the notes.
    for (int round = 0; round < 100 && !output->areMidiSendEventsValid(); ++round) {
        platform::sleepFor(platform::Milliseconds(20));
        passTime(0.1);
    }
    exportTrack(group, "Band.wav", 0, 2);
    EXPECT_GT(getLevel(ZKSoundFile::soundFileWithPath(pathOf("Band.wav")), 1), 0.1);
}

TEST_F(SXExportPanelTest, KeepsTheBalanceOfAMixThatShallBeSofter) {
    ZKAudioMixer* mixer = phrase()->getAudioMixer();
    phrase()->getTrackAtIndex(0)->getMixerTrack()->setGainFloatValue(100);
    // Unequal on purpose: the right side has twice the gain of the left, and this ratio must hold
    // after both are lowered.
    mixer->setGainForOutputChannelAtIndex(0.5F, 0);
    mixer->setGainForOutputChannelAtIndex(1, 1);
    answerAlerts("Yes");
    exportTo("Loud.wav");
    EXPECT_FLOAT_EQ(mixer->getGainForOutputChannelAtIndex(1), 2 * mixer->getGainForOutputChannelAtIndex(0));
    // Closes the frame of the change, so that its title can be asked for.
    phrase()->getUndoManager()->closeCurrentFrame();
    EXPECT_EQ(phrase()->getUndoManager()->getUndoMenuItemTitle()->getUTF8String(), "Undo Edit Master Level");
    // The file is removed, or the second export would ask whether to replace it and that question
    // would be counted too.
    std::filesystem::remove(folder / "Loud.wav");
    exportTo("Loud.wav");
    EXPECT_THAT(questions, ElementsAre(HasSubstr("exceeded 0 db"))) << "the next one is below";
}

TEST_F(SXExportPanelTest, SaysWhyAFileCouldNotBeWritten) {
    answerAlerts("OK");
    const struct {
        int32_t kind;
        const char* name;
        int32_t diskSize;
        // A folder that does not exist, and a file that grows beyond the limit. The MIDI cases
        // need a much smaller limit, as such a file has far fewer bytes than a sound.
        const char* reason;
    } cases[] = {{SXExportPanel::Audio, "missing/Song.wav", 100'000, "No such file"},
                 {SXExportPanel::Audio, "Song.wav", 100'000, "File too large"},
                 {SXExportPanel::Midi, "missing/Song.mid", 100'000, "No such file"},
                 {SXExportPanel::Midi, "Song.mid", 10, "File too large"}};
    for (const auto& [kind, name, diskSize, reason] : cases) {
        questions.clear();
        chooser.answer = {folder / name};
        desktop.later([&] {
            if (kind == SXExportPanel::Midi)
                pressButton(desktop, "All");
            // Begins after the choices are made and ends with the step, so only the writing meets
            // the limit.
            const FullDisk disk(static_cast<rlim_t>(diskSize));
            pressButton(desktop, "Save As ...");
            pressButton(desktop, "Cancel");
        });
        SXExportPanel::getSharedPanel()->runPanel(kind, phrase());
        EXPECT_THAT(questions, ElementsAre(AllOf(HasSubstr("Export failed."), HasSubstr(reason)))) << name;
        EXPECT_FALSE(std::filesystem::exists(folder / name));
    }
}

TEST_F(SXExportPanelTest, SaysThatTheNotesOfASoundCouldNotBeWritten) {
    set("SXExportPanelIsWritingSXDs", ZKNumber::createWithBool(true));
    answerAlerts("OK");
    // A folder with the name of the notes' file: the sound can be written, but its notes cannot.
    std::filesystem::create_directory(folder / "Mute.wav.sxd");
    for (const char* name : {"Lead 2.wav", "Mute.wav"}) {
        chooser.answer = {folder / name};
        desktop.later([&] {
            pressButton(desktop, "Save each track as a single file");
            pressButton(desktop, "Save As ...");
            // After the first name no question has come, and the panel has closed by itself. After
            // the second the alert has come, and the panel must be closed here.
            if (!questions.empty())
                pressButton(desktop, "Cancel");
        });
        SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
    }
    EXPECT_TRUE(std::filesystem::is_regular_file(folder / "Lead 2.wav.sxd"));
    EXPECT_THAT(questions, ElementsAre(AllOf(HasSubstr("Saving melody definition of Mute.wav failed."),
                                             HasSubstr("Is a directory"))));
    // Notes that could not be written must not remain as waiting to be written later.
    EXPECT_FALSE(SXSourceWavePool::getSharedPool()->hasUnwrittenAnalysis(pathOf("Mute.wav")));
}

TEST_F(SXExportPanelTest, WritesNoFileOfAnEmptyTimeRange) {
    // Both locators at 1 second, so the range between them has no length.
    phrase()->setPlayRangeUnsnapped(1, 1, true);
    ASSERT_EQ(phrase()->getArrPlayRangeStartPos(), phrase()->getArrPlayRangeEndPos());
    set("SXExportTimeRange", ZKNumber::createWithInt(SXExportPanel::BetweenLocators));
    answerAlerts("OK");
    for (const char* form : {"Stereo Mix", "Save each track as a single file"}) {
        failToExport(form);
        EXPECT_THAT(questions, ElementsAre(HasSubstr("The chosen time range is empty."))) << form;
        EXPECT_FALSE(std::filesystem::exists(folder / "Song.wav")) << form;
    }
}

TEST_F(SXExportPanelTest, TellsBeforeItWritesThatNoFileIsLongEnough) {
    const std::string tooLong = "A sound file cannot be longer than 4 GB.";
    // Floats take 4 bytes, so a stereo mix needs 352800 bytes a second: 12000 seconds make about
    // 4.23 GB and just fit below 2^32 bytes, 13000 make about 4.59 GB and do not. With a file for
    // each side half is needed, so 13000 fit and 25000, about 4.41 GB, do not. The single track
    // has the same limits as one side.
    const struct {
        bool isMixdown;
        int32_t layout;
        double duration; ///< of floats, 44100 a second
        std::string failure;
    } cases[] = {
        {true, 0, 12000, "(none)"}, {true, 0, 13000, tooLong},   {true, 1, 13000, "(none)"},
        {true, 1, 25000, tooLong},  {false, 0, 13000, "(none)"}, {false, 0, 25000, tooLong},
    };
    for (const auto& [isMixdown, layout, duration, failure] : cases) {
        SXAudioExportRequest request =
            requestTrack(phrase()->getTrackAtIndex(0)->getMixerTrack(), "Long.wav", 0, duration);
        request.isMixdown = isMixdown;
        request.layout = layout;
        bool isBegun = false;
        // The callback is called with the progress, and false stops the export. So a run that may
        // begin ends at the first call, and hours of sound are not written; a run that is refused
        // must not get that far.
        SXAudioExport run(phrase(), request, false, [&](float) {
            isBegun = true;
            return false;
        });
        run.run();
        EXPECT_EQ(textOf(run.getFailure()), failure) << isMixdown << layout << " " << duration;
        EXPECT_EQ(isBegun, failure != tooLong);
    }
}

// Offline the sound is written as it is made; in real time a timer writes it.
TEST_F(SXExportPanelTest, LeavesTheFormerMixUntilANewOneIsWhole) {
    const std::string analysis = "Song.wav.sxd";
    answerAlerts("OK");
    for (const bool isRealtime : {false, true})
        for (const bool isMixdown : {true, false}) {
            // Eight rounds: offline or in real time, as a mix or as single tracks, ended by a full
            // disk or by the user. Each one must leave the former file and its notes as they were.
            phrase()->getTrackAtIndex(0)->getMelody()->getMidiOutput()->_setShouldSendMidi(isRealtime);
            for (const bool isFull : {true, false}) {
                SCOPED_TRACE(std::to_string(isRealtime) + std::to_string(isMixdown) + std::to_string(isFull));
                folder.write("Song.wav", "of last year");
                folder.write(analysis, "and its notes");
                questions.clear();
                chooser.answer = {folder / "Song.wav"};
                desktop.later([&] {
                    pressButton(desktop, isMixdown ? "Stereo Mix" : "Save each track as a single file");
                    // Held by a pointer so that the limit exists only in the rounds with a full
                    // disk, but then lasts until the end of the step.
                    const auto disk = isFull ? std::make_unique<FullDisk>(100'000) : nullptr;
                    // Queued before the press, so that Escape arrives while the sound is written.
                    // A stop by the user needs no alert, unlike a failure.
                    if (!isFull)
                        desktop.later([this] { desktop.pressKey(platform::Key::Escape, u"\x1b"); });
                    pressButton(desktop, "Save As ...");
                    pressButton(desktop, "Cancel");
                });
                SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
                passTime(1);
                EXPECT_EQ(folder.read("Song.wav"), "of last year");
                EXPECT_EQ(folder.read(analysis), "and its notes");
                if (isFull)
                    EXPECT_THAT(questions,
                                ElementsAre(AllOf(HasSubstr("Export failed."), HasSubstr("File too large"))));
                else
                    EXPECT_THAT(questions, IsEmpty());
                EXPECT_FALSE(phrase()->hasRecordedFiles()) << "the song would take it for a recording";
            }
        }
}

// As when the disk has gone on which they lie.
TEST_F(SXExportPanelTest, LeavesTheFormerMixWhereItsSoundsCannotBeRead) {
    folder.write("Song.wav", "of last year");
    // Cut after the song has opened it, so the song still expects all of its samples, and the
    // export meets their absence only when it reads them.
    std::filesystem::resize_file(folder / "Lead.wav", 10'000);
    answerAlerts("OK");
    failToExport("Stereo Mix");
    EXPECT_EQ(folder.read("Song.wav"), "of last year");
    EXPECT_THAT(questions, ElementsAre(AllOf(HasSubstr("Export failed."), HasSubstr("Lead.wav cannot be read"))));
}

TEST_F(SXExportPanelTest, LeavesTheFormerMixWhereAnEffectFails) {
    const ZKRef<ZKAudioPlugInDescription> description = describeEffect("Gain");
    insertEffect(description->createProcessor());
    // The effect that was created last is the one that now stands in the track. It fails when it
    // gets sound, so the failure comes during the export and not at its start.
    failAtSound(getLastEffect("Gain"));
    folder.write("Song.wav", "of last year");
    answerAlerts("OK");
    for (const char* form : {"Stereo Mix", "Save each track as a single file"}) {
        failToExport(form);
        EXPECT_EQ(folder.read("Song.wav"), "of last year") << form;
        EXPECT_THAT(questions, ElementsAre(AllOf(HasSubstr("Export failed."), HasSubstr("Gain has failed.")))) << form;
    }
    // An effect that is bypassed is not heard, so its failure no longer keeps the song from being
    // written.
    phrase()->getTrackAtIndex(0)->getMixerTrack()->getInsertAtIndex(0)->setIsBypassing(true);
    exportTo("Dry.wav");
    EXPECT_GT(getDuration("Dry.wav"), 1.9);
}

TEST_F(SXExportPanelTest, NeedsOnlyTheEffectsThatAreHeard) {
    const ZKRef<ZKAudioPlugInDescription> description = describeEffect("Gain");
    // First creates the effect and puts it in its place, then makes the latest one fail. In the
    // other order the failure would go to an effect created earlier, or there would be none.
    const auto addFailing = [&](auto&& add) {
        add(description->createProcessor());
        failAtSound(getLastEffect("Gain"));
    };
    const ZKRef<ZKAudioMixerAux> aux = ZKNew<ZKAudioMixerAux>();
    phrase()->getAudioMixer()->_addAux(aux);
    addFailing([&](ZKAudioProcessor* effect) { aux->setProcessor(effect); });
    ZKAudioMixerTrack* member = phrase()->getTrackAtIndex(0)->getMixerTrack();
    EXPECT_TRUE(canExport(member, true)) << "no track sends to it";
    // From here on the track sends to the aux, so its failing effect is part of the mix and the
    // export must fail.
    member->setAuxGainFloatValueAtIndex(1, phrase()->getAudioMixer()->getIndexOfAux(aux));
    EXPECT_FALSE(canExport(member, true));

    const ZKRef<ZKAudioMixerTrack> group = addGroup();
    member->setOutGroupTrack(group);
    addFailing([&](ZKAudioProcessor* effect) { insertEffect(effect); });
    EXPECT_FALSE(canExport(group)) << "its member is heard through it";
    // With its only member muted nothing failing is heard through the group any more.
    member->setIsMuted(true);
    EXPECT_TRUE(canExport(group));
}

// In another program, while the song is open.
TEST_F(SXExportPanelTest, ExportsASoundWhoseSilentEndWasCutOff) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Long.wav", 4)));
    // Removes the first track, so that only the sound that was cut can be heard in the file.
    document->getArrangement()->removeTrack(phrase()->getTrackAtIndex(0));
    // The sound lasted 4 seconds and is cut to the size of the shorter Lead.wav. Its notes are
    // still there; only silence is lost, which is no reason to fail.
    std::filesystem::resize_file(folder / "Long.wav", std::filesystem::file_size(folder / "Lead.wav"));
    answerAlerts("OK");
    exportTo("Song.wav");
    EXPECT_THAT(questions, Not(Contains(HasSubstr("Export failed."))));
    const ZKRef<ZKSoundFile> song = ZKSoundFile::soundFileWithPath(pathOf("Song.wav"));
    ASSERT_TRUE(song);
    EXPECT_GT(getLevel(song, 1.6), 0.05) << "the last note";
}

// Songs that know the sound at its former rate have the same notes again.
TEST_F(SXExportPanelTest, KnowsFormerLengthsOnceANewDetectionIsTakenBack) {
    SXMelody* melody = phrase()->getTrackAtIndex(0)->getMelody();
    SXSourceWave* wave = melody->getFirstNote()->getSourceWave();
    const int32_t formerCount = wave->getSampleCount();
    constexpr SampleTone tones[] = {{0, 0.5, 60}, {0.5, 1, 64}, {1, 1.5, 67}, {1.5, 2, 72}};
    // The same melody at another rate: 2.1 seconds at 48000 are 100800 samples, so the number of
    // samples differs from the former one while the notes stay the same.
    writeMonoSound(pathOf("Lead.wav"), renderTones(tones, 2.1, 48000), 48000);
    wave->takeOtherSoundFile();
    EXPECT_TRUE(wave->hadSampleCount(formerCount));
    document->getUndoManager()->closeCurrentFrame();
    // Made before the new detection, since it keeps what the wave knows now. Afterwards there
    // would be nothing former left to keep.
    const ZKRef<SXKeptAnalysis> former = ZKNew<SXKeptAnalysis>(wave);
    wave->detectAgain(nullptr);
    wave->registerAnalysisUndo(former);
    // The new detection has found notes anew, so places of the former length no longer belong to
    // them. Undo brings back the old analysis, and the former length with it.
    EXPECT_FALSE(wave->hadSampleCount(formerCount));
    document->undo();
    EXPECT_TRUE(wave->hadSampleCount(formerCount));
}

TEST_F(SXExportPanelTest, DoesNotFailWhereTheUserHasStoppedIt) {
    // The sound cannot be read to its end, so an export that was not stopped would fail. The
    // callback stops it at 0.9, and then it must count as cancelled and not as failed.
    std::filesystem::resize_file(folder / "Lead.wav", 10'000);
    SXAudioExport run(phrase(),
                      {.mixerTracks = ZKList::createWithObjects(phrase()->getTrackAtIndex(0)->getMixerTrack()),
                       .path = pathOf("Song.wav"),
                       .fileFormat = ZKSoundFileWAVE,
                       .sampleFormat = ZKAudioInt16,
                       .isMixdown = true,
                       .end = 2},
                      false, [](float done) { return done < 0.9F; });
    EXPECT_TRUE(run.run());
    EXPECT_TRUE(run.isCancelled());
}

// Its end has been silent since it was opened.
TEST_F(SXExportPanelTest, ExportsACompressedSoundThatWasCutLongAgo) {
    folder.write("Old.wav", makeCutAdpcmWave());
    ASSERT_TRUE(document->importSoundFile(pathOf("Old.wav")));
    answerAlerts("OK");
    exportTo("Song.wav");
    EXPECT_THAT(questions, Not(Contains(HasSubstr("Export failed."))));
    EXPECT_TRUE(std::filesystem::exists(folder / "Song.wav"));
}

TEST_F(SXExportPanelTest, ProposesTheTracksThatAreHeard) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Other.wav")));
    ZKAudioMixerTrack* lead = phrase()->getTrackAtIndex(0)->getMixerTrack();
    ZKAudioMixerTrack* other = phrase()->getTrackAtIndex(1)->getMixerTrack();
    const ZKRef<ZKAudioMixerTrack> outer = addGroup("Outer"_zk);
    const ZKRef<ZKAudioMixerTrack> inner = addGroup("Inner"_zk);
    const std::vector<ZKAudioMixerTrack*> tracks = {lead, other, inner, outer};
    // Lead goes through Inner and then Outer to the main output. The other track goes either into
    // Inner or straight to the main output, as the row says.
    inner->setOutGroupTrack(outer);
    lead->setOutGroupTrack(inner);

    enum Place { Outside, Inside };
    const struct {
        const char* state;
        Place place; ///< of the other track
        std::vector<ZKAudioMixerTrack*> muted;
        std::vector<ZKAudioMixerTrack*> solo; ///< by its button
        // A track is proposed when it is heard and not muted itself. When Inner is muted, lead
        // goes with it, while Outer stays; when Outer is muted too far up the path, Inner goes as
        // well. Where lead is solo in the muted Inner, lead and Outer are heard, but Inner itself
        // is still muted and is left out.
        std::vector<ZKAudioMixerTrack*> proposed;
    } rows[] = {
        {"all are heard", Inside, {}, {}, {lead, other, inner, outer}},
        {"one is muted", Inside, {lead}, {}, {other, inner, outer}},
        {"its group is muted", Outside, {inner}, {}, {other, outer}},
        {"the group of its group is muted", Outside, {outer}, {}, {other}},
        {"solo opens the muted group", Inside, {inner}, {lead}, {lead, outer}},
        {"one is solo in its group", Inside, {}, {lead}, {lead, inner, outer}},
        {"one is solo and muted, and nothing is heard", Inside, {lead}, {lead}, {}},
    };
    for (const auto& row : rows) {
        other->setOutChannelStringValue(row.place == Inside ? "Inner"_zk : "Main"_zk);
        // Sets the mute of every track anew, so nothing of the former row remains. The solo state
        // is cleared at the end of each row for the same reason.
        for (ZKAudioMixerTrack* track : tracks)
            track->setIsMuted(std::ranges::count(row.muted, track) > 0);
        for (ZKAudioMixerTrack* track : row.solo)
            track->changeIsSolo(true);
        std::vector<ZKAudioMixerTrack*> proposed;
        desktop.later([&] {
            ZKView* content = SXExportPanel::getSharedPanel()->getWindow()->getRootView();
            // Keeps the order of tracks, so the expected lists must name them as lead, other,
            // inner, outer.
            std::ranges::copy_if(tracks, std::back_inserter(proposed), [&](ZKAudioMixerTrack* track) {
                return findViewWithTitle<ZKSwitchButton>(content, track->getTitle()->getCString())->getIntValue() != 0;
            });
            pressButton(desktop, "Cancel");
        });
        SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
        EXPECT_EQ(proposed, row.proposed) << row.state;
        phrase()->getAudioMixer()->clearSolo();
    }
}

TEST_F(SXExportPanelTest, NeedsOnlyTheSoundsOfTheTracksThatAreExported) {
    ASSERT_TRUE(document->importSoundFile(writeMelody("Other.wav")));
    ZKAudioMixerTrack* lead = phrase()->getTrackAtIndex(0)->getMixerTrack();
    ZKAudioMixerTrack* other = phrase()->getTrackAtIndex(1)->getMixerTrack();
    const ZKRef<ZKAudioMixerTrack> group = ZKNew<ZKAudioMixerTrack>();
    group->setType(ZKAudioMixerGroupTrack);
    group->setChannelFormat(ZKAudioStereo);
    phrase()->getAudioMixer()->_addTrack(group);
    lead->setOutGroupTrack(group);
    // The sound of the other track can no longer be read in full. As that track is not chosen, the
    // export must not fail for it, neither when lead is chosen nor when the group that lead goes
    // through is.
    std::filesystem::resize_file(folder / "Other.wav", 10'000);
    for (const bool isOtherSolo : {false, true})
        for (ZKAudioMixerTrack* chosen : {lead, group.get()}) {
            SCOPED_TRACE(std::to_string(isOtherSolo) + std::to_string(chosen == group));
            // A solo elsewhere would silence the chosen track while the user listens. In the
            // export it must still be heard, which the peak of the main output shows.
            other->setIsSolo(isOtherSolo);
            SXAudioExport run(phrase(),
                              {.mixerTracks = ZKList::createWithObjects(chosen),
                               .path = pathOf("Song.wav"),
                               .fileFormat = ZKSoundFileWAVE,
                               .sampleFormat = ZKAudioInt16,
                               .isMixdown = true,
                               .end = 2},
                              false, [](float) { return true; });
            EXPECT_TRUE(run.run());
            EXPECT_GT(run.getPeaks().mainOutput, 0.1f);
        }
}

TEST_F(SXExportPanelTest, LeavesTheFormatOfTakesAlone) {
    const ZKAudioMixer* mixer = phrase()->getAudioMixer();
    const auto getFormat = [&] {
        return std::pair(mixer->getRecordingFileFormat(), mixer->getRecordingSampleFormat());
    };
    // Taken before the export. The export uses other values than one would record with, AIFF and 8
    // bits, so a change that was left in the mixer would show.
    const auto format = getFormat();
    SXAudioExport run(phrase(),
                      {.mixerTracks = ZKList::createWithObjects(phrase()->getTrackAtIndex(0)->getMixerTrack()),
                       .path = pathOf("Song.aif"),
                       .fileFormat = ZKSoundFileAIFF,
                       .sampleFormat = ZKAudioInt8,
                       .isMixdown = true,
                       .end = 1},
                      false, [](float) { return true; });
    EXPECT_TRUE(run.run());
    EXPECT_EQ(getFormat(), format);
}

// Which film cues need, whose places are no round numbers.
TEST_F(SXExportPanelTest, WritesTheLastSampleOfARange) {
    for (const auto& [start, end] : {std::pair(0.5, 1.0), {0.1, 1.9}}) {
        SXAudioExport run(phrase(),
                          {.mixerTracks = ZKList::createWithObjects(phrase()->getTrackAtIndex(0)->getMixerTrack()),
                           .path = pathOf("Cue.wav"),
                           .fileFormat = ZKSoundFileWAVE,
                           .sampleFormat = ZKAudioInt16,
                           .sampleRate = 48000,
                           .start = start,
                           .end = end},
                          false, [](float) { return true; });
        EXPECT_TRUE(run.run());
        // The range from 0.1 to 1.9 is slightly less than 1.8 as a double, so times 48000 it lies
        // just below 86400. Cut off instead of rounded it would give 86399, one sample too few.
        // The other range gives 24000.
        EXPECT_EQ(ZKSoundFile::soundFileWithPath(pathOf("Cue.wav"))->getSampleCount(),
                  std::lround((end - start) * 48000));
    }
}

TEST_F(SXExportPanelTest, ExportsAllOfASongThatSomebodyWantsToStopWindOrRecord) {
    ZKPreferences::getDefaultPreferences()->setObjectForKey(pathOf("."), "SXDefaultRecordingDirectory"_zk);
    // What somebody at a control desk may press during the export: wind, scrub, record and stop.
    // None of it may take effect until the file is whole.
    const auto useDesk = [] {
        SXSongTransport* transport = SXSongTransport::get();
        transport->setFastForward(true);
        transport->jogScrub(10, ZKAudioTimeManager::getCurrentSystemTime(), 1);
        EXPECT_FALSE(transport->isScrubbing() || ZKAudioTimeManager::getDefaultTimeManager()->isWindingForward());
        SXSonopticApplication::getApplication()->toggleRecording();
        transport->stopPlaying();
    };
    for (const bool isRealtime : {false, true}) {
        SCOPED_TRACE(isRealtime);
        EXPECT_GT(exportWhile(
                      isRealtime, [this] { pressButton(desktop, "Stereo Mix"); }, useDesk),
                  1.9);
        // Nothing that was asked for meanwhile may be made up for later, such as a recording that
        // starts when the export is done.
        EXPECT_TRUE(ZKAudioTimeManager::getDefaultTimeManager()->isIdle());
    }
}

// The song has followed a machine since the panel was opened, and that one is wound meanwhile.
TEST_F(SXExportPanelTest, ExportsAllOfASongThatAMachineStartsAndWinds) {
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    // Runs while the panel is open, so the transport follows the machine already when the export
    // begins.
    const auto start = [timeManager] { timeManager->play(ZKAudioTimeManager::Synchronous); };
    // A stop, a place and a start again, all as requests that are queued during the export. Taken
    // as meant for it, they would end the file early or begin the song once more.
    const auto wind = [timeManager] {
        timeManager->enqueueStop();
        timeManager->enqueueSetPlayRange(ZKAudioTimeStamp::createWithSongTime(0), nullptr);
        timeManager->enqueuePlay(ZKAudioTimeManager::Synchronous);
    };
    for (const bool isRealtime : {false, true}) {
        SCOPED_TRACE(isRealtime);
        // The song lasts about two seconds. Less would mean that the stop was obeyed, and three or
        // more that the song was played over again.
        EXPECT_THAT(exportWhile(isRealtime, start, wind), AllOf(Gt(2), Lt(3)));
        passTime(0.1);
        EXPECT_TRUE(timeManager->isPlaying()) << "the machine still runs";
        timeManager->stop();
    }
}

// A host that is asked to stop takes a moment to do it.
TEST_F(SXExportPanelTest, ExportsASongThatAHostHasStarted) {
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    chooser.answer = {folder / "Song.wav"};
    desktop.later([&] {
        timeManager->setClientMode(ZKAudioTimeManager::ReWireClient);
        timeManager->enqueuePlay(ZKAudioTimeManager::Synchronous);
        // Carries out the start that was just queued, so that the transport surely plays when the
        // button is pressed.
        timeManager->executeRequests();
        EXPECT_TRUE(timeManager->isPlaying());
        pressButton(desktop, "Save As ...");
    });
    SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
    // Put back for the tests that follow, since the time manager is shared.
    timeManager->setClientMode(ZKAudioTimeManager::StandAlone);
    EXPECT_GT(getDuration("Song.wav"), 2);
}

TEST_F(SXExportPanelTest, SoundsAsWithTheEffectsInTheMixer) {
    const auto getExportedLevel = [this](const char* name) {
        chooser.answer = {folder / name};
        desktop.later([this] { pressButton(desktop, "Save As ..."); });
        SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
        return getLevel(ZKSoundFile::soundFileWithPath(pathOf(name)), 0.6);
    };
    // Fetches the insert anew at each call, because the song is exchanged in the middle of the
    // test.
    const auto getInsert = [this] { return phrase()->getTrackAtIndex(0)->getMixerTrack()->getInsertAtIndex(0); };
    const double level = getExportedLevel("Dry.wav");

    const ZKRef<ZKAudioPlugInDescription> description = describeEffect("Gain");
    // Makes the effect known, so that the saved song can find it when it is opened. It is taken
    // back at the end of the test.
    ZKAudioPlugInDescription::setKnownPlugIns(ZKList::createWithObjects(description));
    phrase()->getAudioMixer()->addInsertSlot();
    getInsert()->setProcessor(description->createProcessor());
    // One gain for each channel. A quarter on both gives a quarter of the level, with a tolerance
    // of a hundredth of the dry one.
    for (const int32_t channel : {0, 1})
        getInsert()->getProcessor()->setParameterValue(0.25f, channel);
    EXPECT_NEAR(getExportedLevel("Quiet.wav"), level / 4, level / 100);

    ASSERT_TRUE(document->writeToFile(pathOf("Song.sar")));
    // Changes the song that is still open after it was saved. The 0.25 found in the opened song
    // must then come from the file and not from this effect.
    getInsert()->getProcessor()->setParameterValue(1, 1);
    program->open({folder / "Song.sar"});
    document = program->getApplication()->getDocuments()->getLastObject<SXArrangementDocument>();
    editDocument();
    ASSERT_TRUE(getInsert()->getProcessor());
    EXPECT_EQ(getInsert()->getProcessor()->getParameterValue(1), 0.25f);
    EXPECT_NEAR(getExportedLevel("Later.wav"), level / 4, level / 100);
    ZKAudioPlugInDescription::setKnownPlugIns(nullptr);
}

TEST_F(SXExportPanelTest, LetsTheReverbRingOutAfterTheLastNote) {
    const double duration = phrase()->getLastNoteEndTime() - phrase()->getFirstNoteStartTime();
    insertEffect(ZKNew<ZKSimpleReverb>());
    exportTo("Hall.wav");
    const ZKRef<ZKSoundFile> file = ZKSoundFile::soundFileWithPath(pathOf("Hall.wav"));
    // At least a second longer than the notes, but bounded, so that the tail neither is cut nor
    // goes on without end.
    EXPECT_GT(file->getDuration(), duration + 1);
    EXPECT_LT(file->getDuration(), duration + 30);
    EXPECT_GT(getLevel(file, duration), 0.0001);
    // The last 0.3 seconds must be nearly silent: the file ends when the tail has faded and not in
    // the middle of it.
    EXPECT_LT(getLevel(file, file->getDuration() - 0.3), 1e-4) << "to its end";

    // A range that the user has set is kept exactly. The file has the one second from 0.5 to 1.5,
    // though the reverb still sounds at its end.
    phrase()->setPlayRange(SXArrangement::SXDoNotSnap, 0.5, 1.5, true);
    set("SXExportTimeRange", ZKNumber::createWithInt(SXExportPanel::BetweenLocators));
    exportTo("Part.wav");
    EXPECT_NEAR(getDuration("Part.wav"), 1, 0.001);
}

TEST_F(SXExportPanelTest, EndsWithTheSongWhileTheDeviceIsStillWritingItsTime) {
    // Puts the song time at 100 seconds during a real-time export, far beyond the end. The file
    // must still end with the song and neither be cut short nor run on.
    const auto writeTime = [] { ZKAudioTimeManager::getDefaultTimeManager()->getTimeStamp()->setSongTime(100); };
    const double duration = exportWhile(true, {}, writeTime);
    EXPECT_GT(duration, 2);
    EXPECT_LT(duration, 4);
}

TEST_F(SXExportPanelTest, WaitsForTheEchoAfterARest) {
    insertEffect(ZKNew<SampleEcho>());
    exportTo("Canyon.wav");
    // The notes end at about 2 seconds and the echo begins at 3.3, so there is more than a second
    // of silence between them. An export that took this for the end would lose the echo, whose
    // last sound comes at about 5.3.
    EXPECT_GT(getDuration("Canyon.wav"), SampleEcho::delay + 2);
    EXPECT_LT(getDuration("Canyon.wav"), SampleEcho::delay + 2.7) << "it ends soon after what is heard last";
}

TEST_F(SXExportPanelTest, WaitsForTheEchoOfAGroupThatNobodyHasChosen) {
    const ZKRef<ZKAudioMixerTrack> group = addGroup();
    phrase()->getTrackAtIndex(0)->getMixerTrack()->setOutGroupTrack(group);
    phrase()->getAudioMixer()->addInsertSlot();
    group->getInsertAtIndex(0)->setProcessor(ZKNew<SampleEcho>());
    // The press leaves the group out of the choice. Its echo is still part of what the mix lets
    // the user hear, so the export must wait for it.
    desktop.later([this] { pressButton(desktop, "Group"); });
    exportTo("Canyon.wav");
    EXPECT_GT(getDuration("Canyon.wav"), SampleEcho::delay + 2);
}

TEST_F(SXExportPanelTest, BeginsInRealtimeWithoutTheEchoOfWhatWasPlayedJustBefore) {
    const ZKRef<ZKAudioMixerTrack> group = addGroup();
    phrase()->getTrackAtIndex(0)->getMixerTrack()->setOutGroupTrack(group);
    phrase()->getAudioMixer()->addInsertSlot();
    const ZKRef<SampleHall> hall = ZKNew<SampleHall>();
    group->getInsertAtIndex(0)->setProcessor(hall);
    exportWhile(
        true, [&] { hall->resetCount = 0; }, [] {});
    EXPECT_EQ(hall->resetCount, 1);
}

TEST_F(SXExportPanelTest, NeedsNoRealtimeForASynthesizerThatIsLeftOutOfTheMix) {
    const ZKRef<ZKAudioMixerTrack> group = addGroup();
    // Both tracks go through the group, and only the first one sends MIDI and so needs real time.
    for (const int32_t index : {0, 1})
        phrase()->getTrackAtIndex(index)->getMixerTrack()->setOutGroupTrack(group);
    phrase()->getTrackAtIndex(0)->getMelody()->getMidiOutput()->_setShouldSendMidi(true);
    const auto getTitle = [&](int32_t index) {
        return phrase()->getTrackAtIndex(index)->getMixerTrack()->getTitle()->getUTF8String();
    };
    // Searches the view and all that lie in it, depth first. It is a std::function because a
    // lambda has no name by which it could call itself.
    const std::function<bool(ZKView*)> hasRealtimeLabel = [&](ZKView* view) {
        auto* label = ZKCast<ZKLabel>(view);
        return (label && label->getTitle()->getUTF8String().find("in realtime") != std::string::npos) ||
               std::ranges::any_of(ZKEach<ZKView>(view->getSubviews()), hasRealtimeLabel);
    };
    std::vector<bool> needsRealtime;
    const auto look = [&] {
        needsRealtime.push_back(
            hasRealtimeLabel(ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView()));
    };
    // The first press leaves out the second track, and the synthesizer is still in the mix. The
    // second press leaves out the synthesizer as well; the group it goes through is still chosen,
    // but is no reason for real time.
    desktop.later([&] {
        pressButton(desktop, getTitle(1).c_str());
        look();
        pressButton(desktop, getTitle(0).c_str());
        look();
        pressButton(desktop, "Cancel");
    });
    SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
    EXPECT_THAT(needsRealtime, ElementsAre(true, false));
}

TEST_F(SXExportPanelTest, HearsATrackAloneWhoseMeterShowsSomethingElse) {
    ZKAudioMixerTrack* track = phrase()->getTrackAtIndex(0)->getMixerTrack();
    insertEffect(ZKNew<SampleEcho>());
    track->setGainFloatValue(100);
    // The tail and the loudness must be taken from the sound that is written. A track that is
    // armed, or that goes into a group, may show something else on its meter, and then the echo or
    // the warning would be missed.
    const auto expectAllOfIt = [&](const char* name) {
        const SXAudioExportPeaks peaks = exportTrack(track, name, 0, phrase()->getLastNoteEndTime(), true);
        EXPECT_GT(getDuration(name), SampleEcho::delay + 2) << name;
        EXPECT_THAT(peaks.loudTracks, SizeIs(1)) << name;
    };
    track->setIsRecording(true);
    expectAllOfIt("Armed.wav");
    track->setIsRecording(false);
    track->setOutGroupTrack(addGroup());
    expectAllOfIt("Member.wav");
}

TEST_F(SXExportPanelTest, DoesNotWaitForAMicrophoneToFallSilent) {
    ZKAudioMixerTrack* track = phrase()->getTrackAtIndex(0)->getMixerTrack();
    insertEffect(ZKNew<SampleRoom>());
    // Armed, so that its input counts as live; the processor then keeps the level above silence
    // for good.
    track->setIsRecording(true);
    phrase()->getTrackAtIndex(0)->getMelody()->getMidiOutput()->_setShouldSendMidi(true); // in real time
    exportTo("Room.wav");
    EXPECT_GT(getDuration("Room.wav"), 1.9);
    // The song's two seconds and a short while more. Waiting for silence here would not end.
    EXPECT_LT(getDuration("Room.wav"), 5);
}

TEST_F(SXExportPanelTest, IsStoppedAtAnyTime) {
    insertEffect(ZKNew<SampleEcho>());
    ZKWindow* window = nullptr;
    // Three ways to stop that must all do the same: end the writing, keep what is written, and
    // leave the panel open.
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"Escape", [&] { desktop.pressKey(platform::Key::Escape, u"\x1b"); }},
        {"Cancel", [&] { pressButton(desktop, "Cancel"); }},
        {"the close button", [&] { desktop.pressCloseButton(*window->getRootView()->getPlatformWindow()); }},
    };
    for (const auto& [name, stop] : ways) {
        chooser.answer = {folder / "Stopped.wav"};
        bool isStillOpen = false;
        desktop.later([&] {
            window = SXExportPanel::getSharedPanel()->getWindow();
            // Queued before the press, which does not return until the export is stopped.
            whenRinging(stop);
            pressButton(desktop, "Save As ...");
            // The first stop ends only the export. The Cancel after it closes the panel, and
            // without it runPanel would not return.
            isStillOpen = window->isVisible();
            pressButton(desktop, "Cancel");
        });
        SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
        EXPECT_TRUE(isStillOpen) << name;
        // The whole file would have more than 5.3 seconds, so one below 4.3 shows that the wait
        // for the echo was cut short.
        EXPECT_LT(getDuration("Stopped.wav"), SampleEcho::delay + 1) << name;
        std::filesystem::remove(folder / "Stopped.wav");
    }
}

TEST_F(SXExportPanelTest, LeavesThePointerToWhatAnEffectAsksMeanwhile) {
    bool isHeld = true;
    const auto look = [&] {
        isHeld = SXExportPanel::getSharedPanel()->getWindow()->getRootView()->getPlatformWindow()->holdsPointer();
    };
    exportWhile(
        false, [] {}, [&] { desktop.later(look); }); // the click that began it is over
    EXPECT_FALSE(isHeld);
}

TEST_F(SXExportPanelTest, DoesNotWaitForSomebodyToReadOfAnUnderrun) {
    // Sent at once during the export, so the message surely falls into it and not after it.
    const auto tellOfUnderrun = [] {
        ZKNotificationCenter::getDefaultCenter()->postNotification(
            "ZKAudioDeviceBufferUnderrunNotification"_zk, ZKAudioDevice::getDefaultDevice(), nullptr, ZKPostNow);
    };
    desktop.later([&] {
        desktop.later([&] {
            EXPECT_TRUE(SXExportPanel::getSharedPanel()->isExporting());
            tellOfUnderrun();
        });
        pressButton(desktop, "Save As ...");
    });
    chooser.answer = {folder / "Song.wav"};
    SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
    bool isAsked = false;
    // The empty step gives an alert one turn to appear before the next step looks for it.
    desktop.later([] {}); // the user looks on
    desktop.later([&] {
        isAsked = program->getApplication()->isShowingAlert();
        if (isAsked)
            pressButton(desktop, "OK");
    });
    passTime(1);
    // The message may not wait for the end of the export either: by then nobody needs to hear of
    // it.
    EXPECT_FALSE(isAsked);
}

TEST_F(SXExportPanelTest, LeavesTheTracksWhereTheUserHasScrolledThem) {
    // Enough tracks that the last one lies beyond what the list can show, so it has to be scrolled
    // to.
    while (phrase()->getAudioMixer()->getNumberOfVisibleTracks() < 42)
        addGroup();
    addGroup("Last"_zk);
    desktop.later([this] {
        ZKView* content = SXExportPanel::getSharedPanel()->getWindow()->getRootView();
        auto* last = findViewWithTitle<ZKSwitchButton>(content, "Last");
        last->getEnclosingClipView()->scrollToPointAndUpdateScrollers({0, 100});
        const bool wasOn = last->getIntValue() != 0;
        // A point within the button in screen coordinates, taken after scrolling. The click goes
        // through the desktop to this place, as from a real pointer.
        const ZKPoint place = last->convertPointToScreen({5, 5});
        desktop.click({ZKTruncate(place.x), ZKTruncate(place.y)});
        EXPECT_EQ(last->getIntValue() != 0, !wasOn);
        // The same point must lie at the same place after the click. The click changes the choice,
        // and the list may not jump back to its beginning for it.
        EXPECT_EQ(last->convertPointToScreen({5, 5}), place);
        pressButton(desktop, "Cancel");
    });
    SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
}

} // namespace
