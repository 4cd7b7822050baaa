/*
 * Stores key mappings and reads them back, and keeps notes whose sounds are missing from being
 * played without losing them. Once all is read, `setMissingSoundsAside` holds the phrase back as
 * it was stored and leaves the key a copy without the silent notes. On storing, `getPhraseToStore`
 * copies the phrase as edited and moves the silent notes over from the one held back. The ratio by
 * which those were quantized travels in the phrase's user info whenever it differs from the key's.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Orvo/Engine/OVArchives.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/Engine/OVProgram.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <cmath>
#include <utility>

// Key mappings as programs and files store them.

namespace {

// Tells the reader which fields follow: from 1 on the tempo factor, from 2 the quantize ratio and
// the formant offset, from 3 the transpose offset, from 4 the output channel. Values are read in
// the order they were written, so a new field goes to the end and takes a higher number.
constexpr int32_t archiveVersion = 4;

int64_t countMissingSounds(const SXArrangement* phrase) {
    const ZKRef<ZKList> waveSegments = phrase->getWaveSegmentsOfMelodiesWithNotes();
    return std::ranges::count_if(
        *waveSegments, [](ZKObject* segment) { return static_cast<SXWaveSegment*>(segment)->isSourceWaveMissing(); });
}

// Counts the notes up to the first later one, which takes for granted that the melody is sorted by
// time. A note goes behind those of the same time: with notes at 0, 1, 1 and 2, one at 1 gets
// place 3.
int32_t findPlace(const SXMelody* melody, SXMelodyNote* note) {
    int32_t place = 0;
    for (SXMelodyNote* other : ZKEach<SXMelodyNote>(melody->getMelodyNotes())) {
        if (other->getTimeAnchorPlayTime() > note->getTimeAnchorPlayTime())
            break;
        ++place;
    }
    return place;
}

void moveSilentNotes(SXMelody* from, SXMelody* to) {
    // The loop takes segments out of the melody's own list, so it has to walk through a copy.
    const ZKRef<ZKList> waveSegments = ZKList::createWithList(from->getAllWaveSegments());
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(waveSegments)) {
        if (!waveSegment->isSourceWaveMissing())
            continue;
        from->_removeWaveSegmentFromAllWaveSegments(waveSegment);
        waveSegment->_setMelody(to);
        to->_insertWaveSegmentToAllWaveSegmentsAtIndex(waveSegment, to->getAllWaveSegments()->getCount());
        // The reference holds the note while it is in neither melody.
        for (const ZKRef<SXMelodyNote> note : ZKEach<SXMelodyNote>(waveSegment->getNotes())) {
            from->_removeMelodyNote(note);
            to->_insertMelodyNoteAtIndex(note, findPlace(to, note));
        }
    }
}

/// Those whose sounds are missing, track by track.
void moveSilentNotes(SXArrangement* from, SXArrangement* to) {
    // Tracks are paired by their index, as far as both phrases have them; a pair in which one has
    // no melody is passed over.
    const int32_t count = std::min(from->getTracks()->getCount(), to->getTracks()->getCount());
    for (int32_t index = 0; index < count; ++index) {
        SXMelody* melody = from->getTrackAtIndex(index)->getMelody();
        SXMelody* newMelody = to->getTrackAtIndex(index)->getMelody();
        if (melody && newMelody)
            moveSilentNotes(melody, newMelody);
    }
}

/// Where a stored phrase has the ratio by which its notes are quantized, if that is no longer the key's.
ZKString* getStoredQuantizeRatioKey() { return "OVArrangementUserInfoQuantizeRatioOfMissingSounds"_zk; }

} // namespace

/// Notes can be quantized only by their sounds, so that silent ones wait for that until these are there.
void OVKeyMapping::setMissingSoundsAside() {
    if (!_phrase)
        return;
    // Read and then removed, so that neither the copies made below nor a later archive carry an
    // outdated ratio.
    const ZKRef<ZKNumber> storedRatio = _phrase->getUserInfo()->getObjectForKey<ZKNumber>(getStoredQuantizeRatioKey());
    _phrase->getUserInfo()->removeObjectForKey(getStoredQuantizeRatioKey());
    ZKRef<SXArrangement> copy;
    int64_t missingCount = countMissingSounds(_phrase);
    // A copy may find sounds that the phrase was read without. While it does, it takes the
    // phrase's place: with 5 missing and 2 in the copy, the copy stays, and the next one, again
    // with 2, ends the loop. The count falls with each round, so this comes to an end. A copy that
    // fails counts as no progress.
    while (missingCount > 0) {
        copy = OVNewCopyOfPhrase(_phrase);
        const int64_t countInCopy = copy ? countMissingSounds(copy) : missingCount;
        if (countInCopy >= missingCount)
            break;
        missingCount = countInCopy; // the others have come back meanwhile
        std::exchange(_phrase, std::exchange(copy, nullptr))->releaseResources();
    }
    // Nothing is missing any more. A stored ratio means that some notes still have an older one,
    // so all are moved by the key's ratio now, as no step of the user's.
    if (missingCount == 0) {
        if (storedRatio)
            ZKWorkWithoutUndo(_phrase->getUndoManager(), [this] { applyQuantizeRatio(); });
        return;
    }
    // Here the copy is a second phrase with the same gaps, or null if copying failed; in that case
    // the key plays nothing, but the phrase is still stored. Without a stored ratio the silent
    // notes have the key's, since only a different one is written.
    _phraseWithMissingSounds = _phrase;
    _quantizeRatioOfMissingSounds = storedRatio ? storedRatio->getFloatValue() : getQuantizeRatio();
    _phrase = copy;
    if (_phrase)
        _phrase->removeWaveSegmentsWithoutSource();
}

/// As the user has made it meanwhile, with the notes that are set aside.
SXArrangement* OVKeyMapping::getPhraseToStore() {
    if (!_phraseWithMissingSounds)
        return _phrase;
    // Without a phrase to play, or when copying fails, the one held back is stored unchanged.
    if (const ZKRef<SXArrangement> whole = _phrase ? OVNewCopyOfPhrase(_phrase) : nullptr) {
        // This empties the held phrase of its silent notes, so the new whole has to replace it at
        // once; the next call takes them from there.
        moveSilentNotes(_phraseWithMissingSounds, whole);
        _phraseWithMissingSounds->releaseResources();
        _phraseWithMissingSounds = whole;
        // If the silent notes were last quantized by 0.5 and the key is now at 1, 0.5 is stored
        // with them.
        if (_quantizeRatioOfMissingSounds != getQuantizeRatio())
            whole->getUserInfo()->setObjectForKey(ZKNumber::createWithFloat(_quantizeRatioOfMissingSounds),
                                                  getStoredQuantizeRatioKey());
    }
    return _phraseWithMissingSounds;
}

// The order and the types are those that `initWithCoder` reads; both have to change together.
void OVKeyMapping::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->setVersionForClassname("OVKeyMapping"_zk, archiveVersion);
    coder->encodeObject(getPhraseToStore());
    coder->encodeInt(getKey());
    coder->encodeObjectReference(_program);
    coder->encodeFloat(getGain());
    coder->encodeFloat(getPan());
    // A stamp without a valid song time is stored as the phrase's beginning.
    coder->encodeDouble(_timeStamp->isSongTimeValid() ? _timeStamp->getSongTime() : 0);
    coder->encodeObject(_name);
    coder->encodeDouble(getTempoFactor());
    coder->encodeFloat(getQuantizeRatio());
    coder->encodeFloat(getFormantOffset());
    coder->encodeInt(_transposeOffset);
    coder->encodeInt(getOutputChannel());
}

void OVKeyMapping::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    const int32_t version = coder->getVersionForClassname("OVKeyMapping"_zk);
    _phrase = coder->decodeObjectOfKind<SXArrangement>();
    setKey(coder->decodeInt());
    // Has to be read even though nobody uses it, or each value after it would be taken from the
    // wrong place.
    coder->decodeObject(); // the program knows its key mappings, and tells them
    setGain(coder->decodeFloat());
    setPan(coder->decodeFloat());
    const double playPosition = coder->decodeDouble();
    _name = coder->decodeObjectOfKind<ZKString>();
    if (version > 0)
        setTempoFactor(coder->decodeDouble());
    if (version > 1) {
        _settings->quantizeRatio = coder->decodeFloat();
        _settings->formantOffset = coder->decodeFloat();
    }
    if (version > 2)
        _transposeOffset = coder->decodeInt();
    // A channel outside 0 to 14 is read but not taken over: 16 leaves the output as it was.
    if (version > 3)
        if (const int32_t channel = coder->decodeInt(); channel >= 0 && channel <= lastOutputChannel)
            setOutputChannel(channel);
    const auto areFinite = [](auto... values) { return (std::isfinite(values) && ...); };
    // The test for finite values is needed beside the comparison, since NaN is not <= 0 and would
    // pass it. An archive without a tempo factor passes with the 1 of new settings.
    if (!areFinite(getGain(), getPan(), playPosition, getQuantizeRatio(), getFormantOffset(), getTempoFactor()) ||
        getTempoFactor() <= 0)
        coder->setFailureReason("Damaged data: a key is played in no way that there is."_zk);
    _timeStamp->setSongTime(playPosition);
}
