/*
 * Answers what a melody is governed by and what it plays from, without changing it. The time track
 * and the tone scale come from its track, while segments and source waves are gathered either from
 * a given list of notes or from all wave segments of the melody. The gathered lists come back
 * autoreleased and name each object once.
 */
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/ZTToneScale.h"

#include <unordered_set>

// What governs the melody, and what it plays from.

namespace {

/// What the function answers for each note, in the order in which it first comes.
template <class Function>
ZKList* collectFromNotes(ZKList* notes, Function function) {
    // The set finds repeats by pointer and the list keeps the order: notes that answer A, B, A and
    // null give A, B.
    std::unordered_set<ZKObject*> known;
    // A loose list does not retain its objects, so they must be kept alive elsewhere for as long
    // as the answer is used.
    ZKRef<ZKList> result = SXNewLooseList();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        ZKObject* object = function(note);
        if (object && known.insert(object).second)
            result->addObject(object);
    }
    return result.autorelease();
}

} // namespace

SXTimeTrack* SXMelody::getTimeTrack() { return _track ? _track->getTimeTrack() : nullptr; }

ZTToneScale* SXMelody::getToneScale() {
    ZTToneScale* toneScale = _track ? _track->getToneScale() : nullptr;
    // Without a track, or with a track that has no scale, the default scale stands in.
    return toneScale ? toneScale : ZTToneScale::getDefaultToneScale();
}

ZKList* SXMelody::getWaveSegmentsOfNotes(ZKList* notes) {
    return collectFromNotes(notes, [](SXMelodyNote* note) { return note->getWaveSegment(); });
}

ZKList* SXMelody::getSourceWavesOfNotes(ZKList* notes) {
    return collectFromNotes(notes, [](SXMelodyNote* note) { return note->getSourceWave(); });
}

ZKList* SXMelody::getSourceWaves() {
    ZKRef<ZKList> sourceWaves = ZKNew<ZKList>();
    for (SXWaveSegment* waveSegment : _allWaveSegments)
        if (waveSegment->getSourceWave() && !sourceWaves->containsObjectIdenticalTo(waveSegment->getSourceWave()))
            sourceWaves->addObject(waveSegment->getSourceWave());
    return sourceWaves.autorelease();
}

SXMelodyNote* SXMelody::getFirstNote() { return _melodyNotes.getFirst(); }

SXWaveSegment* SXMelody::getWaveSegmentOfFirstNote() {
    return getFirstNote() ? getFirstNote()->getWaveSegment() : nullptr;
}

bool SXMelody::areAllSourceWavesDetected() {
    for (SXWaveSegment* waveSegment : _allWaveSegments)
        if (!waveSegment->getSourceWave() || !waveSegment->getSourceWave()->isDetected())
            return false;
    // With no segments the loop finds nothing to object to, so this check makes an empty melody
    // answer false.
    return _allWaveSegments.getCount() > 0;
}
