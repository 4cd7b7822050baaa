/*
 * Compares where the melody plays its notes with where they lie in the source wave, and hands
 * notes, tone scale and bar positions to the wave if one constant shift separates the two. The
 * shift comes from the wave segment of the first note and also converts play times back to source
 * times. Resetting and comparing time tracks both pass the same eligibility test before they touch
 * the wave.
 */
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXTimeTrack.h"

#include <cmath>

// A melody whose notes were corrected can become the analysis of its sound, as long as it plays that sound straight
// through.

namespace {

constexpr double timeTolerance = 0.0001;

/// How much later than in the sound the wave segment is played.
double getTimeShift(SXWaveSegment* waveSegment) {
    // A segment that plays at 5.0 from offset 2.0 gives 3.0, so sound at 2.5 is heard at 5.5.
    return waveSegment->getPlayStartTime() - waveSegment->getTimeOffsetToSourceWave();
}

} // namespace

bool SXMelody::hasOnlyShiftedNoteTimes() {
    if (!getWaveSegmentOfFirstNote())
        return false;
    const double shift = getTimeShift(getWaveSegmentOfFirstNote());
    for (SXMelodyNote* note : _melodyNotes) {
        // With a shift of 3.0, an anchor at 2.5 in the sound must play at 5.5; at 5.6 the
        // difference is 3.1 and the melody fails.
        const double noteShift = note->getTimeAnchorPlayTime() - note->getTimeAnchorInSourceWave();
        if (std::abs(noteShift - shift) > timeTolerance)
            return false;
    }
    return true;
}

bool SXMelody::canResetBaseSourceWaveToCurrentMelodyState() {
    return _allWaveSegments.getCount() == 1 && hasOnlyShiftedNoteTimes();
}

void SXMelody::resetBaseSourceWaveToCurrentMelodyState() {
    SXWaveSegment* waveSegment = getWaveSegmentOfFirstNote();
    // The middle test also proves that there is a first wave segment, so it must stand before the
    // segment is dereferenced.
    if (!getTimeTrack() || !canResetBaseSourceWaveToCurrentMelodyState() || !waveSegment->getSourceWave())
        return;
    const ZKRef<SXTimeTrack> timeTrack = ZKNew<SXTimeTrack>();
    timeTrack->takeBarPositionsFrom(getTimeTrack());
    // The sign turns play time into source time: with a shift of 3.0, a bar at 5.0 goes to 2.0.
    timeTrack->shiftBarPositions(-getTimeShift(waveSegment));
    for (SXMelodyNote* note : _melodyNotes)
        note->setOrigScorePosition(timeTrack, note->getCurrentScorePositionQuanta(), false);
    waveSegment->getSourceWave()->takeAnalysisFromMelody(waveSegment->getPlayAlgorithm(), getToneScale(), timeTrack,
                                                         _notesHaveTonalMeaning, _melodyNotes);
}

bool SXMelody::timeTrackMatchesSourceWave() {
    SXTimeTrack* timeTrack = getTimeTrack();
    SXWaveSegment* waveSegment = getWaveSegmentOfFirstNote();
    if (!timeTrack || !canResetBaseSourceWaveToCurrentMelodyState() || !waveSegment->getSourceWave())
        return false;
    const double shift = getTimeShift(waveSegment);
    SXTimeTrack* sourceTimeTrack = waveSegment->getSourceWave()->getTimeTrack();
    const int32_t end = timeTrack->getQuantaForTime(getLastNoteEndTime(), SXQuantaPerQuarterNote);
    int32_t quanta = timeTrack->getQuantaForTime(getFirstNoteStartTime(), SXQuantaPerQuarterNote);
    // Compares once per quarter note, excluding the end.
    for (; quanta < end; quanta += SXQuantaPerQuarterNote)
        if (std::abs(timeTrack->getTimeForQuanta(quanta) - shift - sourceTimeTrack->getTimeForQuanta(quanta)) >
            timeTolerance)
            return false;
    return true;
}
