/*
 * Plays arrangements through the player block by block and measures what comes out: where a sound
 * begins, its pitch, its level and how far it is from the recording. The fixture calls process
 * itself and installs a manual timer service, so the song goes on only while play runs, and timers
 * only when a test advances them. Songs that a test plays from its own sound files have to leave
 * the player before they release their resources.
 */
#include "Common/Model/Arrangements/SXArrangementPlayer.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Common/Model/Detection/SampleTones.h"
#include "tests/Common/Model/Playing/SampleMeasures.h"
#include "tests/Common/Model/SourceWaves/SampleAnalysis.h"
#include "tests/ZKAudio/SoundFiles/MonoSound.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

#include <random>

namespace {

using testing::Each;

// Counts how often a player says that it has come to the end.
class EndListener : public ZKObject {
    ZK_OBJECT(EndListener, ZKObject)
public:
    void initObject() override {
        Inherited::initObject();
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKAudioFilePlayerDidPlayRangeNotification"_zk);
    }
    // Needs no look at the notification, as the listener has registered for just one kind.
    void handleNotification(ZKNotification*) override { ++count; }

    int32_t count = 0;
};
ZK_DESCRIBE(EndListener);

class SXArrangementPlayerTest : public testing::Test {
protected:
    SXArrangementPlayerTest() {
        ZKTimerService::installService(&timers);
        // Without notes it lasts a second.
        arrangement->addNewTrack();
        // The segment goes straight to the track's processor, past the melody, so the arrangement
        // sounds without having a note.
        arrangement->getTrackAtIndex(0)->getProcessor()->addSegment(phrase.getSegment());
        player->setSampleRate(44100);
        player->setBufferSize(512);
        player->setOutputChannelFormat(ZKAudioStereo);
        player->run();
    }
    // The player gives up the arrangement and stops while the timers are still there. The service
    // is taken away last, as it points to a member that is about to go.
    ~SXArrangementPlayerTest() override {
        player->setArrangement(nullptr);
        player->stop();
        ZKTimerService::installService(nullptr);
    }

    std::vector<float> play(int32_t frameCount) {
        SampleChannels sound(2, std::vector<float>(static_cast<size_t>(frameCount)));
        // Just whole blocks are played, and the frames after them stay 0: play(44100) moves the
        // song by 86 blocks, which are 44032 frames. The next call goes on from there. The same
        // buffers serve as input and output.
        for (int32_t frame = 0; frame + 512 <= frameCount; frame += 512) {
            float* out[] = {sound[0].data() + frame, sound[1].data() + frame};
            player->process(out, out, 512);
        }
        return sound[0];
    }

    ZKPoolScope pool;
    ZKManualTimerService timers;
    SamplePhrase phrase{makePlucks(0.3, 10), 3};
    const ZKRef<SXArrangement> arrangement = ZKNew<SXArrangement>();
    const ZKRef<SXArrangementPlayer> player = ZKNew<SXArrangementPlayer>();
    const ZKRef<EndListener> listener = ZKNew<EndListener>();
};

TEST_F(SXArrangementPlayerTest, PlaysAnArrangementAtItsTempo) {
    for (double tempo : {1.0, 2.0}) {
        arrangement->_setArrPlayTempo(tempo);
        for (int32_t turn = 0; turn < 2; ++turn) { // it can be played again
            player->setArrangement(arrangement);
            EXPECT_TRUE(player->isPlaying());
            // The pluck at 0.3 s is frame 13230 at tempo 1 and frame 6615 at tempo 2.
            EXPECT_NEAR(findOnset(play(44100), 0), 0.3 / tempo * 44100, 100) << tempo;
            player->setArrangement(nullptr);
            EXPECT_FALSE(player->isPlaying());
            EXPECT_THAT(play(1024), Each(0));
        }
    }
}

TEST_F(SXArrangementPlayerTest, PlaysAPhraseThatWasReadFromAFile) {
    const TestFolder folder;
    const ZKRef<SampleAnalysis> analysis = ZKNew<SampleAnalysis>();
    analysis->sound = makeTone([](double) { return 441; }, 1000, analysis->duration).channels[0];
    analysis->write(folder, "Voice.wav");
    const ZKRef<SXArrangement> written = ZKNew<SXArrangement>();
    written->addNewTrack();
    written->getTrackAtIndex(0)->getMelody()->takeNotesFromSoundFile(nullptr, pathOf(folder / "Voice.wav"), nullptr);
    const ZKRef<ZKDictionary> chunks = ZKNew<ZKDictionary>();
    chunks->setObjectForKey(written, "DATA"_zk);
    ASSERT_TRUE(ZKNew<ZKArchiver>()->writeObjectsToFile(chunks, pathOf(folder / "Phrase")));
    // The written song gives up its resources before the file is read, so that the sound has to
    // come by way of the file.
    written->releaseResources();
    emptySharedPool();

    const ZKRef<SXArrangement> read = SXArrangement::createWithContentsOfFile(pathOf(folder / "Phrase"));
    player->setArrangement(read);
    const std::vector<float> sound = play(44100);
    // From 0.1 s to 0.9 s, which leaves out the beginning and the end of the sound.
    EXPECT_GT(getLevel(sound, {4410, 39690}), -30);
    EXPECT_NEAR(findPitch(sound, {4410, 39690}, 441), 441, 5);
    player->setArrangement(nullptr);
    read->releaseResources();
}

/// A recording that somebody has opened.
struct ImportedSong {
    explicit ImportedSong(const std::string& file) {
        song->addNewTrack();
        melody = song->getTrackAtIndex(0)->getMelody();
        melody->takeNotesFromSoundFile(nullptr, pathOf(file), nullptr);
    }
    // The song has to have left the player by now.
    ~ImportedSong() {
        song->releaseResources();
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); // which hold the song
        song = nullptr;
        emptySharedPool();
    }
    SXMelodyNote* getNote(int32_t index) const {
        return melody->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(index);
    }

    ZKRef<SXArrangement> song = ZKNew<SXArrangement>();
    // Belongs to the song and must not be used after it.
    SXMelody* melody = nullptr;
};

// As the notes are found, whose lengths are of any kind.
TEST_F(SXArrangementPlayerTest, PlaysImportedSoundsSampleForSample) {
    const ZKPoolScope songPool; // whose objects go before the timers
    const TestFolder folder;
    std::minstd_rand random(1);
    for (const double noteEnd : {0.217, 0.3, 0.5, 0.731}) {
        const ZKRef<SampleAnalysis> analysis = ZKNew<SampleAnalysis>();
        // The two notes meet where noteEnd says, which need not be at a whole frame: 0.217 s is
        // frame 9569.7. In noise even a small shift at the seam makes a great difference, and the
        // fixed seed makes the same noise in each run.
        analysis->notes = {{0, noteEnd}, {noteEnd, 1}};
        std::vector<float> original(static_cast<size_t>(analysis->sampleCount));
        std::ranges::generate(original, [&] { return std::uniform_real_distribution(-0.3f, 0.3f)(random); });
        analysis->sound = original;
        analysis->write(folder, "Hat.wav");
        const ImportedSong imported(folder / "Hat.wav");
        EXPECT_NEAR(imported.getNote(0)->getWaveSegment()->getPlayStartTime(), 0, 1e-8);
        player->setArrangement(imported.song);
        EXPECT_LT(getDifference(original, play(44100), {1000, 40000}), -25) << noteEnd;
        player->setArrangement(nullptr);
    }
}

TEST_F(SXArrangementPlayerTest, PlaysMovedNotesAsShownAfterTheSearchForAPitchThatTheirSoundDoesNotHave) {
    const ZKPoolScope songPool; // whose objects go before the timers
    const TestFolder folder;
    const SampleTone tones[] = {{0, 0.5, 45}, {0.5, 1, 44}, {1, 1.5, 47}};
    writeMonoSound(pathOf(folder / "Voice.wav"), renderTones(tones, 1.6, 44100), 44100);
    const ImportedSong imported(folder / "Voice.wav");
    SXMelodyNote* note = imported.getNote(1);
    // The second tone has pitch 44, and 300 cents more make it 47, about 123.5 Hz. It lasts from
    // frame 22050 to frame 44100, so the range measured below lies well inside it.
    imported.melody->moveNotesPitch(ZKList::createWithObjects(note), 300, 0, false, nullptr, 0);
    const auto playSong = [&] {
        // Pending updates are carried out first, so that the edit made just before is heard.
        SXWaveSegment::flushPendingTableUpdates();
        player->setArrangement(imported.song);
        std::vector<float> sound = play(44100);
        player->setArrangement(nullptr);
        return sound;
    };
    constexpr SampleRange middleOfNote = {26000, 40000};
    const std::vector<float> before = playSong();
    EXPECT_NEAR(getCents(findPitch(before, middleOfNote, 123.5), 123.5), 0, 10);

    SXSourceWave* recording = note->getSourceWave();
    auto* detectedNote = recording->getNotes()->getObjectAtIndex<SXMelodyNote>(1);
    // Looks for the pitch an octave higher, where the tone has none. The moved note has to stay at
    // 4400 + 300 = 4700 and sound as it did before.
    detectedNote->_setPitchDetectCorrection(1200);
    recording->redetectNotePitches(ZKList::createWithObjects(detectedNote), false, false, false);
    EXPECT_NEAR(note->getPitch(), 4700, 10);
    EXPECT_LT(getDifference(before, playSong(), middleOfNote), -20);
}

// As of a harp, which was detected a twelfth too low.
TEST_F(SXArrangementPlayerTest, TakesACorrectedPitchAlsoOfANoteThatDecays) {
    const ZKPoolScope songPool; // whose objects go before the timers
    const TestFolder folder;
    const SampleTone tones[] = {{0, 2, 45}};
    std::vector<float> sound = renderTones(tones, 2, 44100);
    // In each second the tone falls to about a four-hundredth, so there is little left of it to
    // search later on.
    for (size_t frame = 0; frame < sound.size(); ++frame)
        sound[frame] *= std::exp(-6 * static_cast<float>(frame) / 44100);
    writeMonoSound(pathOf(folder / "Harp.wav"), std::move(sound), 44100);
    const ImportedSong imported(folder / "Harp.wav");
    SXSourceWave* recording = imported.getNote(0)->getSourceWave();
    auto* note = recording->getNotes()->getFirstObject<SXMelodyNote>();
    ZKList* notes = ZKList::createWithObjects(note);
    for (const bool keepsPitch : {true, false}) {
        // The first turn puts the note a twelfth, 1900 cents, too low and keeps it there; the
        // second corrects it upwards by as much and searches freely. It has to end at the 4500
        // that was rendered.
        note->_setPitchDetectCorrection(keepsPitch ? -1900 : 1900);
        recording->redetectNotePitches(notes, false, false, keepsPitch);
    }
    EXPECT_NEAR(note->getPitch(), 4500, 30);
}

TEST_F(SXArrangementPlayerTest, LetsARecordingFadeWhoseNotesAreDeletedWhileItSounds) {
    const ZKPoolScope songPool; // whose objects go before the timers
    const TestFolder folder;
    const ZKRef<SampleAnalysis> analysis = ZKNew<SampleAnalysis>();
    analysis->sound = makeTone([](double) { return 441; }, 1000, analysis->duration).channels[0];
    analysis->write(folder, "Voice.wav");
    const ZKRef<SXArrangement> song = ZKNew<SXArrangement>();
    song->addNewTrack();
    SXMelody* melody = song->getTrackAtIndex(0)->getMelody();
    melody->takeNotesFromSoundFile(nullptr, pathOf(folder / "Voice.wav"), nullptr);
    player->setArrangement(song);
    constexpr int32_t deletion = 20 * 512; // a pulse sounds there
    std::vector<float> sound = play(deletion);
    const float greatestStep = findGreatestStep(sound, {5000, deletion});
    melody->removeAllNotes();
    // Goes on right where the first part stopped, so the two can be joined and searched for a
    // click at the seam.
    const std::vector<float> rest = play(20 * 512);
    sound.insert(sound.end(), rest.begin(), rest.end());
    // The tone needs steps of its own, or the next comparison would say nothing. At the seam a
    // step may be a tenth greater at most. The sound must still be heard in the first 50 frames
    // and be gone from frame 200 on, less than 5 ms after the deletion.
    EXPECT_GT(greatestStep, 0.01f);
    EXPECT_LT(findGreatestStep(sound, {deletion - 1, deletion + 1000}), 1.1f * greatestStep);
    EXPECT_GT(getLevel(rest, {0, 50}), -40);
    EXPECT_THAT(std::vector(rest.begin() + 200, rest.end()), Each(0));
    player->setArrangement(nullptr);
    song->releaseResources();
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); // which hold the song
    emptySharedPool();
}

TEST_F(SXArrangementPlayerTest, SaysWhenItHasComeToTheEnd) {
    const auto countEnds = [&](double seconds = 0.5) {
        // Neither the timers nor the queue move by themselves here. The count goes back to 0 with
        // each call, so a call tells just the ends since the one before.
        timers.advance(seconds);
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        return std::exchange(listener->count, 0);
    };
    arrangement->_setArrLoopMode(false);
    player->setArrangement(arrangement);
    play(43000);
    EXPECT_EQ(countEnds(), 0);
    // The first call has played 83 blocks, 42496 frames, which is short of the second that the
    // song lasts. Five more blocks lead to frame 45056, past its end at 44100.
    play(3000);
    EXPECT_EQ(countEnds(), 1);

    arrangement->_setArrLoopMode(true);
    player->setArrangement(arrangement);
    play(43000);
    EXPECT_EQ(countEnds(), 0);
    const std::vector<float> nextRound = play(44100);
    EXPECT_EQ(countEnds(0.02), 1) << "at once, before much of the next round is heard";
    // The pluck of the second round comes 1.3 s after the start, at frame 57330. The first call
    // has used up 42496 of these, so it lies at 14834 here. The division is one of integers and
    // has to come before the multiplication to give whole blocks.
    EXPECT_NEAR(findOnset(nextRound, 0), 1.3 * 44100 - 43000 / 512 * 512, 100);
}

TEST_F(SXArrangementPlayerTest, LeavesTheArrangementForASoundFile) {
    player->setArrangement(arrangement);
    player->setAssociatedObject(arrangement);
    // A sound file has to push out both the arrangement and the associated object. It is the file
    // of the phrase's own segment, so the pluck is at 0.3 s again.
    player->setSoundFile(phrase.getSegment()->get().soundFile);
    EXPECT_EQ(player->getArrangement(), nullptr);
    EXPECT_EQ(player->getAssociatedObject(), nullptr);
    EXPECT_NEAR(findOnset(play(44100), 0), 0.3 * 44100, 100);
}

} // namespace
