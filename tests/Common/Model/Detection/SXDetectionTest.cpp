/*
 * Renders sounds whose notes or hits are known, runs the whole detection on them and compares note
 * starts, pitches and the percussive and polyphonic flags with what was rendered. Start times pass
 * through chooseNoteStarts first, because the raw result holds candidates for several separation
 * modes. Curves have one value per frame, so a time is multiplied by the frame rate to find its
 * index. The later tests feed in extreme input, for which only the bounds of the result are known.
 */
#include "Common/Model/Detection/SXDetection.h"
#include "Common/Model/Detection/SXNoteStarts.h"
#include "SampleTones.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gmock/gmock.h>

#include <random>

using namespace testing;

namespace {

// Separations and onsets are both candidates; the mode decides which of them become starts. The
// times keep the order in which they were chosen.
std::vector<double> getStartTimes(const SXDetectionResult& result, SXNoteSeparationMode mode, double duration) {
    const SXSeparations starts =
        chooseNoteStarts(result.separations, result.onsets, mode, SXSeparationThresholds(1), duration);
    std::vector<double> times;
    for (const ZKRef<SXRawNoteSeparation>& start : starts)
        times.push_back(start->getTime());
    return times;
}

/// Of the first second.
void expectSaneResult(std::vector<float> samples, double sampleRate) {
    // Never lengthens the sound: at 384000 Hz, 44100 samples remain 0.11 s, while at 100 Hz only
    // the first 100 are used.
    samples.resize(std::min(samples.size(), static_cast<size_t>(sampleRate)));
    SCOPED_TRACE(sampleRate);
    const double duration = static_cast<double>(samples.size()) / sampleRate;
    const auto frameCount = static_cast<size_t>(SXDetection::getFrameCount(duration));
    const SXDetectionResult result = SXDetection(samples, sampleRate).run();
    for (const std::vector<float>* curve :
         {&result.periods, &result.pitches, &result.pitchWeights, &result.peakEnvelope, &result.levels}) {
        // Has to hold for an empty sound, too, whose frame count follows from a duration of 0.
        EXPECT_EQ(curve->size(), frameCount);
        EXPECT_TRUE(std::ranges::all_of(*curve, [](float value) { return std::isfinite(value); }));
    }
    // A period must be positive even in frames without any pitch, so that it can be turned into a
    // frequency.
    EXPECT_TRUE(std::ranges::all_of(result.periods, [](float period) { return period > 0; }));
    EXPECT_GT(result.mainPitch, 0);
    for (const ZKRef<SXRawNoteSeparation>& separation : result.separations) {
        // The boundary may lie before the start of the note but never behind it, and both stay
        // within the sound.
        EXPECT_GE(separation->getTime(), separation->getBoundaryTime());
        EXPECT_GE(separation->getBoundaryTime(), 0);
        EXPECT_LE(separation->getTime(), duration);
    }
}

TEST(SXDetection, FindsTheNotesOfAMelody) {
    ZKPoolScope pool;
    constexpr double duration = 3.4;
    // Covers a change of pitch without a gap, the same pitch struck again at 1.0 s, pauses, and a
    // legato change by one semitone at 2.0 s.
    const SampleTone tones[] = {{0.2, 0.6, 60}, {0.6, 1.0, 64},       {1.0, 1.3, 64},
                                {1.5, 2.0, 55}, {2.0, 2.5, 56, true}, {2.6, 3.2, 72}};
    for (const double sampleRate : {16000.0, 22050.0, 44100.0, 48000.0, 96000.0}) {
        SCOPED_TRACE(sampleRate);
        const SXDetectionResult result = SXDetection(renderTones(tones, duration, sampleRate), sampleRate).run();
        EXPECT_FALSE(result.isPercussive);
        EXPECT_FALSE(result.isPolyphonic);

        std::vector<Matcher<double>> expected;
        for (const SampleTone& tone : tones) {
            // A legato note has no attack, only a gliding pitch, so its start is expected 25 ms
            // later.
            expected.push_back(DoubleNear(tone.start + (tone.isLegato ? 0.025 : 0), 0.035));
            // The middle of a tone is far from both transitions. Pitches are in cents, so note 60
            // should read 6000, give or take 10.
            const auto middle = static_cast<size_t>((tone.start + tone.end) / 2 * SXParameters::frameRate);
            EXPECT_NEAR(result.pitches[middle], tone.pitch * 100, 10);
            EXPECT_GT(result.pitchWeights[middle], 0.8f);
        }
        EXPECT_THAT(getStartTimes(result, SXNoteSeparationMode::Melodic, duration), ElementsAreArray(expected));
    }
}

/// C E G C G E, four notes a second, struck or plucked. `decay` is the time in which a note falls to a third, and
/// partial k has 1 / k^fall of the level of the first one.
std::vector<float> renderPluckedMelody(double decay, double fall) {
    // A quarter of a second at 44100 Hz.
    constexpr size_t noteLength = 11025;
    std::vector<float> sound;
    for (const int pitch : {60, 64, 67, 72, 67, 64}) {
        for (size_t i = 0; i < noteLength; ++i) {
            const double time = static_cast<double>(i) / 44100;
            double value = 0;
            for (int partial = 1; partial <= 5; ++partial)
                value += std::sin(2 * M_PI * partial * 440 * std::exp2((pitch - 69) / 12.0) * time) /
                         std::pow(partial, fall);
            // Fades out over the last 100 samples, about 2 ms, so that the cut between notes isn't
            // heard as a click of its own.
            const double end = std::min(static_cast<double>(noteLength - i) / 100, 1.0);
            sound.push_back(static_cast<float>(0.15 * value * std::exp(-time / decay) * end));
        }
    }
    return sound;
}

TEST(SXDetection, HearsMelodiesThatDieAway) {
    ZKPoolScope pool;
    // Ranges from notes that are nearly gone before the next one to long ones, the last with five
    // partials of equal level, since a fall of 0 makes every divisor 1.
    const std::pair<double, double> cases[] = {{0.05, 1}, {0.15, 0.5}, {0.5, 1}, {0.5, 0}};
    for (const auto& [decay, fall] : cases) {
        SCOPED_TRACE(testing::Message() << decay << " s, " << fall);
        const SXDetectionResult result = SXDetection(renderPluckedMelody(decay, fall), 44100).run();
        EXPECT_FALSE(result.isPercussive);
        EXPECT_FALSE(result.isPolyphonic);
        size_t note = 0;
        for (const float pitch : {60, 64, 67, 72, 67, 64}) {
            // 40 percent into each note, 0.35 s for the second one. With a decay of 0.05 s the
            // level there has already fallen to e^-2, about 0.14, and the pitch must still be
            // right.
            const double middle = 0.25 * (static_cast<double>(note++) + 0.4);
            EXPECT_NEAR(result.pitches[static_cast<size_t>(middle * SXParameters::frameRate)], pitch * 100, 10);
        }
    }
}

TEST(SXDetection, KnowsDrumsAndFindsTheirBeats) {
    ZKPoolScope pool;
    constexpr double duration = 4;
    std::vector<float> sound(static_cast<size_t>(duration * 44100));
    std::vector<Matcher<double>> expected;
    for (int beat = 0; beat < 14; ++beat) {
        const double time = 0.1 + 0.25 * beat;
        // A pattern of four beats: bd_haus on the first, sn_dolf on the third and the cymbal on
        // the two between. The last of the 14 begins at 3.35 s and so fits into the 4 s.
        addSound(sound, readDrum(beat % 4 == 0 ? "bd_haus" : beat % 4 == 2 ? "sn_dolf" : "drum_cymbal_closed"), time);
        expected.push_back(DoubleNear(time, 0.015));
    }
    const SXDetectionResult result = SXDetection(std::move(sound), 44100).run();
    EXPECT_TRUE(result.isPercussive);
    EXPECT_THAT(getStartTimes(result, SXNoteSeparationMode::Percussive, duration), ElementsAreArray(expected));
}

TEST(SXDetection, FindsEveryHitOfASoundWithoutPitch) {
    ZKPoolScope pool;
    // A fixed seed, so that each run hears the same noise.
    std::mt19937 random(1);
    std::uniform_real_distribution<double> noise(-1, 1);
    // Sixteenth notes at 150, 120 and 90 beats per minute.
    for (const double distance : {0.1, 0.125, 1 / 6.0}) {
        for (const double decay : {0.01, 0.02}) {
            SCOPED_TRACE(testing::Message() << distance << " s, " << decay << " s");
            std::vector<float> sound(static_cast<size_t>(16 * distance * 44100));
            std::vector<Matcher<double>> expected;
            for (int hit = 0; hit < 16; ++hit) {
                // After five decay times the level is e^-5, below 1 percent, so the cut is hardly
                // audible. The longest hit lasts 0.1 s, just the shortest distance, so hits don't
                // overlap.
                std::vector<float> hat(static_cast<size_t>(5 * decay * 44100));
                double previous = 0;
                for (size_t i = 0; i < hat.size(); ++i) {
                    const double value = noise(random);
                    const double level = (hit % 4 == 0 ? 0.4 : 0.2) * std::exp(-static_cast<double>(i) / 44100 / decay);
                    // The difference of successive noise values weakens low frequencies, which
                    // leaves a hiss. Every fourth hit is twice as loud, and the soft ones must be
                    // found all the same.
                    hat[i] = static_cast<float>((value - previous) * level);
                    previous = value;
                }
                addSound(sound, hat, hit * distance);
                if (hit > 0) // the first one begins with the sound
                    expected.push_back(DoubleNear(hit * distance, 0.01));
            }
            const SXDetectionResult result = SXDetection(std::move(sound), 44100).run();
            std::vector<double> times = getStartTimes(result, SXNoteSeparationMode::Percussive, 16 * distance);
            // A start at the very beginning may or may not be reported, so it is left out on both
            // sides of the comparison.
            std::erase_if(times, [](double time) { return time < 0.01; });
            EXPECT_THAT(times, ElementsAreArray(expected));
        }
    }
}

TEST(SXDetection, SearchesPitchesWithinTheLimits) {
    ZKPoolScope pool;
    const SampleTone tones[] = {{0.1, 0.9, 57}};
    // Note 57 is 220 Hz, above the upper limit of 130. Two of its periods make one period of 110
    // Hz, which is the match within the limits.
    const SXDetectionResult result = SXDetection(renderTones(tones, 1, 44100), 44100, SXPitchLimits{80, 130}).run();
    EXPECT_NEAR(result.mainPitch, 110, 2); // an octave below the true one
}

TEST(SXDetection, EndsWithSaneResultsWhateverItHears) {
    ZKPoolScope pool;
    std::mt19937 random(1);
    std::uniform_real_distribution<float> noise(-0.5f, 0.5f);
    const auto make = [](size_t count, auto&& getSample) {
        std::vector<float> samples(count);
        for (size_t i = 0; i < count; ++i)
            samples[i] = getSample(i);
        return samples;
    };
    // Each of these could lead to a division by zero, an index out of range or a value that isn't
    // finite. The click is at sample 22050, so it is heard only at the two higher rates; the lower
    // ones get silence.
    const std::pair<const char*, std::vector<float>> cases[] = {
        {"nothing", {}},
        {"one sample", {0.5f}},
        {"silence", make(44100, [](size_t) { return 0.0f; })},
        {"noise", make(44100, [&](size_t) { return noise(random); })},
        {"a click", make(44100, [](size_t i) { return i == 22050 ? 1.0f : 0.0f; })},
        {"direct current", make(44100, [](size_t) { return 0.7f; })},
        {"10 ms", make(441, [](size_t i) { return std::sin(static_cast<float>(i) * 0.1f); })},
        {"full scale at half the sample rate", make(44100, [](size_t i) { return i % 2 ? 1.0f : -1.0f; })},
    };
    for (const auto& [name, samples] : cases) {
        SCOPED_TRACE(name);
        for (const double sampleRate : {100.0, 2000.0, 44100.0, 384000.0})
            expectSaneResult(samples, sampleRate);
    }
}

TEST(SXDetection, FindsNothingInSilence) {
    ZKPoolScope pool;
    const SXDetectionResult result = SXDetection(std::vector<float>(44100), 44100).run();
    EXPECT_THAT(result.separations, IsEmpty());
    EXPECT_THAT(result.onsets, IsEmpty());
    // Frames without a pitch have a weight below zero, not zero; clear tones are above 0.8.
    EXPECT_THAT(result.pitchWeights, Each(Lt(0.0f)));
}

TEST(SXDetection, TellsHowFarItIs) {
    ZKPoolScope pool;
    const SampleTone tones[] = {{0.1, 0.9, 57}};
    std::vector<float> progress;
    // Only the first second has a tone, but the length is what counts here: 120000 samples make
    // enough steps for reports in between.
    SXDetection(renderTones(tones, 60, 2000), 2000, {}, [&](float value) { progress.push_back(value); }).run();
    EXPECT_EQ(progress.front(), 0.05f);
    EXPECT_EQ(progress.back(), 0.95f);
    // Progress may repeat a value but must not go back.
    EXPECT_TRUE(std::is_sorted(progress.begin(), progress.end()));
    EXPECT_THAT(progress, Contains(AllOf(Gt(0.35f), Lt(0.4f)))) << "long sounds take seconds there";
}

} // namespace
