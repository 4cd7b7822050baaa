#pragma once

#include <cstdint>
#include <vector>

/// The kinds of representations. Each class of them has one, and a view chooses by them what it shows and hits.
enum ZTRepresentationType : int32_t {
    SXBaseRepresentationType = 0,
    SXMelodyRepresentationType = 1,
    SXArrangementTrackRepType = 2,
    SXArrangementMelodyRepType = 3,
    SXEditorMelodyRepType = 4,
    SXDefEditorMelodyRepType = 5,
    SXNoteRepresentationType = 6,
    SXArrangementNoteRepType = 7,
    SXEditorNoteRepType = 8,
    SXEditorNoteQuantRepType = 9,
    SXEditorNoteOrigRepType = 10,
    SXEditorRhythmNoteRepType = 11,
    SXEditorNoteFormantRepType = 12,
    SXEditorNoteSeparatorRepType = 13,
    SXEditorNotePitchTransRepType = 14,
    SXEditorNoteFormTransRepType = 15,
    SXEditorNoteAmpTransRepType = 16,
    SXEditorRhythmNoteSeparatorRepType = 17,
    SXEditorNoteAssignmentRepType = 18,
    SXEditorNoteTimeHandleRepType = 19,
    SXEditorNoteBackHandleRepType = 20,
    SXEditorSegmStartSepaRepType = 21,
    SXEditorSegmEndSepaRepType = 22,
    SXScoreMelodyRepType = 23,
    SXArrangementScoreNoteRepType = 24,
    SXScoreNoteRepType = 25,
    OVEditorMelodyRepType = 26,
    OVEditorNoteRepType = 27,
};

using ZTRepresentationTypes = std::vector<ZTRepresentationType>;
