#include "benchmarks/Support/Comparison.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

// An edit costs what it touches. Its peer is what no edit can do without: the new tables of the wave segments that play
// the notes.

namespace {

constexpr int32_t notesInEachSegment = 20;

/// Moves one note to and fro, with all that follows: undo, notices, tables.
void moveOneNote(SampleMelody& sample, double seconds) {
    ZKPoolScope pool;
    sample.melody->moveNotesTime(sample.getNotes({notesInEachSegment + 5}), 0, seconds);
    SXWaveSegment::flushPendingTableUpdates();
    sample.track->undoManager->closeCurrentFrame();
}

void moveOneNoteOf(const Comparison& compare, int32_t noteCount) {
    SampleMelody sample(noteCount / notesInEachSegment, notesInEachSegment);
    SXWaveSegment::flushPendingTableUpdates();
    SXWaveSegment* waveSegment = sample.getNote(notesInEachSegment + 5)->getWaveSegment();
    compare(
        [&] {
            moveOneNote(sample, 0.05);
            moveOneNote(sample, -0.05);
        },
        [&] {
            for (int32_t count = 0; count < 2; ++count) {
                ZKPoolScope pool;
                waveSegment->invalidateTablesForChange(SXWholeMelodyChange, nullptr);
                SXWaveSegment::flushPendingTableUpdates();
            }
        });
}

} // namespace

ZK_COMPARE("move one of 200 notes, beside the tables of its wave segment", 1.5) { moveOneNoteOf(compare, 200); }

ZK_COMPARE("move one of 2,000 notes, beside the tables of its wave segment", 1.5) { moveOneNoteOf(compare, 2000); }

ZK_COMPARE("move one of 20,000 notes, beside the tables of its wave segment", 1.5) { moveOneNoteOf(compare, 20000); }
