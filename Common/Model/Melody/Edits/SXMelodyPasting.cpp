/*
 * Reads the copied notes, looks for a place, clears it of silences or replaced notes, and inserts
 * the wave segments one behind the other. PastePlace only searches, and pasting goes on only when
 * it answers NotesWerePasted, so a refused paste leaves the melody as it was. The place then
 * decides whether the segments go in by quanta or by play time. notesWereAdded has to come after
 * the insertion, since it resolves overlaps and so may take out some of the new notes again.
 */
#include "Common/Model/Melody/Edits/SXCopiedNotes.h"
#include "Common/Model/Melody/Notes/SXBarSteps.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <cmath>
#include <cstdlib>

// Pasting notes: at a time, on a grid, at the same place in a bar, or in place of the selected notes.

namespace {

// A note claims only this part of its span when room is looked for. Where its tail reaches into
// the next wave segment, resolveWaveSegmentOverlaps shortens it later.
double getOccupiedSpan(SXMelodyNote* note) { return SXMelody::occupiedPart * note->getTimeSegmentPlaySpan(); }

/// Of those notes, copying leaves out what comes before the first tonal one.
SXMelodyNote* getFirstCopiedNote(ZKList* notes) {
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (!note->isNonTonal())
            return note;
    // Among nothing but silences, the first one counts.
    return notes->getFirstObject<SXMelodyNote>();
}

/// Looks for the place of pasted notes in a melody.
class PastePlace {
public:
    // Keeps plain pointers to the first and last copied note, so the copies must stay alive as
    // long as this object. There must be at least one note, because the search uses both pointers
    // without asking.
    PastePlace(SXMelody* melody, const SXCopiedNotes& copies, const SXMelody::PasteOptions& options)
        : _melody(melody), _timeTrack(melody->getTimeTrack()), _first(copies.notes->getFirstObject<SXMelodyNote>()),
          _last(copies.notes->getLastObject<SXMelodyNote>()), _offset(copies.offsetFromPosition), _options(options),
          _start(options.pastesAtCopiedTime ? copies.startTime : options.playTime) {}

    double getStart() const { return _start; }
    /// Up to here there must be room.
    double getEnd() const { return _end; }
    // To be asked after the search, which may have left the grid.
    bool isOnGrid() const { return _options.gridQuanta != 0 && _options.snaps; }
    int32_t getQuanta() const { return _quanta; }

    // These answer a PasteStatus.

    int32_t takePlaceOfNotes(ZKList* notes);
    int32_t findRoom();

private:
    int32_t findRoomOnGrid();
    int32_t findRoomAtStart();
    // From the first anchor to the end of the last note's occupied part, in play time. Anchors at
    // 2.0 and 5.0 with an occupied span of 0.4 need 3.4 seconds.
    double getNeededSpan() const {
        return _last->getTimeAnchorPlayTime() - _first->getTimeAnchorPlayTime() + getOccupiedSpan(_last);
    }
    /// One step along the grid. Bars may differ in their length.
    int64_t goOn(int64_t quanta, int32_t direction) const {
        // A grid above 0 is a fixed step, while a negative one stands for bars, whose length is
        // asked for at that very place. The sum is made in 64 bits and narrowed by the callers, so
        // it cannot overflow.
        return quanta + (_options.gridQuanta > 0 ? direction * _options.gridQuanta
                                                 : SXGetBarStep(_timeTrack, ZKSaturate<int32_t>(quanta), direction));
    }
    int32_t findNearestQuanta() const;
    void moveToQuanta(int64_t quanta);
    // Only tonal notes stand in the way. Silences are taken out by clearWayForNotes.
    bool isStartOccupied() const { return _melody->getTonalNoteCoveringTime(_start, SXMelody::occupiedPart); }
    bool isRangeOccupied(ZKList* notesToSkip = nullptr) const {
        return _melody->hasTonalNoteInRange(_start, _end, SXMelody::occupiedPart, notesToSkip);
    }

    SXMelody* _melody;
    SXTimeTrack* _timeTrack;
    SXMelodyNote* _first;
    SXMelodyNote* _last;
    double _offset;
    // A copy, because the search sets gridQuanta to 0 when the notes are to go in by time.
    SXMelody::PasteOptions _options;
    double _start;
    double _end = 0;
    // Set by moveToQuanta alone, so it means something only while isOnGrid() holds.
    int32_t _quanta = 0;
};

// The selection decides the start here, and the time and grid in the options are ignored.
int32_t PastePlace::takePlaceOfNotes(ZKList* notes) {
    _options.gridQuanta = 0;
    _start = getFirstCopiedNote(notes)->getTimeAnchorPlayTime();
    _end = _start + getNeededSpan();
    // The notes to be replaced do not count, since they will be gone by then. Any other tonal note
    // in the range refuses the paste.
    if (isRangeOccupied(notes))
        return SXMelody::NotEnoughSpaceAfterPosition;
    // A selection from 2.0 to 4.0 takes up to 2.0 seconds. Notes that need 2.5 are refused even if
    // nothing follows.
    const double span = notes->getLastObject<SXMelodyNote>()->getTimeSegmentEndPlayTime() - _start;
    return getNeededSpan() > span ? SXMelody::TooLongForSelection : SXMelody::NotesWerePasted;
}

int32_t PastePlace::findRoom() {
    // Put as a negation so that a time that is not a number is refused as well, for which every
    // comparison is false.
    if (!(std::abs(_start) <= SXFarthestTime))
        return SXMelody::NotEnoughSpace;
    return _options.gridQuanta == 0 ? findRoomAtStart() : findRoomOnGrid();
}

int32_t PastePlace::findRoomAtStart() {
    _end = _start + getNeededSpan();
    // Asked before the range, so that an occupied start is told apart from too little room behind
    // it.
    if (isStartOccupied())
        return SXMelody::NotEnoughSpace;
    return isRangeOccupied() ? SXMelody::NotEnoughSpaceAfterPosition : SXMelody::NotesWerePasted;
}

// Tries the nearest place on the grid and then one more: the exact copied time when that was asked
// for, otherwise the next step onwards. It looks no further than that.
int32_t PastePlace::findRoomOnGrid() {
    const double wantedStart = _start;
    moveToQuanta(findNearestQuanta());
    if (!isStartOccupied() && !isRangeOccupied())
        return SXMelody::NotesWerePasted;
    if (_options.pastesAtCopiedTime) { // played beside the beat, they may have room there
        _options.gridQuanta = 0;
        _start = wantedStart;
        return findRoomAtStart();
    }
    moveToQuanta(goOn(_quanta, 1));
    if (isStartOccupied())
        return SXMelody::NotEnoughSpaceOnGrid;
    return isRangeOccupied() ? SXMelody::NotEnoughSpaceAfterPosition : SXMelody::NotesWerePasted;
}

/// Where the first note lies as it did: in its bar, or on the grid.
int32_t PastePlace::findNearestQuanta() const {
    const int64_t wanted = _timeTrack->getQuantaForTime(_start);
    if (const int32_t grid = _options.gridQuanta; grid > 0) {
        // The distance is rounded, not the target, so a note that lay beside the grid lines stays
        // beside them. With a grid of 100, a copied place of 130 and a wanted one of 290, the
        // distance 160 gives (160 + 50) / 100 = 2 steps and the answer 330. The sign is put back
        // afterwards, because integer division cuts towards zero.
        const int64_t distance = wanted - _first->getCurrentScorePositionQuanta();
        const int64_t steps = (std::abs(distance) + grid / 2) / grid;
        return ZKSaturate<int32_t>(_first->getCurrentScorePositionQuanta() + (distance < 0 ? -steps : steps) * grid);
    }
    auto barStart = static_cast<int32_t>(wanted);
    _timeTrack->getTimeOfBarAtOrBeforeQuanta(&barStart);
    const int32_t quantaPerBar = SXGetBarStep(_timeTrack, barStart, 1);
    // The remainder keeps the note within a bar that is shorter than its old one: 1400 in a bar of
    // 1000 becomes 400.
    const int64_t quanta = int64_t(barStart) + _first->getCurrentQuantaPositionInBar() % quantaPerBar;
    // Beyond half a bar, the same place in a neighbouring bar is nearer. With bars of 1000, a note
    // at 900 in its bar and a wanted place of 3100, the first try is 3900. As 3100 is less than
    // 3400, the answer becomes 2900.
    if (wanted < quanta - quantaPerBar / 2)
        return ZKSaturate<int32_t>(goOn(quanta, -1));
    return ZKSaturate<int32_t>(wanted > quanta + quantaPerBar / 2 ? goOn(quanta, 1) : quanta);
}

void PastePlace::moveToQuanta(int64_t quanta) {
    _quanta = ZKSaturate<int32_t>(quanta);
    _start = _timeTrack->getTimeForQuanta(_quanta);
    // Without snapping, the notes keep their copied offset from the position and their distances
    // in play time.
    if (!_options.snaps) {
        _start += _offset;
        _end = _start + getNeededSpan();
        return;
    }
    // Snapped notes keep their distance in quanta, so the end follows from the tempo at the new
    // place and not from the copied times.
    const int64_t span = int64_t(_last->getCurrentScorePositionQuanta()) - _first->getCurrentScorePositionQuanta();
    _end = _timeTrack->getTimeForQuanta(ZKSaturate<int32_t>(_quanta + span)) + getOccupiedSpan(_last);
}

/// With the silences before them.
void includePreviousSilences(ZKList* notes) {
    // The list must not be empty. Each silence goes to the front, which keeps the order of the
    // melody, and the first tonal note ends the walk.
    SXMelodyNote* previous = notes->getFirstObject<SXMelodyNote>()->getPreviousNote();
    for (; previous && previous->isNonTonal(); previous = previous->getPreviousNote())
        notes->insertObjectAtIndex(previous, 0);
}

} // namespace

// -- Pasting

SXMelody::PasteResult SXMelody::pasteNotesFromPasteboard(const PasteOptions& options) {
    const SXCopiedNotes copies = SXCopiedNotes::read();
    if (!getTimeTrack() || copies.notes->getCount() == 0)
        return {};
    PastePlace place(this, copies, options);
    const ZKRef<ZKList> replacedNotes = ZKList::createWithList(getSelectedNotes(true));
    const bool replaces = replacedNotes->getCount() > 0;
    const int32_t status = replaces ? place.takePlaceOfNotes(replacedNotes) : place.findRoom();
    if (status != NotesWerePasted)
        return {.status = status};

    // Range and emptiness must be noted before anything is removed or inserted, because
    // notesWereAdded needs the former state.
    const SXTimeRange oldRange = getNotesTimeRange();
    const bool wasEmpty = _melodyNotes.isEmpty();
    ZKRef<ZKList> pitchPattern;
    SXMelodyNote* anchor = nullptr;
    if (replaces) {
        includePreviousSilences(replacedNotes);
        // The pitches have to be read while the replaced notes are still there. In all other cases
        // the pattern stays null.
        if (options.takesReplacedPitches && _notesHaveTonalMeaning)
            pitchPattern = makePitchPattern(replacedNotes, getToneScale());
        removeNoteRuns(replacedNotes);
        // Looked up after the removal, so that the anchor cannot be one of the removed notes.
        anchor = getLastTonalNoteBefore(place.getStart(), occupiedPart);
    } else
        anchor = clearWayForNotes(place.getStart(), place.getEnd());

    const int32_t scoreGridQuanta = limitScoreGrid(options.scoreGridQuanta);
    if (place.isOnGrid())
        insertWaveSegmentsAtQuanta(anchor, copies.waveSegments, place.getQuanta(), scoreGridQuanta);
    else
        insertWaveSegmentsAtTime(anchor, copies.waveSegments, scoreGridQuanta, place.getStart());
    applyPitchPattern(copies.notes, pitchPattern, 0);
    ZKList* pastedNotes = notesWereAdded(copies.notes, wasEmpty, copies.wasTrackStereo, oldRange);
    if (getTimeTrack()->getDetectionState() == SXTimeIsUndefined)
        getTimeTrack()->_setDetectionState(SXTimeIsFromUser);

    // The end is reckoned from the notes that have remained. If resolving the overlaps has left
    // none, the span is 0 and the time answered is the start.
    auto* last = pastedNotes->getLastObject<SXMelodyNote>();
    const double span = last ? last->getEndTime() - pastedNotes->getFirstObject<SXMelodyNote>()->getStartTime() : 0;
    return {NotesWerePasted, pastedNotes, place.getStart() + span};
}

/// Takes the silences out of a stretch of time where no tonal note begins. Answers the note that is then before it.
SXMelodyNote* SXMelody::clearWayForNotes(double start, double end) {
    // Silences that begin behind the end may stay, so the border moves back to the earliest of
    // them.
    SXMelodyNote* next = getFirstTonalNoteFrom(end);
    while (next && next->getPreviousNote() && next->getPreviousNote()->isNonTonal() &&
           next->getPreviousNote()->getStartTime() > end)
        next = next->getPreviousNote();
    // In the same way, silences that end before the start stay, and the last of them becomes the
    // anchor.
    SXMelodyNote* previous = getLastTonalNoteBefore(start, occupiedPart);
    while (previous && previous->getNextNote() && previous->getNextNote()->isNonTonal() &&
           previous->getNextNote()->getEndTime() < start)
        previous = previous->getNextNote();

    // Where there is no neighbour on one side, the melody's own start or end is the border.
    ZKList* silences = getNonTonalNotesInRange(previous ? previous->getEndTime() : getFirstNoteStartTime(),
                                               next ? next->getStartTime() : getLastNoteEndTime());
    silences->reverse();
    removeNotesAlone(silences);
    return previous;
}

/// What follows from new notes, when they are in the melody. Answers those that have found room.
ZKList* SXMelody::notesWereAdded(ZKList* notes, bool areFirst, bool isTrackStereo, SXTimeRange oldRange) {
    // Must come before getRemainingNotes, because resolving overlaps can remove new notes, and
    // neither the answer nor the notification may name those.
    notesDidChange(resolveWaveSegmentOverlaps(), SXTimingChange, SXUpdateTables);
    notesDidChange(ZKList::createWithList(_melodyNotes), SXWholeMelodyChange, SXUpdateDisplay);
    ZKList* remainingNotes = getRemainingNotes(notes);
    // The channel is only ever switched to stereo here, and only by the first notes of a melody.
    if (areFirst && isTrackStereo && _track && _track->getMixerTrack())
        _track->getMixerTrack()->setChannelFormat(ZKAudioStereo);
    // Where they have taken the place of all others, nothing is left that the former meaning could hold for.
    if (remainingNotes->getCount() > 0 && remainingNotes->getCount() == _melodyNotes.getCount())
        takeTonalMeaning(getWaveSegmentOfFirstNote()->getSourceWave());
    ZKNotificationCenter::getDefaultCenter()->postNotification(
        "SXNotesWereAddedToMelodyNotification"_zk, this,
        ZKDictionary::createWithObjectsAndKeys(ZKList::createWithList(remainingNotes), "notes"_zk));
    postTimeRangeIfChanged(oldRange);
    return remainingNotes;
}

// Makes the test of findRoomAtStart for notes at their own times. An empty melody has room for
// anything, even from another source. Otherwise an empty list is refused.
bool SXMelody::hasRoomForNotes(ZKList* notes, bool mustHaveSameSource) {
    if (_melodyNotes.isEmpty())
        return true;
    auto* first = notes->getFirstObject<SXMelodyNote>();
    if (!first || (mustHaveSameSource && !getSourceWaves()->containsObjectIdenticalTo(first->getSourceWave())))
        return false;
    auto* last = notes->getLastObject<SXMelodyNote>();
    const double start = first->getTimeAnchorPlayTime();
    return !getTonalNoteCoveringTime(start, occupiedPart) &&
           !hasTonalNoteInRange(start, last->getTimeAnchorPlayTime() + getOccupiedSpan(last), occupiedPart);
}

// -- Inserting wave segments one behind the other

namespace {

// Null is allowed, as there is no anchor when nothing lies before the new notes.
void endNoteGroup(SXMelodyNote* note) {
    if (note)
        note->_setIsGroupedWithNextNote(false);
}

} // namespace

void SXMelody::insertWaveSegmentsAtTime(SXMelodyNote* anchor, ZKList* waveSegments, int32_t scoreGridQuanta,
                                        double playTime) {
    endNoteGroup(anchor);
    // One offset for all segments keeps the gaps in play time: copied at 1.0 and 4.0 and pasted at
    // 10.0, they begin at 10.0 and 13.0.
    const double offset =
        playTime - waveSegments->getFirstObject<SXWaveSegment>()->getFirstNote()->getTimeAnchorPlayTime();
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(waveSegments)) {
        waveSegment->insertIntoMelodyAtTime(this, anchor,
                                            waveSegment->getFirstNote()->getTimeAnchorPlayTime() + offset);
        findScorePositions(waveSegment->getNotes(), scoreGridQuanta);
        // The next segment goes behind this one, which keeps the notes in order.
        anchor = waveSegment->getLastNote();
    }
    // By now the anchor is the last pasted note, which must not stay grouped with whatever follows
    // it here.
    endNoteGroup(anchor);
}

void SXMelody::insertWaveSegmentsAtQuanta(SXMelodyNote* anchor, ZKList* waveSegments, int32_t targetQuanta,
                                          int32_t scoreGridQuanta) {
    endNoteGroup(anchor);
    const auto* firstSegment = waveSegments->getFirstObject<SXWaveSegment>();
    // Here the distances are kept in quanta, so the gaps in play time may change with the tempo.
    const int64_t offset = int64_t(targetQuanta) - firstSegment->getFirstNote()->getCurrentScorePositionQuanta();
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(waveSegments)) {
        SXMelodyNote* first = waveSegment->getFirstNote();
        const int64_t quanta = first->getCurrentScorePositionQuanta() + offset;
        waveSegment->insertIntoMelodyAtQuanta(this, anchor, ZKSaturate<int32_t>(quanta));
        // At another tempo a note may reach into the next wave segment.
        const double overlap = waveSegment == firstSegment ? 0 : anchor->getEndTime() - first->getStartTime();
        // The anchor is still the last note of the segment before. The first segment is left out,
        // as its anchor is a note of the melody or null.
        if (overlap > 0)
            anchor->shiftTimeSegmentEndPlayTime(-overlap);
        anchor = waveSegment->getLastNote();
    }
    endNoteGroup(anchor);
    repairScorePositionOrder(scoreGridQuanta);
}
