#pragma once

#include <cstdint>

/// What changed in some notes. The melody hands it on to the wave segments that play them, which compute no more of
/// their tables anew than that change asks for. The numbers are fixed: other code passes them as they are.
enum SXNoteChange : int32_t {
    SXWholeMelodyChange = 0,    ///< notes came or were analysed again
    SXDetectedPitchChange = 1,  ///< the detected pitch was corrected
    SXNoteListChange = 2,       ///< notes came, went, or have other ends
    SXNoteSeparationChange = 3, ///< the border between two notes moved
    SXRhythmSeparationChange = 4,
    SXPitchChange = 5,
    SXAmplitudeChange = 6,
    SXMuteChange = 7,
    SXFormantChange = 8,
    SXPitchTransitionChange = 9,
    SXPitchCurveChange = 10,  ///< modulation or drift
    SXPitchCentreChange = 11, ///< the detected pitch centre was moved by hand
    SXTimingChange = 12,
    SXPlayRangeChange = 13, ///< whole wave segments moved in play time
};
