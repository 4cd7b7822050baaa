/*
 * Checks that updating tables after an edit gives the same result as computing them all from
 * scratch. Each case builds a new melody, edits one note, reports the change through the melody
 * and flushes the pending updates. The play segment copied at that point is then compared with the
 * one that follows from invalidating the whole melody. Both come from the same edited notes, so a
 * difference means that the reported change left something out of date.
 */
#include "Common/Model/Melody/SXBezierTimeHandle.h"
#include "Common/Model/Melody/SXWaveSegment.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

#include <gmock/gmock.h>

#include <cmath>
#include <functional>

using namespace testing;

namespace {

constexpr int32_t noteCount = 12;

/// A melody whose recording has a voice: it glides from note to note, trembles, and rests.
struct SungMelody : SampleMelody {
    // The base class has inserted its single wave segment by the time this initializer runs, so
    // the first note already exists.
    SungMelody() : SampleMelody(1, noteCount), segment(melody->getWaveSegmentOfFirstNote()) {
        const int32_t frameCount = sourceWave->getFrameCount();
        std::vector<float> periods, pitches, weights;
        // The loop includes frameCount itself, which gives one value more than there are frames
        // and matches the count of frameCount + 1 passed on below.
        for (int32_t frame = 0; frame <= frameCount; ++frame) {
            const double time = frame / SXSourceWave::analysisFrameRate;
            const double note = std::floor(time / SampleSourceWave::noteLength);
            const double part = time / SampleSourceWave::noteLength - note;
            // The glide rises over the first eighth of a note: a part of 0.0625 gives 50 cents,
            // 0.125 and beyond give 100. A note therefore ends where the next begins: note 2 at
            // 5900 + 200 + 100 = 6200, note 3 at 5900 + 300 + 0.
            const double glide = 100 * std::min(part * 8, 1.0);
            pitches.push_back(static_cast<float>(5900 + 100 * note + glide + 20 * std::sin(time * 34)));
            // Periods are in samples and derive from the pitch just appended, so the pitch has to
            // be pushed first.
            periods.push_back(SampleSourceWave::sampleRate / ZTToneScale::centsToHertz(pitches.back()));
            // Loudest in the middle of a note, about 1.0, and down to about 0.2 at its borders.
            weights.push_back(static_cast<float>(0.2 + 0.8 * std::sin(part * 3.14)));
        }
        const auto makeData = [](const std::vector<float>& values) {
            return ZKData::createWithBytes(values.data(), static_cast<int32_t>(values.size() * sizeof(float)));
        };
        sourceWave->_setPitchDetectionValues(makeData(periods), makeData(pitches), makeData(weights), 0,
                                             frameCount + 1);
        // These setters run without any notice to the melody; computeEverything afterwards is what
        // brings the rate into the tables.
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(segment->getNotes()))
            note->_setNoteCurveWideAlignRate(0.5f);
        computeEverything();
    }

    // Copy the result if it has to outlast the next update, as the test does with the states
    // before and after the edit.
    const SXPlaySegment& getPlayed() const { return segment->getPlaySegment()->get(); }

    /// All tables anew, whatever is up to date.
    void computeEverything() {
        segment->invalidateTablesForChange(SXWholeMelodyChange, nullptr);
        SXWaveSegment::flushPendingTableUpdates();
    }

    SXWaveSegment* segment;
};

template <class T>
double getGreatestDifference(const SXPlayTable<T>& a, const SXPlayTable<T>& b) {
    if (a->size() != b->size())
        return std::numeric_limits<double>::infinity();
    double greatest = 0;
    for (size_t index = 0; index < a->size(); ++index) {
        const double scale = std::max(1.0, std::abs(static_cast<double>((*b)[index])));
        const double difference = std::abs(static_cast<double>((*a)[index]) - (*b)[index]) / scale;
        // A NaN or infinite difference is taken over directly, because std::max would drop a NaN
        // given as its second argument. Once in greatest it cannot be replaced by a finite one,
        // and it fails the EXPECT_LT of the caller.
        greatest = std::isfinite(difference) ? std::max(greatest, difference) : difference;
    }
    return greatest;
}

TEST(SXWaveSegmentTables, ComputeAnewWhatAnEditTouches) {
    struct {
        const char* name;
        // Has to fit what the edit alters: besides the notes, it is all that notesDidChange is
        // told.
        int32_t change;
        std::function<void(SXMelodyNote*)> edit;
    } const edits[] = {
        {"pitch", SXPitchChange, [](SXMelodyNote* note) { note->_setPitchOffset(300); }},
        {"detected pitch", SXPitchCentreChange, [](SXMelodyNote* note) { note->_setOrigPitchCenter(6450); }},
        {"amplitude", SXAmplitudeChange, [](SXMelodyNote* note) { note->_setAmplitude(0.3f); }},
        {"mute", SXMuteChange, [](SXMelodyNote* note) { note->_setIsMuted(true); }},
        {"formant", SXFormantChange, [](SXMelodyNote* note) { note->_setFormant(1.5f); }},
        {"transition", SXPitchTransitionChange, [](SXMelodyNote* note) { note->_setPitchTransition(0.2f); }},
        {"no glide", SXNoteListChange, [](SXMelodyNote* note) { note->_setWantsPitchTransition(false); }},
        {"trembling", SXPitchCurveChange, [](SXMelodyNote* note) { note->_setNoteCurveAlignRate(-2); }},
        {"border", SXNoteListChange, [](SXMelodyNote* note) { note->moveStartInSourceWave(0.07); }},
        {"timing", SXTimingChange, [](SXMelodyNote* note) { note->shiftTimeAnchorPlayTime(0.11); }},
    };
    // The first and last notes lack a neighbour on one side, where glides and borders have nothing
    // to join. With ten edits this makes 40 melodies.
    for (int32_t index : {0, 1, 5, noteCount - 1})
        for (const auto& edit : edits) {
            SCOPED_TRACE(std::string(edit.name) + " of note " + std::to_string(index));
            SungMelody sample;
            const SXPlaySegment before = sample.getPlayed();
            edit.edit(sample.getNote(index));
            sample.melody->notesDidChange(sample.getNotes({index}), edit.change);
            SXWaveSegment::flushPendingTableUpdates();
            // A copy, since the full computation that follows updates the same wave segment.
            const SXPlaySegment edited = sample.getPlayed();

            sample.computeEverything();
            const SXPlaySegment& expected = sample.getPlayed();
            EXPECT_LT(getGreatestDifference(edited.timeMap, expected.timeMap), 1e-9);
            EXPECT_LT(getGreatestDifference(edited.segmentTableA, expected.segmentTableA), 1e-6);
            EXPECT_LT(getGreatestDifference(edited.segmentTableB, expected.segmentTableB), 1e-4);
            EXPECT_LT(getGreatestDifference(edited.segmentTableC, expected.segmentTableC), 1e-4);
            EXPECT_LT(getGreatestDifference(edited.timeList, expected.timeList), 1e-9);
            // Without this an edit that had no effect would pass, as both computations would agree
            // on the unedited tables.
            EXPECT_TRUE(before.segmentTableA != edited.segmentTableA || before.segmentTableB != edited.segmentTableB ||
                        before.segmentTableC != edited.segmentTableC || before.timeMap != edited.timeMap);
        }
}

} // namespace
