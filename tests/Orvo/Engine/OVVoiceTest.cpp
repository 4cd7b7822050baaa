/*
 * Renders notes through whole instruments and compares them with a reference that the fixture
 * renders first, either frame by frame or by the greatest step between neighboring samples. The
 * reference has the same program gain as the instruments under test, so that gain cancels out.
 * Many tests repeat a case with several buffer sizes, since starts, fades and loop ends may fall
 * within a buffer, on its edge or across several. Others follow a note through changes of pan,
 * tempo, host position or program, through recording, and through a count of its allocations.
 */
#include "Orvo/Engine/OVVoice.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "SampleInstrument.h"
#include "tests/Common/Model/Playing/SampleMeasures.h"
#include "tests/ZKAudio/SampleAllocations.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class OVVoiceTest : public Test {
protected:
    /// Beats on key 60, and as they sound when nothing moves them.
    OVVoiceTest() : path(recordings.writeBeats("beats.wav", 120)) {
        SampleInstrument instrument = makeInstrument();
        instrument.noteOn(60);
        sound = instrument.playLeft(length);
    }
    // Sets the phrase and gain that the reference has, so a test must start from here if it
    // compares with sound.
    SampleInstrument makeInstrument(int32_t channelCount = 2, int32_t bufferSize = 512) const {
        SampleInstrument instrument(channelCount, bufferSize);
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), 60);
        instrument.getProgram()->setGain(0.3f); // far from the limiter
        return instrument;
    }

    /// By how much a channel is louder than the sound, from the first frame up to the end; they must fit everywhere.
    double findGain(const std::vector<float>& channel, int32_t first = 0, int32_t end = length) const {
        const auto loudest = std::max_element(sound.begin() + first, sound.begin() + end) - sound.begin();
        const double gain = channel[static_cast<size_t>(loudest)] / sound[static_cast<size_t>(loudest)];
        for (auto frame = static_cast<size_t>(first); frame < static_cast<size_t>(end); ++frame)
            if (std::abs(channel[frame] - gain * sound[frame]) > 1e-4) {
                // Does not stop the test, so the gain is still returned and compared; the break
                // keeps it to one message per channel.
                ADD_FAILURE() << "another gain at frame " << frame;
                break;
            }
        return gain;
    }

    /// For eight beats, and up to the middle of a period.
    ZKFilePath* writeTone(size_t fadeLength = 1) const {
        // The tone lasts 8 * 0.5 = 4 s and 4 * 221.7 = 886.8 periods, so going back to its start
        // meets another phase.
        constexpr double beat = 0.5, frequency = 221.7;
        std::vector<float> tone(static_cast<size_t>(8 * beat * SampleRecordings::sampleRate));
        for (size_t frame = 0; frame < tone.size(); ++frame)
            tone[frame] = static_cast<float>(0.6 * std::sin(2 * std::numbers::pi * frequency *
                                                            static_cast<double>(frame) / SampleRecordings::sampleRate));
        // Counts from the last sample: a length of 220 multiplies it by 1/220, the one before by
        // 2/220. The default of 1 multiplies by 1/1 and leaves the hard end.
        for (size_t rest = 0; rest < fadeLength; ++rest)
            tone[tone.size() - 1 - rest] *= static_cast<float>(rest + 1) / static_cast<float>(fadeLength);
        // The fade is part of the name, so a test can have both tones at once.
        return recordings.writeSound("tone " + std::to_string(fadeLength) + ".wav", tone);
    }

    static constexpr int32_t length = 4096;
    // The path is made by recordings and belongs to the pool's scope, so both are declared before
    // it.
    ZKPoolScope pool;
    SampleBeats recordings;
    ZKFilePath* path;
    std::vector<float> sound;
};

TEST_F(OVVoiceTest, IsAsLoudAsVelocityKeyAndParametersSay) {
    using Target = OVParameterMapping::Target;
    struct Route {
        Target target;
        float value;
        // The default range includes key 60, which the test plays; a row narrows it to test the
        // ends.
        int32_t minKey = 36, maxKey = 72;
    };
    const struct {
        int32_t velocity;
        float gain, pan;
        std::vector<Route> routes;
        // Gains relative to the reference. Pan lowers the far side alone: gain 0.5 with pan 0.5
        // gives 0.5 * (1 - 0.5) = 0.25 left and 0.5 right. Routed gains multiply, as in 1.5 * 0.5
        // * 0.5 = 0.375. A routed pan adds: 0.25 takes 0.5 back to the middle, and 1 pushes it to
        // the right end, where it is clamped. In the last row the ranges that end at 59 and begin
        // at 61 must not count.
        double left, right;
    } cases[] = {
        {64, 1, 0, {}, 64 / 127.0, 64 / 127.0},
        {127, 0.5f, 0.5f, {}, 0.25, 0.5},
        {127, 1, -1, {}, 1, 0},
        {127, 1, -0.25f, {}, 1, 0.75},
        {127, 1.5f, 0, {{Target::Gain, 1}}, 1.5, 1.5},
        {127, 1.5f, 0, {{Target::Gain, 0.5f}, {Target::Gain, 0.5f}}, 0.375, 0.375},
        {127, 5, 0, {}, 2, 2}, // at most
        {127, 1, 0.5f, {{Target::Pan, 0.25f}}, 1, 1},
        {127, 1, 0.5f, {{Target::Pan, 1}}, 0, 1},
        {127,
         1,
         0,
         {{Target::Gain, 0.5f, 60, 60}, {Target::Gain, 0.1f, 61, 72}, {Target::Gain, 0.1f, 36, 59}},
         0.5,
         0.5},
    };
    for (const auto& [velocity, gain, pan, routes, left, right] : cases) {
        SCOPED_TRACE(Message() << velocity << ' ' << gain << ' ' << pan << ' ' << left);
        SampleInstrument instrument = makeInstrument();
        for (size_t index = 0; index < routes.size(); ++index) {
            // Mapping and parameter share an index: the value set below for that index moves the
            // target chosen here.
            auto* mapping = instrument.getProgram()->getParameterMappings()->getObjectAtIndex<OVParameterMapping>(
                static_cast<int32_t>(index));
            mapping->setTarget(routes[index].target);
            mapping->setMinKey(routes[index].minKey);
            mapping->setMaxKey(routes[index].maxKey);
            instrument->setParameterValue(routes[index].value, static_cast<int32_t>(index));
        }
        instrument.getKeyMapping(60)->setGain(gain);
        instrument.getKeyMapping(60)->setPan(pan);
        instrument.noteOn(60, velocity);
        const SampleSound played = instrument.play(length);
        EXPECT_NEAR(findGain(played[0]), left, 1e-5);
        EXPECT_NEAR(findGain(played[1]), right, 1e-5);
    }
}

TEST_F(OVVoiceTest, FollowsEachChangeWithoutAStep) {
    for (const int32_t bufferSize : {64, 512, 4096}) {
        SCOPED_TRACE(bufferSize);
        SampleInstrument instrument = makeInstrument(2, bufferSize);
        // Both instruments get the same notes and buffers, so any difference between them comes
        // from the pan.
        SampleInstrument steady = makeInstrument(2, bufferSize);
        for (SampleInstrument* each : {&instrument, &steady}) {
            each->noteOn(60);
            each->play(512);
        }
        instrument.getKeyMapping(60)->setPan(0.5f);
        const std::vector<float> moved = instrument.playLeft(600);
        const std::vector<float> still = steady.playLeft(600);
        // Looks for the loudest sample within ten frames, because the quotient of two samples near
        // zero says nothing. The smallest frame asked for is 20, so the unsigned subtraction does
        // not wrap.
        const auto getGain = [&](size_t frame) {
            size_t loud = frame; // near it
            for (size_t other = frame - 10; other < frame + 10; ++other)
                if (std::abs(still[other]) > std::abs(still[loud]))
                    loud = other;
            return std::pair(moved[loud] / still[loud], static_cast<double>(loud));
        };
        for (const size_t frame : {20, 150, 300, 430}) {
            const auto [gain, place] = getGain(frame);
            // The left side goes from 1 to 0.5 in a straight line over 441 frames, 10 ms at 44100.
            // At frame 150 that is 1 - 0.5 * 150 / 441 = 0.83, whatever the buffer size.
            EXPECT_NEAR(gain, 1 - 0.5 * place / 441, 1e-4);
        }
        // From here the ramp is over, and the new gain has to hold without a remainder.
        for (size_t frame = 441; frame < 600; ++frame)
            ASSERT_FLOAT_EQ(moved[frame], still[frame] * 0.5f) << frame;
    }
}

TEST_F(OVVoiceTest, BeginsAndEndsAtItsFrames) {
    const struct {
        int32_t bufferSize, start, end;
    } cases[] = {
        {512, 0, 1024},   // at the beginning of a buffer
        {512, 100, 700},  // within one
        {512, 0, 1023},   // the fade is left for the next buffer
        {10, 0, 1024},    // or for several
        {2048, 100, 200}, // both in one buffer
        {4096, 0, 4000},  // longer than what is rendered at once
    };
    constexpr int32_t fadeLength = 64;
    for (const auto& [bufferSize, start, end] : cases) {
        SCOPED_TRACE(Message() << bufferSize << ' ' << start << ' ' << end);
        SampleInstrument instrument = makeInstrument(2, bufferSize);
        instrument.noteOn(60, 127, start);
        instrument.noteOff(60, end);
        const std::vector<float> played = instrument.playLeft(length);
        for (int32_t frame = 0; frame < length; ++frame) {
            // Full up to the release frame, then a straight line: half at end + 32 and nothing
            // from end + 64 on. With an end of 1023 and buffers of 512, one frame of the fade
            // falls into the second buffer and the rest into the third.
            const double fade = std::clamp((end + fadeLength - frame) / double(fadeLength), 0.0, 1.0);
            const double expected = frame < start ? 0 : sound[static_cast<size_t>(frame - start)] * fade;
            ASSERT_NEAR(played[static_cast<size_t>(frame)], expected, 1e-6) << frame;
        }
    }
}

TEST_F(OVVoiceTest, DoesNotBeginALoopAnewThatIsLetGoAtItsEnd) {
    for (const int32_t bufferSize : {32, 512, 4096})
        for (const double tempo : {90.0, 120.0, 137.0}) {
            SCOPED_TRACE(Message() << bufferSize << ' ' << tempo);
            SampleInstrument instrument = makeInstrument(2, bufferSize);
            instrument.setTempo(tempo);
            // The recording has eight beats. At 120 they last 4 s or 176400 frames; at 137 the
            // result is not whole and is cut off, so the release comes a fraction before the true
            // loop end.
            const auto end = static_cast<int32_t>(8 * 60 / tempo * SampleRecordings::sampleRate);
            instrument.noteOn(60, 127, 10);
            instrument.noteOff(60, end + 10);
            const std::vector<float> played = instrument.playLeft(end + length);
            // The last beat has died away by now, so anything louder is the first beat of a new
            // round.
            EXPECT_THAT(std::vector(played.begin() + end, played.end()), Each(FloatNear(0, 1e-3f)));
        }
}

TEST_F(OVVoiceTest, FadesFromTheMiddleOfASoundAtTheEndOfALoop) {
    constexpr int32_t end = 44100 + 250; // the beat there is at its loudest
    // 44350 / 50 = 887 divides evenly, so a note from frame 0 reaches the loop end exactly at a
    // buffer's edge, and one from frame 100 within a buffer.
    constexpr int32_t bufferSize = end / 50;
    for (const int32_t firstFrame : {0, 100}) { // the loop ends with a buffer, or within one
        SampleInstrument instrument = makeInstrument(2, bufferSize);
        instrument.getKeyMapping(60)->setLoopStartTime(0);
        instrument.getKeyMapping(60)->setLoopEndTime(end / 44100.0);
        instrument.noteOn(60, 127, firstFrame);
        // Released at the very frame where the loop ends. The fade then needs sound from beyond
        // the loop, and neither a cut nor the loop's first beat may come instead.
        instrument.noteOff(60, end + firstFrame);
        const std::vector<float> played = instrument.playLeft(end + length);
        float greatestStep = 0;
        // The range covers the fade for both first frames, which end at end + 64 and end + 164.
        for (size_t frame = end - 100; frame < end + 300; ++frame)
            greatestStep = std::max(greatestStep, std::abs(played[frame + 1] - played[frame]));
        EXPECT_LT(greatestStep, 0.02f) << firstFrame;
        EXPECT_THAT(std::vector(played.begin() + end + firstFrame + 64, played.end()), Each(0));
    }
}

TEST_F(OVVoiceTest, BeginsNoSoundWhenItIsLetGoOnABeat) {
    constexpr int32_t start = 10;
    for (const int32_t bufferSize : {100, 512, 4096})
        for (const double tempo : {97.0, 120.0, 137.0})
            for (const int32_t beat : {1, 2, 7}) {
                SCOPED_TRACE(Message() << bufferSize << ' ' << tempo << ' ' << beat);
                SampleInstrument instrument = makeInstrument(2, bufferSize);
                instrument.setTempo(tempo);
                // The release falls on a beat, where the next one is about to sound: at 120 and
                // beat 1, frame 22050 after the start. Its attack must not slip into the fade.
                const auto end = static_cast<int32_t>(beat * 60 / tempo * SampleRecordings::sampleRate);
                instrument.noteOn(60, 127, start);
                instrument.noteOff(60, end + start);
                const std::vector<float> played = instrument.playLeft(end + length);
                // Begins 110 frames before the release, where the former beat has already died
                // away.
                EXPECT_THAT(std::vector(played.begin() + end - 100, played.end()), Each(FloatNear(0, 1e-3f)));
            }
}

TEST_F(OVVoiceTest, FadesATonePastItsOwnBeatsAsItIs) {
    // Each beat of the recording has another tone, without a pause between them.
    std::vector<float> tones(4 * SampleRecordings::sampleRate);
    double phase = 0;
    for (size_t frame = 0; frame < tones.size(); ++frame) {
        // Beats of 22050 frames alternate between 165 and 55 Hz. The phase is summed up instead of
        // computed from the time, so the wave has no jump where the frequency changes.
        phase += (frame / 22050 % 2 ? 55 : 165) * 2 * std::numbers::pi / SampleRecordings::sampleRate;
        tones[frame] =
            static_cast<float>(0.3 * std::sin(phase) + 0.2 * std::sin(2 * phase) + 0.1 * std::sin(3 * phase));
    }
    ZKFilePath* tonesPath = recordings.writeSound("tones.wav", tones);
    const auto play = [&](int32_t end) {
        SampleInstrument instrument;
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(tonesPath), 60);
        instrument.noteOn(60);
        instrument.noteOff(60, end);
        return instrument.playLeft(100'000);
    };
    // Held as long as it is rendered, this note shows how the recording goes on past each release.
    const std::vector<float> held = play(100'000);
    // Releases on a beat, within one, and shortly after one.
    for (const int32_t end : {22050, 44100, 50'000, 66150, 66300}) {
        const std::vector<float> played = play(end);
        for (int32_t frame = 0; frame < end + 100; ++frame) {
            // The fade has to take the held sound as it is, the next beat's tone included, rather
            // than stretch or repeat the former tone.
            const float fade = std::clamp(static_cast<float>(end + 64 - frame) / 64, 0.0f, 1.0f);
            ASSERT_NEAR(played[static_cast<size_t>(frame)], held[static_cast<size_t>(frame)] * fade, 1e-6) << end;
        }
    }
}

TEST_F(OVVoiceTest, GoesRoundWithoutATick) {
    // A loop that fills its file but ends within a period, a part of a note that is held, and a loop whose end was
    // faded out, as many programs do.
    ZKFilePath *const tone = writeTone(), *const fadedTone = writeTone(220);
    for (const auto& [tonePath, start] : {std::pair(tone, 0.0), {tone, 2.1013}, {fadedTone, 0}})
        for (const int32_t bufferSize : {256, 512})
            for (const double tempo : {90, 100, 110, 120, 137}) {
                SCOPED_TRACE(Message() << (tonePath == fadedTone ? "faded " : "") << start << ' ' << bufferSize << ' '
                                       << tempo);
                SampleInstrument instrument(2, bufferSize);
                // Phrase and host get the same tempo.
                instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(tonePath, tempo), 60);
                instrument.getProgram()->setGain(0.5f);
                instrument.getKeyMapping(60)->setLoopStartTime(start);
                instrument.setTempo(tempo);
                instrument.noteOn(60);
                // Renders 20 beats. At 120 this is 600 / 120 * 2 = 10 s, more than two rounds of
                // the 4 s tone.
                const std::vector<float> played = instrument.playLeft(static_cast<int32_t>(600 / tempo * 2 * 44100));
                // Measured in the first second, before the loop turns for the first time; the
                // first 1000 frames are left out because the note begins there.
                const float ownStep = findGreatestStep(played, {1000, 44100});
                // The old round fades under the new one, which may have the opposite phase.
                EXPECT_LT(findGreatestStep(played, {1000, static_cast<int32_t>(played.size())}), 1.6f * ownStep);
            }
}

TEST_F(OVVoiceTest, ReturnsToTheBeatOfTheHostWithoutATick) {
    ZKFilePath* tonePath = writeTone();
    for (const double jump : {0.37, 0.5, 9.34}) {
        SampleInstrument instrument;
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(tonePath), 60);
        instrument.getProgram()->setGain(0.5f);
        instrument.setTempo(120);
        instrument->getTimeEnvironment()->setPlaying(true);
        // One object is kept and its beat is moved before each buffer, as a host reports its
        // position.
        const ZKRef<ZKAudioTimeStamp> timeStamp = ZKNew<ZKAudioTimeStamp>();
        instrument->setTimeStamp(timeStamp);
        instrument.noteOn(60);
        std::vector<float> played;
        while (played.size() < 100'000) {
            const double beat = static_cast<double>(played.size()) / SampleRecordings::sampleRate * 2;
            // The host leaps once, at the first buffer that starts at or after frame 50000, and
            // runs on evenly from there. The fractions put the note at another place within a
            // beat; 9.34 leaps over more than a whole round of eight beats too.
            timeStamp->setBeat(played.size() < 50'000 ? beat : beat + jump);
            const std::vector<float> buffer = instrument.playLeft(512);
            played.insert(played.end(), buffer.begin(), buffer.end());
        }
        // The limit comes from the first 44100 frames, which lie before the leap.
        EXPECT_LT(findGreatestStep(played, {1000, 100'000}), 1.6f * findGreatestStep(played, {1000, 44100})) << jump;
    }
}

TEST_F(OVVoiceTest, GoesToThePairOfOutputsThatTheKeyAsksFor) {
    const struct {
        // A pair has to fit whole: of 16 channels 14 still works, while 15 would need a 17th and
        // goes to the first pair. Negative and extreme numbers go there too, the largest because
        // asked + 1 would overflow.
        int32_t channelCount, asked, first;
    } cases[] = {{16, 0, 0},  {16, 2, 2}, {16, 14, 14}, {16, 15, 0},       {16, 99, 0},
                 {16, -1, 0}, {2, 2, 0},  {1, 4, 0},    {2, INT32_MAX, 0}, {16, INT32_MIN, 0}};
    for (const auto& [channelCount, asked, first] : cases) {
        SCOPED_TRACE(Message() << channelCount << ' ' << asked);
        SampleInstrument instrument = makeInstrument(channelCount);
        instrument.getKeyMapping(60)->setOutputChannel(asked);
        if (channelCount == 1)
            instrument.getKeyMapping(60)->setPan(0.5f); // there are no sides
        instrument.noteOn(60);
        const SampleSound played = instrument.play(length);
        // The pair has exactly the gain 1 and the other channels 0, to which the comparison
        // converts. A single channel passes for the first alone and must not be lowered by the
        // pan.
        for (int32_t channel = 0; channel < channelCount; ++channel)
            EXPECT_EQ(findGain(played[static_cast<size_t>(channel)]), channel == first || channel == first + 1);
    }
}

TEST_F(OVVoiceTest, RecordsWhatTheKeyPlays) {
    SampleInstrument instrument = makeInstrument();
    ZKFilePath* recordingPath = recordings.pathOf("recording.wav");
    ZKSoundFile* file =
        ZKSoundFile::soundFileForWriting(recordingPath, ZKSoundFileWAVE, ZKAudioStereo, 44100, ZKAudioInt24);
    file->openWriteBuffers(512, 10);
    OVKeyMapping* mapping = instrument.getKeyMapping(60);
    // This note is sounding when the recording is requested and must stay out of the file; the
    // editor's note below is the one to record.
    instrument.noteOn(60);
    instrument.play(300);
    mapping->setRecordingFile(file);
    mapping->setSamplesToRecord(1000);
    instrument.play(100); // the end of what was played before
    instrument->sendEditorNote(60, 127);
    instrument.play(length);
    EXPECT_EQ(mapping->getSamplesToRecord(), 0);
    // The key lets go of the file before it is closed, so no later buffer writes to it.
    mapping->setRecordingFile(nullptr);
    file->closeWriteBuffers();
    file->close();

    const ZKRef<ZKSoundFile> recorded = ZKSoundFile::soundFileWithPath(recordingPath);
    // Far more than 1000 frames were played since, so the recording stops by its count and not
    // with the note.
    ASSERT_EQ(recorded->getSampleCount(), 1000);
    std::vector<float> samples(1000);
    recorded->getSamplesOfChannelForRange(samples.data(), 0, 0, 1000);
    // The file holds the key's sound before the program gain of 0.3, whereas the reference was
    // rendered after it.
    for (size_t frame = 0; frame < samples.size(); ++frame)
        ASSERT_NEAR(samples[frame] * 0.3f, sound[frame], 1e-6);
}

TEST_F(OVVoiceTest, RecordsOneNoteWhateverTheSongPlaysMeanwhile) {
    constexpr int32_t frames = 30000; // more than a beat
    // The same note without song or tempo change, as the recorded one has to sound.
    SampleInstrument alone = makeInstrument();
    alone.noteOn(60);
    const std::vector<float> expected = alone.playLeft(frames);

    SampleInstrument instrument = makeInstrument();
    OVKeyMapping* mapping = instrument.getKeyMapping(60);
    mapping->setSamplesToRecord(frames);
    instrument->sendEditorNote(60, 127);
    // The song's notes share the recorded key and come with a lower velocity; neither they nor the
    // release at 9000 may be heard.
    for (const int32_t frame : {5000, 12000})
        instrument.noteOn(60, 60, frame);
    instrument.noteOff(60, 9000);
    std::vector<float> played = instrument.playLeft(10240);
    // A change of tempo would stretch an ordinary note from here on, but the recorded one keeps
    // the tempo it began with.
    instrument.setTempo(70);
    for (const float sample : instrument.playLeft(frames - 10240))
        played.push_back(sample);
    for (size_t frame = 0; frame < expected.size(); ++frame)
        ASSERT_NEAR(played[frame], expected[frame], 1e-4) << frame;

    // Where notes replace each other, the next one does not go on with the file.
    mapping->setSamplesToRecord(0);
    instrument.noteOff(60);
    instrument.getProgram()->setVoiceMode(OVProgram::Solo);
    instrument->applyVoiceMode();
    instrument.play(1000);
    mapping->setSamplesToRecord(frames);
    instrument->sendEditorNote(60, 127);
    instrument.play(1000);
    // The count is not lowered along the way: after 1000 of 30000 frames it still reads 30000.
    EXPECT_EQ(mapping->getSamplesToRecord(), frames);
    instrument.noteOn(60);
    instrument.play(1000);
    // The song's note has replaced the recorded one, which ends the recording early and takes the
    // count to 0.
    EXPECT_EQ(mapping->getSamplesToRecord(), 0);
}

TEST_F(OVVoiceTest, PlaysTheSongAsEverWhileAKeyWaitsToBeRecorded) {
    const auto play = [this](int32_t framesToRecord) {
        SampleInstrument instrument = makeInstrument();
        instrument.getKeyMapping(60)->setSamplesToRecord(framesToRecord);
        instrument.noteOn(60);
        instrument.noteOff(60, 9000);      // which a recorded note would not hear
        return instrument.playLeft(30000); // more than a beat
    };
    // Compares exactly: a pending count must wait for the editor's note and leave one from the
    // song unchanged, its release included.
    EXPECT_TRUE(play(1000) == play(0));
}

TEST_F(OVVoiceTest, KeepsANoteAsItIsWhenAnotherProgramComes) {
    using Target = OVParameterMapping::Target;
    // Gives the mappings, from the first on, the targets in the order listed and sets the
    // parameter of the same index to one value.
    const auto setMovement = [](SampleInstrument& instrument, std::initializer_list<Target> targets, float value) {
        int32_t index = 0;
        for (const Target target : targets) {
            instrument.getProgram()->getParameterMappings()->getObjectAtIndex<OVParameterMapping>(index)->setTarget(
                target);
            instrument->setParameterValue(value, index++);
        }
    };
    SampleInstrument other = makeInstrument();
    // The same targets as below, but in another order and with another value, so a note that
    // followed the new program would change in pitch, formant, gain and pan at once.
    setMovement(other, {Target::Pitch, Target::Gain, Target::Formant, Target::Pan}, 0.9f);
    other.getProgram()->setAutosyncTempo(false);
    other->setHostTempo(90);
    const ZKRef<ZKData> otherProgram = other->getParameterState();
    const auto play = [&](bool isReplaced) {
        SampleInstrument instrument = makeInstrument();
        setMovement(instrument, {Target::Gain, Target::Pan, Target::Pitch, Target::Formant}, 0.4f);
        instrument.noteOn(60);
        instrument.play(1024);
        if (isReplaced) {
            // Comes after 1024 frames, in the middle of the note, which has to go on with the
            // movement and tempo it started with.
            instrument->setParameterState(otherProgram);
            instrument.getProgram()->setGain(0.3f);
        }
        return instrument.play(44100);
    };
    EXPECT_TRUE(play(true) == play(false));
}

TEST_F(OVVoiceTest, NeitherAllocatesNorFreesWhileItSounds) {
    // Sounds the same phrase offline beforehand and stays alive, so the instrument under test does
    // not have to prepare everything on its own audio thread.
    SampleInstrument offline = makeInstrument(); // on another track, which has time
    offline->setOffline(true);
    offline.noteOn(60);
    offline.play(length);
    SampleInstrument instrument = makeInstrument();
    // Events and buffers are made before the counting starts, so that just the rendering itself is
    // measured.
    const ZKRef<ZKList> events = ZKNew<ZKList>();
    const auto add = [&](int32_t status, int32_t key, int32_t frame) {
        events->addObject(ZKAudioProcessorEvent::createWithMidiEvent(
            ZKMidiEvent::createWithBytes(static_cast<uint8_t>(status), static_cast<uint8_t>(key), 100), frame));
    };
    // 0x90 starts a note and 0x80 ends it. Key 60 is struck, let go and struck again within one
    // buffer, so a fading and a starting note overlap; key 61 has been given no phrase.
    add(0x90, 60, 10);
    add(0x80, 60, 200);
    add(0x90, 60, 300);
    add(0x90, 61, 310);
    SampleSound buffers(2, std::vector<float>(512));
    float* out[] = {buffers[0].data(), buffers[1].data()};
    instrument->setCurrentEventList(events);
    instrument.setTempo(99);
    // Counts from its construction on, so nothing that needs memory may move below this line.
    const SampleAllocations allocations;
    for (int32_t buffer = 0; buffer < 400; ++buffer) {
        instrument->process(nullptr, out, 512);
        // A new tempo for each buffer, from 99 up to 498, makes the playing voice adapt its speed
        // throughout.
        instrument.setTempo(99 + buffer);
    }
    EXPECT_EQ(allocations.getCount(), 0);
    // The events were declared after the instrument and are released before it, so the instrument
    // lets go of them here.
    instrument->setCurrentEventList(nullptr);
}

} // namespace
