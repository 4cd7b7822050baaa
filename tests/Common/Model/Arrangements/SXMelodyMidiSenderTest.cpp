/*
 * Plays a few MIDI events through a sender, buffer by buffer, and compares what arrives with the
 * expected times and bytes. The fixture joins a time manager at 120 quarter notes a minute, the
 * sender and a listener that turns messages into text. A test hands over events placed in beats,
 * calls play() for each buffer and gets back just what that buffer has sent. The sender remembers
 * where the last buffer ended and which notes are on, so the order of the play() calls matters: a
 * buffer that does not follow on the one before counts as a jump.
 */
#include "Common/Model/Arrangements/SXMelodyMidiSender.h"

#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gmock/gmock.h>

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

// Writes down what it receives: the time in milliseconds and the bytes.
class MidiListener : public ZKMidiComponent {
    ZK_OBJECT(MidiListener, ZKMidiComponent)
public:
    void receivePacket(ZKMidiEventPacket* packet) override {
        for (const ZKMidiEvent* event : ZKEach<ZKMidiEvent>(packet->getEvents()))
            _heard.push_back(std::to_string(std::lround(packet->getTimeStamp() * 1000)) + ": " +
                             std::to_string(event->getStatus() >> 4) + "/" + std::to_string(event->getChannel()) + " " +
                             std::to_string(event->getData1()) + " " + std::to_string(event->getData2()));
    }
    // Empties the list as well, so that each call returns only what came since the last.
    std::vector<std::string> takeHeard() { return std::exchange(_heard, {}); }

private:
    std::vector<std::string> _heard;
};
ZK_DESCRIBE(MidiListener);

class SXMelodyMidiSenderTest : public testing::Test {
protected:
    SXMelodyMidiSenderTest() {
        timeManager->setDevice(device);
        environment->setTempo(120);
        timeManager->setTimeEnvironment(environment);
        timeManager->setCurrentTimeStamp(timeStamp);
        ZKMidiConnection::connect(sender, listener);
        // Two notes that touch: 60 on channel 0 from beat 0.5 to 1, and 64 on channel 1 from 1 to
        // 2. With these settings, silencing also puts the pitch bend of both channels back to the
        // centre, which is "14/0 0 64" and "14/1 0 64".
        sender->takeEvents(ZKList::createWithObjects(event(0.5, 0x90, 60, 100), event(1, 0x80, 60, 64),
                                                     event(1, 0x91, 64, 90), event(2, 0x81, 64, 64)),
                           {.channel = 0, .usesNextChannel = true, .usesPitchBend = true});
    }
    ~SXMelodyMidiSenderTest() override { sender->finish(); }

    static ZKMidiEventPacket* event(double beat, uint8_t status, uint8_t data1, uint8_t data2) {
        return ZKMidiEventPacket::createWithEvent(ZKMidiEvent::createWithBytes(status, data1, data2), beat);
    }

    // A buffer of so many milliseconds. Two quarter notes take a second.
    std::vector<std::string> play(double beat, int32_t milliseconds) {
        timeStamp->setBeat(beat);
        // The system time is 10 s for every buffer, so expected times are 10000 plus the offset
        // within the buffer. A negative length plays backwards. The frames are those of 44100 Hz:
        // 200 ms are 8820.
        timeStamp->setSystemTime(10);
        timeManager->setReferenceTime(milliseconds / 1000.0);
        sender->timeManagerWillProcessBuffer(timeManager, milliseconds * 441 / 10);
        return listener->takeHeard();
    }

    ZKPoolScope pool;
    const ZKRef<ZKAudioDevice> device = ZKNew<ZKAudioNullDevice>();
    const ZKRef<ZKAudioTimeManager> timeManager = ZKNew<ZKAudioTimeManager>();
    const ZKRef<ZKAudioTimeEnvironment> environment = ZKNew<ZKAudioTimeEnvironment>();
    const ZKRef<ZKAudioTimeStamp> timeStamp = ZKNew<ZKAudioTimeStamp>();
    const ZKRef<SXMelodyMidiSender> sender = ZKNew<SXMelodyMidiSender>();
    const ZKRef<MidiListener> listener = ZKNew<MidiListener>();
};

TEST_F(SXMelodyMidiSenderTest, SendsEachEventWhenItIsDue) {
    EXPECT_THAT(play(0, 200), IsEmpty());
    // This buffer covers the beats 0.4 to 0.8. Beat 0.5 lies 0.1 beats into it, which is 50 ms.
    EXPECT_THAT(play(0.4, 200), ElementsAre("10050: 9/0 60 100"));
    // Both messages are due at beat 1. The end of the old note has to come before the new one.
    EXPECT_THAT(play(0.8, 200), ElementsAre("10100: 8/0 60 64", "10100: 9/1 64 90"));
}

TEST_F(SXMelodyMidiSenderTest, SwitchesOnWhatHasJustBegunWhereTheSongStarts) {
    sender->takeEvents(ZKList::createWithObjects(event(3.5, 0x90, 50, 100), event(3.9, 0x90, 55, 90),
                                                 event(3.96, 0xE0, 10, 64), event(3.97, 0x90, 60, 100),
                                                 event(3.98, 0x80, 55, 64), event(5, 0x80, 60, 64)),
                       {});
    // Note 60 began 0.03 beats before the start and is made up for, after the pitch bend that
    // belongs to it. Note 50 began too long ago, and 55 is over already.
    EXPECT_THAT(play(4, 100), ElementsAre("10000: 14/0 10 64", "10000: 9/0 60 100"));
    EXPECT_THAT(play(4.2, 100), IsEmpty());
    EXPECT_THAT(play(4.02, -100), Not(Contains(HasSubstr("9/0")))) << "is no start";
}

// The next note may begin where the one ends that is to be heard.
TEST_F(SXMelodyMidiSenderTest, EndsWithThePlayRange) {
    timeManager->setPlayRange(nullptr, ZKAudioTimeStamp::createWithSongTime(0.5)); // a quarter note
    // play() sets only the beat, so the song time, against which the range is checked, has to be
    // set to match: 0.4 beats are 0.2 s.
    timeStamp->setSongTime(0.2);
    EXPECT_THAT(play(0.4, 200), ElementsAre("10050: 9/0 60 100"));
    timeStamp->setSongTime(0.4);
    // The range ends 100 ms into this buffer. Note 60 stops there, but 64, which would begin at
    // the same moment, is not sent.
    EXPECT_THAT(play(0.8, 200), ElementsAre("10100: 8/0 60 64", "10100: 14/0 0 64", "10100: 14/1 0 64"));
    timeStamp->setSongTime(0.6);
    EXPECT_THAT(play(1.2, 200), IsEmpty());
}

// Its buffers come all at once then, and overlap.
TEST_F(SXMelodyMidiSenderTest, EndsANoteBeforeTheNextWhereTheSoundCardWasHeldUp) {
    const ZKRef<SXMelody> melody = ZKNew<SXMelody>();
    melody->getMidiOutput()->_setMidiSendPortIdentifier("Synth"_zk);
    sender->takeMelody(melody);
    sender->takeEvents(ZKList::createWithObjects(event(0.5, 0x90, 60, 100), event(0.78, 0x80, 60, 64),
                                                 event(0.82, 0x90, 60, 100), event(1.19, 0x80, 60, 64)),
                       {});
    EXPECT_THAT(play(0.4, 200), ElementsAre("10050: 9/0 60 100", "10190: 8/0 60 64"));
    // By its beat the second note would start at 10010, before the end of the first, which has
    // already gone out for 10190. It is held back until then; its own end at 10195 needs no delay.
    EXPECT_THAT(play(0.8, 200), ElementsAre("10190: 9/0 60 100", "10195: 8/0 60 64"));
}

TEST_F(SXMelodyMidiSenderTest, SilencesItsNotesWhenTheSongJumps) {
    play(0, 400);
    // The last buffer ended at beat 0.8, so 0.7 is a jump, and the sounding note ends at once. The
    // next jump finds nothing sounding and sends nothing.
    EXPECT_THAT(play(0.7, 100), ElementsAre("10000: 8/0 60 64", "10000: 14/0 0 64", "10000: 14/1 0 64"));
    EXPECT_THAT(play(3, 100), IsEmpty());
    EXPECT_THAT(play(0.5, 100), ElementsAre("10000: 9/0 60 100"));
}

TEST_F(SXMelodyMidiSenderTest, SilencesItsNotesWhenTheSongIsWoundBack) {
    play(0, 400);
    EXPECT_THAT(play(0.7, -100), ElementsAre("10000: 8/0 60 64", "10000: 14/0 0 64", "10000: 14/1 0 64"));
    EXPECT_THAT(play(0.45, -100), IsEmpty());
    EXPECT_THAT(play(0.3, 200), ElementsAre("10100: 9/0 60 100")) << "and goes on from there";
}

TEST_F(SXMelodyMidiSenderTest, LeavesNotesOnThatAnEditHasNotTouched) {
    const auto edit = [this](std::initializer_list<ZKMidiEventPacket*> events) {
        const ZKRef<ZKList> list = ZKNew<ZKList>();
        for (ZKMidiEventPacket* packet : events)
            list->addObject(packet);
        // The settings have to equal those of the fixture, since other settings would silence the
        // notes by themselves.
        sender->takeEvents(list, {.channel = 0, .usesNextChannel = true, .usesPitchBend = true});
    };
    play(0.4, 100);
    edit({event(0.5, 0x90, 60, 100), event(1, 0x80, 60, 64), event(1, 0x91, 70, 90)});
    EXPECT_THAT(play(0.6, 100), IsEmpty());
    edit({event(0.2, 0x90, 50, 100), event(0.48, 0xE0, 1, 64), event(0.49, 0xE0, 2, 64), event(0.5, 0x90, 62, 100),
          event(0.9, 0x80, 62, 64), event(2, 0x80, 50, 64)});
    // Note 60 is gone from the events and ends, and 62 takes its place. Of the two pitch bends
    // before it only the later one is sent. Note 50 began at beat 0.2, before the playback from
    // 0.4, and stays silent.
    EXPECT_THAT(play(0.8, 100),
                ElementsAre("10000: 8/0 60 64", "10000: 14/0 2 64", "10000: 9/0 62 100", "10050: 8/0 62 64"))
        << "transposed; the other began before the song was started";
    edit({});
    EXPECT_THAT(play(1, 100), IsEmpty());
}

TEST_F(SXMelodyMidiSenderTest, SilencesItsNotesWhenItsSettingsAreOthers) {
    play(0.5, 100);
    // The next buffer follows on without a jump, so it is the new settings that silence the note,
    // on the old channels 0 and 1 and not on 5.
    sender->takeEvents(nullptr, {.channel = 5});
    EXPECT_THAT(play(0.7, 100), ElementsAre("10000: 8/0 60 64", "10000: 14/0 0 64", "10000: 14/1 0 64"));
}

TEST_F(SXMelodyMidiSenderTest, SwitchesEverythingOffWhenTheTransportStops) {
    play(0.44, 100);
    sender->timeManagerDidStopPlaying(timeManager);
    const std::vector<std::string> heard = listener->takeHeard();
    // For each of the two channels used, all 128 notes are switched off and one more message
    // follows. The note was sent for 10030, so its end must not be stamped earlier. A second stop
    // has nothing left to do.
    EXPECT_EQ(heard.size(), 2 * (128 + 1));
    EXPECT_EQ(heard[60], "10030: 8/0 60 0") << "no note that is still on its way comes later";
    sender->timeManagerDidStopPlaying(timeManager);
    EXPECT_THAT(listener->takeHeard(), IsEmpty());
}

TEST_F(SXMelodyMidiSenderTest, LeavesSynthesizersAloneWhileTheSongIsExported) {
    const ZKRef<SXMelody> melody = ZKNew<SXMelody>();
    melody->getMidiOutput()->_setMidiSendPortIdentifier("Synth"_zk);
    sender->takeMelody(melody);
    EXPECT_TRUE(sender->leadsMachines());
    melody->getMidiOutput()->_setMidiSendPortIdentifier(nullptr);
    melody->getMidiOutput()->_setMidiSendInstrumentTrack(ZKNew<ZKAudioMixerTrack>());
    // The melody is handed over again after its output has changed from a port to an instrument
    // track.
    sender->takeMelody(melody);
    EXPECT_FALSE(sender->leadsMachines()) << "which belongs to what is exported";
}

TEST_F(SXMelodyMidiSenderTest, SendsNothingWhileTheSongStandsStill) {
    play(0.4, 10);
    // Note 60 is due exactly at this beat, but a buffer of no length sends nothing. Neither does
    // one at tempo 0, where no beats pass.
    EXPECT_THAT(play(0.5, 0), IsEmpty());
    environment->setTempo(0);
    EXPECT_THAT(play(0.5, 100), IsEmpty());
}

} // namespace
