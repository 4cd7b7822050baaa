/*
 * Makes onsets at computed times and checks the tempo and first beat found in them. No sound is
 * rendered: detectTempo gets the onsets directly, with duration, frame count and frame rate, which
 * have to agree, so the count is duration * 441 throughout. The two makers differ in what they add
 * to the beat: weaker eighths in between, or the ends of notes.
 */
#include "Common/Model/Detection/SXTempoDetection.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

/// Eighth notes of which every other one is stronger.
SXSeparations makeBeats(double tempo, double start, double duration) {
    SXSeparations onsets;
    // At 120 quarter notes per minute this is 0.25 s. The stronger onsets are therefore a quarter
    // note apart and carry the tempo.
    const double eighth = 30 / tempo;
    for (int i = 0; start + i * eighth < duration; ++i) {
        SXRawNoteSeparation* onset =
            SXRawNoteSeparation::create(start + i * eighth, i % 2 == 0 ? 3 : 1, SXLowBandSeparation);
        onset->getMeasures()[SXRawNoteSeparation::PeakLevel] = 1;
        onsets.emplace_back(onset);
    }
    return onsets;
}

/// Each sounds for most of the time until the next one, and its end is heard, too.
SXSeparations makeNotes(const std::vector<int>& sixteenths, int barLength, double tempo, double duration) {
    constexpr double soundingPart = 0.7;
    SXSeparations onsets;
    const auto add = [&](double time, float strength) {
        SXRawNoteSeparation* onset = SXRawNoteSeparation::create(time, strength, SXLowBandSeparation);
        onset->getMeasures()[SXRawNoteSeparation::PeakLevel] = 1;
        onsets.emplace_back(onset);
    };
    for (size_t index = 0;; ++index) {
        // Continues the pattern bar after bar. Note 5 of the waltz is the second one of bar 1, at
        // 12 + 4 = 16 sixteenths, each 15 / tempo seconds long.
        const auto getTime = [&](size_t note) {
            const auto bar = static_cast<int>(note / sixteenths.size());
            return 0.1 + (bar * barLength + sixteenths[note % sixteenths.size()]) * 15 / tempo;
        };
        const double start = getTime(index);
        const double end = start + soundingPart * (getTime(index + 1) - start);
        // A note is added only if its end is heard as well. The pattern never runs out, so this is
        // the one way out of the loop.
        if (end >= duration)
            return onsets;
        add(start, 3);
        // Half as strong as a start, and off the beat at 70 percent of the distance, so it
        // competes with the true tempo.
        add(end, 1.5F);
    }
}

TEST(DetectTempo, FindsTheBeat) {
    ZKPoolScope pool;
    for (const double tempo : {84.0, 100.0, 120.0, 150.0}) {
        for (const double duration : {12.0, 70.0}) {
            SCOPED_TRACE(testing::Message() << tempo << " for " << duration << " s");
            const std::optional<SXDetectedTempo> detected =
                detectTempo(makeBeats(tempo, 0.1, duration), duration, static_cast<int32_t>(duration * 441), 441);
            ASSERT_TRUE(detected);
            // Allows 0.06 at a tempo of 120, so neither half nor double the tempo passes.
            EXPECT_NEAR(detected->quarterNotesPerMinute, tempo, tempo * 0.0005);
        }
    }
}

TEST(DetectTempo, FindsWhereTheBeatBegins) {
    ZKPoolScope pool;
    for (const int32_t duration : {8, 100})
        for (const double start : {0.0, 0.1, 0.2}) {
            SCOPED_TRACE(testing::Message() << start << " of " << duration << " s");
            const std::optional<SXDetectedTempo> detected =
                detectTempo(makeBeats(121.3, start, duration), duration, duration * 441, 441);
            ASSERT_TRUE(detected);
            // Eighths are about 0.247 s apart at this tempo, so a beat placed on the weaker ones
            // would fail.
            EXPECT_NEAR(detected->firstBeat, start, 0.02);
        }
}

TEST(DetectTempo, FindsTheBeatOfNotesThatAreLetGoBeforeTheNextOnes) {
    ZKPoolScope pool;
    const struct {
        const char* meaning;
        std::vector<int> sixteenths;
        // The half notes never sound on every quarter, yet the quarter note is the beat to be
        // found.
        int length; ///< of a bar, in sixteenths
    } cases[] = {{"half notes", {0, 8}, 16}, {"waltz", {0, 4, 8, 10}, 12}};
    for (const auto& [meaning, sixteenths, length] : cases)
        for (const double tempo : {91.0, 98.0, 106.0}) {
            SCOPED_TRACE(testing::Message() << meaning << " at " << tempo);
            constexpr int32_t duration = 24;
            const std::optional<SXDetectedTempo> detected =
                detectTempo(makeNotes(sixteenths, length, tempo, duration), duration, duration * 441, 441);
            ASSERT_TRUE(detected);
            EXPECT_NEAR(detected->quarterNotesPerMinute, tempo, tempo * 0.005);
        }
}

TEST(DetectTempo, FindsNoneWithoutRepetition) {
    ZKPoolScope pool;
    EXPECT_FALSE(detectTempo({}, 10, 4410, 441));
    // A sound without length has no frames either, and must give no tempo instead of dividing by
    // zero.
    EXPECT_FALSE(detectTempo({}, 0, 0, 441));
    // The next eighth would be at 5.15 s, behind the end, and a single onset has no distance to
    // measure.
    EXPECT_FALSE(detectTempo(makeBeats(120, 4.9, 5), 5, 5 * 441, 441)); // one onset
}

} // namespace
