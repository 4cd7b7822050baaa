/*
 * Plays made-up recordings through a SamplePhrase in the play modes 1 to 6 and measures what comes
 * out: pitch, level, formants, onsets, steps and the difference from the recording. A test makes a
 * SampleRecording, sets the mode, tempo, ratios or changed tables of the phrase, and renders
 * frames with play(). It then compares a stretch of the first channel with the recording or with a
 * formula. Each test lists the modes it applies to, and some bounds differ from mode to mode.
 */
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "tests/Common/Model/Playing/SampleMeasures.h"

#include <algorithm>
#include <cmath>
#include <gmock/gmock.h>
#include <numbers>
#include <numeric>
#include <random>

namespace {

using testing::Each;

constexpr double sampleRate = 44100;
// Frames to measure, away from the beginning of the sound. Tests that use it play exactly up to
// its end.
constexpr SampleRange middle = {20000, 50000};
// 2 to the power of 3/12.
constexpr double threeSemitones = 1.189207;

class SXPlayModesTest : public testing::Test {
protected:
    ZKPoolScope pool;
};

TEST_F(SXPlayModesTest, SoundAtThePitchThatIsAskedForAtAnyTempo) {
    const SampleRecording recording = makeTone(150);
    const std::vector<float>& original = recording.channels[0];
    for (int32_t playMode : {4, 5, 6})
        for (double pitch : {0.5, 1 / threeSemitones, 1.0, threeSemitones, 2.0})
            for (double tempo : {0.75, 1.0, 1.4}) {
                SCOPED_TRACE(testing::Message() << "mode " << playMode << ", pitch " << pitch << ", tempo " << tempo);
                SamplePhrase phrase(recording, playMode);
                phrase.tempo = tempo;
                phrase.getMelodyValues()->melodyPitchRatio = static_cast<float>(pitch);
                const std::vector<float> sound = phrase.play(middle.second)[0];
                // The pitch depends on the ratio alone, whatever the tempo: 150 Hz at a ratio of 2
                // must be 300 Hz within 5 cents, a twentieth of a semitone.
                EXPECT_NEAR(getCents(findPitch(sound, middle, 150 * pitch), 150 * pitch), 0, 5);
                // Shifts by an octave, where the logarithm is 1 or -1, are held to their pitch
                // only. Three semitones make 0.25, so they and the unchanged pitch must also keep
                // the level and smoothness of the recording.
                if (std::abs(std::log2(pitch)) > 0.5)
                    continue;
                EXPECT_NEAR(getLevel(sound, middle), getLevel(original, middle), 1);
                EXPECT_LT(findGreatestStep(sound, middle), 1.25f * findGreatestStep(original, middle));
            }
}

TEST_F(SXPlayModesTest, FollowGlides) {
    // Rises by an octave in three seconds, from 200 Hz to 400 Hz.
    const auto getPitch = [](double time) { return 200 * std::exp2(time / 3); };
    const SampleRecording recording = makeTone(getPitch, 1200);
    for (int32_t playMode : {4, 5, 6}) {
        SamplePhrase phrase(recording, playMode);
        phrase.getMelodyValues()->melodyPitchRatio = threeSemitones;
        const std::vector<float> sound = phrase.play(100000)[0];
        for (int32_t frame : {20000, 50000, 80000}) {
            // Half of the range lies before the place whose pitch is found, and half of it after.
            const double pitch = getPitch((frame + 1500) / sampleRate) * threeSemitones;
            EXPECT_NEAR(getCents(findPitch(sound, {frame, frame + 3000}, pitch), pitch), 0, 10) << playMode;
        }
    }
}

TEST_F(SXPlayModesTest, MovePitchAndFormantsApart) {
    const SampleRecording recording = makeTone(120);
    // Measured by the same function as the results below, so that only the ratio of the two
    // counts.
    const double formant = findFormant(recording.channels[0], middle, 120);
    for (int32_t playMode : {5, 6})
        for (double pitch : {1 / threeSemitones, 1.0, threeSemitones})
            for (double ratio : {0.8, 1.0, 1.25}) {
                SamplePhrase phrase(recording, playMode);
                phrase.getMelodyValues()->melodyPitchRatio = static_cast<float>(pitch);
                phrase.getMelodyValues()->melodyFormantRatio = static_cast<float>(ratio);
                const std::vector<float> sound = phrase.play(middle.second)[0];
                // The formant may follow only its own ratio. With a ratio of 1 it must stay within
                // 6 percent of its place even though the pitch has moved by three semitones; the
                // partials it is found from then lie at multiples of 120 * pitch.
                EXPECT_NEAR(findFormant(sound, middle, 120 * pitch) / (formant * ratio), 1, 0.06)
                    << "mode " << playMode << ", pitch " << pitch << ", formant " << ratio;
            }
}

TEST_F(SXPlayModesTest, KeepPureTonesAsLoudAsTheyAreWhenTheyRise) {
    // A pipe, whose overtone comes and goes with the breath.
    SampleRecording recording = makeTone(220);
    for (size_t frame = 0; frame < recording.channels[0].size(); ++frame) {
        const double time = static_cast<double>(frame) / sampleRate;
        const double angle = 2 * std::numbers::pi * 220 * time;
        // Swings between 0.15 and 0.45 of the fundamental, about three times a second.
        const double overtone = 0.3 + 0.15 * std::sin(20 * time);
        recording.channels[0][frame] = static_cast<float>(0.3 * (std::sin(angle) + overtone * std::sin(2 * angle)));
    }
    constexpr int32_t length = 1000;
    for (const int32_t playMode : {5, 6})
        for (const double pitch : {threeSemitones, 1.5, 2.0, 3.0, 4.0}) {
            SCOPED_TRACE(testing::Message() << "mode " << playMode << ", pitch " << pitch);
            SamplePhrase phrase(recording, playMode);
            phrase.getMelodyValues()->melodyPitchRatio = static_cast<float>(pitch);
            const std::vector<float> sound = phrase.play(middle.second)[0];
            // Measured in pieces of 1000 frames, about five periods of the tone, so that a short
            // dip cannot hide in the average. Each piece is held against the same piece of the
            // recording, whose level changes as well.
            for (int32_t frame = middle.first; frame < middle.second; frame += length)
                EXPECT_NEAR(getLevel(sound, {frame, frame + length}),
                            getLevel(recording.channels[0], {frame, frame + length}), 1)
                    << frame;
            EXPECT_NEAR(getCents(findPitch(sound, middle, 220 * pitch), 220 * pitch), 0, 5);
        }
}

TEST_F(SXPlayModesTest, LetNoConstantThrough) {
    const SampleRecording recording = makeTone([](double) { return 220; }, 250);
    for (const int32_t playMode : {5, 6})
        for (const double pitch : {2.0, 3.0, 4.0}) {
            SamplePhrase phrase(recording, playMode);
            phrase.getMelodyValues()->melodyPitchRatio = static_cast<float>(pitch);
            const std::vector<float> sound = phrase.play(middle.second)[0];
            // The sound ends at middle.second, so the sum runs over just the 30000 frames it is
            // divided by. A tone swings evenly around zero, so a mean other than 0 would be a
            // constant added by the transposition.
            const double mean = std::accumulate(sound.begin() + middle.first, sound.end(), 0.0) /
                                static_cast<double>(middle.second - middle.first);
            EXPECT_NEAR(mean, 0, 0.001) << "mode " << playMode << ", pitch " << pitch;
        }
}

TEST_F(SXPlayModesTest, GiveBackTheRecordingWhenNothingIsAskedFor) {
    // A vibrato between 190 and 210 Hz, nearly five times a second.
    const SampleRecording recording = makeTone([](double time) { return 200 + 10 * std::sin(30 * time); });
    // The lower the difference, the more alike the sounds. Mode 2 has to give back the recording
    // all but exactly, while modes 5 and 6 may stray furthest.
    for (const auto& [playMode, difference] : {std::pair(2, -150), {3, -70}, {4, -70}, {5, -40}, {6, -40}}) {
        const std::vector<float> sound = SamplePhrase(recording, playMode).play(100000)[0];
        EXPECT_LT(getDifference(recording.channels[0], sound, {200, 100000}), difference) << playMode;
    }
}

/// A cymbal, which is nearly all treble.
SampleRecording makeNoise() {
    // A fixed seed, so that each run gets the same noise.
    std::minstd_rand random(1);
    std::uniform_real_distribution<float> amplitude(-0.3f, 0.3f);
    SampleRecording recording{.channels = {std::vector<float>(130000)}};
    std::ranges::generate(recording.channels[0], [&] { return amplitude(random); });
    return recording;
}

// Wherever the song begins to play, and wherever the sound was cut or laid. Half a sample is the worst place.
TEST_F(SXPlayModesTest, LeaveRecordingsTheirTreble) {
    const SampleRecording recording = makeNoise();
    constexpr int32_t frameCount = 50000;
    for (const int32_t playMode : {2, 3, 4, 5, 6})
        for (const double songStart : {0.0, 1000.5, 1000.7})
            for (const double cut : {0.0, 100.4, 100.5})
                for (const double move : {0.0, 0.3}) {
                    SamplePhrase phrase(recording, playMode);
                    // Cuts the front off the segment and lets it begin later by as much, so what
                    // remains stays in its place in the song, except for the move.
                    phrase.getSegment()->change([&](SXPlaySegment& segment) {
                        segment.fileStartSample = cut;
                        segment.sampleCount -= cut;
                        // Needs the sampleCount already shortened above. The shorter segment is
                        // run through in less time: for a cut of 100.4 the rate grows by 130000 /
                        // 129899.6.
                        segment.timeMapRate *= recording.channels[0].size() / segment.sampleCount;
                        segment.activeStart = (cut + move) / sampleRate;
                    });
                    phrase.songTime = songStart / sampleRate;
                    const std::vector<float> sound = phrase.play(frameCount)[0];
                    // The sound is expected on whole samples of the recording, since values
                    // interpolated between two samples would lose treble. This rounds to the
                    // nearest one, and the extra thousandth sends halves up despite rounding
                    // errors: 1000.5 gives 1001, while 1000.7 - 0.3 gives 1000. The cut does not
                    // enter, as the later start makes up for it.
                    const auto first = static_cast<int32_t>(std::floor(songStart - move + 0.501));
                    const std::vector<float> expected(recording.channels[0].begin() + first,
                                                      recording.channels[0].end());
                    EXPECT_LT(getDifference(expected, sound, {1000, frameCount}), -25)
                        << "mode " << playMode << ", from " << songStart << ", cut at " << cut << ", moved by " << move;
                }
}

// Noise has no period, and the analysis may go astray as far as it likes.
TEST_F(SXPlayModesTest, LeaveNoiseAsItIsWhateverPitchIsFoundInIt) {
    SampleRecording recording = makeNoise();
    constexpr int32_t frameCount = 100000;
    for (const double pitch : {0.1, 30000.0, 74000.0, 1e6}) {
        // Half a second of a believable pitch, then one that wobbles by a tenth around a value far
        // outside of what a voice or an instrument plays.
        recording.getPitch = [=](double time) { return time < 0.5 ? 150 : pitch * (1 + 0.1 * std::sin(50 * time)); };
        for (const int32_t playMode : {2, 3, 4, 5, 6})
            EXPECT_LT(getDifference(recording.channels[0], SamplePhrase(recording, playMode).play(frameCount)[0],
                                    {1000, frameCount}),
                      -25)
                << "mode " << playMode << ", " << pitch << " Hz";
    }
}

TEST_F(SXPlayModesTest, GiveBackTheTrebleAfterATransposedNote) {
    const SampleRecording recording = makeNoise();
    // The differences between neighbouring samples are large for high frequencies and small for
    // low ones, so their level tells how much treble there is. The range begins well behind the
    // transposed note.
    const auto getTreble = [](const std::vector<float>& sound) {
        std::vector<float> steps(sound.size());
        std::adjacent_difference(sound.begin(), sound.end(), steps.begin());
        return getLevel(steps, {80000, 120000});
    };
    for (const int32_t playMode : {4, 5, 6}) {
        SamplePhrase phrase(recording, playMode);
        phrase.getSegment()->change([](SXPlaySegment& segment) {
            // The table is shared, so a changed copy takes its place instead of a write into it.
            // With 440 entries a second, entries 220 to 440 are the time from 0.5 to 1 second,
            // raised by about a semitone.
            auto pitches = std::make_shared<std::vector<float>>(*segment.segmentTableB);
            std::for_each(pitches->begin() + 220, pitches->begin() + 440, [](float& pitch) { pitch *= 1.0601f; });
            segment.segmentTableB = pitches;
        });
        // Only the level of the treble is compared, not the samples one by one.
        EXPECT_NEAR(getTreble(phrase.play(120000)[0]), getTreble(recording.channels[0]), 0.5) << playMode;
    }
}

TEST_F(SXPlayModesTest, GiveBackPlucksWhoseStringsRingTogether) {
    // Every other note is heard two octaves too low.
    SampleRecording recording = makePlucks(0.1, 0.3);
    // Detects 220 Hz from 0.1 to 0.4 seconds and 55 Hz from 0.4 to 0.7, and so on in turns of 0.6
    // seconds.
    recording.getPitch = [](double time) {
        return std::fmod(time, 0.6) < 0.4 && std::fmod(time, 0.6) > 0.1 ? 220 : 55;
    };
    const std::vector<float>& original = recording.channels[0];
    for (const int32_t playMode : {4, 5, 6}) {
        const std::vector<float> sound = SamplePhrase(recording, playMode).play(130000)[0];
        for (const double start : recording.noteStarts) {
            const auto frame = static_cast<int32_t>(start * sampleRate);
            // Looks at the first 2000 frames of each note, about 45 milliseconds, where the pluck
            // itself is heard.
            EXPECT_LT(getDifference(original, sound, {frame, frame + 2000}), -25)
                << "mode " << playMode << ", note at " << start;
        }
    }
}

/// By how many frames a sound comes after another one that it is most like, there.
int32_t findDelay(const std::vector<float>& original, const std::vector<float>& sound, int32_t frame) {
    constexpr int32_t greatestDelay = 300;
    // Stays the answer if no sum is above 0, as for silence. A delay of 300 then fails the test
    // instead of passing for a match.
    std::pair<double, int32_t> best{0, greatestDelay};
    // Pairs compare by their sum first, so the delay decides only between equal sums.
    for (int32_t delay = -greatestDelay; delay <= greatestDelay; ++delay)
        best = std::max(best, {std::inner_product(sound.begin() + frame, sound.begin() + frame + 4000,
                                                  original.begin() + frame - delay, 0.0),
                               delay});
    return best.second;
}

// The analysis finds pitches in any sound, and they may jump between two of its frames.
TEST_F(SXPlayModesTest, LeaveTheRecordingInPlaceWhateverItsPitch) {
    // Twenty partials whose frequencies grow with partial * sqrt(partial), from about 32 Hz to
    // 2850 Hz. They share no short period, so a sound that is one period off cannot pass for one
    // in its place.
    const auto getSound = [](double time) {
        double sample = 0;
        for (int partial = 1; partial <= 20; ++partial)
            sample += std::sin(partial * partial + 200 * partial * std::sqrt(partial) * time);
        return static_cast<float>(sample / 40);
    };
    constexpr int32_t frameCount = 120000;
    constexpr double start = 0.0511; // between two frames
    const double rates[][2] = {{44100, 44100}, {22050, 44100}, {48000, 44100}, {192000, 44100}, {44100, 48000}};
    for (const auto [fileRate, outputRate] : rates) {
        SampleRecording recording{.channels = {{}}, .sampleRate = fileRate};
        // Jumps every 0.05 seconds between two pitches that have nothing to do with the sound.
        recording.getPitch = [](double time) { return std::fmod(time, 0.1) < 0.05 ? 40 : 270; };
        // Three seconds are enough: 120000 frames at 44100 Hz take 2.72 seconds, plus the start.
        for (int32_t i = 0; i < 3 * fileRate; ++i)
            recording.channels[0].push_back(getSound(i / fileRate));
        std::vector<float> expected;
        // Computed from the formula at the output rate, so no conversion of rates takes part in
        // what is expected.
        for (int32_t i = 0; i < frameCount; ++i)
            expected.push_back(getSound(start + i / outputRate));
        for (int32_t playMode : {4, 5, 6}) {
            SamplePhrase phrase(recording, playMode);
            phrase.run(1, outputRate);
            phrase.songTime = start;
            const std::vector<float> sound = phrase.play(frameCount)[0];
            // Spread over the whole sound, so that a delay that builds up slowly shows too. The
            // last range with its 300 frames of margin still ends before frameCount.
            for (int32_t frame : {10000, 45000, 80000, 115000})
                EXPECT_NEAR(findDelay(expected, sound, frame), 0, 1)
                    << "mode " << playMode << ", " << fileRate << " at " << outputRate << ", frame " << frame;
        }
    }
}

TEST_F(SXPlayModesTest, ComeBackToTheRecordingAfterAChangedNote) {
    const SampleRecording recording = makeTone([](double time) { return 200 + 10 * std::sin(30 * time); });
    // Both change half a second, and leave the rest as it was.
    const auto change = [](const auto& table, const auto& getValue) {
        // Works on a copy, as the segment shares its tables. The second argument of getValue runs
        // from 0 to almost 1 across the change.
        auto changed = std::make_shared<std::decay_t<decltype(*table)>>(*table);
        for (size_t i = 220; i < 440; ++i)
            (*changed)[i] = getValue((*changed)[i], static_cast<double>(i - 220) / 220);
        return changed;
    };
    const std::function<void(SXPlaySegment&)> edits[] = {
        [&](SXPlaySegment& segment) {
            segment.segmentTableB = change(segment.segmentTableB, [](float pitch, double) { return pitch * 1.06f; });
        },
        [&](SXPlaySegment& segment) {
            segment.timeMap = change(segment.timeMap, [](double position, double part) {
                // The sine is 0 at both ends, so the positions join the untouched ones without a
                // jump. In the middle they are ahead by 0.01 of the segment.
                return position + 0.01 * std::sin(std::numbers::pi * part);
            });
        },
    };
    for (const int32_t playMode : {5, 6})
        for (const auto& edit : edits) {
            SamplePhrase phrase(recording, playMode);
            phrase.getSegment()->change(edit);
            const std::vector<float> sound = phrase.play(120000)[0];
            // Inside the changed half second, frames 22050 to 44100, the edit must be heard.
            // Without this, an edit without effect would pass the check below.
            EXPECT_GT(getDifference(recording.channels[0], sound, {25000, 40000}), -20) << playMode;
            EXPECT_LT(getDifference(recording.channels[0], sound, {80000, 120000}), -40) << playMode;
        }
}

// A long period that many short ones follow sounds on beneath them.
TEST_F(SXPlayModesTest, CutNothingOffWhereTheDetectedPitchJumps) {
    SampleRecording recording{.channels = {{}}};
    for (int32_t i = 0; i < 2 * sampleRate; ++i)
        recording.channels[0].push_back(
            static_cast<float>(0.3 * std::sin(2 * std::numbers::pi * 110 * i / sampleRate)));
    // The tone has 110 Hz throughout, but the detection flips every 0.03 seconds between two wrong
    // values: first an octave below and above, then two that do not fit it at all.
    for (const auto& [low, high] : {std::pair(55, 220), {80, 400}}) {
        recording.getPitch = [=](double time) { return std::fmod(time, 0.06) < 0.03 ? low : high; };
        SamplePhrase phrase(recording, 5);
        phrase.getMelodyValues()->melodyPitchRatio = 2;
        // An undisturbed tone of 220 Hz and amplitude 0.3 moves by at most 0.0094 from one sample
        // to the next, so 0.1 leaves room for small flaws but not for a period that is cut off.
        EXPECT_LT(findGreatestStep(phrase.play(60000)[0], {1000, 60000}), 0.1f) << high;
    }
}

TEST_F(SXPlayModesTest, BeginAndEndInTimeAtAnyTempo) {
    const SampleRecording recording = makeTone(220);
    for (int32_t playMode : {3, 4, 5, 6})
        for (double tempo : {0.75, 1.3}) {
            SamplePhrase phrase(recording, playMode);
            phrase.tempo = tempo;
            // Half a second more than the tone lasts, so that its end lies within the sound.
            std::vector<float> sound = phrase.play(static_cast<int32_t>(3.5 * sampleRate / tempo))[0];
            const auto length = static_cast<int32_t>(sound.size());
            EXPECT_LT(findOnset(sound, 0, 0.01f), 100) << "mode " << playMode << ", tempo " << tempo;
            // Turned round, the end of the sound becomes an onset that findOnset() can find. At a
            // tempo of 0.75 it is expected at 3 * 44100 / 0.75 = 176400.
            std::reverse(sound.begin(), sound.end());
            EXPECT_NEAR(length - findOnset(sound, 0, 0.01f), 3 * sampleRate / tempo, 100)
                << "mode " << playMode << ", tempo " << tempo;
        }
}

TEST_F(SXPlayModesTest, PlayAttacksInTime) {
    const SampleRecording recording = makePlucks(0.5, 0.8);
    for (int32_t playMode : {3, 4, 5, 6})
        for (double tempo : {0.75, 1.0, 1.3}) {
            SamplePhrase phrase(recording, playMode);
            phrase.tempo = tempo;
            const std::vector<float> sound = phrase.play(static_cast<int32_t>(3 * sampleRate / tempo))[0];
            const int32_t tolerance = playMode < 5 ? 100 : 200; // that of the others is a period
            for (double start : recording.noteStarts)
                EXPECT_NEAR(findOnset(sound, static_cast<int32_t>((start - 0.1) / tempo * sampleRate)),
                            start / tempo * sampleRate, tolerance)
                    << "mode " << playMode << ", tempo " << tempo << ", note at " << start;
        }
}

// A sine of 3000 Hz with attacks marked at 0 and 1 second, and a way to find tiny breaks in it.
// Such a tone moves by up to 0.127 between samples anyway, so plain differences would hide them.
struct HighTone {
    static constexpr double angle = 2 * std::numbers::pi * 3000 / sampleRate;

    static SampleRecording make() {
        SampleRecording recording{.channels = {std::vector<float>(2 * sampleRate)}, .noteStarts = {0, 1}};
        std::ranges::generate(recording.channels[0],
                              [frame = 0]() mutable { return static_cast<float>(0.3 * std::sin(angle * frame++)); });
        return recording;
    }
    /// By how much a sample is another one than the two before let expect.
    static double findGreatestStep(const std::vector<float>& sound) {
        double step = 0;
        // In a sine each sample is 2 * cos(angle) times the one before, less the one before that.
        // What is left over is 0 in an unbroken tone and shows a break. The first 1000 frames, in
        // which the sound sets in, are left out.
        for (size_t i = 1000; i < sound.size(); ++i)
            step = std::max(step, std::abs(sound[i] - 2 * std::cos(angle) * sound[i - 1] + sound[i - 2]));
        return step;
    }
};

// What sounds before it may have left its place in the recording by any part of a sample.
TEST_F(SXPlayModesTest, GoOverToAttacksWithoutAStep) {
    for (const double move : {1000.2, 1000.4, 1000.6, 1000.8}) {
        SamplePhrase phrase(HighTone::make(), 4);
        phrase.getSegment()->change([=](SXPlaySegment& segment) {
            auto timeMap = std::make_shared<std::vector<double>>(*segment.timeMap);
            for (size_t i = 220; i < timeMap->size(); ++i) {
                // The shift grows from entry 220 on, reaches its full size at entry 620 and then
                // stays. The map holds parts of the segment, so a move in samples is divided by
                // sampleCount, and no position may pass 1, the end.
                const double part = std::min(static_cast<double>(i - 220) / 400, 1.0);
                (*timeMap)[i] = std::min((*timeMap)[i] + part * move / segment.sampleCount, 1.0);
            }
            segment.timeMap = timeMap;
        });
        EXPECT_LT(HighTone::findGreatestStep(phrase.play(60000)[0]), 0.015) << move;
    }
}

// Back from it, the sound stands on whole samples, but for the last digits.
TEST_F(SXPlayModesTest, GoOverToAttacksAfterATransposedNoteWithoutAStep) {
    for (const double semitones : {0.3, 0.365, 0.435, 0.515}) {
        SamplePhrase phrase(HighTone::make(), 4);
        phrase.getSegment()->change([=](SXPlaySegment& segment) {
            const auto ratio = static_cast<float>(std::exp2(semitones / 12));
            auto pitches = std::make_shared<std::vector<float>>(*segment.segmentTableB);
            // The raised stretch ends at entry 350, about 0.8 seconds, so the sound is back at its
            // own pitch before the attack at 1 second.
            std::for_each(pitches->begin() + 100, pitches->begin() + 350, [=](float& pitch) { pitch *= ratio; });
            segment.segmentTableB = pitches;
        });
        EXPECT_LT(HighTone::findGreatestStep(phrase.play(60000)[0]), 0.015) << semitones;
    }
}

// As where the user has typed the tempo that is shown, with its two places.
TEST_F(SXPlayModesTest, GoFromSampleToSampleWithoutATick) {
    for (const double tempo : {1.000009, 0.999991}) {
        SamplePhrase phrase(HighTone::make(), 3);
        phrase.tempo = tempo;
        // The tempo is off by 9 millionths, so from 1000.4 the position needs about 11000 frames
        // to reach the middle at 1000.5, well within the 40000 played. The slower tempo comes down
        // to it from 1000.6. There the nearest sample changes, and that must not be heard.
        phrase.songTime = (tempo > 1 ? 1000.4 : 1000.6) / sampleRate; // soon in the middle between two
        EXPECT_LT(HighTone::findGreatestStep(phrase.play(40000)[0]), 0.0005) << tempo;
    }
}

TEST_F(SXPlayModesTest, LeaveSilenceSilent) {
    const SampleRecording silence{.channels = {std::vector<float>(60000)}};
    for (int32_t playMode : {2, 3, 4, 5, 6}) {
        SamplePhrase phrase(silence, playMode);
        phrase.tempo = 0.9;
        phrase.getMelodyValues()->melodyPitchRatio = threeSemitones;
        // Exactly 0, with no tolerance, even while tempo and pitch are changed.
        EXPECT_THAT(phrase.play(50000)[0], Each(0)) << playMode;
    }
}

TEST_F(SXPlayModesTest, KeepThePitchWhenTheOutputChangesItsRate) {
    const SampleRecording recording = makeTone(150);
    for (int32_t playMode : {2, 3, 4, 5, 6}) {
        SamplePhrase phrase(recording, playMode);
        // Plays at the first rate before the change, so that the phrase goes on with whatever
        // state it has built up.
        phrase.play(20000);
        phrase.run(1, 96000);
        const std::vector<float> sound = phrase.play(96000)[0];
        // findPitch() is given no rate, so 150 Hz at 96000 frames a second reads as 68.9 Hz.
        const double pitch = 150 * sampleRate / 96000; // as if it still had the first rate
        EXPECT_NEAR(getCents(findPitch(sound, {20000, 80000}, pitch), pitch), 0, 5) << playMode;
    }
}

TEST_F(SXPlayModesTest, SoundTheSameForEveryBufferSize) {
    const SampleRecording recording = makePlucks(0.02, 0.4, 2);
    for (int32_t playMode : {1, 2, 3, 4, 5, 6}) {
        std::vector<float> expected;
        // The first size sets what is expected, so it is compared with itself; the others are
        // measured against it.
        for (int32_t bufferSize : {512, 64, 100, 441, 4096}) {
            SamplePhrase phrase(recording, playMode);
            phrase.bufferSize = bufferSize;
            phrase.tempo = 1.1;
            phrase.getMelodyValues()->melodyPitchRatio = threeSemitones;
            const std::vector<float> sound = phrase.play(60000)[0];
            if (expected.empty())
                expected = sound;
            EXPECT_LT(getDifference(expected, sound, {0, 60000}), -60) << playMode << ", " << bufferSize;
        }
    }
}

} // namespace
