#pragma once

#include "Common/Model/Curves/ZTBezierCurve.h"

class SXMelodyNote;
class SXWaveSegment;

/// The curve from play time (x) to source time (y) of a wave segment, made of the time handles' segments of its notes.
class SXBezierTimeModifier : public ZTBezierCurve {
    ZK_OBJECT(SXBezierTimeModifier, ZTBezierCurve)
public:
    /// Plays the whole wave segment at the speed of the recording.
    SXBezierTimeModifier* initWithWaveSegment(SXWaveSegment* waveSegment);
    /// Takes the segments of the notes' time handles. Null, and nothing done, without notes in a wave segment.
    SXBezierTimeModifier* rebuildFromNotes(ZKList* notes);
    /// Fills the part of the wave segment's table from source frames to play times that the notes concern, and answers
    /// its first and last index.
    void fillSourceToPlayTable(ZKList* notes, int32_t* firstIndex, int32_t* lastIndex);

private:
    SXWaveSegment* _waveSegment = nullptr; ///< it owns the modifier
};
