/*
 * Tests how the notes of a recording behave in an arrangement: how they take over tempo and pitch,
 * give their bars to the recording that they come from, go out as MIDI files and return after
 * undo. The fixture writes a sound file with its analysis into a test folder and lets the first
 * track take its notes, while the second stays empty unless a test fills it. Many expectations
 * rest on the same sums: a second has two quarter notes at 120, and a quarter note has 3072
 * quanta. Undo works by frames, so an edit that is to be undone alone needs its frame closed.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKAudio/Midi/ZKMidiFileReader.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "tests/Common/Model/Melody/SampleEdits.h"
#include "tests/Common/Model/SourceWaves/SampleAnalysis.h"
#include "tests/ZKFoundation/Archives/SampleRecord.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// A phrase whose first track has the notes of a recording, at 120 quarter notes a minute.
class SXArrangementNotes : public Test {
protected:
    // Four notes of a second each begin at 0, 1, 2 and 3 s, which is at quarter notes 0, 2, 4 and
    // 6. Closing the frame at the end keeps this set-up apart from the edits that a test makes and
    // undoes.
    SXArrangementNotes() {
        const ZKRef<SampleAnalysis> analysis = ZKNew<SampleAnalysis>();
        analysis->setDuration(4);
        analysis->notes = {{0, 1}, {1, 2}, {2, 3}, {3, 4}};
        analysis->write(folder, "Voice.wav");
        arrangement->createUndoManager();
        arrangement->addNewTrack();
        arrangement->addNewTrack();
        getMelody(0)->takeNotesFromSoundFile(nullptr, pathOf(folder / "Voice.wav"), nullptr);
        getMelody(0)->findScorePositions(nullptr, 0);
        arrangement->getUndoManager()->closeCurrentFrame();
    }
    ~SXArrangementNotes() override { arrangement->releaseResources(); }

    SXMelody* getMelody(int32_t index) const { return arrangement->getTrackAtIndex(index)->getMelody(); }
    std::vector<double> getNoteStarts() const {
        std::vector<double> starts;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(getMelody(0)->getMelodyNotes()))
            starts.push_back(note->getStartTime());
        return starts;
    }

    // Members go in reverse order: the arrangement first, then the folder with its sound file, and
    // the pool last.
    ZKPoolScope pool;
    TestFolder folder;
    ZKRef<SXArrangement> arrangement = ZKNew<SXArrangement>();
};

TEST_F(SXArrangementNotes, AreFound) {
    EXPECT_EQ(arrangement->getNumberOfTracksWithNotes(), 1);
    EXPECT_EQ(arrangement->getFirstEmptyTrack(), arrangement->getTrackAtIndex(1));
    EXPECT_TRUE(arrangement->isUnedited());
    EXPECT_EQ(arrangement->getSourceWaves()->getCount(), 1);
    EXPECT_EQ(textOf(arrangement->getSoundFilePaths()->getFirstObject<ZKFilePath>()), folder / "Voice.wav");
    EXPECT_NEAR(arrangement->getFirstNoteStartTime(), 0, 0.01);
    EXPECT_NEAR(arrangement->getLastNoteEndTime(), 4, 0.01);
    EXPECT_EQ(arrangement->getTrackAtIndex(0)->getProcessor()->getSegments().size(), 1u);
}

TEST_F(SXArrangementNotes, WidenTheSoundRangeUnlessItIsLocked) {
    const double end = arrangement->getSoundEndTime();
    // The locked turn comes first: the notes move, and the end of the range stays where it was.
    // After the second move, made unlocked, the end has to be that of the last note, wherever both
    // moves have put it.
    for (const bool isLocked : {true, false}) {
        arrangement->setSoundRangeLocked(isLocked);
        getMelody(0)->moveInTime(end, 0);
        EXPECT_NEAR(arrangement->getSoundEndTime(), isLocked ? end : arrangement->getLastNoteEndTime(), 1e-9);
    }
}

TEST_F(SXArrangementNotes, ComeBackWhenATempoEditIsGivenUp) {
    const std::vector<double> starts = getNoteStarts();
    // This is what restoreTimeScale goes back to, so it has to be saved before the tempo is
    // touched. At 90 the second note, two quarter notes in, begins at 1.33 s instead of 1 s.
    arrangement->saveTimeScale();
    arrangement->getTimeTrack()->setTempoOfBarPosition(arrangement->getTimeTrack()->getFirstBarPosition(), 90, true);
    getMelody(0)->updateNoteTimesFromTimeTrack(nullptr);
    EXPECT_NE(getNoteStarts(), starts);
    arrangement->restoreTimeScale();
    EXPECT_THAT(getNoteStarts(), Pointwise(DoubleNear(1e-9), starts));
    EXPECT_EQ(arrangement->getTimeTrack()->getFirstBarPosition()->getTempo(), 120);
}

TEST_F(SXArrangementNotes, TakeOverTheTempoAndThePitchAtWhichTheyArePlayed) {
    arrangement->setPlayRangeUnsnapped(2, 4, false);
    arrangement->setPlayTempo(2);
    arrangement->_setArrPitch(2);
    const float pitch = getMelody(0)->getFirstNote()->getPitch();
    // The factors go into the notes and the time track and then return to 1, or they would count
    // twice. Pitch factor 2 is an octave, 1200 cents; the tempo becomes 120 * 2 = 240; the notes
    // begin at half their times, and the play range begins at 1 s instead of 2 s.
    arrangement->applyGlobalChangesToNotes(false);
    EXPECT_NEAR(getMelody(0)->getFirstNote()->getPitch(), pitch + 1200, 0.1);
    EXPECT_EQ(arrangement->getArrPitch(), 1);
    EXPECT_EQ(arrangement->getArrPlayTempo(), 1);
    EXPECT_EQ(arrangement->getTimeTrack()->getFirstBarPosition()->getTempo(), 240);
    EXPECT_THAT(getNoteStarts(), Pointwise(DoubleNear(0.02), std::vector<double>{0, 0.5, 1, 1.5}));
    EXPECT_EQ(arrangement->getArrPlayRangeStartPos(), 1);
}

TEST_F(SXArrangementNotes, TakeOverTempoAndPitchBetweenTheLocatorsOnly) {
    arrangement->setPlayRangeIsMusical(false);
    arrangement->setPlayRangeUnsnapped(1.99, 4, false); // a little of the second note lies in it
    SXMelody* melody = getMelody(0);
    melody->_setPitchRatio(1.5F);
    const auto getPitches = [&] {
        std::vector<float> pitches;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes()))
            pitches.push_back(note->getPitch());
        return pitches;
    };
    std::vector<float> pitches = getPitches();
    arrangement->setPlayTempo(0.5);
    arrangement->_setArrPitch(2);
    // Tempo and pitch get a frame of their own, so that the first undo below takes back just their
    // application to the notes.
    arrangement->getUndoManager()->closeCurrentFrame();

    arrangement->applyGlobalChangesToNotes(true);
    arrangement->getUndoManager()->closeCurrentFrame();
    // Only the third and fourth notes rise by the octave. The second has just a hundredth of a
    // second between the locators and keeps its pitch.
    for (const size_t index : {2, 3})
        pitches[index] += 1200;
    EXPECT_THAT(getPitches(), Pointwise(FloatNear(0.1F), pitches));
    EXPECT_EQ(melody->getPitchRatio(), 1.5F) << "it holds for the other notes, too";
    // Half the tempo doubles the time from 1.99 s on: the third note hardly moves, the fourth goes
    // from 3 s to 1.99 + 1.01 * 2 = 4.01 s, and the end of the range from 4 s to about 6 s.
    EXPECT_THAT(getNoteStarts(), Pointwise(DoubleNear(0.02), std::vector<double>{0, 1, 2, 4}));
    EXPECT_NEAR(arrangement->getArrPlayRangeEndPos(), 6, 0.01);

    // The turns are an undo, a redo and another undo, told apart by the end that each has to
    // bring.
    for (const double end : {4, 6, 4}) {
        end == 6 ? arrangement->getUndoManager()->redo() : arrangement->getUndoManager()->undo();
        EXPECT_NEAR(arrangement->getArrPlayRangeStartPos(), 1.99, 0.01);
        EXPECT_NEAR(arrangement->getArrPlayRangeEndPos(), end, 0.01) << "it lies on its bars";
    }
}

TEST_F(SXArrangementNotes, GoToTheBeatsThatWereTapped) {
    getMelody(0)->moveInTime(0.04, 0); // nobody sings exactly
    const ZKRef<ZKList> beats = ZKNew<ZKList>();
    // One beat a second makes the tempo 60, so notes that are a second apart belong on successive
    // quarter notes. They are 0.04 s late, about 123 quanta, and must still get whole multiples of
    // 3072.
    for (int32_t beat = 0; beat < 5; ++beat) {
        const ZKRef<ZKAudioTimeStamp> timeStamp = ZKNew<ZKAudioTimeStamp>();
        timeStamp->setBeat(beat);
        timeStamp->setSystemTime(beat);
        timeStamp->setSongTime(beat);
        beats->addObject(timeStamp);
    }
    arrangement->rebuildTimeScaleFromTimingEvents(beats, SXTimingFromTappedBeats, 1, 1,
                                                  SXArrangement::FindScorePositions);
    ASSERT_NEAR(arrangement->getTimeTrack()->getTempoAtTime(1), 60, 0.1);
    std::vector<int32_t> positions;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(getMelody(0)->getMelodyNotes()))
        positions.push_back(note->getCurrentScorePositionQuanta());
    EXPECT_THAT(positions, ElementsAre(0, 3072, 6144, 9216));
}

TEST_F(SXArrangementNotes, GiveTheirSoundTheBarsThatItHasInTheSong) {
    SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), 60, false);
    timeTrack->toggleBarPositionAtTime(false, 8);
    timeTrack->setTempoOfBarPosition(timeTrack->getBarPositionForTime(8.1), 120, false);
    // Eight seconds at 60 are eight quarter notes, and from there on a second has two. The first
    // note, moved to 9 s, lies at 8 + 1 * 2 = 10, the others at 12, 14 and 16. The correction that
    // follows must not show in these positions.
    getMelody(0)->moveInTime(9, 0);
    getMelody(0)->moveNotesInTime(ZKList::createWithObjects(getMelody(0)->getFirstNote()), 0.1); // a correction
    arrangement->writeTimeScaleToSourceWaves();
    auto* sourceWave = arrangement->getSourceWaves()->getFirstObject<SXSourceWave>();
    std::vector<double> beats;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(sourceWave->getNotes())) {
        beats.push_back(SXGetQuarterNotesOfQuanta(note->getOrigScorePositionQuanta()));
        // Turns the position back into a time: the recording's own time track has to give the
        // note's place in the recording, not its time in the song.
        EXPECT_NEAR(sourceWave->getTimeTrack()->getTimeForQuanta(note->getOrigScorePositionQuanta()),
                    note->getTimeAnchorInSourceWave(), 0.001);
    }
    EXPECT_THAT(beats, ElementsAre(10, 12, 14, 16));
}

TEST_F(SXArrangementNotes, GiveTheirSoundTheTempoThatItHasWhereTheyPlayItFaster) {
    getMelody(0)->moveInTime(2, 0);
    getMelody(0)->scaleTimeByAction("SXReduceByTwoAction"_zk);
    const std::vector<double> starts = getNoteStarts();
    // The first and last notes began 3 s apart before. A second of the recording now takes half a
    // second of the song, which is one quarter note at 120, so the recording's tempo has to be 60.
    // The notes have the song's positions in it, two quarter notes for each second.
    ASSERT_NEAR(starts[3] - starts[0], 1.5, 0.01);
    arrangement->writeTimeScaleToSourceWaves();
    auto* sourceWave = arrangement->getSourceWaves()->getFirstObject<SXSourceWave>();
    EXPECT_NEAR(sourceWave->getTimeTrack()->getTempoAtTime(1), 60, 0.1);
    for (int32_t index = 0; index < 4; ++index)
        EXPECT_NEAR(SXGetQuarterNotesOfQuanta(
                        sourceWave->getNotes()->getObjectAtIndex<SXMelodyNote>(index)->getOrigScorePositionQuanta()),
                    2 * starts[static_cast<size_t>(index)], 0.05);
}

// It was sung at one tempo, and has the song's bars all the same.
TEST_F(SXArrangementNotes, GiveTheirSoundItsOwnTempoWhereTheyFollowASongThatChangesIts) {
    SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    timeTrack->toggleBarPositionAtTime(false, 2);
    timeTrack->setTempoOfBarPosition(timeTrack->getBarPositionForTime(2.1), 60, true);
    getMelody(0)->updateNoteTimesFromTimeTrack(nullptr);
    // The fourth note lies at quarter note 6. Four have passed by 2 s, and the other two take a
    // second each at 60, so it begins at 4 s.
    ASSERT_THAT(getNoteStarts(), Pointwise(DoubleNear(0.01), {0.0, 1.0, 2.0, 4.0}));
    arrangement->writeTimeScaleToSourceWaves();
    const SXTimeTrack* soundTrack = arrangement->getSourceWaves()->getFirstObject<SXSourceWave>()->getTimeTrack();
    // In the recording the notes are still a second apart, so it has to stay at 120 even past the
    // bar where the song slows down.
    for (const double time : {0.0, 1.0, 2.0, 3.0}) {
        EXPECT_NEAR(soundTrack->getTempoAtTime(time + 0.1), 120, 2);
        EXPECT_NEAR(soundTrack->getQuarterNotesForTime(time), 2 * time, 0.03);
    }
}

// -- MIDI files

/// The messages of the last track, each with its time in quanta.
std::vector<std::string> readMidiFile(const TestFolder& folder, const std::string& name) {
    const std::string bytes = folder.read(name);
    std::vector<std::string> messages;
    // Skips the four letters and the four bytes of the chunk's length, which leads to the first
    // time distance.
    size_t place = bytes.rfind("MTrk") + 8;
    // Gives 0 past the end, so that a file that breaks off ends the loops: a 0 has no high bit and
    // so ends a time distance, too.
    const auto readByte = [&] { return place < bytes.size() ? static_cast<uint8_t>(bytes[place++]) : 0; };
    for (int32_t time = 0; place < bytes.size();) {
        int32_t distance = 0;
        // Each byte has seven bits of the distance, and a set high bit says that another byte
        // follows: 0xB0 0x00 gives 48 << 7 = 6144. The first value just lets the loop begin.
        for (uint8_t byte = 0x80; byte & 0x80;)
            distance = distance << 7 | ((byte = readByte()) & 0x7F);
        time += distance;
        const uint8_t status = readByte();
        // Ends at the first meta event, so the list has just the messages before it.
        if (status == 0xFF)
            break;
        const char* kind = status >> 4 == 8 ? " off " : status >> 4 == 9 ? " on " : " other ";
        // The upper half of the status byte is the kind, the lower half the channel, counted from
        // 0. Each message is taken to have its own status byte and two data bytes. The first of
        // them is listed, and the second is read below to keep the place right.
        messages.push_back(std::to_string(time) + kind + std::to_string(readByte()) + " on channel " +
                           std::to_string(status & 0x0F));
        readByte();
    }
    return messages;
}

TEST_F(SXArrangementNotes, AreExportedAsMidi) {
    getMelody(1)->takeNotesFromSoundFile(nullptr, pathOf(folder / "Voice.wav"), nullptr);
    getMelody(1)->findScorePositions(nullptr, 0);
    arrangement->getTrackAtIndex(1)->setName(".Voice"_zk); // which would hide its file
    const ZKRef<ZKList> mixerTracks = ZKNew<ZKList>();
    for (const SXTrack* track : ZKEach<SXTrack>(arrangement->getTracks()))
        mixerTracks->addObject(const_cast<SXTrack*>(track)->getMixerTrack());
    // With false and a folder each track gets its own file. The dot is dropped from the name, and
    // a number keeps the second file from replacing the first. The second and third notes sound
    // between 1.3 s and 3 s. Their times count from the start of the song, so 1 s is 2 * 3072 =
    // 6144, and each note ends a quantum before the next would begin.
    arrangement->exportMidiFiles(mixerTracks, false, true, pathOf(folder.path()), 1.3, 3);
    EXPECT_THAT(readMidiFile(folder, "Voice.mid"),
                ElementsAre("6144 on 48 on channel 0", "12287 off 48 on channel 0", "12288 on 48 on channel 0",
                            "18431 off 48 on channel 0"));
    EXPECT_EQ(readMidiFile(folder, "Voice_1.mid").front(), "6144 on 48 on channel 1");

    // As they are played. A bend comes before its note, but not before the file begins.
    getMelody(1)->getMidiOutput()->_setShouldUsePitchBend(true);
    // A first note that has begun to rise before the bar line begins there.
    for (const double start : {0.0, -0.02}) {
        // With true both tracks go into the one file that the path names, and what is read back is
        // the second track, as its last.
        arrangement->exportMidiFiles(mixerTracks, true, false, pathOf(folder / "Both.mid"), start, 1);
        EXPECT_THAT(readMidiFile(folder, "Both.mid"),
                    ElementsAre("0 other 127 on channel 1", "0 on 48 on channel 1", "6116 off 48 on channel 1"))
            << start;
    }
}

TEST_F(SXArrangementNotes, AreExportedFromTheBarInWhichALeadInBegins) {
    const double barDuration = 2;
    getMelody(0)->moveInTime(-barDuration, 0);
    const ZKRef<ZKList> mixerTracks = ZKList::createWithObjects(arrangement->getTrackAtIndex(0)->getMixerTrack());
    // The first note and the range both begin at -2 s, a bar ahead of the song. The file then has
    // to count from that bar, which puts the note at 0.
    arrangement->exportMidiFiles(mixerTracks, true, true, pathOf(folder / "Song.mid"), -barDuration, 2);
    EXPECT_EQ(readMidiFile(folder, "Song.mid").front(), "0 on 48 on channel 0");
}

/// As in "0: 3/4, 18432: 4/4": each with its time in quanta.
std::string readSignatures(ZKFilePath* path) {
    struct Listener : ZKMidiFileReaderDelegate {
        void timeSignature(ZKMidiFileReader* reader, uint8_t numerator, uint8_t denominator, uint8_t,
                           uint8_t) override {
            text += (text.empty() ? "" : ", ") + std::to_string(reader->getTicks()) + ": " + std::to_string(numerator) +
                    "/" + std::to_string(denominator);
        }
        std::string text;
    } listener;
    const ZKRef<ZKMidiFileReader> reader = ZKNew<ZKMidiFileReader>();
    // The reader calls the listener while it reads, so its ticks are those of the signature, and
    // the text is complete when read returns.
    reader->setFile(path, &listener);
    reader->read();
    return listener.text;
}

TEST_F(SXArrangementNotes, AreExportedInTheirBarsWhereverTheRangeBegins) {
    SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    timeTrack->setSignatureAt(timeTrack->getFirstBarPosition(), 3, 4);
    // Three seconds at 120 are six quarter notes, two bars of 3/4, or 6 * 3072 = 18432 quanta. The
    // new signature and the first note both lie there, and an export that begins at 3 s must not
    // shift them.
    timeTrack->toggleBarPositionAtTime(false, 3);
    timeTrack->setSignatureAt(timeTrack->getBarPositionForTime(3.1), 4, 4);
    getMelody(0)->moveInTime(3, 0);
    const ZKRef<ZKList> mixerTracks = ZKList::createWithObjects(arrangement->getTrackAtIndex(0)->getMixerTrack());
    for (const double start : {0, 3}) {
        arrangement->exportMidiFiles(mixerTracks, true, true, pathOf(folder / "Song.mid"), start, 7);
        EXPECT_EQ(readSignatures(pathOf(folder / "Song.mid")), "0: 3/4, 18432: 4/4") << start;
        EXPECT_EQ(readMidiFile(folder, "Song.mid").front(), "18432 on 48 on channel 0") << start;
    }
}

TEST_F(SXArrangementNotes, AreExportedAtTheTempoThatIsHeard) {
    const ZKRef<ZKList> mixerTracks = ZKList::createWithObjects(arrangement->getTrackAtIndex(0)->getMixerTrack());
    const auto readMicrosecondsPerBeat = [&] {
        arrangement->exportMidiFiles(mixerTracks, true, true, pathOf(folder / "Song.mid"), 0, 3);
        const std::string bytes = folder.read("Song.mid");
        // Finds the tempo event by its kind and its length of 3 and reads the microseconds for a
        // quarter note, highest byte first. At 120 they are 500000. Half the play tempo has to
        // double them, although the time track stays as it is.
        const size_t place = bytes.find("\xFF\x51\x03") + 3;
        const auto getByte = [&](size_t index) { return static_cast<uint8_t>(bytes.at(place + index)); };
        return getByte(0) << 16 | getByte(1) << 8 | getByte(2);
    };
    const int32_t duration = readMicrosecondsPerBeat();
    arrangement->setPlayTempo(0.5);
    EXPECT_EQ(readMicrosecondsPerBeat(), 2 * duration);
}

TEST_F(SXArrangementNotes, AreExportedOnAChannelForEachTrackButNotAsDrums) {
    ZKAudioMixerTrack* mixerTrack = arrangement->getTrackAtIndex(0)->getMixerTrack();
    // Channels count from 0, and 9 is that of the drums in General MIDI. So the ninth track gets
    // 8, the tenth 10 and the fifteenth 15, which the seventeenth has to share, as there is no
    // higher one. One mixer track can stand for them all, since just the channel of the last is
    // looked at.
    for (const auto& [trackCount, channel] : {std::pair{9, 8}, {10, 10}, {15, 15}, {17, 15}}) {
        const ZKRef<ZKList> mixerTracks = ZKNew<ZKList>();
        for (int32_t index = 0; index < trackCount; ++index)
            mixerTracks->addObject(mixerTrack);
        arrangement->exportMidiFiles(mixerTracks, true, true, pathOf(folder / "All.mid"), 0, 3);
        EXPECT_THAT(readMidiFile(folder, "All.mid").front(), EndsWith("channel " + std::to_string(channel)));
    }
}

// -- Undo

using Edit = void (*)(SXArrangement& arrangement, SampleChoice& choice);

SXTrack* chooseTrack(SXArrangement& arrangement, SampleChoice& choice) {
    return arrangement.getTrackAtIndex(choice.pick(arrangement.getTracks()->getCount()));
}

// Each edit draws what it needs from the choice, so that a run of them follows from its seed.
const Edit edits[] = {
    [](auto& a, auto& c) { a.insertTracks(c.pick(3), c.pick(4), chooseTrack(a, c)); },
    [](auto& a, auto& c) {
        const ZKRef<SXTrack> track = ZKNew<SXTrack>();
        track->createMelody();
        a.insertTrackAfterLastUsedTrack(track);
    },
    [](auto& a, auto& c) { a.removeTrack(chooseTrack(a, c)); },
    [](auto& a, auto& c) { a.moveTrackToIndex(chooseTrack(a, c), c.pick(a.getTracks()->getCount())); },
    [](auto& a, auto& c) {
        chooseTrack(a, c)->setName(c.oneOf({"Choir"_zk, "Bass"_zk}));
    },
    [](auto& a, auto& c) {
        SXTrack* track = chooseTrack(a, c);
        // The mixer has to lose the old mixer track while the track can still name it, before the
        // new one takes its place.
        a.getAudioMixer()->_removeTrack(track->getMixerTrack());
        track->setMixerTrack(ZKNew<ZKAudioMixerTrack>());
        a.getAudioMixer()->_addTrack(track->getMixerTrack());
    },
    [](auto& a, auto& c) { a.setPlayTempo(c.between(0.5, 2)); },
    [](auto& a, auto& c) { a._setArrPitch(c.factor()); },
    [](auto& a, auto& c) { a._setArrFormant(c.factor()); },
    [](auto& a, auto& c) { a._setArrPortamentoTime(c.factor()); },
    [](auto& a, auto& c) { a.setSoundRange(c.seconds(), c.seconds()); },
    [](auto& a, auto& c) { a.getTimeTrack()->scaleTempo(c.between(0.5, 2), 0, 0); },
    [](auto& a, auto& c) { a.adoptSourceWaveTimeScale(chooseTrack(a, c)->getMelody(), c.flag()); },
    [](auto& a, auto& c) {
        a.takeScaleFromToneScale(ZTToneScale::createWithNameAndScaleSteps("C"_zk, "101101011010"_zk));
    },
    [](auto& a, auto& c) { a.getToneScale()->toggleMajorMinor(); },
    [](auto& a, auto& c) { a.applyGlobalChangesToNotes(c.flag()); },
};

TEST_F(SXArrangementNotes, AreThereAgainAfterEveryUndo) {
    arrangement->setPlayRangeIsMusical(false);
    arrangement->setCurrentTrack(arrangement->getTrackAtIndex(1));
    ZKUndoManager* undoManager = arrangement->getUndoManager();
    // Adds to the archive the number of segments that each track's processor has and the sound
    // range. An undo that brought back the notes but left a processor with too many or too few
    // segments would show here.
    const auto getState = [&] {
        std::string state = archiveOf(arrangement);
        for (const SXTrack* track : ZKEach<SXTrack>(arrangement->getTracks()))
            state += std::to_string(track->getProcessor()->getSegments().size());
        return state + std::to_string(arrangement->getSoundStartTime()) +
               std::to_string(arrangement->getSoundEndTime());
    };
    // A seed goes on from where the one before it ended, since its edits are all redone in the
    // end. Up to 120 edits can thus pile up in one song, and the undos of a seed go back just to
    // its own first state.
    for (uint32_t seed = 0; seed < 8; ++seed) {
        SampleChoice choice(seed);
        std::vector<std::string> states = {getState()};
        for (int32_t i = 0; i < 15; ++i) {
            ZKPoolScope editPool;
            edits[choice.pick(std::size(edits))](*arrangement, choice);
            // An edit that changed nothing has no frame to undo. A state for it would put the list
            // out of step with the undos.
            if (undoManager->getCurrentFrameInvocationCount() == 0)
                continue;
            undoManager->closeCurrentFrame();
            states.push_back(getState());
        }
        for (size_t i = states.size() - 1; i > 0; --i) {
            undoManager->undo();
            // Comparing inside ASSERT_TRUE makes a failure print the seed and the step instead of
            // two whole archives.
            ASSERT_TRUE(getState() == states[i - 1]) << seed << ", " << i;
        }
        for (size_t i = 1; i < states.size(); ++i) {
            undoManager->redo();
            ASSERT_TRUE(getState() == states[i]) << seed << ", " << i;
        }
    }
}

} // namespace
