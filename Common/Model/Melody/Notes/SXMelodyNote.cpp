/*
 * Handles a note's life cycle: creation, copying, archiving and teardown, together with its ties
 * to melody, wave segment and source wave. Each note has a time handle of its own that points back
 * to it, and that link must follow whenever a handle is created, copied, decoded or released.
 * Decoding runs in three stages: initWithCoder reads the fields, finishDecodingWithCoder links the
 * objects, and awakeFromCoder computes the values that older archives lack.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"

#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXRhythmNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Text/ZKString.h"

void SXMelodyNote::initObject() {
    Inherited::initObject();
    _timeHandle = ZKNew<SXBezierTimeHandle>();
    _timeHandle->_setSuperobject(this);
}

// The time handle comes from the archive.
void SXMelodyNote::initForDecoding(ZKCoder* coder) { Inherited::initObject(); }

void SXMelodyNote::releaseObjects() {
    // The wave segment's list does not hold its notes, and others may hold the time handle longer.
    if (_waveSegment)
        _waveSegment->forgetNote(this);
    // A handle that has meanwhile gone to another owner keeps its link.
    if (_timeHandle && _timeHandle->getSuperobject() == this)
        _timeHandle->forgetSuperobject();
    Inherited::releaseObjects();
}

ZKModelObject* SXMelodyNote::getSuperobject() { return _melody; }

void SXMelodyNote::observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) {
    // A changed handle means changed note times, so observers of the note hear of it as a note
    // change.
    if (sender == _timeHandle && kind == SXBezierTimeHandle::getTimeHandleDidChangeKind())
        didChangeWithKind(getNoteTimeDidChangeKind());
    Inherited::observedObjectDidChange(sender, kind);
}

// -- Copies

SXMelodyNote* SXMelodyNote::copy() {
    ZKRef<SXMelodyNote> note = ZKNew<SXMelodyNote>();
    note->copyValuesFrom(this);
    return note.autorelease();
}

// Only the handle and the plain values are taken over; melody, segment, source wave and rhythm
// note stay those of this note. The old handle is detached first, since others may still hold it.
void SXMelodyNote::copyValuesFrom(SXMelodyNote* other) {
    _timeHandle->_setSuperobject(nullptr);
    _timeHandle = other->_timeHandle->copy();
    _timeHandle->_setSuperobject(this);
    static_cast<SXMelodyNoteValues&>(*this) = *other;
}

// -- Where it belongs

SXSourceWave* SXMelodyNote::getSourceWave() {
    if (_sourceWave)
        return _sourceWave;
    return _waveSegment ? _waveSegment->getSourceWave() : nullptr;
}

SXTimeTrack* SXMelodyNote::getTimeTrack() {
    if (_melody)
        return _melody->getTimeTrack();
    return _sourceWave ? _sourceWave->getTimeTrack() : nullptr;
}

// -- Archives

void SXMelodyNote::encodeWithCoder(ZKCoder* coder) {
    // The order of these calls is the archive format and must match initWithCoder.
    coder->setVersionForClassname("SXMelodyNote"_zk, archiveVersion);
    coder->encodeObjectReference(_melody);
    coder->encodeObject(_waveSegment);
    coder->encodeObject(_timeHandle);
    encode(coder);
}

void SXMelodyNote::initWithCoder(ZKCoder* coder) {
    const int32_t version = coder->getVersionForClassname("SXMelodyNote"_zk);
    _melody = coder->decodeObjectOfKind<SXMelody>();
    _waveSegment = coder->decodeObjectOfKind<SXWaveSegment>();
    // Archives before version 10 hold one more object here; it is read and dropped so that the
    // following reads stay in step.
    if (version < 10)
        coder->decodeObject();
    auto* const timeHandle = coder->decodeObjectOfKind<SXBezierTimeHandle>();
    _timeHandle = timeHandle ? ZKRef<SXBezierTimeHandle>(timeHandle) : ZKNew<SXBezierTimeHandle>();
    decode(coder, version);
    _timeAnchorNeedsUpdate = version < 21;
}

void SXMelodyNote::finishDecodingWithCoder(ZKCoder* coder) {
    Inherited::finishDecodingWithCoder(coder);
    _timeHandle->_setSuperobject(this);
    // Neither of them is held by the note, or holds it, unless it lists the note.
    if (_melody && _placeInMelody.find(_melody->getMelodyNotes(), this) < 0)
        _melody = nullptr;
}

/// Brings a note of an earlier version up to date, now that the recording is there.
void SXMelodyNote::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    const int32_t version = coder->getVersionForClassname("SXMelodyNote"_zk);
    // The steps build on each other and run in ascending order: the distance below reads the
    // anchor that this one may move.
    if (version < 21)
        updateTimeAnchor();
    // Seconds in the source become play seconds through the stretch, then quarter notes. An anchor
    // 0.25 s behind the score place, at stretch 1 and tempo 120, gives 0.25 / 0.5 = 0.5 quarter
    // notes.
    if (version < 22)
        _unquantizedDistToQuantizedPosInQuarters = (getTimeAnchorInSourceWave() - _currentScoreQuantaSourceWaveAnchor) *
                                                   _timeHandle->getStretch() / (60 / _currentTempo);
    if (version < 23)
        findMaximumEnergyTime();
    if (version < 25)
        updateCurrentPitchDiff(ZTToneScale::getDefaultToneScale());
    if (version < 26)
        _wantedTempoCompensation = _timeHandle->getTempoCompensation();
}
