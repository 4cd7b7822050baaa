#pragma once

#include <cstdint>

/// What the pointer does to notes. SXNoteTools has more about each.
enum SXNoteTool : int32_t {
    SXSelectTool = 0,
    SXScrollTool = 1, ///< while the command key is held
    SXZoomTool = 2,   ///< and Alt with it
    SXNoteSeparationTool = 3,
    SXSegmentSeparationTool = 4,
    SXRhythmNoteSeparationTool = 5,
    SXEditPitchTool = 6,
    SXCorrectDetectedPitchTool = 7,
    SXPitchAlignTool = 8,
    SXPitchWideAlignTool = 9,
    SXEditTimeTool = 10,
    SXEditTimeStretchTool = 11,
    SXEditQuantizeTool = 12,
    SXEditTimeHandleTool = 13,
    SXEditFormantTool = 14,
    SXEditAmplitudeTool = 16,
    SXEditMuteTool = 17,
    SXEditPitchAssignmentTool = 18,
    SXCorrectPitchCenterTool = 19,
    SXEditPitchTransitionTool = 31,
    SXEditFormantTransitionTool = 32,
    SXEditAmpTransitionTool = 33,
    SXEditScoreTimeTool = 34,
    SXDefineScoreTimeTool = 35,
    SXAssignScoreNoteTool = 38,
    SXMoveNoteAnchorTool = 39,
    SXPlayAlgoTool = 41,
    SXMidiSendTool = 42,
    SXCorrectDefinitionTool = 43,
};
