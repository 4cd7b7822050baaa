/*
 * Checks that the tables a wave segment renews after the edit of one note sound the same as tables
 * computed anew. Each case builds a fresh melody, edits one note directly, reports the change with
 * notesDidChange() and flushes the pending updates. It then invalidates the whole melody, computes
 * again and compares both results. A comparison with the tables from before the edit shows that
 * the edit reached them at all.
 */
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "tests/Common/Model/Melody/SamplePlayTables.h"
#include "tests/Common/Model/SamplePitches.h"

#include <gmock/gmock.h>

#include <cmath>
#include <functional>

using namespace testing;

namespace {

constexpr int32_t noteCount = 12;

/// A melody whose recording has a voice.
struct SungMelody : SampleMelody {
    SungMelody() : SampleMelody(1, noteCount), segment(melody->getWaveSegmentOfFirstNote()) {
        SamplePitches::sing(sourceWave);
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(segment->getNotes()))
            note->_setNoteCurveWideAlignRate(0.5f);
        // The recording and the notes were changed behind the melody's back, without
        // notesDidChange(), so tables from the base constructor would not fit them.
        computeEverything();
    }

    const SXPlaySegment& getPlayed() const { return segment->getPlaySegment()->get(); }

    /// All tables anew, whatever is up to date.
    void computeEverything() {
        segment->invalidateTablesForChange(SXWholeMelodyChange, nullptr);
        SXWaveSegment::flushPendingTableUpdates();
    }

    SXWaveSegment* segment;
};

TEST(SXWaveSegmentTables, ComputeAnewWhatAnEditTouches) {
    struct {
        const char* name;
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
    // The first and the last note have a neighbour on one side only; the others have one on both.
    for (int32_t index : {0, 1, 5, noteCount - 1})
        for (const auto& edit : edits) {
            SCOPED_TRACE(std::string(edit.name) + " of note " + std::to_string(index));
            SungMelody sample;
            const SXPlaySegment before = sample.getPlayed();
            edit.edit(sample.getNote(index));
            sample.melody->notesDidChange(sample.getNotes({index}), edit.change);
            SXWaveSegment::flushPendingTableUpdates();
            // A copy, since computeEverything() below renews what getPlayed() refers to.
            const SXPlaySegment edited = sample.getPlayed();

            sample.computeEverything();
            const SXPlaySegment& expected = sample.getPlayed();
            expectSameSound(edited, expected);
            // Guards against an edit that does nothing, which would pass the comparison above.
            // timeMap and segmentTableB are shared pointers, so this asks whether a table was
            // replaced, not whether its values differ.
            EXPECT_TRUE(before.segmentTableA != edited.segmentTableA || before.segmentTableB != edited.segmentTableB ||
                        before.segmentTableC != edited.segmentTableC || before.timeMap != edited.timeMap);
        }
}

} // namespace
