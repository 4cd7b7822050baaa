/*
 * Puts the notes of a sound file into a melody in place of what is there. The file is opened as a
 * wave segment and cut to the wanted part, its place is worked out from time or score, that range
 * is cleared, and the segment is inserted behind the note that clearing gives back. Score
 * positions or the tempo of the track are settled after that, and listeners are told last. A file
 * without usable notes gives null before the melody is touched.
 */
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTakeTimes.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>
#include <optional>

// A sound that is dropped or recorded into a melody takes the place of what is there.

namespace {

// Without take times the sound runs as a single stretch at speed 1: with a source start of 2 and a
// play time of 10, source second 3 plays at 11.
SXTakeTimes getTimes(const SXMelody::SoundFileInsertion& insertion) {
    return insertion.takeTimes ? *insertion.takeTimes : SXTakeTimes({insertion.sourceStart, insertion.playTime}, 1);
}

/// Null for a sound that the user leaves to the automatic detection of its own score.
ZKRef<SXDetectSoundfileParameters> makeParameters(const SXMelody::SoundFileInsertion& insertion,
                                                  SXTimeTrack* timeTrack) {
    if (insertion.byScore)
        return nullptr;
    ZKRef<SXDetectSoundfileParameters> parameters = SXDetectSoundfileParameters::createForSoundFile(insertion.path);
    if (insertion.detectsAgainstTempoMap && !insertion.adoptsTempo && timeTrack) {
        // The longest stretch stands for the whole take, since there is only one reference offset.
        const auto [start, speed] = getTimes(insertion).getLongestStretch();
        const double firstBar = timeTrack->getFirstBarPosition()->getExternalTime() - start.playTime;
        parameters->setUsesReferenceTimeOffset(true);
        // Speed is play time per source time here, so dividing leads back into the sound. For a
        // stretch from source second 1 at play time 4, with the first bar at 10 and a speed of 2,
        // the offset is 1 + 6 / 2 = 4.
        parameters->setReferenceTimeOffset(start.sourceTime + firstBar / speed);
        // At any other speed a new time track takes bar positions adapted to the sound, and that
        // of the melody is used only when the two agree.
        parameters->setReferenceTimeTrack(
            speed == 1 ? timeTrack : ZKNew<SXTimeTrack>()->takeBarPositionsForSound(timeTrack, speed));
    }
    return parameters;
}

/// The notes of the sound, or of the part that is wanted; null when there are none.
ZKRef<SXWaveSegment> openWaveSegment(const SXMelody::SoundFileInsertion& insertion, SXTimeTrack* timeTrack) {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    SXSourceWave* sourceWave = pool->openSourceWave(
        makeParameters(insertion, timeTrack), pool->getFileArchiveIdentifierForPath(insertion.path), insertion.path);
    const ZKRef<SXWaveSegment> waveSegment = ZKNew<SXWaveSegment>();
    if (!sourceWave || !waveSegment->initFromDetectedSourceWave(sourceWave))
        return nullptr;
    // By score the range is applied even if the length covers the whole sound.
    const bool isPart = insertion.byScore || insertion.length < sourceWave->getDuration();
    const auto take = insertion.isPunched ? &SXWaveSegment::takePunchRange : &SXWaveSegment::trimToSourceRange;
    if (isPart && !(waveSegment->*take)(insertion.sourceStart, insertion.sourceStart + insertion.length))
        return nullptr;
    // Play times are laid on after the cut, so they apply to the notes that are left.
    if (insertion.takeTimes && !insertion.takeTimes->isAsRecorded())
        waveSegment->takePlayTimes(*insertion.takeTimes);
    return waveSegment;
}

// Silence in the range does not count, so a range with nothing but silence answers false.
bool hasSoundInRange(SXMelody* melody, double start, double end) {
    const ZKRef<ZKList> notes = melody->getNotesToReplaceInRange(start, end, SXMelody::occupiedPart);
    return std::ranges::any_of(ZKEach<SXMelodyNote>(notes), [](SXMelodyNote* note) { return !note->isSilence(); });
}

/// Where a sound goes: to a time, or to a place in the score.
struct SoundPlace {
    double start;
    double end;
    // Set only for a place in the score; insertSoundFile chooses the way of inserting by it.
    std::optional<int32_t> quanta;
};

SoundPlace findPlace(const SXMelody::SoundFileInsertion& insertion, SXWaveSegment* waveSegment,
                     SXTimeTrack* timeTrack) {
    if (insertion.sparesNotes) {
        // The play time at which source time 0 would fall. With a play time of 10 and a source
        // start of 2 that is 8, so a first note at source second 2.5 claims the range only from
        // 10.5 on, and what plays before it is spared.
        const double soundStart = insertion.playTime - insertion.sourceStart;
        return {soundStart + waveSegment->getFirstNote()->getStartInSourceWave(),
                soundStart + waveSegment->getLastNote()->getEndInSourceWave(), std::nullopt};
    }
    if (!insertion.byScore || insertion.barSnapQuanta == 0 || !timeTrack)
        return {insertion.playTime, getTimes(insertion).getPlayTime(insertion.sourceStart + insertion.length),
                std::nullopt};
    SXMelodyNote* last = waveSegment->getLastNote();
    const int32_t quanta = timeTrack->getQuantaForTime(insertion.playTime);
    // The difference is taken in 64 bits so that it cannot overflow, and the sum is brought back
    // into the 32 bit range before it is looked up.
    const int64_t span =
        int64_t(last->getOrigScorePositionQuanta()) - waveSegment->getFirstNote()->getOrigScorePositionQuanta();
    const double lastStart = timeTrack->getTimeForQuanta(ZKSaturate<int32_t>(quanta + span));
    // The length of the last note follows the tempo at its new place: 1 s recorded at tempo 120
    // takes 1 * 120 / 60 = 2 s where the tempo is 60.
    const double lastSpan =
        last->getTimeSegmentSourceSpan() * last->getOrigTempo() / timeTrack->getTempoAtTime(lastStart);
    return {timeTrack->getTimeForQuanta(quanta), lastStart + lastSpan, quanta};
}

void cutNoteAt(double time, SXMelodyNote* note, int32_t scoreGridQuanta) {
    // Both parts must last at least 0.2 s, so a note from 1 to 2 s is cut only between 1.2 and 1.8
    // s and a note under 0.4 s stays whole. A null note is passed over.
    constexpr double shortestPart = 0.2;
    if (note && time - note->getStartTime() >= shortestPart && note->getEndTime() - time >= shortestPart)
        note->getMelody()->splitNoteAndUpdate(note, time, 0, scoreGridQuanta);
}

/// A tonal note or a noise, or null.
SXMelodyNote* findSoundingNote(SXMelody* melody, double time) {
    if (SXMelodyNote* note = melody->getTonalNoteCoveringTime(time, 1))
        return note;
    auto* note = melody->getNonTonalNotesInRange(time, time)->getFirstObject<SXMelodyNote>();
    return note && !note->isSilence() ? note : nullptr;
}

/// What of held notes lies outside the punch range is not in the way of a take.
void cutNotesAtPunchPoints(double start, double end, SXMelody* melody, int32_t scoreGridQuanta) {
    // Both the note and the list are fetched before any cut, so the test below sees the notes as
    // they were.
    SXMelodyNote* last = findSoundingNote(melody, end);
    const ZKList* replacedNotes = melody->getNotesToReplaceInRange(start, end, SXMelody::occupiedPart);
    // An upbeat to what follows stays whole.
    if (last && (last->getStartTime() < start || replacedNotes->containsObjectIdenticalTo(last)))
        cutNoteAt(end, last, scoreGridQuanta);
    // Looked up after the cut at the end, since one note may span both points: a note from 1 to 5
    // s with a range from 2 to 4 s is cut at 4 first, and what remains from 1 to 4 is then cut at
    // 2.
    cutNoteAt(start, findSoundingNote(melody, start), scoreGridQuanta);
}

/// Adds those before and behind the notes, up to the first one that is of another kind.
void includeNotesBeside(ZKList* notes, bool (*isOfKind)(SXMelodyNote* note)) {
    // The list must hold at least one note. Earlier notes go in at the front and later ones at the
    // back, so it stays in melody order.
    SXMelodyNote* note = notes->getFirstObject<SXMelodyNote>()->getPreviousNote();
    for (; note && isOfKind(note); note = note->getPreviousNote())
        notes->insertObjectAtIndex(note, 0);
    note = notes->getLastObject<SXMelodyNote>()->getNextNote();
    for (; note && isOfKind(note); note = note->getNextNote())
        notes->addObject(note);
}

} // namespace

ZKList* SXMelody::insertSoundFile(const SoundFileInsertion& insertion) {
    // Written so that a NaN play time is turned down along with one that is too far away.
    if (!insertion.path || !(std::abs(insertion.playTime) <= SXFarthestTime))
        return nullptr;
    SXTimeTrack* timeTrack = getTimeTrack();
    const ZKRef<SXWaveSegment> waveSegment = openWaveSegment(insertion, timeTrack);
    if (!waveSegment)
        return nullptr;
    // Range and emptiness are noted before anything is removed or inserted, because notesWereAdded
    // is given the state from before.
    const SXTimeRange oldRange = getNotesTimeRange();
    const bool wasEmpty = _melodyNotes.isEmpty();
    // Elsewhere it keeps its silence, which follows another tempo with it.
    if (insertion.sparesNotes && hasSoundInRange(this, insertion.playTime, insertion.playTime + insertion.length))
        waveSegment->takePunchRange(0, waveSegment->getSourceWave()->getDuration());
    // Has to follow the cutting above, as the place can depend on the first and last note that the
    // segment still has.
    const SoundPlace place = findPlace(insertion, waveSegment, timeTrack);
    const int32_t scoreGridQuanta = limitScoreGrid(insertion.scoreGridQuanta);
    // Can be null, for instance when the removed notes were the first of the melody.
    SXMelodyNote* anchor = insertion.isPunched ? replacePunchRange(place.start, place.end, scoreGridQuanta)
                                               : replaceNotesInRange(place.start, place.end);
    if (anchor)
        anchor->_setIsGroupedWithNextNote(false);
    // Together with the anchor's link this ends the grouping on both sides, so that no old link
    // ties the sound to its new neighbours.
    waveSegment->getLastNote()->_setIsGroupedWithNextNote(false);

    if (place.quanta)
        waveSegment->insertIntoMelodyAtQuanta(this, anchor, *place.quanta);
    else {
        // Time insertion goes by the anchor of the first note and not by its start. With a source
        // start of 2, a play time of 10 and an anchor at 2.3, an unstretched sound is inserted at
        // 10.3; by score the play time is used as it is.
        const double firstTime = waveSegment->getFirstNote()->getTimeAnchorInSourceWave();
        waveSegment->insertIntoMelodyAtTime(
            this, anchor, insertion.byScore ? insertion.playTime : getTimes(insertion).getPlayTime(firstTime));
    }
    // Adopting the tempo goes first. Otherwise notes placed by quanta only have their order
    // repaired, and notes placed by time have their score positions sought.
    if (insertion.adoptsTempo && _track)
        _track->adoptSourceWaveTimeScale(this, true);
    else if (place.quanta)
        repairScorePositionOrder(scoreGridQuanta);
    else
        findScorePositions(waveSegment->getNotes(), scoreGridQuanta);

    SXSourceWave* sourceWave = waveSegment->getSourceWave();
    ZKList* notes =
        notesWereAdded(ZKList::createWithList(waveSegment->getNotes()), wasEmpty, sourceWave->isStereo(), oldRange);
    if (!sourceWave->isDetected() && _track)
        _track->postArrangementDidChange();
    flushPendingUpdates();
    return notes;
}

/// Answers the note that is then before the range.
SXMelodyNote* SXMelody::replaceNotesInRange(double start, double end) {
    const ZKRef<ZKList> notes = getNotesToReplaceInRange(start, end, occupiedPart);
    if (notes->getCount() == 0)
        return clearWayForNotes(start, end);
    // Here non-tonal notes of any kind beside the range go too, while replacePunchRange takes only
    // silence.
    includeNotesBeside(notes, [](SXMelodyNote* note) { return note->isNonTonal(); });
    // Read after the list has grown and before the removal, so that it is the nearest note that
    // stays.
    SXMelodyNote* previous = notes->getFirstObject<SXMelodyNote>()->getPreviousNote();
    removeNoteRuns(notes);
    return previous;
}

/// The same, but what sounds outside the range stays, such as a breath before the next phrase.
SXMelodyNote* SXMelody::replacePunchRange(double start, double end, int32_t scoreGridQuanta) {
    constexpr double rounding = 0.001; // of the times at which notes were cut
    cutNotesAtPunchPoints(start, end, this, scoreGridQuanta);
    // Asks for a range narrower by 1 ms at each end: for 2 to 4 s it is 2.001 to 3.999, so a piece
    // cut off at 2.0004 is not taken for one inside.
    const ZKRef<ZKList> notes = getNotesToReplaceInRange(start + rounding, end - rounding, occupiedPart);
    if (notes->getCount() == 0)
        return getLastNoteStartingBefore(start);
    includeNotesBeside(notes, [](SXMelodyNote* note) { return note->isSilence(); });
    SXMelodyNote* previous = notes->getFirstObject<SXMelodyNote>()->getPreviousNote();
    removeNotesAlone(notes);
    return previous;
}

ZKList* SXMelody::insertSoundFileAtTime(ZKFilePath* path, int32_t barSnapQuanta, bool byScore, int32_t scoreGridQuanta,
                                        double playTime, double length, double sourceStart) {
    // By time, the range shrinks to the bounds of the sound's own notes; by score, sparesNotes is
    // off and the place comes from the grid, or from the play time if the snap is 0.
    return insertSoundFile({.path = path,
                            .playTime = playTime,
                            .length = length,
                            .sourceStart = sourceStart,
                            .scoreGridQuanta = scoreGridQuanta,
                            .barSnapQuanta = barSnapQuanta,
                            .byScore = byScore,
                            .sparesNotes = !byScore});
}
