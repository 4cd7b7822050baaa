/*
 * Takes snapshots of the play segments of a melody and compares them within tolerances. A test
 * gets one snapshot from getSound before and another after some change, then hands both to
 * expectSameSound, which goes through them pair by pair.
 */
#pragma once

#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

#include <cmath>

// What is heard of a wave segment: the tables that it is played from.

/// Relative to values beyond 1.
template <class T>
double getGreatestDifference(const SXPlayTable<T>& a, const SXPlayTable<T>& b) {
    // Unequal sizes exceed any bound, and the loop below can index both tables alike.
    if (a->size() != b->size())
        return std::numeric_limits<double>::infinity();
    double greatest = 0;
    for (size_t index = 0; index < a->size(); ++index) {
        const double scale = std::max(1.0, std::abs(static_cast<double>((*b)[index])));
        const double difference = std::abs(static_cast<double>((*a)[index]) - (*b)[index]) / scale;
        greatest = std::isfinite(difference) ? std::max(greatest, difference) : difference;
    }
    return greatest;
}

// The expected side sets the scale: 50.001 against 50 counts as 0.00002 and passes a bound of
// 1e-4.
inline void expectSameSound(const SXPlaySegment& segment, const SXPlaySegment& expected) {
    EXPECT_LT(getGreatestDifference(segment.timeMap, expected.timeMap), 1e-7);
    EXPECT_LT(getGreatestDifference(segment.segmentTableA, expected.segmentTableA), 1e-6);
    EXPECT_LT(getGreatestDifference(segment.segmentTableB, expected.segmentTableB), 1e-4);
    EXPECT_LT(getGreatestDifference(segment.segmentTableC, expected.segmentTableC), 1e-4);
    EXPECT_LT(getGreatestDifference(segment.timeList, expected.timeList), 1e-7);
    // Absolute, unlike the table comparisons above.
    EXPECT_NEAR(segment.activeStart, expected.activeStart, 1e-7);
    EXPECT_NEAR(segment.activeEnd, expected.activeEnd, 1e-7);
}

/// One for each wave segment, brought up to date.
inline std::vector<SXPlaySegment> getSound(SXMelody* melody) {
    // Otherwise the snapshot could hold tables from before the latest edit.
    SXWaveSegment::flushPendingTableUpdates();
    std::vector<SXPlaySegment> sound;
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(melody->getAllWaveSegments()))
        sound.push_back(waveSegment->getPlaySegment()->get());
    return sound;
}

inline void expectSameSound(const std::vector<SXPlaySegment>& sound, const std::vector<SXPlaySegment>& expected) {
    // Leaves the function on a mismatch, so the loop cannot index past the end of expected.
    ASSERT_EQ(sound.size(), expected.size());
    for (size_t index = 0; index < sound.size(); ++index) {
        SCOPED_TRACE(testing::Message() << "wave segment " << index);
        expectSameSound(sound[index], expected[index]);
    }
}
