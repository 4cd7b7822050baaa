/*
 * Finds, lists, inserts, moves and removes the tracks of an arrangement. Searches by a condition
 * go through findTrack, which gives the first match or null, and hasNotes decides whether a track
 * counts as used or empty. The methods that gather contents build on one another, from melodies to
 * source waves to sound files to paths, and hand out new autoreleased lists. What changes the
 * tracks calls setupAudioMixer before it uses _audioMixer, so that the mixer's tracks can follow
 * those in _tracks.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

// The tracks, and what their melodies are made of.

namespace {

/// That a user inserts at once.
constexpr int32_t highestTrackCount = 16;

// A track without a melody counts as one without notes, so getMelody() can be used without another
// check once this is true.
bool hasNotes(const SXTrack* track) {
    return track->getMelody() && track->getMelody()->getMelodyNotes()->getCount() > 0;
}

// An object that several melodies share is taken once, at the place where it came first.
template <class GetObjects>
ZKList* collectOnce(ZKList* objects, GetObjects&& getObjects) {
    ZKRef<ZKList> collected = ZKNew<ZKList>();
    for (SXMelody* melody : ZKEach<SXMelody>(objects))
        collected->addObjectsIfAbsentFromList(getObjects(melody));
    return collected.autorelease();
}

} // namespace

// -- Finding tracks

template <class Test>
SXTrack* SXArrangement::findTrack(Test&& test) const {
    for (SXTrack* track : _tracks)
        if (test(track))
            return track;
    return nullptr;
}

// An index out of range gives null: with 3 tracks, -1 and 3 do, while 2 is the last track.
SXTrack* SXArrangement::getTrackAtIndex(int32_t index) const {
    return index >= 0 && index < _tracks.getCount() ? _tracks[index] : nullptr;
}

// hasMixerTrack() is asked first, so getMixerTrack() is called just on tracks that have one. A
// null mixer track matches nothing.
SXTrack* SXArrangement::getTrackForMixerTrack(ZKAudioMixerTrack* mixerTrack) const {
    return findTrack([&](SXTrack* track) {
        return mixerTrack && track->hasMixerTrack() && track->getMixerTrack()->isEqual(mixerTrack);
    });
}

// Without the check for null, a null melody would match the first track that has none.
SXTrack* SXArrangement::getTrackOfMelody(SXMelody* melody) const {
    return findTrack([&](const SXTrack* track) { return melody && track->getMelody() == melody; });
}

// This may be a gap between used tracks, unlike the place that insertTrackAfterLastUsedTrack looks
// for.
SXTrack* SXArrangement::getFirstEmptyTrack() const {
    return findTrack([](const SXTrack* track) { return !hasNotes(track); });
}

int32_t SXArrangement::getNumberOfTracksWithNotes() const {
    int32_t count = 0;
    for (const SXTrack* track : _tracks)
        count += hasNotes(track);
    return count;
}

bool SXArrangement::isEmpty() const { return getNumberOfTracksWithNotes() == 0; }

// One changed melody is enough for false. An arrangement without notes gives false as well, though
// no track in it is edited.
bool SXArrangement::isUnedited() const {
    const auto isEdited = [](SXTrack* track) {
        return hasNotes(track) && !track->getMelody()->isUnchangedFromDetection();
    };
    return !isEmpty() && !findTrack(isEdited);
}

// -- What the melodies hold

ZKList* SXArrangement::getMelodies() const {
    ZKRef<ZKList> melodies = ZKNew<ZKList>();
    for (const SXTrack* track : _tracks)
        if (track->getMelody())
            melodies->addObject(track->getMelody());
    return melodies.autorelease();
}

ZKList* SXArrangement::getMelodiesWithNotes() const {
    ZKRef<ZKList> melodies = ZKNew<ZKList>();
    for (const SXTrack* track : _tracks)
        if (hasNotes(track))
            melodies->addObject(track->getMelody());
    return melodies.autorelease();
}

ZKList* SXArrangement::getWaveSegmentsOfMelodiesWithNotes() const {
    return collectOnce(getMelodiesWithNotes(), [](const SXMelody* melody) { return melody->getAllWaveSegments(); });
}

// Melodies without notes are asked too, while the wave segments above come just from those with
// notes.
ZKList* SXArrangement::getSourceWaves() const {
    return collectOnce(getMelodies(), [](SXMelody* melody) { return melody->getSourceWaves(); });
}

// Each source wave comes once, but nothing here checks whether two of them have the same sound
// file. Waves without one are passed over.
ZKList* SXArrangement::getSoundFiles() const {
    ZKRef<ZKList> soundFiles = ZKNew<ZKList>();
    for (const SXSourceWave* sourceWave : ZKEach<SXSourceWave>(getSourceWaves()))
        if (sourceWave->getSoundFile())
            soundFiles->addObject(sourceWave->getSoundFile());
    return soundFiles.autorelease();
}

ZKList* SXArrangement::getSoundFilePaths() const {
    ZKRef<ZKList> paths = ZKNew<ZKList>();
    for (const ZKSoundFile* soundFile : ZKEach<ZKSoundFile>(getSoundFiles()))
        paths->addObject(soundFile->getFilePath());
    return paths.autorelease();
}

void SXArrangement::removeWaveSegmentsWithoutSource() {
    SXSourceWavePool::getSharedPool()->forgetDroppedSoundFiles();
    // The list is a new one, so taking segments out of their melodies does not disturb the loop.
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(getWaveSegmentsOfMelodiesWithNotes())) {
        if (!waveSegment->isSourceWaveMissing())
            continue;
        // Fetched and held before the removal, since the segment may not lead to its melody
        // afterwards.
        const ZKRef<SXMelody> melody = waveSegment->getMelody();
        waveSegment->removeFromMelody();
        if (melody)
            melody->notesDidChange(ZKList::createWithList(melody->getMelodyNotes()), SXPitchChange, 0);
    }
}

// -- New tracks

// The name counts as the first one until the user gives another.
SXTrack* SXArrangement::insertNewTrackAtIndex(int32_t index, const char* nameFormat, int32_t number) {
    // The order of the mixer's tracks is left to the caller: insertTracks updates it once, after
    // its loop.
    setupAudioMixer();
    const ZKRef<SXTrack> track = ZKNew<SXTrack>();
    _insertTrackAtIndex(track, index);
    _audioMixer->_addTrack(track->getMixerTrack());
    // The name below is set on the melody, so one must exist by then.
    if (!track->getMelody())
        track->createMelody();
    ZKString* format = ZKLocalizedString(nameFormat, "Arrangement");
    track->getMelody()->setInitialName(ZKString::createWithFormatString(format, number));
    return track;
}

SXTrack* SXArrangement::addNewTrack() {
    const int32_t count = _tracks.getCount();
    return insertNewTrackAtIndex(count, "Track %d", count + 1);
}

// With 3 tracks, 2 new ones after the last get the indexes 3 and 4 and the names "Track 4" and
// "Track 5". After the first they get 1 and 2, and are called "New Track 1" and "New Track 2".
void SXArrangement::insertTracks(int32_t count, int32_t position, SXTrack* referenceTrack) {
    if (count < 1)
        return;
    if (count > highestTrackCount) {
        count = highestTrackCount;
        SXModelServices::get()->ask(ZKLocalizedString("Insert Tracks", "Arrangement"), "16 Tracks will be inserted."_zk,
                                    ZKList::createWithObjects(ZKLocalizedString("OK", nullptr)));
    }
    const int32_t trackCount = _tracks.getCount();
    // Stays 0 for a position before a reference track that is null, and for one that matches no
    // branch.
    int32_t index = 0;
    if (position == SXBeforeReferenceTrack && referenceTrack)
        index = referenceTrack->getIndex();
    else if (position == SXAfterReferenceTrack)
        index = referenceTrack ? referenceTrack->getIndex() + 1 : trackCount;
    else if (position == SXAtEnd)
        index = trackCount;
    const bool isAtEnd = index == trackCount;
    for (int32_t i = 0; i < count; ++i)
        insertNewTrackAtIndex(index + i, isAtEnd ? "Track %d" : "New Track %d", isAtEnd ? index + i + 1 : i + 1);
    updateMixerTrackOrder();
}

void SXArrangement::insertTrackAfterLastUsedTrack(SXTrack* track) {
    setupAudioMixer();
    int32_t index = _tracks.getCount();
    // Gaps further up are not filled: if of 5 tracks the first and third have notes, the new one
    // gets index 3.
    while (index > 0 && !hasNotes(_tracks[index - 1]))
        --index;
    _insertTrackAtIndex(track, index);
    _audioMixer->_addTrack(track->getMixerTrack());
    updateMixerTrackOrder();
}

void SXArrangement::removeTrack(SXTrack* track) {
    // The last track stays, so an arrangement does not lose all its tracks here.
    if (_tracks.getCount() <= 1 || track->getArrangement() != this)
        return;
    setupAudioMixer();
    // The mixer lets go first, while the track still has its resources.
    _audioMixer->_removeTrack(track->getMixerTrack());
    track->releaseResources();
    _removeTrack(track);
}

void SXArrangement::moveTrackToIndex(SXTrack* track, int32_t index) {
    if (track->getArrangement() != this)
        return;
    setupAudioMixer();
    _resortTrackToIndexAndNotify(track, index);
    updateMixerTrackOrder();
}
