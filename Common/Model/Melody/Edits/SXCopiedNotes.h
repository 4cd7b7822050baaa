#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

class SXMelody;
class ZTToneScale;

/// Notes on the pasteboard, and what whoever pastes them wants to know of the melody that they come from.
struct SXCopiedNotes {
    /// Puts copies of the melody's notes on the pasteboard, in place of what it held.
    static void write(SXMelody* melody, ZKList* notes);
    /// New copies each time, or none.
    static SXCopiedNotes read();

    /// SXWaveSegment, in no melody. Notes that followed each other in one sound still do.
    ZKRef<ZKList> waveSegments = ZKNew<ZKList>();
    ZKRef<ZKList> notes = ZKNew<ZKList>(); ///< of all of them
    ZKRef<ZTToneScale> toneScale;          ///< null when it is not known
    bool wasTrackStereo = false;
    bool hadPitches = false; ///< in their melody, whatever their sound was taken for; false when it is not known
    double startTime = 0;    ///< where they were played
    double offsetFromPosition =
        0; ///< by how much the first note was played later than it stands in the score, in seconds

private:
    void addCopies(const ZKList* originals);
};
