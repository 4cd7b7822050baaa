/*
 * Plays notes through SampleInstrument and compares the rendered samples, and which voice holds
 * which note, with values worked out by soundOf() or by hand. The tests of whole sounds list their
 * notes in a table; expectSound() cuts it into events buffer by buffer and compares the output
 * with soundOf(). Most other tests call play(), which renders one buffer of 64 frames into left
 * and right, and then look at single frames and voices. The fixture stops the instrument that a
 * test leaves behind.
 */
#include "SampleInstrument.h"
#include "tests/ZKAudio/SampleAllocations.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

struct Note {
    int32_t key;
    int32_t velocity;
    int32_t start;
    int32_t end;
    // The default lies far beyond the 1000 frames that expectSound() renders, so the last fade
    // does not begin.
    int32_t taken = 10000; ///< when another note takes the voice
};

// What the notes sound like, worked out without voices and buffers.
std::vector<float> soundOf(const std::vector<Note>& notes, int32_t length) {
    std::vector<float> sound(static_cast<size_t>(length));
    for (const Note& note : notes) {
        // A voice taken in the frame its note starts has not sounded yet, so the note adds
        // nothing, not even a last fade.
        if (note.taken == note.start)
            continue;
        for (int32_t i = note.start; i < length && i < note.end + SampleVoice::fadeLength; ++i) {
            // Full up to the note's end, then one step less with each frame. With a fade of 16
            // frames, as the numbers in later tests have it, 3 of 16 are left at end + 13.
            const int32_t fade = SampleVoice::fadeLength - std::max(0, i - note.end);
            // Taking the voice lays a second fade of 64 frames over the first: 64 at the frame it
            // is taken, 32 at taken + 32, and 0 from taken + 64 on.
            const int32_t lastFade = std::clamp(64 - (i - note.taken), 0, 64);
            // Multiplying whole numbers and dividing once by a power of two (128 * 16 * 64) keeps
            // each value exact in a float, so expectSound() can compare without a tolerance.
            sound[static_cast<size_t>(i)] +=
                static_cast<float>(note.velocity * fade * lastFade) / (128 * SampleVoice::fadeLength * 64);
        }
    }
    return sound;
}

class ZKPolyMidiInstrumentTest : public Test {
protected:
    ~ZKPolyMidiInstrumentTest() override {
        // Null in a test that makes no instrument, such as the one about tuning.
        if (instrument)
            instrument->stop();
    }

    static ZKAudioProcessorEvent* on(int32_t note, int32_t velocity = 64, int32_t offset = 0) {
        return ZKAudioProcessorEvent::createWithMidiEvent(ZKMidiEvent::createNoteOn(0, note, velocity), offset);
    }
    static ZKAudioProcessorEvent* off(int32_t note, int32_t offset = 0) {
        return ZKAudioProcessorEvent::createWithMidiEvent(ZKMidiEvent::createNoteOff(0, note, 30), offset);
    }

    // The notes' events that fall between two frames, in their order.
    static ZKList* eventsOf(const std::vector<Note>& notes, int32_t from, int32_t to) {
        ZKList* events = ZKNew<ZKList>().autorelease();
        for (int32_t frame = from; frame < to; ++frame) {
            // Events of one frame follow the order of the table. Where key 67 ends and starts
            // again at frame 101, the earlier note stands first, so its note-off comes before the
            // new note-on; the other way round it would release the new note.
            for (const Note& note : notes) {
                if (note.end == frame)
                    events->addObject(off(note.key, frame - from));
                if (note.start == frame)
                    events->addObject(on(note.key, note.velocity, frame - from));
            }
        }
        return events;
    }

    // Plays the notes in buffers of several sizes.
    void expectSound(const std::vector<Note>& notes, int32_t voiceLimit) {
        constexpr int32_t length = 1000;
        const std::vector<float> expected = soundOf(notes, length);
        for (const bool usesVoiceBuffers : {false, true}) {
            for (const int32_t bufferSize : {1, 7, 64, 512, 1000}) {
                instrument = SampleInstrument::newRunning(bufferSize, usesVoiceBuffers);
                instrument->_voiceLimit = voiceLimit;
                // Filled with 9, so that a frame which render() skips or adds to differs from the
                // expected sound.
                std::vector<float> sound[2] = {std::vector<float>(length, 9), std::vector<float>(length, 9)};
                for (int32_t start = 0; start < length; start += bufferSize) {
                    // The last buffer is shorter where the size does not divide the length: with
                    // 7, the one that starts at frame 994 has 6 frames.
                    const int32_t frames = std::min(bufferSize, length - start);
                    float* out[] = {sound[0].data() + start, sound[1].data() + start};
                    instrument->render(eventsOf(notes, start, start + frames), out, frames);
                }
                EXPECT_EQ(sound[0], expected) << bufferSize;
                EXPECT_EQ(sound[1], expected) << bufferSize;
                instrument->stop();
            }
        }
    }

    // Plays a buffer.
    void play(const std::vector<ZKAudioProcessorEvent*>& events) {
        ZKList* list = ZKNew<ZKList>().autorelease();
        for (ZKAudioProcessorEvent* event : events)
            list->addObject(event);
        instrument->render(list, output, 64);
    }
    void playNotes(int32_t first, int32_t last) {
        // One buffer for each note, so the notes differ in age and the lowest is the oldest.
        for (int32_t note = first; note <= last; ++note)
            play({on(note)});
    }

    ZKPoolScope pool;
    ZKRef<SampleInstrument> instrument;
    float left[64];
    float right[64];
    float* output[2] = {left, right};
};

TEST_F(ZKPolyMidiInstrumentTest, SoundsTheSameInBuffersOfEverySize) {
    expectSound({{60, 64, 0, 500},
                 {64, 32, 3, 700},
                 {67, 127, 100, 101},
                 {67, 100, 101, 130},
                 {72, 1, 511, 512},
                 {60, 90, 505, 2000},
                 {48, 77, 700, 999},
                 {50, 11, 640, 704}},
                32);
}

TEST_F(ZKPolyMidiInstrumentTest, LetsNotesSoundAndFadeWhenTheirVoicesAreTaken) {
    constexpr int32_t never = 2000;
    // With two voices, 64 takes the voice of 62, which is fading, and not that of the older 60. At
    // frame 800, 65 and 67 take the voices of 60 and 64, and 69 takes the one 65 has just got.
    // Then 71 takes over from 67, and 72 from 69, by then the older of the two.
    expectSound({{60, 64, 0, never, 800},
                 {62, 32, 100, 305, 310}, // fades already
                 {64, 96, 310, never, 800},
                 {65, 50, 800, never, 800}, // is not to be heard at all
                 {67, 20, 800, never, 801},
                 {69, 10, 800, never, 990},
                 {71, 5, 801, never},
                 {72, 80, 990, never}},
                2);
}

TEST_F(ZKPolyMidiInstrumentTest, TakesTheOldestVoiceWhenAllAreHeld) {
    instrument = SampleInstrument::newRunning(64);
    playNotes(0, 31);
    EXPECT_EQ(instrument->getFreeVoice(), nullptr);
    EXPECT_EQ(instrument->getLastHeldVoice()->getNote(), 31);
    ZKPolyMidiInstrumentVoice* oldest = instrument->getVoiceWithNote(0);
    play({on(32)});
    EXPECT_EQ(instrument->getVoiceWithNote(0), nullptr);
    // The same voice object goes on with the new note, which makes it the youngest; note 1 is the
    // next to go.
    EXPECT_EQ(instrument->getVoiceWithNote(32), oldest);
    EXPECT_EQ(instrument->getVoiceToSteal()->getNote(), 1);
}

TEST_F(ZKPolyMidiInstrumentTest, TakesAReleasedVoiceBeforeOlderOnesThatAreHeld) {
    instrument = SampleInstrument::newRunning(64);
    playNotes(0, 31);
    // Within one buffer no voice has the time to fade.
    play({off(20), off(9), on(32)});
    // Of the two released voices the one whose note started first is taken, 9 and not 20, although
    // 20 was released before it.
    EXPECT_EQ(instrument->getVoiceWithNote(9), nullptr);
    EXPECT_TRUE(instrument->getVoiceWithNote(0));
    // At frame 0 all fades are still full: the 32 old notes and the new one, each 64 / 128. By
    // frame 63 notes 9 and 20 are gone, which leaves 30 old notes and the new one.
    EXPECT_EQ(left[0], 33 * 0.5f);
    EXPECT_EQ(left[63], 31 * 0.5f);
}

TEST_F(ZKPolyMidiInstrumentTest, ReleasesTheLaterOfTwoEqualNotes) {
    instrument = SampleInstrument::newRunning(64);
    play({on(60, 64), on(60, 32), off(60)});
    // The note of velocity 32 was released at frame 0 and has faded out; what is left is 64 / 128.
    EXPECT_EQ(left[63], 0.5f);
    EXPECT_EQ(instrument->getVoiceWithNote(60)->getVelocity(), 64);
    play({off(61)});
    EXPECT_EQ(left[63], 0.5f);
}

TEST_F(ZKPolyMidiInstrumentTest, ReleasesOneOfSeveralEqualNotesWithEachNoteOff) {
    instrument = SampleInstrument::newRunning(64);
    // The later notes still fade when the next one is released.
    play({on(60, 64), on(60, 32), on(60, 16), off(60, 56), off(60, 60), off(60, 63)});
    // The last release, at frame 63, ends in frame 15 of this buffer, so frame 63 is silent if
    // each note-off found a note of its own.
    play({});
    EXPECT_EQ(left[63], 0);

    // One more than there were notes leaves the last release as it was.
    play({on(60), off(60, 50), off(60, 60)});
    // Frame 63 is 13 frames after the release at 50, which leaves 3 of 16. Had the second note-off
    // started the fade anew at 60, 13 of 16 would be left.
    EXPECT_EQ(left[63], 0.5f * 3 / 16);
}

TEST_F(ZKPolyMidiInstrumentTest, PlaysOnlyAsManyVoicesAsItMay) {
    instrument = SampleInstrument::newRunning(64);
    playNotes(0, 3);
    instrument->_voiceLimit = 2;
    playNotes(10, 12);
    // A taken voice fades for 64 frames and is not quite silent at the end of the buffer in which
    // it was taken. This empty buffer lets it finish, so frame 63 holds full notes: the four from
    // before the limit and two of the three later ones.
    play({});
    // Voices beyond the limit sound on, and can still be released.
    EXPECT_EQ(left[63], 6 * 0.5f);
    play({off(0), off(1), off(2), off(3)});
    EXPECT_EQ(left[63], 2 * 0.5f);
    EXPECT_EQ(instrument->getLastHeldVoice()->getNote(), 12);
}

TEST_F(ZKPolyMidiInstrumentTest, ReleasesAllNotesWhenItIsReset) {
    instrument = SampleInstrument::newRunning(64);
    play({on(60), on(61), off(61, 60)});
    instrument->reset();
    EXPECT_EQ(instrument->getVoiceWithNote(60)->getReleaseVelocity(), 0);
    EXPECT_EQ(instrument->getVoiceWithNote(61)->getReleaseVelocity(), 30);
    play({});
    // The reset releases note 60 at the first frame of the next buffer, where its fade is still
    // full. Note 61 was released 4 frames before that and has 12 of 16 left; the reset has not
    // begun its fade again.
    EXPECT_EQ(left[0], 0.5f + 0.5f * 12 / 16);
    EXPECT_EQ(left[63], 0);
    EXPECT_EQ(instrument->getVoiceWithNote(60), nullptr);
}

TEST_F(ZKPolyMidiInstrumentTest, TouchesNoMemoryWhileItRenders) {
    instrument = SampleInstrument::newRunning(64);
    const ZKRef<ZKList> events = ZKNew<ZKList>();
    // More notes than voices, and every third one released at once, so that starting, releasing
    // and taking voices all happen while allocations are counted.
    for (int32_t note = 0; note < 100; ++note) {
        events->addObject(on(note, 64, note / 2));
        if (note % 3 == 0)
            events->addObject(off(note, note / 2));
    }
    instrument->setCurrentEventList(events);
    // Counting starts after the list is filled and handed over, so it covers the resets and the
    // rendering alone.
    const SampleAllocations allocations;
    for (int32_t buffer = 0; buffer < 3; ++buffer) {
        instrument->reset();
        instrument->render(events, output, 64);
    }
    EXPECT_EQ(allocations.getCount(), 0);
    // Silence would need no memory either, so this makes sure that notes did sound.
    EXPECT_GT(left[63], 0);
}

TEST_F(ZKPolyMidiInstrumentTest, HasNoVoicesBeforeTheyAreMade) {
    instrument = ZKNew<SampleInstrument>();
    instrument->setOutputChannelFormat(ZKAudioStereo);
    instrument->setBufferSize(64);
    instrument->run();
    // Without createVoices() there is nothing to play the note on; the events are passed over and
    // the buffer is cleared. Once the instrument runs, createVoices() throws.
    play({on(60), off(60)});
    EXPECT_THAT(left, Each(0));
    EXPECT_THROW(instrument->createVoices(), ZKException*);
    // The plain instrument does not know what kind of voices to make.
    EXPECT_THROW(ZKNew<ZKPolyMidiInstrument>()->createVoices(), ZKException*);
}

TEST_F(ZKPolyMidiInstrumentTest, TunesItsVoicesEqually) {
    const ZKRef<ZKPolyMidiInstrumentVoice> voice = ZKNew<ZKPolyMidiInstrumentVoice>();
    EXPECT_EQ(voice->getFrequency(), 100);
    // Each semitone is a factor of 2^(1/12) from 440 Hz at note 69: note 57 is 12 lower and has
    // half of it, note 60 is 9 lower and has 440 * 2^(-9/12) = 261.6256.
    for (const auto& [note, hertz] : {std::pair(69, 440.0), {57, 220.0}, {60, 261.6256}, {0, 8.1758}}) {
        voice->startNote(note, 100, 0);
        EXPECT_NEAR(voice->getFrequency(), hertz, 0.0001);
    }
}

TEST_F(ZKPolyMidiInstrumentTest, RunsItsVoicesWithItsOwnSettings) {
    instrument = SampleInstrument::newRunning(64);
    ZKPolyMidiInstrumentVoice* voice = instrument->getFreeVoice();
    EXPECT_EQ(voice->getInstrument(), instrument);
    EXPECT_EQ(voice->getSampleRate(), 48000);
    EXPECT_TRUE(voice->isRunning());
    EXPECT_TRUE(voice->getVoiceBuffers());
    // The voice is already prepared by its running instrument, and a second time is refused.
    // Stopping the instrument stops the voice and takes its buffers away.
    EXPECT_THROW(voice->prepare(), ZKException*);
    instrument->stop();
    EXPECT_FALSE(voice->isRunning());
    EXPECT_FALSE(voice->getVoiceBuffers());
}

} // namespace
