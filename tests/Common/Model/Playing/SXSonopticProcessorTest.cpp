/*
 * Renders short synthetic recordings through the processor and checks the timing, continuity,
 * level, channels and pitch of what comes out. A test sets up a phrase, plays part of it, often
 * edits its segment, and plays on, so the second call shows how the change is taken over while
 * sound is under way. Joints are judged by the greatest step between neighbouring samples,
 * measured against that of the recording itself. The play settings are shared by all phrases,
 * unlike the segment and the song time.
 */
#include "Common/Model/Playing/SXPitchRecorder.h"
#include "Common/Model/Playing/SXPlaySettings.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "tests/Common/Model/Playing/SampleMeasures.h"
#include "tests/ZKAudio/SampleAllocations.h"

#include <algorithm>
#include <cmath>
#include <gmock/gmock.h>

namespace {

using testing::Each;
using testing::ElementsAre;

class SXSonopticProcessorTest : public testing::Test {
protected:
    // The settings outlive the test that changes them, so they go back to their defaults here.
    // Otherwise a later test would play in another mode than it asks for.
    ~SXSonopticProcessorTest() override { SXPlaySettings::get() = {}; }

    ZKPoolScope pool;
};

TEST_F(SXSonopticProcessorTest, RendersFromTheFrameOnWhereASegmentBegins) {
    SamplePhrase phrase(makeTone(150));
    phrase.getSegment()->change([](SXPlaySegment& segment) {
        segment.activeStart += 600 / 44100.0;
        segment.activeEnd += 600 / 44100.0;
    });
    const std::vector<float> sound = phrase.play(512 + 512)[0];
    EXPECT_THAT(std::vector(sound.begin(), sound.begin() + 600), Each(0));
    // Frame 601 and not 600, because the sound is first heard one frame after its start, as the
    // onsets in the next test show too.
    EXPECT_NE(sound[601], 0);
    // The range belongs to the last buffer, which covers frames 512 to 1023. The segment begins at
    // 600 - 512 = 88 and fills the remaining 424 frames.
    EXPECT_EQ(phrase.getProcessor()->getRenderedRange(), (ZKRange{88, 424}));

    phrase.songTime = 100;
    phrase.play(2 * 512);
    EXPECT_EQ(phrase.getProcessor()->getRenderedRange(), (ZKRange{0, 0}));
}

TEST_F(SXSonopticProcessorTest, LimitsSegmentsToThePlayRangeOfTheLastReset) {
    SamplePhrase phrase(makeTone(150));
    phrase.getTimeManager()->setPlayRange(ZKAudioTimeStamp::createWithSongTime(0.1),
                                          ZKAudioTimeStamp::createWithSongTime(0.2));
    const std::vector<float> sound = phrase.play(44100)[0];
    EXPECT_EQ(findOnset(sound, 0, 0), 4410 + 1);
    // The range ends at 0.2 s, frame 8820, and the sound has 100 frames to fade.
    EXPECT_THAT(std::vector(sound.begin() + 8820 + 100, sound.end()), Each(0));

    phrase.getTimeManager()->setPlayRange(ZKAudioTimeStamp::createWithSongTime(0), nullptr);
    phrase.songTime = 0;
    // The new range counts from this reset on, so it has to be set before. The sound then starts
    // at once instead of at frame 4411.
    phrase.getProcessor()->reset();
    EXPECT_EQ(findOnset(phrase.play(44100)[0], 0, 0), 1);
}

// What a segment sounds like while the song is slow or runs backwards, and while the user wants to hear something else.
TEST_F(SXSonopticProcessorTest, ChoosesAModeThatCanFollowTheSong) {
    const SampleRecording recording = makeTone(150);
    // Plays the same stretch in both modes and compares sample by sample, so equality means that
    // the processor rendered them the same way. The pitch ratio of 1.3 sets modes that follow the
    // melody apart from those that don't, and the start at 1.5 s leaves room to run backwards.
    const auto soundsLike = [&](int32_t playMode, int32_t otherMode, double tempo) {
        std::vector<float> sounds[2];
        for (int32_t i = 0; i < 2; ++i) {
            SamplePhrase phrase(recording, i == 0 ? playMode : otherMode);
            phrase.songTime = 1.5;
            phrase.tempo = tempo;
            phrase.getMelodyValues()->melodyPitchRatio = 1.3f;
            sounds[i] = phrase.play(5000)[0];
        }
        return sounds[0] == sounds[1];
    };
    // Below a tempo of about 0.2, mode 2 gives way to 3 and mode 5 to 6, while mode 4 stays as it
    // is. At 0.21, further down, mode 5 is itself again.
    for (double tempo : {0.19, 0.0, -1.0}) {
        EXPECT_TRUE(soundsLike(2, 3, tempo)) << tempo;
        EXPECT_TRUE(soundsLike(5, 6, tempo)) << tempo;
        EXPECT_FALSE(soundsLike(4, 6, tempo)) << tempo;
    }
    EXPECT_FALSE(soundsLike(5, 6, 0.21));
    SXPlaySettings::get().playsOriginal = true;
    EXPECT_TRUE(soundsLike(5, 2, 1));
    // Taken back first, so that the next result comes from the other setting alone.
    SXPlaySettings::get().playsOriginal = false;
    SXPlaySettings::get().playsDetectedPitch = true;
    EXPECT_TRUE(soundsLike(5, 1, 1));
}

TEST_F(SXSonopticProcessorTest, LetsOneModeFadeIntoTheNext) {
    const SampleRecording recording = makeTone(150);
    const float greatestStep = findGreatestStep(recording.channels[0], {0, 44100});
    for (int32_t playMode : {1, 2, 3, 4, 5, 6})
        for (int32_t nextMode : {1, 2, 3, 4, 5, 6}) {
            SamplePhrase phrase(recording, playMode);
            // The mode changes at frame 5120, so the steps measured from 5000 to 5632 include the
            // last 120 frames of the old mode and the whole buffer of the new one.
            std::vector<float> sound = phrase.play(10 * 512)[0];
            phrase.getSegment()->change([=](SXPlaySegment& segment) { segment.playMode = nextMode; });
            const std::vector<float> next = phrase.play(512)[0];
            sound.insert(sound.end(), next.begin(), next.end());
            EXPECT_LT(findGreatestStep(sound, {5000, 5632}), 1.1f * std::max(greatestStep, 0.1f))
                << playMode << " to " << nextMode;
        }
}

// A loop that is placed twice.
TEST_F(SXSonopticProcessorTest, LetsSoundsThatFollowEachOtherGoOnWithoutATick) {
    SampleRecording recording = makeTone(220);
    // One second of 220 Hz is 220 whole periods, so the end of the recording fits its beginning.
    recording.channels[0].resize(44100);
    const float greatestStep = findGreatestStep(recording.channels[0], {0, 44100});
    for (const int32_t playMode : {2, 3, 4, 5, 6})
        for (const double tempo : {0.88, 1.0, 1.1}) { // so that the recording always ends with a period
            if (playMode == 2 && tempo != 1)
                continue; // the recording ends before its segment, or is cut
            SCOPED_TRACE(testing::Message() << "mode " << playMode << ", tempo " << tempo);
            // The frame where the first sound ends and the second begins: 50113 for a tempo of
            // 0.88, 40090 for 1.1.
            const auto joint = static_cast<int32_t>(44100 / tempo);
            std::vector<float> sound(static_cast<size_t>(joint) + 5000);
            // Each placement is rendered by a phrase of its own and the results are added up, so
            // any tick comes from how the two fades overlap.
            for (const double start : {0, 1}) {
                SamplePhrase phrase(recording, playMode);
                phrase.tempo = tempo;
                phrase.getSegment()->change([=](SXPlaySegment& segment) {
                    // All four times move together, which keeps the length of the segment and of
                    // its fades.
                    segment.activeStart += start;
                    segment.fadeInEnd += start;
                    segment.fadeOutStart += start;
                    segment.activeEnd += start;
                });
                const std::vector<float> part = phrase.play(joint + 5000)[0];
                std::transform(part.begin(), part.end(), sound.begin(), sound.begin(), std::plus<>());
            }
            const double level = getLevel(sound, {joint - 5000, joint - 1000});
            // The integer division gives 200 frames. In mode 3 the pitch goes with the tempo, so
            // 1.1 makes it 181 and 0.88 makes it 227; modes from 4 on keep 200.
            const auto period = static_cast<int32_t>(44100 / 220 / (playMode < 4 ? tempo : 1));
            // Windows of one period, half a period apart, from three periods before the joint to
            // three after it. A dip or bump of more than 1.5 dB in any of them fails.
            for (int32_t frame = joint - 3 * period; frame < joint + 3 * period; frame += period / 2)
                EXPECT_NEAR(getLevel(sound, {frame, frame + period}), level, 1.5) << frame - joint;
            EXPECT_LT(findGreatestStep(sound, {joint - 600, joint + 600}), 1.4f * greatestStep);
        }
}

TEST_F(SXSonopticProcessorTest, LetsDeletedNotesFade) {
    const SampleRecording recording = makeTone(150);
    const float greatestStep = findGreatestStep(recording.channels[0], {0, 44100});
    for (const int32_t playMode : {1, 2, 3, 4, 5, 6})
        for (const bool isWholeSegment : {false, true}) {
            SCOPED_TRACE(testing::Message() << playMode << ' ' << isWholeSegment);
            SamplePhrase phrase(recording, playMode);
            phrase.bufferSize = 64;
            std::vector<float> sound = phrase.play(5000)[0];
            // Holds a reference of its own, so the segment can be added again after the processor
            // has let go of it.
            const ZKRef<SXPlaySegStruct> segment = phrase.getSegment();
            // By now 5000 frames, about 0.113 s, have been played. The edit puts the end at 0.05
            // s, frame 2205, so the sound has to fade from where it is instead of at its end.
            if (isWholeSegment)
                phrase.getProcessor()->removeSegment(segment);
            else // what is left of the segment is over
                segment->change([](SXPlaySegment& next) { next.activeEnd = next.fadeOutStart = 0.05; });
            const std::vector<float> rest = phrase.play(1000)[0];
            sound.insert(sound.end(), rest.begin(), rest.end());
            EXPECT_LT(findGreatestStep(sound, {4900, 6000}), 1.1f * std::max(greatestStep, 0.1f));
            // The fade may take 200 frames, and after that there must be exact silence.
            EXPECT_THAT(std::vector(rest.begin() + 200, rest.end()), Each(0));
            if (!isWholeSegment)
                continue;
            phrase.getProcessor()->addSegment(segment); // the user takes it back
            // Leaves out the frames in which the sound sets in, which would lower the level.
            phrase.play(200);
            EXPECT_NEAR(getLevel(phrase.play(5000)[0], {0, 5000}), getLevel(sound, {0, 5000}), 1);
        }
}

TEST_F(SXSonopticProcessorTest, StaysInTimeOverManyCycles) {
    // The distance of 10 s exceeds the duration, so there is a single pluck at 0.3 s, and one
    // onset in each pass of the cycle.
    const SampleRecording recording = makePlucks(0.3, 10, 1.5);
    for (int32_t playMode : {2, 3, 4, 5, 6}) {
        SamplePhrase phrase(recording, playMode);
        phrase.getTimeManager()->setCycleMode(1);
        phrase.tempo = playMode == 2 ? 1 : 1.1;
        const double cycle = 0.5;
        // Frame 13230 at a tempo of 1, about 12027 at 1.1. Each pass adds 22050 or about 20045
        // frames.
        double expected = 0.3 / phrase.tempo * 44100;
        std::vector<float> sound;
        for (int32_t count = 0; count < 30;) {
            const std::vector<float> next = phrase.play(256)[0];
            sound.insert(sound.end(), next.begin(), next.end());
            if (phrase.songTime < cycle)
                continue;
            // Keeps what the last buffer ran over the end. Setting the time to 0 would lose up to
            // a buffer in each pass, and the expected onsets would drift away.
            phrase.songTime -= cycle;
            EXPECT_NEAR(findOnset(sound, static_cast<int32_t>(expected) - 3000), expected, 200)
                << "mode " << playMode << ", cycle " << count;
            expected += cycle / phrase.tempo * 44100;
            ++count;
        }
    }
}

TEST_F(SXSonopticProcessorTest, NeverAllocatesWhileItRenders) {
    const SampleRecording recording = makePlucks(0, 0.2);
    for (int32_t playMode : {1, 2, 3, 4, 5, 6}) {
        SamplePhrase phrase(recording, playMode);
        std::vector<float> buffer(512);
        float* out[] = {buffer.data()};
        // Comes after the phrase and the buffer, whose own allocations must not count. The loop
        // calls playBuffer() because play() returns new vectors. The tempos 0.1 and -1 also make
        // modes 2 and 5 change over to others while they render.
        const SampleAllocations allocations;
        for (double tempo : {1.0, 0.7, 0.1, -1.0, 1.5}) {
            phrase.tempo = tempo;
            for (int32_t i = 0; i < 20; ++i)
                phrase.playBuffer(out, 512);
        }
        EXPECT_EQ(allocations.getCount(), 0) << playMode;
    }
}

TEST_F(SXSonopticProcessorTest, KeepsVoicesApart) {
    const SampleRecording recording = makePlucks(0, 0.3, 2);
    for (int32_t playMode : {4, 5, 6}) {
        const std::vector<float> alone = SamplePhrase(recording, playMode).play(44100)[0];
        // The first phrase is rendered in pieces, with the second, faster one rendering in
        // between. Anything the two shared would alter some sample, and the comparison with the
        // phrase that played alone is exact.
        SamplePhrase first(recording, playMode);
        SamplePhrase second(recording, playMode);
        second.tempo = 1.7;
        std::vector<float> sound;
        while (sound.size() < alone.size()) {
            const std::vector<float> next =
                first.play(std::min<int32_t>(512, 44100 - static_cast<int32_t>(sound.size())))[0];
            sound.insert(sound.end(), next.begin(), next.end());
            second.play(300);
        }
        EXPECT_EQ(sound, alone) << playMode;
    }
}

TEST_F(SXSonopticProcessorTest, TakesEditsOverWhileItSounds) {
    const SampleRecording recording = makeTone(150);
    for (int32_t playMode : {2, 3, 4, 5, 6}) {
        SamplePhrase phrase(recording, playMode);
        phrase.play(10000);
        // One note in the place of many.
        phrase.getSegment()->change([](SXPlaySegment& segment) {
            // The table scales the sound, so 0.5 throughout means 20 * log10(0.5), about 6 dB less
            // than the recording. The tone is steady, so the level may be compared with another
            // stretch of it.
            segment.segmentTableA = std::make_shared<const std::vector<float>>(segment.segmentTableA->size(), 0.5f);
        });
        // Leaves the passage from the old table to the new one out of the measurement.
        phrase.play(512);
        const std::vector<float> sound = phrase.play(20000)[0];
        EXPECT_NEAR(getLevel(sound, {0, 20000}), getLevel(recording.channels[0], {20000, 40000}) - 6, 0.5) << playMode;
    }
}

TEST_F(SXSonopticProcessorTest, SoundsAsItDidWhileItIsHeld) {
    SamplePhrase phrase(makeTone(150));
    phrase.play(10 * 512);
    {
        // While a hold exists, edits and stop() aren't heard. Holds may be nested; both end with
        // this block, and then the segment falls silent within one buffer.
        const SXSonopticProcessor::Hold hold;
        phrase.getSegment()->change([](SXPlaySegment& segment) { segment.isEnabled = false; });
        phrase.getSegment()->stop();
        const SXSonopticProcessor::Hold inner;
        EXPECT_GT(findGreatestStep(phrase.play(512)[0], {0, 512}), 0);
    }
    phrase.play(512);
    EXPECT_THAT(phrase.play(512)[0], Each(0));
}

TEST_F(SXSonopticProcessorTest, MixesAndSpreadsChannels) {
    SampleRecording recording = makeTone(150);
    recording.channels.push_back(makeTone(225).channels[0]);
    for (int32_t playMode : {2, 3, 4, 5, 6}) {
        SamplePhrase stereo(recording, playMode);
        const SampleChannels apart = stereo.play(30000);
        // The channels carry 150 Hz and 225 Hz, so swapped or mixed channels would differ far more
        // than -30 dB. The first 1000 frames are left out because the sound is still setting in.
        EXPECT_LT(getDifference(recording.channels[0], apart[0], {1000, 30000}), -30) << playMode;
        EXPECT_LT(getDifference(recording.channels[1], apart[1], {1000, 30000}), -30) << playMode;

        SamplePhrase mono(recording, playMode);
        mono.run(ZKAudioMono);
        const std::vector<float> mixed = mono.play(30000)[0];
        // Mono has to be the mean of both channels and not their sum, which would be 6 dB louder.
        std::vector<float> mean = apart[0];
        for (size_t i = 0; i < mean.size(); ++i)
            mean[i] = (mean[i] + apart[1][i]) / 2;
        EXPECT_LT(getDifference(mean, mixed, {1000, 30000}), -30) << playMode;
    }
}

TEST_F(SXSonopticProcessorTest, TakesDownThePitchOfWhatItRenders) {
    for (int32_t playMode : {2, 3, 4, 5, 6}) {
        SamplePhrase phrase(makeTone(150), playMode);
        // Modes from 4 on follow the melody and turn 150 Hz into 225 Hz, a period of 196 frames.
        // Modes 2 and 3 ignore the ratio and keep 294 frames.
        if (playMode > 3)
            phrase.getMelodyValues()->melodyPitchRatio = 1.5f;
        const auto recorder = std::make_shared<SXPitchRecorder>(441, 441);
        phrase.getProcessor()->setPitchRecorder(recorder);
        phrase.play(44100);
        const double pitch = playMode > 3 ? 225 : 150;
        EXPECT_NEAR(recorder->getPeriods()[200], 44100 / pitch, 0.5) << playMode;
        EXPECT_NEAR(recorder->getPitchWeights()[200], 1, 0.01) << playMode;
    }
}

} // namespace
