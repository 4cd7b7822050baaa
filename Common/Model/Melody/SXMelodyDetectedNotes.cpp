/*
 * Brings detected notes into a melody, whether from a file just opened, a wave segment whose
 * detection has finished, or a sound that is analysed again. The notes arrive in a wave segment,
 * are placed by time or by score position, and the melody takes marks such as the reference pitch
 * from the source wave. Where the analysed score positions do not fit the time track,
 * findScorePositions looks for new ones. When a melody joins a track, the same test decides
 * whether its notes need new positions.
 */
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/SXTakeTimes.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/Text/ZKString.h"

#include <cmath>

// A melody gets its notes from the analysis of a sound.

namespace {

constexpr int32_t eighthNote = SXQuantaPerQuarterNote / 2;
// Times and tempos reached by different calculations seldom agree to the last bit, so
// analysedPositionsFitTimeTrack compares them within these two margins.
constexpr double timeTolerance = 0.0001;
constexpr double tempoTolerance = 0.01;

bool hasSongTime(const ZKAudioTimeStamp* timeStamp) { return timeStamp && timeStamp->isSongTimeValid(); }

/// Where in the phrase the start of the sound belongs, as far as the detection was told. A loop begins on a bar.
double getTimeOffset(SXDetectSoundfileParameters* parameters, const SXSourceWave* sourceWave) {
    if (!parameters)
        return 0;
    // A given offset wins over the start setting, which is then not looked at.
    if (parameters->usesReferenceTimeOffset())
        return parameters->getReferenceTimeOffset();
    using Parameters = SXDetectSoundfileParameters;
    // With AtTimeZeroUnlessLoop, a loop goes on to the first bar of the reference time track and
    // any other sound stays at 0. A missing reference track gives 0 as well.
    const bool isAtTimeZero = parameters->getStart() == Parameters::AtTimeZero ||
                              (parameters->getStart() == Parameters::AtTimeZeroUnlessLoop && !sourceWave->isLoop());
    SXTimeTrack* timeTrack = isAtTimeZero ? nullptr : parameters->getReferenceTimeTrack();
    return timeTrack ? timeTrack->getFirstBarPosition()->getExternalTime() : 0;
}

} // namespace

// Returns this melody, or null when the sound cannot be opened or yields no first note. The
// melody's own setters come after that check, so a null answer leaves its notes and name as they
// were, though the parameters may already carry a new time offset.
SXMelody* SXMelody::takeNotesFromSoundFile(ZKString* fileArchiveIdentifier, ZKFilePath* path,
                                           SXDetectSoundfileParameters* parameters, ZKAudioTimeStamp* userTime,
                                           ZKAudioTimeStamp* startTime, ZKAudioTimeStamp* stopTime) {
    const bool hasRegion = hasSongTime(startTime) && hasSongTime(stopTime);
    const double regionStart = hasRegion ? startTime->getSongTime() : 0;
    // Done before the file is opened, because openSourceWave receives these parameters and
    // getTimeOffset reads them later.
    if (parameters && hasRegion && hasSongTime(userTime))
        parameters->setReferenceTimeOffset(SXGetTimeWithinHour(userTime->getSongTime()) - regionStart);

    SXSourceWave* sourceWave =
        SXSourceWavePool::getSharedPool()->openSourceWave(parameters, fileArchiveIdentifier, path);
    const ZKRef<SXWaveSegment> waveSegment = ZKNew<SXWaveSegment>();
    if (!sourceWave || !waveSegment->initFromDetectedSourceWave(sourceWave, startTime, stopTime) ||
        !waveSegment->getFirstNote())
        return nullptr;

    _setTookDetectedNotes(sourceWave->isDetected());
    const double firstAnchor = waveSegment->getFirstNote()->getTimeAnchorInSourceWave();
    // The region start cancels out when the offset set above is used: with a user time of 12
    // within the hour, a region start of 2 and a first anchor of 0.5, the offset is 10 and the
    // note goes to 0.5 + 2 + 10 = 12.5.
    waveSegment->insertIntoMelodyAtTime(this, nullptr,
                                        firstAnchor + regionStart + getTimeOffset(parameters, sourceWave));
    // While the wave is still undetected the summary counts as valid; finishTakingDetectedNotes
    // clears the mark once detected notes arrive.
    _isPitchSummaryValid = !sourceWave->isDetected();
    setNameFromUser(path->getPosixPath()->getLastPathComponent()->getStringByDeletingPathExtension());
    return this;
}

/// What the melody keeps of the sound that it has its notes from.
void SXMelody::takeMeaningFromSourceWave(SXSourceWave* sourceWave) {
    _setTookDetectedNotes(true);
    takeTonalMeaning(sourceWave);
    _isPitchSummaryValid = false;
}

// attachToTrack calls this alone, which leaves the mark for detected notes and the pitch summary
// untouched.
void SXMelody::takeTonalMeaning(SXSourceWave* sourceWave) {
    _setNotesHaveTonalMeaning(sourceWave->hasTonalNotes());
    _setReferencePitch(sourceWave->getMainPitch());
}

// -- A wave segment whose detection has finished

void SXMelody::takeDetectedNotesOfWaveSegment(SXWaveSegment* waveSegment) {
    // The notes go in first, since the next call resolves overlaps and seeks score positions among
    // the notes of the melody.
    insertNotesOfWaveSegment(waveSegment);
    finishTakingDetectedNotes();
    if (waveSegment->getSourceWave())
        takeMeaningFromSourceWave(waveSegment->getSourceWave());
}

void SXMelody::insertNotesOfWaveSegment(SXWaveSegment* waveSegment) {
    // Notes that belong to no wave segment give way to the detected ones. This comes before the
    // test for an empty segment, so a detection without notes removes them too.
    for (SXMelodyNote* note : SXGetNotesBackwards(_melodyNotes))
        if (!note->getWaveSegment())
            note->removeFromMelody();
    if (!waveSegment->getFirstNote())
        return;
    // The new notes form one run behind the last note that starts earlier: with that note at index
    // 4 they take 5, 6, 7 and so on, and with no such note they begin at 0.
    SXMelodyNote* anchor = getLastNoteStartingBefore(waveSegment->getFirstNote()->getStartTime());
    int32_t index = anchor ? anchor->getIndexInContext(false) + 1 : 0;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(waveSegment->getNotes()))
        _insertMelodyNoteAtIndex(note, index++);
}

void SXMelody::finishTakingDetectedNotes() {
    // Overlaps are resolved before score positions are sought, so the search works on the notes as
    // they are left.
    notesDidChange(resolveWaveSegmentOverlaps(), SXTimingChange, SXUpdateTables);
    _isPitchSummaryValid = false;
    findScorePositions(nullptr, eighthNote);
    invalidateRepresentations();
    updateRepresentations();
    if (_track && _track->getArrangementObject())
        _track->postArrangementDidChange();
}

// -- A new detection

/// A sound that was cut is one again, as far as its parts fit together.
static void joinWithFollowingSegments(SXWaveSegment* waveSegment) {
    // Relies on each successful join giving the segment a later last note. The loop ends at the
    // melody's last note or at the first segment that cannot be joined.
    while (SXMelodyNote* nextNote = waveSegment->getLastNote()->getNextNote())
        if (!waveSegment->joinWithSegment(nextNote->getWaveSegment()))
            return;
}

void SXMelody::redetectNotes(SXSourceWave* oldSourceWave) {
    // These references outlive the removal of the old segments, which may have been the only
    // owners of the sound.
    const ZKRef<SXSourceWave> keptSourceWave = oldSourceWave;
    const ZKRef<ZKFilePath> path = oldSourceWave->getSoundFilePath();
    const ZKRef<ZKString> fileArchiveIdentifier = oldSourceWave->getFileArchiveIdentifier();
    const bool hadNotes = getFirstNote();
    // Read now, as the old notes are gone by the time the new ones are compared with them.
    const int32_t oldQuanta = hadNotes ? getFirstNote()->getCurrentScorePositionQuanta() : 0;
    SXWaveSegment* oldWaveSegment = getWaveSegmentOfFirstNote();
    if (oldWaveSegment)
        joinWithFollowingSegments(oldWaveSegment);
    // Asked after the join, so the segment covers as much of the sound as its parts allow, and
    // before the segments are removed.
    const SXTakeTimes times =
        oldWaveSegment ? oldWaveSegment->findTimesOfSound(oldSourceWave->getDuration()) : SXTakeTimes({0, 0}, 1);

    // The pool forgets a sound that nobody plays: until the new notes are there, this segment stands for them.
    const ZKRef<SXWaveSegment> placeholder = ZKNew<SXWaveSegment>();
    oldSourceWave->addWaveSegment(placeholder);
    // Runs on every way out, the early returns included. It is declared after the placeholder and
    // the kept source wave, so it is finished before either of them is released.
    const ZKScopeExit endOfEdit([&] {
        oldSourceWave->removeWaveSegment(placeholder);
        invalidateRepresentations();
        updateRepresentations();
    });
    removeAllWaveSegments();

    SXSourceWave* sourceWave = SXSourceWavePool::getSharedPool()->openSourceWave(nullptr, fileArchiveIdentifier, path);
    const ZKRef<SXWaveSegment> waveSegment = ZKNew<SXWaveSegment>();
    // The old segments are already removed here, so a failed detection leaves the melody without
    // any.
    if (!sourceWave || !waveSegment->initFromDetectedSourceWave(sourceWave) || !waveSegment->getFirstNote())
        return;
    takeMeaningFromSourceWave(sourceWave);
    SXMelodyNote* first = waveSegment->getFirstNote();
    const int32_t quanta = first->getCurrentScorePositionQuanta();
    // The analysed positions are kept only if the sound plays as recorded, its first note has not
    // moved in the score and the time track agrees. If the first note stood at 960 and is now
    // analysed at 480, the segment is placed by time instead.
    if (times.isAsRecorded() && (!hadNotes || quanta == oldQuanta) &&
        analysedPositionsFitTimeTrack(waveSegment->getNotes())) {
        waveSegment->insertIntoMelodyAtQuanta(this, nullptr, quanta);
        return;
    }
    // The old play times must be taken over before the first note is asked for its play time, or
    // the segment would go to where the fresh analysis puts it. Score positions follow for the new
    // notes alone.
    waveSegment->takePlayTimes(times);
    waveSegment->insertIntoMelodyAtTime(this, nullptr, first->getTimeAnchorPlayTime());
    findScorePositions(waveSegment->getNotes(), eighthNote);
}

void SXMelody::removeAllWaveSegments() {
    // Removing a segment changes _allWaveSegments, so the loop runs over a copy whose indices stay
    // put.
    const ZKRef<ZKList> waveSegments = ZKList::createWithList(_allWaveSegments);
    for (int32_t index = waveSegments->getCount() - 1; index >= 0; --index)
        waveSegments->getObjectAtIndex<SXWaveSegment>(index)->removeFromMelody();
    updateRepresentations();
}

/// Of a sound that begins elsewhere than at time 0, too.
bool SXMelody::analysedPositionsFitTimeTrack(ZKList* notes) {
    // Without a time track the answer is false; with one, an empty list of notes fits.
    SXTimeTrack* timeTrack = getTimeTrack();
    if (!timeTrack)
        return false;
    const bool isAlone = notes->getCount() == 1; // and lies in its place in any tempo
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        const int32_t position = note->getOrigScorePositionQuanta();
        // For a lone note the tempo has to agree as well: 120 against 120.005 passes, 120 against
        // 120.5 does not.
        if (isAlone && std::abs(timeTrack->getTempoAtQuanta(position) - note->getOrigTempo()) > tempoTolerance)
            return false;
        const double time = timeTrack->getTimeForQuanta(position);
        // Finds where the sound starts in play time, so that positions can be compared inside the
        // sound. A note played at 5 with its anchor at 1 puts the start at 4; if the track places
        // its score position at 4.5, the analysis must have that position at 0.5 in the sound.
        const double soundStart = note->getTimeAnchorPlayTime() - note->getTimeAnchorInSourceWave();
        if (std::abs(time - soundStart - note->getOrigScoreQuantaSourceWaveAnchor()) > timeTolerance)
            return false;
    }
    return true;
}

// -- A track that takes the melody

void SXMelody::attachToTrack() {
    // The code below uses _track and its time track without asking, so it depends on this answer
    // being true only for a melody on a track.
    if (!hasNotesInArrangement())
        return;
    for (SXWaveSegment* waveSegment : _allWaveSegments)
        _track->_addWaveSegmentToPlayChain(waveSegment);
    // A track whose time is still undefined takes its time scale from this melody. Otherwise the
    // track's time stands, and the notes get new positions if theirs do not fit it.
    if (getTimeTrack()->getDetectionState() == SXTimeIsUndefined)
        _track->adoptSourceWaveTimeScale(this, false);
    else if (!analysedPositionsFitTimeTrack(_melodyNotes))
        findScorePositions(nullptr, eighthNote);

    SXWaveSegment* waveSegment = getWaveSegmentOfFirstNote();
    SXSourceWave* sourceWave = waveSegment ? waveSegment->getSourceWave() : nullptr;
    if (!sourceWave)
        return;
    // Sets _notesHaveTonalMeaning, which the next line reads. A sound without tonal notes leaves
    // the track's tone scale alone.
    takeTonalMeaning(sourceWave);
    if (_notesHaveTonalMeaning)
        _track->adoptToneScale(sourceWave->getToneScale());
}
