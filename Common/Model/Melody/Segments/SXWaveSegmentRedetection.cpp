#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/SXTakeTimes.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKLog.h"

#include <cmath>

namespace {

/// The index of the note for which the time is nearest; the first one of equals.
template <class GetTime>
int32_t findNearestNote(ZKList* notes, double time, GetTime getTime) {
    int32_t nearest = 0;
    double shortest = 100000;
    for (int32_t index = 0; index < notes->getCount(); ++index) {
        const double distance = std::abs(getTime(notes->getObjectAtIndex<SXMelodyNote>(index)) - time);
        if (distance < shortest) {
            shortest = distance;
            nearest = index;
        }
    }
    return nearest;
}

double getFirstBarTime(SXTimeTrack* timeTrack) {
    SXBarTimeDefinition* firstBar = timeTrack ? timeTrack->getFirstBarPosition() : nullptr;
    return firstBar ? firstBar->getExternalTime() : 0;
}

} // namespace

bool SXWaveSegment::hasDetectedNotes() const {
    ZKList* detectedNotes = _sourceWave ? _sourceWave->getNotes() : nullptr;
    return detectedNotes && detectedNotes->getCount() > 0;
}

void SXWaveSegment::takeNotesFromDetectedSourceWave(bool usesTimeTracks, bool changesOnlyNoteList) {
    if (!_melody || !hasDetectedNotes())
        return;
    const ZKRef<SXWaveSegment> self(this);
    const bool takesAll = _melody->isDefinitionMelody() || _notes.isEmpty();
    const double oldPlayTimeOfSound = getPlayStartTime() - _timeOffsetToSourceWave;
    takeDetectedNotesInRange(takesAll ? SourceRange{0, _sourceWave->getDuration()}
                                      : getSourceRangeUpToNextNote(getLastNote()->getEndInSourceWave(), {{0, 0}, 1}));
    const double playTimeOfSound = getPlayStartTime() - _timeOffsetToSourceWave;
    const double offset = usesTimeTracks
                              ? getFirstBarTime(_melody->getTimeTrack()) - getFirstBarTime(_sourceWave->getTimeTrack())
                              : oldPlayTimeOfSound - playTimeOfSound;
    shiftInPlayTime(SXQuantaPerWholeNote / 8, offset);
    updateTables();
    giveNotesToMelody(changesOnlyNoteList);
}

void SXWaveSegment::takeNotesOfNewDetection(bool changesOnlyNoteList) {
    if (!_melody || !hasDetectedNotes())
        return;
    if (_melody->isDefinitionMelody() || _notes.isEmpty())
        return takeNotesFromDetectedSourceWave(false, changesOnlyNoteList);
    const ZKRef<SXWaveSegment> self(this);
    if (getFirstNote()->getStartInSourceWave() >= _sourceWave->getDuration())
        return removeFromMelody(); // of a new sound that has ended before
    const bool reachedEndOfSound = _endMargin <= 0;
    const double end = reachedEndOfSound ? _sourceWave->getDuration() : getLastNote()->getEndInSourceWave();
    const SXTakeTimes times = findTimesOfSound(end);
    takeDetectedNotesInRange(getSourceRangeUpToNextNote(end, times));
    takePlayTimes(times);
    updateTables();
    giveNotesToMelody(changesOnlyNoteList);
}

void SXWaveSegment::giveNotesToMelody(bool changesOnlyNoteList) {
    if (changesOnlyNoteList)
        _melody->insertNotesOfWaveSegment(this);
    else
        _melody->takeDetectedNotesOfWaveSegment(this);
}

void SXWaveSegment::takeDetectedNotesInRange(SourceRange range) {
    ZKList* detectedNotes = _sourceWave->getNotes();
    const int32_t firstIndex =
        findNearestNote(detectedNotes, range.start, [](auto* note) { return note->getStartInSourceWave(); });
    int32_t lastIndex =
        findNearestNote(detectedNotes, range.end, [](auto* note) { return note->getEndInSourceWave(); });
    if (lastIndex < firstIndex) {
        ZKLog("SXWaveSegment::takeNotesFromDetectedSourceWave inconsistency %d  %d", firstIndex, lastIndex);
        lastIndex = firstIndex;
    }
    while (getLastNote())
        _removeNote(getLastNote());
    for (int32_t index = firstIndex; index <= lastIndex; ++index)
        takeCopyOfDetectedNote(detectedNotes->getObjectAtIndex<SXMelodyNote>(index));
    cutNotesToRange(range);
    setNoteTimeHandles();
    updateTimeRange(_notes, defaultMargin, defaultMargin);
    applyPlayAlgorithm(_sourceWave->getPlayAlgorithmParams());
}

// From the first note on, and no more of the sound than there is room for in the melody.
SXWaveSegment::SourceRange SXWaveSegment::getSourceRangeUpToNextNote(double end, const SXTakeTimes& times) {
    const double start = getFirstNote()->getStartInSourceWave();
    SXMelodyNote* nextNote = getLastNote()->getNextNote();
    if (!nextNote)
        return {start, end};
    const double room = nextNote->getStartTime() - getFirstNote()->getStartTime();
    return {start, std::min(end, times.getSourceTime(times.getPlayTime(start) + room))};
}

void SXWaveSegment::takeCopyOfDetectedNote(SXMelodyNote* detectedNote) {
    SXMelodyNote* note = detectedNote->copy();
    _addNote(note);
    note->_setEndInSourceWave(detectedNote->getEndInSourceWave());
}

void SXWaveSegment::cutNotesToRange(SourceRange range) {
    SXMelodyNote* first = getFirstNote();
    if (first->getStartInSourceWave() < range.start && first->getEndInSourceWave() > range.start)
        first->resetStartInSourceWave(range.start);
    SXMelodyNote* last = getLastNote();
    if (last->getStartInSourceWave() < range.end && last->getEndInSourceWave() > range.end)
        last->_setEndInSourceWave(range.end);
}
