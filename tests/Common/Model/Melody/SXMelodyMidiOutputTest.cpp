/*
 * Checks the MIDI events that a melody's output makes from its notes, both as they are played and
 * as they stand in the score. A fixture supplies a short melody and timers that are moved by hand,
 * and a helper turns each packet into a line of text that can be compared. Most tests set options
 * on the output and ask for events in a range of quanta. The last two follow the output's own
 * state instead: the event list that it prepares after a pause in editing, and the undo steps of
 * its port.
 */
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Midi/ZKMidiEventPacket.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

#include <gmock/gmock.h>

#include <numeric>
#include <thread>

namespace {

using namespace testing;

/// Three notes, C, C sharp and D, from the third quarter note on, and a silence. The recording is one long A.
class SXMelodyMidiOutputTest : public Test {
protected:
    // The range of 24 semitones fixes the bend numbers expected below: a semitone is 8192 / 24,
    // about 341 steps.
    SXMelodyMidiOutputTest() {
        ZKTimerService::installService(&timers);
        melody->_setNotesHaveTonalMeaning(true);
        output->_setPitchBendRange(24);
    }
    // Sending stops and pending updates are flushed while the manual timers are still installed.
    // They must be uninstalled here, since the members are destroyed after this body.
    ~SXMelodyMidiOutputTest() override {
        output->_setShouldSendMidi(false);
        SXMelody::flushPendingUpdates();
        ZKTimerService::installService(nullptr);
    }

    ZKManualTimerService timers;
    // The two pointers below are initialized from this member, so it has to stay declared before
    // them.
    SampleMelody sample{1, 4};
    SXMelody* melody = sample.melody;
    SXMelodyMidiOutput* output = melody->getMidiOutput();
};

/// Each event as its time in quanta and its bytes, the first of them as two digits.
std::vector<std::string> read(ZKList* events) {
    std::vector<std::string> texts;
    for (ZKMidiEventPacket* packet : ZKEach<ZKMidiEventPacket>(events)) {
        const auto* event = packet->getEvents()->getFirstObject<ZKMidiEvent>();
        // Time stamps count quarter notes here, so 2.0 reads as 6144. A status of 0x90 gives 144 /
        // 16 - 8 = 1, the digit 9, and the second digit is the channel counted from 0.
        texts.push_back(std::to_string(std::lround(packet->getTimeStamp() * 3072)) + ": " +
                        "89ABCDEF"[event->getStatus() / 16 - 8] + "0123456789ABCDEF"[event->getChannel()] + " " +
                        std::to_string(event->getData1()) + " " + std::to_string(event->getData2()));
    }
    return texts;
}

TEST_F(SXMelodyMidiOutputTest, TellsWhenNotesArePlayed) {
    // An end of -1 leaves the range open.
    EXPECT_THAT(read(output->createMidiSendEvents(0, -1)),
                ElementsAre("6144: 90 60 90", "9195: 80 60 64", "9216: 90 61 90", "12260: 80 61 64", "12288: 90 62 90",
                            "15339: 80 62 64"));
    sample.getNote(0)->_setIsMuted(true);
    // The end is exclusive, so the note at 12288 is missing, and the muted first note sends
    // neither its start nor its end.
    EXPECT_THAT(read(output->createMidiSendEvents(0, 12288)), ElementsAre("9216: 90 61 90", "12260: 80 61 64"));
    output->_setVelocityMapHighLimit(2);
    // The range selects notes by where they begin. The one at 9216 is one quantum too early, while
    // the one at 12288 brings its end at 15339 along, though that lies past the range.
    EXPECT_THAT(read(output->createMidiSendEvents(9217, 12289)), ElementsAre("12288: 90 62 127", "15339: 80 62 64"));
    output->_setVelocityMapHighLimit(-1);
    // Velocities stay within 1 and 127. In MIDI a note-on with velocity 0 would mean the end of
    // the note.
    EXPECT_THAT(read(output->createMidiSendEvents(9217, 12289)), ElementsAre("12288: 90 62 1", "15339: 80 62 64"));
}

TEST_F(SXMelodyMidiOutputTest, TellsWhereNotesStandInTheScore) {
    // The second note is now played 0.05 seconds late but still begins at 9216 in the score. Score
    // notes end one quantum before the next begins, as at 9215.
    sample.getNote(1)->moveTimeAnchorToPlayTime(1.55);
    output->_setMidiSendChannel(3);
    EXPECT_THAT(read(output->createScoreMidiEvents(0, -1)),
                ElementsAre("6144: 93 60 90", "9215: 83 60 64", "9216: 93 61 90", "12287: 83 61 64", "12288: 93 62 90",
                            "15359: 83 62 64"));
}

TEST_F(SXMelodyMidiOutputTest, BendsEachNoteToThePitchThatIsHeard) {
    // An A lies 900 cents above the first note. In 24 semitones there are 8192 steps.
    const struct {
        // Nine semitones are 3072 steps above the centre of 8192, and 11264 = 88 * 128 + 0 gives
        // the bytes 0 88. From C sharp it is eight semitones, 2731 steps, and 10923 = 85 * 128 +
        // 43. The bend for the second note comes at 9209, after the first has ended and before the
        // second starts. From the reference note both are sent as 61, with the same bend.
        int32_t mode;
        std::vector<std::string> events;
    } cases[] = {
        {SXMelodyMidiOutput::BendFromEachNote,
         {"6144: EF 0 88", "6144: 9F 60 90", "9195: 8F 60 64", "9209: EF 43 85", "9216: 9F 61 90", "12260: 8F 61 64"}},
        {SXMelodyMidiOutput::BendFromReferenceNote,
         {"6144: EF 43 85", "6144: 9F 61 90", "9195: 8F 61 64", "9209: EF 43 85", "9216: 9F 61 90", "12260: 8F 61 64"}},
        {SXMelodyMidiOutput::BendOnAlternateChannels,
         {"6144: EF 0 88", "6144: 9F 60 90", "9195: 8F 60 64", "9209: E0 43 85", "9216: 90 61 90", "12260: 80 61 64"}},
    };
    output->_setShouldUsePitchBend(true);
    // With the last of the 16 channels the alternating mode has to wrap around, so its second note
    // goes to channel 0.
    output->_setMidiSendChannel(15);
    for (const auto& [mode, events] : cases) {
        output->_setPitchBendMode(mode);
        EXPECT_EQ(read(output->createMidiSendEvents(0, 9217)), events) << mode;
    }
}

TEST_F(SXMelodyMidiOutputTest, IsTransposedAsTheMelodyIs) {
    melody->_setTakesGlobalOffsets(true);
    melody->_setPitchRatio(0.5F);
    // An octave down and 2.25 semitones up turn 60 into 50.25. The note number keeps 50, and the
    // bend has to carry the remaining quarter: 3072 + 85 steps.
    sample.track->globalPitchRatio = std::exp2(2.25F / 12);
    EXPECT_THAT(read(output->createScoreMidiEvents(0, 9216)), ElementsAre("6144: 90 50 90", "9215: 80 50 64"));
    output->_setShouldUsePitchBend(true);
    // An A lies 900 cents above the note, and a quarter of a semitone is 85 steps.
    EXPECT_THAT(read(output->createMidiSendEvents(0, 9216)),
                ElementsAre("6144: E0 85 88", "6144: 90 50 90", "9195: 80 50 64"));
    melody->_setNotesHaveTonalMeaning(false);
    const std::vector<std::string> hits = read(output->createScoreMidiEvents(0, 9216));
    melody->_setPitchRatio(1);
    EXPECT_EQ(read(output->createScoreMidiEvents(0, 9216)), hits) << "another number is another drum";
}

TEST_F(SXMelodyMidiOutputTest, FollowsTheSoundInStepsThatCanBeHeard) {
    for (int32_t index = 0; index < 2; ++index) {
        sample.getNote(index)->_setWantsPitchTransition(true);
        sample.getNote(index)->_setAmpTransition(0.2f);
    }
    sample.getNote(1)->_setPitchOffset(100);
    sample.getNote(1)->_setAmplitude(0.5f);
    // Announces the changes made above as one change of the whole melody before events are
    // requested.
    melody->notesDidChange(ZKList::createWithList(melody->getMelodyNotes()), SXWholeMelodyChange);
    output->_setShouldUsePitchBend(true);
    output->_setShouldUseEnvelope(true);

    double lastTime = 0;
    std::vector<int32_t> bends;
    std::vector<int32_t> levels;
    for (ZKMidiEventPacket* packet : ZKEach<ZKMidiEventPacket>(output->createMidiSendEvents(0, 9216))) {
        // Bends, levels and notes are merged into one list, which must be in order of time.
        EXPECT_GE(packet->getTimeStamp(), std::exchange(lastTime, packet->getTimeStamp()));
        const auto* event = packet->getEvents()->getFirstObject<ZKMidiEvent>();
        if (event->getStatus() == ZKMidiEvent::PitchBend)
            bends.push_back(event->getData2() * 128 + event->getData1());
        if (event->getStatus() == ZKMidiEvent::ControlChange)
            levels.push_back(event->getData2());
    }
    const auto getSteps = [](std::vector<int32_t> values) {
        // The first value has no predecessor and is copied as it is, so it is dropped below.
        std::adjacent_difference(values.begin(), values.end(), values.begin());
        return std::vector<int32_t>(values.begin() + 1, values.end());
    };
    // Five cents are 0.05 * 8192 / 24 = 17 steps. Smaller changes must not be sent, and the bend
    // has to fall without turning back.
    EXPECT_THAT(getSteps(bends), AllOf(SizeIs(Gt(3)), Each(Le(-17)))) << "five cents are 17 steps";
    EXPECT_THAT(getSteps(levels), AllOf(SizeIs(Gt(3)), Each(-2)));
}

TEST_F(SXMelodyMidiOutputTest, IsPreparedOnceEditsHavePaused) {
    // The pause is measured in real time: both waits below advance the timers equally, and just
    // the sleep decides whether the events are ready.
    const auto wait = [&](int32_t milliseconds) {
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
        timers.advance(0.05);
    };
    output->takeShouldSendMidi(true);
    wait(1);
    EXPECT_EQ(output->getMidiSendEvents(), nullptr);
    wait(110);
    // Keeps the first list alive, so that it can still be compared after the output has replaced
    // it.
    const ZKRef<ZKList> events = output->getMidiSendEvents();
    ASSERT_TRUE(events);
    EXPECT_EQ(timers.getTimerCount(), 0);

    sample.getNote(0)->_setIsMuted(true);
    melody->notesDidChange(sample.getNotes({0}), SXMuteChange);
    SXMelody::flushPendingUpdates();
    wait(1);
    // Until the pause is over, the previous list stays in use.
    EXPECT_EQ(output->getMidiSendEvents(), events);
    wait(110);
    // The muted note takes its start and its end out of the list.
    EXPECT_EQ(output->getMidiSendEvents()->getCount(), events->getCount() - 2);

    melody->_setPitchRatio(2);
    SXMelody::flushPendingUpdates();
    wait(110);
    // The first note is still muted, so the second leads, an octave up: 61 + 12 = 73.
    EXPECT_EQ(read(output->getMidiSendEvents()).front(), "9216: 90 73 90");
}

TEST_F(SXMelodyMidiOutputTest, GoesWhereTheUserWants) {
    const auto countSteps = [&] { return sample.track->undoManager->getCurrentFrameInvocationCount(); };
    const int32_t before = countSteps();
    output->takeMidiSendPortIdentifier(nullptr);
    EXPECT_EQ(countSteps(), before);
    output->takeMidiSendPortIdentifier("Synthesizer"_zk);
    const int32_t after = countSteps();
    EXPECT_GT(after, before);
    // An equal string in another object is no change, so no undo step may be added.
    output->takeMidiSendPortIdentifier(ZKString::createWithCString("Synthesizer"));
    EXPECT_EQ(countSteps(), after);
    output->takeMidiSendPortIdentifier(nullptr);
    EXPECT_EQ(output->getMidiSendPortIdentifier(), nullptr);
}

} // namespace
