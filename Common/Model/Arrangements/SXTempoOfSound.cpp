#include "Common/Model/Arrangements/SXTempoOfSound.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace {

bool playsAsRecorded(SXMelody& melody) {
    constexpr double tolerance = 0.01;
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(melody.getAllWaveSegments()))
        if (std::abs(waveSegment->getPlayRate() - 1) > tolerance)
            return false;
    return true;
}

/// In front, the bars of the other time track up to that position, at the tempo that follows.
void putBarsInFront(SXTimeTrack& timeTrack, const SXTimeTrack& other, int32_t quanta) {
    for (int32_t index = other.getBarPositions()->getCount() - 1; index >= 0; --index) {
        auto* bars = other.getBarPositions()->getObjectAtIndex<SXBarTimeDefinition>(index);
        const int32_t length = quanta - bars->getStartQuanta();
        if (length <= 0)
            continue;
        ZKRef<SXBarTimeDefinition> first = timeTrack.getFirstBarPosition();
        const double start = first->getExternalTime() - length * first->getSecondsPerQuantum();
        if (first->hasIndividualBeats() || first->getSignatureNum() != bars->getSignatureNum() ||
            first->getSignatureDenom() != bars->getSignatureDenom()) {
            const double tempo = first->getTempo();
            first = ZKNew<SXBarTimeDefinition>();
            first->setSignatureTempoAndTime(bars->getSignatureNum(), bars->getSignatureDenom(), tempo, start);
            timeTrack._insertBarPositionAtIndex(first, 0);
        } else {
            first->setStartTime(start);
        }
        quanta = bars->getStartQuanta();
    }
    timeTrack.rebuildClickTable();
}

/// What lies there stays in the bar that it has in the old time track.
void keepBarNumber(SXTimeTrack& timeTrack, const SXTimeTrack& old, double time) {
    const auto getNearestBarLine = [](const SXTimeTrack& track, double quarterNotes) {
        return track.getQuantaForTime(track.getNearestBarTime(track.getTimeForQuarterNotes(quarterNotes)));
    };
    const double missing = old.getQuarterNotesForTime(time) - timeTrack.getQuarterNotesForTime(time);
    if (missing > 0)
        putBarsInFront(timeTrack, old, getNearestBarLine(old, missing));
    else
        timeTrack.removeBarPositionsBeforeQuanta(getNearestBarLine(timeTrack, -missing));
}

/// Whether it is a later part of the same recording, which lost some notes in between.
bool continuesSound(const SXWaveSegment& waveSegment, const SXWaveSegment& previous) {
    constexpr double tolerance = 0.01;
    return waveSegment.getSourceWave() == previous.getSourceWave() &&
           std::abs(waveSegment.getMedianTimeOffset() - previous.getMedianTimeOffset()) < tolerance;
}

/// Each sound begins on the beat where it began in the old time track, or later, once the one before it has ended. The
/// old time is that of the first note.
void putSoundsOnOldBeats(SXMelody& melody, const SXTimeTrack& timeTrack, const SXTimeTrack& old, double oldTime,
                         int32_t gridQuanta) {
    const auto findShift = [&](SXMelodyNote* note, double time) {
        return timeTrack.getTimeForQuarterNotes(old.getQuarterNotesForTime(time)) - note->getTimeAnchorPlayTime();
    };
    const double firstShift = findShift(melody.getFirstNote(), oldTime);
    std::vector<std::pair<SXWaveSegment*, double>> shifts;
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(melody.getAllWaveSegments())) {
        double shift = firstShift;
        if (!shifts.empty()) {
            const auto [previous, previousShift] = shifts.back();
            SXMelodyNote* first = waveSegment->getFirstNote();
            const double room = waveSegment->getPlayStartTime() - previous->getPlayEndTime();
            shift = continuesSound(*waveSegment, *previous)
                        ? previousShift
                        : std::max(findShift(first, first->getTimeAnchorPlayTime()), previousShift - room);
        }
        shifts.emplace_back(waveSegment, shift);
    }
    for (const auto& [waveSegment, shift] : shifts)
        waveSegment->shiftInPlayTime(gridQuanta, shift - firstShift);
    melody.moveInTime(firstShift, gridQuanta);
}

} // namespace

void SXTakeTempoOfSound(SXArrangement& arrangement, SXMelody& melody) {
    constexpr int32_t eighthNote = SXQuantaPerQuarterNote / 2;
    SXTimeTrack& timeTrack = *arrangement.getTimeTrack();
    const bool isInOnePiece = melody.getAllWaveSegments()->getCount() == 1;
    // The recording's bars may have been corrected since the notes were put into them.
    if (isInOnePiece)
        melody.assignScorePositionsFromSource(melody.getMelodyNotes(), eighthNote);
    arrangement.adoptSourceWaveTimeScale(&melody, true);
    const bool isAlone = arrangement.getMelodiesWithNotes()->getCount() == 1;
    const ZKRef<SXTimeTrack> old = timeTrack.getSavedCopy();
    const double oldTime = melody.getFirstNote()->getTimeAnchorPlayTime();
    if (!isAlone)
        keepBarNumber(timeTrack, *old, oldTime);
    const bool isAsRecorded = isInOnePiece || playsAsRecorded(melody);
    if (isInOnePiece)
        melody.adaptOriginalTimingToScore();
    if (isAsRecorded && !isAlone) // the sound's own bars may begin elsewhere than those of the song
        putSoundsOnOldBeats(melody, timeTrack, *old, oldTime, eighthNote);
    if (isAsRecorded && !isInOnePiece)
        melody.findScorePositions(nullptr, eighthNote); // in the new bars they are where they were sung
    if (!isAlone)
        timeTrack.setStartTime(old->getFirstBarPosition()->getExternalTime());
}
