/*
 * Divides, joins and trims segments, takes them out of their melody, and lets their notes follow a
 * changed recording. Notes are moved through the undoable setters, and once a segment has its
 * final notes, updateTimeRange() fits its time range to them. Punching and trimming first choose
 * the outer notes, then drop what lies outside with keepNotes(), and cut the ones that remain only
 * where needed. Neighbouring notes are adjusted while both are still in the list, because later
 * they no longer find each other.
 */
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXBezierTimeModifier.h"
#include "Common/Model/Melody/Notes/SXLiesMostlyIn.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

// -- Splitting

SXWaveSegment* SXWaveSegment::splitAtNotes(ZKList* notes, bool removesNotes) {
    if (notes->getCount() == 0)
        return nullptr;
    // The segment may lose its notes below, and the caller's list may change with them, so both
    // the segment and a list of its own are held for the call.
    const ZKRef<SXWaveSegment> self(this);
    const ZKRef<ZKList> splitNotes = ZKList::createWithList(notes);
    SXMelodyNote* firstNote = splitNotes->getFirstObject<SXMelodyNote>();

    if (SXMelodyNote* previous = firstNote->getPreviousNote())
        previous->_setIsGroupedWithNextNote(false);
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(splitNotes))
        if (note->getWaveSegment() != this) {
            ZKLog("SXWaveSegment::splitAtNotes ERROR: note not in this WaveSegment!");
            return nullptr;
        }
    // When the list covers the whole segment there is nothing to divide: the segment leaves the
    // melody, and null tells that no part remains.
    if (splitNotes->getCount() == _notes.getCount()) {
        removeFromMelody();
        return nullptr;
    }

    resetTimeModifier();
    // Done while the previous note still has its neighbour in this segment; it then ends where the
    // first split note begins.
    if (SXMelodyNote* previous = firstNote->getPreviousNoteInSegment())
        previous->setEndInSourceWaveMovingTimeSegment(true, firstNote->getStartInSourceWave());

    SXWaveSegment* result = this;
    // With notes A B C D split at B C, the new segment gets D if B and C are removed, and B C D if
    // they stay. If the split begins with A, nothing moves to a new segment and this one is
    // returned.
    if (firstNote != getFirstNote()) {
        SXMelodyNote* firstOfTail =
            removesNotes ? splitNotes->getLastObject<SXMelodyNote>()->getNextNoteInSegment() : firstNote;
        ZKList* tail = getNotesFrom(firstOfTail);
        result = ZKNew<SXWaveSegment>().autorelease()->initTakingNotes(tail);
    }
    if (removesNotes)
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(splitNotes)) {
            note->removeFromWaveSegment();
            note->removeFromMelody();
        }
    // The beginning keeps its margin; the end may now be another note's and gets the default one.
    updateTimeRange(_notes, _startMargin, defaultMargin);
    return result;
}

// Goes from neighbour to neighbour up to the end of the segment. A null note gives an empty list.
ZKList* SXWaveSegment::getNotesFrom(SXMelodyNote* firstNote) {
    ZKList* notes = ZKNew<ZKList>().autorelease();
    for (SXMelodyNote* note = firstNote; note; note = note->getNextNoteInSegment())
        notes->addObject(note);
    return notes;
}

// -- Joining

// Notes that are played out of their order, or at quite another speed than they were recorded, stay apart.
static bool followsInTime(SXMelodyNote* note, SXMelodyNote* nextNote) {
    // After a note that starts at 1.0 and lasts 1.0 in the recording, the next one must not start
    // before 1.3.
    if (nextNote->getStartInSourceWave() - note->getStartInSourceWave() < 0.3 * note->getDurationInSourceWave())
        return false;
    // Anchors that lie 1 second apart in the recording must lie 0.3 to 3 seconds apart in the
    // melody. If the source distance is negative, no play distance fulfils both conditions, so
    // such notes stay apart as well.
    const double playTime = nextNote->getTimeAnchorPlayTime() - note->getTimeAnchorPlayTime();
    const double sourceTime = nextNote->getTimeAnchorInSourceWave() - note->getTimeAnchorInSourceWave();
    return 0.3 * sourceTime <= playTime && playTime <= 3.0 * sourceTime;
}

// Appends copies of the other segment's notes to this one and takes the other out of the melody.
// False means that nothing was changed: the other is null, one of the two has no notes, they play
// from different source waves, or the notes where they meet do not follow in time.
bool SXWaveSegment::joinWithSegment(SXWaveSegment* other) {
    if (!other || other->_sourceWave != _sourceWave || !getLastNote() || !other->getFirstNote() ||
        !followsInTime(getLastNote(), other->getFirstNote()))
        return false;
    const ZKRef<SXWaveSegment> keptOther(other);
    // Taken before the copies are added, for then getLastNote() is one of them.
    SXMelodyNote* lastNote = getLastNote();

    // Copies are needed because removeFromMelody() below takes the other's own notes out of the
    // melody and out of their segment.
    ZKList* copies = ZKNew<ZKList>().autorelease();
    for (SXMelodyNote* note : other->_notes)
        copies->addObject(note->copy());
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(copies))
        _addNote(note);
    // The two notes at the seam now meet in the recording without a gap, and the time handle of
    // the first copy is fitted to that of the note before it.
    lastNote->_setEndInSourceWave(copies->getFirstObject<SXMelodyNote>()->getStartInSourceWave());
    copies->getFirstObject<SXMelodyNote>()->getTimeHandle()->adaptPreviousEndPoint(lastNote->getTimeHandle());

    // Only mode 1 here with mode 2 there brings over the other's algorithm; in any other
    // combination this segment keeps its own.
    if (_playAlgorithm->_playbackMode == 1 && other->_playAlgorithm->_playbackMode == 2)
        applyPlayAlgorithm(other->_playAlgorithm);
    const double endMargin = other->_endMargin;
    other->removeFromMelody();
    // The copies enter the melody after the originals have left it, so the two never stand there
    // together.
    if (_melody)
        insertNotesIntoMelodyAfter(copies, lastNote);
    updateTimeRange(_notes, _startMargin, endMargin);
    return true;
}

// A null previous puts the notes at the front. The melody has to be set; the caller checks that.
void SXWaveSegment::insertNotesIntoMelodyAfter(ZKList* notes, SXMelodyNote* previous) {
    int32_t index = previous ? _melody->getMelodyNotes()->getIndexOfObjectIdenticalTo(previous) + 1 : 0;
    // The search gave -1 here: the previous note is not in the melody, and without it there is no
    // place for the others.
    if (previous && index == 0)
        return;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        _melody->_insertMelodyNoteAtIndex(note, index++);
}

// -- Trimming

namespace {

struct OuterNotes {
    SXMelodyNote* first = nullptr;
    SXMelodyNote* last = nullptr;
};

/// Of those that lie mostly in the range; null when there are none.
OuterNotes findOuterNotes(ZKList* notes, double start, double end, bool (*isWanted)(SXMelodyNote* note)) {
    OuterNotes outer;
    // The first match stays as first while last moves on with each further one, so a single match
    // is both.
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (isWanted(note) && SXLiesMostlyIn(note->getStartInSourceWave(), note->getEndInSourceWave(), start, end))
            outer = {outer.first ? outer.first : note, note};
    return outer;
}

} // namespace

// Notes that are not tonal do not count as an end, but those between the first and the last tonal
// note are kept. Null means that no tonal note lies mostly in the range; the segment is then
// unchanged.
SXWaveSegment* SXWaveSegment::trimToSourceRange(double start, double end) {
    const auto [first, last] =
        findOuterNotes(_notes, start, end, [](SXMelodyNote* note) { return !note->isNonTonal(); });
    if (!first)
        return nullptr;
    keepNotes(first, last);
    updateTimeRange(_notes, defaultMargin, defaultMargin);
    return this;
}

// Both notes must belong to this segment, the first not behind the last: the loops take notes from
// either end until they meet them.
void SXWaveSegment::keepNotes(SXMelodyNote* firstNote, SXMelodyNote* lastNote) {
    if (SXMelodyNote* next = lastNote->getNextNoteInSegment())
        lastNote->setEndInSourceWaveMovingTimeSegment(true, next->getStartInSourceWave());
    while (getFirstNote() != firstNote)
        _removeNote(getFirstNote());
    while (getLastNote() != lastNote)
        _removeNote(getLastNote());
}

SXWaveSegment* SXWaveSegment::takePunchRange(double start, double end) {
    constexpr double nearby = 0.05;
    constexpr double shortestPart = 0.2;
    const auto [first, last] = // a breath belongs to them
        findOuterNotes(_notes, start, end, [](SXMelodyNote* note) { return !note->isSilence(); });
    // No note lies mostly in the range, so a note that merely reaches into it may do.
    if (!first)
        return keepSoundInRange({start, end});
    // What was held when the range began may be over soon, but was sung for it, too.
    SXMelodyNote* held = getFirstNote();
    // With a range from 1.0, a note that began at 0 and ends at 1.3 is kept, as 0.3 seconds of it
    // lie behind the start; one that ends at 1.1 is not.
    const bool keepsHeld = !held->isSilence() && held->getStartInSourceWave() < std::min(start, nearby) &&
                           held->getEndInSourceWave() - start >= shortestPart;
    keepNotes(keepsHeld ? held : first, last);
    updateTimeRange(_notes, defaultMargin, defaultMargin);
    // A note that the recording cuts anyway ends where the musician wanted it; others keep their own beginning and end.
    const double duration = _sourceWave->getDuration();
    const bool isCutAtStart = getFirstNote()->getStartInSourceWave() < std::min(start, nearby);
    // In a recording of 10 seconds with a range that ends at 9, only a last note that goes beyond
    // 9.95 is cut.
    const bool isCutAtEnd = getLastNote()->getEndInSourceWave() > std::max(end, duration - nearby);
    // A side that is not cut gets the limit of the recording instead of that of the range.
    if (isCutAtStart || isCutAtEnd)
        cutOuterNotes({isCutAtStart ? start : 0, isCutAtEnd ? end : duration});
    return this;
}

// Keeps each note that touches the range, however little of it lies inside, and cuts the outer
// ones to it. Null leaves the segment as it was.
SXWaveSegment* SXWaveSegment::keepSoundInRange(SourceRange range) {
    constexpr double shortestRange = 0.1; // less was recorded when the musician has stopped right at its beginning
    const ZKRef<ZKList> notes = getNotesInSourceRange(range.start, range.end);
    if (range.end - range.start < shortestRange || notes->getCount() == 0)
        return nullptr;
    keepNotes(notes->getFirstObject<SXMelodyNote>(), notes->getLastObject<SXMelodyNote>());
    endNotesAtRange(range);
    cutOuterNotes(range);
    return this;
}

// Needs at least one note. The two outer notes are analysed at the end, when their cuts, the time
// handles and the time range are settled.
void SXWaveSegment::cutOuterNotes(SourceRange range) {
    cutNotesToRange(range);
    setNoteTimeHandles();
    updateTimeRange(_notes, defaultMargin, defaultMargin);
    getFirstNote()->updateAnalysis();
    getLastNote()->updateAnalysis();
}

// -- Leaving the melody

void SXWaveSegment::removeFromMelody() {
    // The notes and the melody may be the last to hold the segment, and both let go of it below.
    const ZKRef<SXWaveSegment> self(this);
    const ZKRef<SXMelody> melody = _melody;

    // _removeNote() changes _notes, so the loops go over a list of their own.
    const ZKRef<ZKList> notes = ZKList::createWithList(_notes);
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        note->removeFromMelody();
    if (melody && melody->getAllWaveSegments()->containsObjectIdenticalTo(this))
        melody->_removeWaveSegmentFromAllWaveSegments(this);
    if (SXMelodyTrack* track = melody ? melody->getTrack() : nullptr)
        track->_removeWaveSegmentFromPlayChain(this); // where what sounds of it fades
    _playSegment->change([](SXPlaySegment& segment) { segment.isEnabled = false; });
    _playSegment->stop();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        _removeNote(note);

    releaseTables();
    resetTimeModifier();
    // Last, because the calls to _removeNote() above register their undo through the melody.
    // Without a melody, the steps before this one work too.
    _setMelody(nullptr);
}

// -- Ranges of notes

ZKList* SXWaveSegment::getNotesInSourceRange(double start, double end) {
    ZKList* notes = ZKNew<ZKList>().autorelease();
    // Touching is not enough: for a range from 1 to 2, a note from 0.5 to 1.0 stays out and one
    // from 1.9 to 2.5 is in.
    for (SXMelodyNote* note : _notes)
        if (note->getEndInSourceWave() > start && note->getStartInSourceWave() < end)
            notes->addObject(note);
    return notes;
}

void SXWaveSegment::reanalyseNotesInSourceRange(double start, double end) {
    if (!_melody || _melody->isDefinitionMelody())
        return;
    // The recording belongs to another undo manager, so the notes only follow its pitch and are
    // not analysed anew.
    if (isSourceWaveEditedElsewhere())
        return followPitchOfSourceWave(start, end);
    ZKList* notes = getNotesInSourceRange(start, end);
    // Undo and redo bring the notes back as they were, with what the user had corrected by hand.
    if (!_melody->isBeingBroughtBack())
        for (SXMelodyNote* note : SXGetNotesBackwards(notes))
            note->updateAnalysis();
    // The melody is told even when the notes were left alone, since the sound under them has
    // changed.
    _melody->notesDidChange(notes, SXWholeMelodyChange);
}

// A source wave without an undo manager does not count as edited elsewhere.
bool SXWaveSegment::isSourceWaveEditedElsewhere() {
    ZKUndoManager* undoManager = _sourceWave->getUndoManager();
    return undoManager && undoManager != getUndoManager();
}

void SXWaveSegment::followPitchOfSourceWave(double start, double end) {
    if (!_melody || _melody->isDefinitionMelody())
        return;
    const auto follow = [&] {
        // This comes first, so that the list below is made from the notes as this call leaves
        // them.
        followEndOfSourceWave();
        ZKList* notes = getNotesInSourceRange(start, end);
        if (!_melody->isBeingBroughtBack())
            for (SXMelodyNote* note : SXGetNotesBackwards(notes))
                note->followAnalysedPitch();
        _melody->notesDidChange(notes, SXWholeMelodyChange);
        ZKNotificationCenter::getDefaultCenter()->postNotification("SXNotesDidFollowSoundNotification"_zk, _melody);
    };
    // Who undoes something in another song does not bring back the recording's former pitch.
    if (_sourceWave->getUndoManager() != getUndoManager())
        ZKWorkWithoutUndo(getUndoManager(), follow);
    else
        follow();
}

// Keeps the order of the given list, not that of the segment.
ZKList* SXWaveSegment::getNotesOfList(ZKList* notes) {
    ZKList* result = ZKNew<ZKList>().autorelease();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (note->getWaveSegment() == this)
            result->addObject(note);
    return result;
}
