/*
 * Ties a melody to its track, names both, passes the melody's requests on to the arrangement, and
 * reads and writes the track in archives. setMelody checks what it is given and leaves the
 * exchange to _setMelody, which registers undo and posts the change. Without an arrangement,
 * requests get null or a neutral value, or do nothing. Reading goes from initWithCoder through
 * finishDecodingWithCoder, which ties the melody to the track, to awakeFromCoder, which makes a
 * missing melody and connects the processor.
 */
#include "Common/Model/Arrangements/SXTrack.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"

// The track and its melody. How it sounds stands in a source of its own.

ZK_DESCRIBE(SXTrack)
    .method<&SXTrack::_setArrangement>("_setArrangement")
    .method<&SXTrack::_setMixerTrack>("_setMixerTrack")
    .method<&SXTrack::_setMelody>("_setMelody")
    .method<&SXTrack::_addWaveSegmentToPlayChain>("_addWaveSegmentToPlayChain")
    .method<&SXTrack::_removeWaveSegmentFromPlayChain>("_removeWaveSegmentFromPlayChain");

namespace {

constexpr int32_t archiveVersion = 4;

} // namespace

ZKModelObjectChangeKind* SXTrack::melodyWasExchangedKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("melodyWasExchangedKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* SXTrack::mixerTrackWasExchangedKind() {
    static ZKModelObjectChangeKind* const kind =
        ZKModelObjectChangeKind::createWithName("mixerTrackWasExchangedKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* SXTrack::playChainDidChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("playChainDidChangeKind"_zk);
    return kind;
}

void SXTrack::initObject() {
    Inherited::initObject();
    // _setArrangement and the play chain methods use the processor without asking whether it is
    // there.
    _processor = ZKNew<SXSonopticProcessor>();
}

// The melody, the mixer track and the processor may be held by others, who keep them longer.
void SXTrack::releaseObjects() {
    if (_mixerTrack)
        _mixerTrack->removeObserverForChangeNotifications(this);
    if (_processor && _processor->isRunning())
        _processor->stop();
    if (_melody)
        _melody->setTrack(nullptr);
    Inherited::releaseObjects();
}

void SXTrack::releaseResources() {
    // Goes through a copy of the list, as the segments are taken out of the melody meanwhile.
    if (_melody)
        for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(ZKList::createWithList(_melody->getAllWaveSegments())))
            waveSegment->removeFromMelody();
    if (_mixerTrack)
        _mixerTrack->removeObserverForChangeNotifications(this);
}

ZKModelObject* SXTrack::getSuperobject() { return _arrangement; }

ZKList* SXTrack::getSubobjects() { return ZKList::createWithObjects(_melody); }

// -- Arrangement and name

void SXTrack::_setArrangement(SXArrangement* arrangement) {
    _arrangement = arrangement;
    if (!arrangement)
        removeMidiSender();
    _processor->setPlayParameters(arrangement ? arrangement->getPlayParameters() : nullptr);
}

int32_t SXTrack::getIndex() const {
    return _arrangement ? _arrangement->getTracks()->getIndexOfObjectIdenticalTo(const_cast<SXTrack*>(this)) : 0;
}

ZKString* SXTrack::getNumberedName() const {
    // The index counts from 0, so the first track is "Track 1", and so is one without an
    // arrangement.
    return ZKString::createWithFormatString(ZKLocalizedString("Track %d", "Arrangement"), getIndex() + 1);
}

ZKString* SXTrack::getName() const {
    ZKString* name = _melody ? _melody->getMelodyName() : nullptr;
    return name && name->getLength() > 0 ? name : getNumberedName();
}

void SXTrack::setName(ZKString* name) {
    if (_melody)
        _melody->setNameFromUser(name && name->getLength() > 0 ? name : getNumberedName());
}

// -- Melody

void SXTrack::_setMelody(SXMelody* melody) {
    // Registered while _melody is still the old one. Undo calls this method with it, which in turn
    // registers the way forward.
    registerUndo<&SXTrack::_setMelody>(_melody);
    if (_melody)
        _melody->setTrack(nullptr);
    _melody = melody;
    if (_melody)
        _melody->setTrack(this);
    didChangeWithKind(melodyWasExchangedKind());
}

void SXTrack::setMelody(SXMelody* melody) {
    if (melody == _melody)
        return;
    if (_melody) {
        ZKError("Removing a living melody from a track not implemented!");
        return;
    }
    _setMelody(melody);
    // Not null here: null would have been equal to the empty _melody above, and a track that
    // already has a melody has returned by now.
    _melody->attachToTrack();
    if (_mixerTrack)
        adaptMixerTrackToMelody();
}

void SXTrack::createMelody() {
    const ZKRef<SXMelody> melody = ZKNew<SXMelody>();
    melody->setInitialName(getNumberedName());
    setMelody(melody);
}

void SXTrack::adaptMixerTrackToMelody() {
    const SXWaveSegment* waveSegment = _melody ? _melody->getWaveSegmentOfFirstNote() : nullptr;
    SXSourceWave* sourceWave = waveSegment ? waveSegment->getSourceWave() : nullptr;
    // Only ever widens: a wave that is not stereo, or no wave at all, leaves the channel format as
    // it is. Callers make sure that there is a mixer track.
    if (sourceWave && sourceWave->isStereo())
        _mixerTrack->setChannelFormat(ZKAudioStereo);
    _mixerTrack->setTitle(getName());
}

// -- For the melody

ZKModelObject* SXTrack::getArrangementObject() { return _arrangement; }

SXTimeTrack* SXTrack::getTimeTrack() { return _arrangement ? _arrangement->getTimeTrack() : nullptr; }

ZTToneScale* SXTrack::getToneScale() { return _arrangement ? _arrangement->getToneScale() : nullptr; }

double SXTrack::getPlayTempo() { return _arrangement ? _arrangement->getArrPlayTempo() : 1; }

float SXTrack::getGlobalPitchRatio() { return _arrangement ? _arrangement->getArrPitch() : 1; }

SXMelody* SXTrack::getQuantizeMaster() {
    const SXTrack* master = _arrangement ? _arrangement->getCurrentTrack() : nullptr;
    return master ? master->_melody.get() : nullptr;
}

void SXTrack::checkSoundRange() {
    if (_arrangement)
        _arrangement->checkSoundRange();
}

void SXTrack::adoptSourceWaveTimeScale(SXMelody* melody, bool aligns) {
    if (_arrangement)
        _arrangement->adoptSourceWaveTimeScale(melody, aligns);
}

void SXTrack::adoptToneScale(ZTToneScale* detectedToneScale) {
    if (_arrangement)
        _arrangement->adoptToneScale(detectedToneScale);
}

void SXTrack::postArrangementDidChange() {
    if (_arrangement)
        _arrangement->postDidChange(_arrangement);
}

// -- Archives

void SXTrack::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    // initWithCoder reads in the order used here, so a change of what is written needs a higher
    // archiveVersion and a branch there for older archives.
    coder->setVersionForClassname("SXTrack"_zk, archiveVersion);
    coder->encodeObjectReference(_arrangement);
    coder->encodeObject(_melody);
    coder->encodeObject(_mixerTrack);
}

void SXTrack::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    // Version 1 holds the arrangement, a list of melodies and a number. Version 2 has one melody
    // in place of the list, version 3 drops the number, and version 4 adds the mixer track. What
    // is no longer used is still read, or the next value would be taken from the wrong place.
    const int32_t version = coder->getVersionForClassname("SXTrack"_zk);
    coder->decodeObject(); // the arrangement knows its tracks, and tells them
    if (version < 2)
        _archivedMelodies = coder->decodeObjectOfKind<ZKList>();
    else
        _melody = coder->decodeObjectOfKind<SXMelody>();
    if (version < 3)
        coder->decodeInt();
    if (version > 3)
        _mixerTrack = coder->decodeObjectOfKind<ZKAudioMixerTrack>();
    // The mixer track was put straight into the field, past _setMixerTrack with its undo and its
    // change notice, so the observer is added here.
    if (_mixerTrack)
        _mixerTrack->addObserverForChangeNotifications(this);
}

void SXTrack::finishDecodingWithCoder(ZKCoder* coder) {
    Inherited::finishDecodingWithCoder(coder);
    // Of the list in an old archive only the first melody is kept. The move empties the field, so
    // the list is not held any longer than this step.
    if (const ZKRef<ZKList> melodies = std::move(_archivedMelodies))
        _melody = melodies->getFirstObject<SXMelody>();
    if (!_melody)
        return;
    // A track that the melody names already, other than this one, has claimed it before.
    if (_melody->getTrack() && _melody->getTrack() != this)
        coder->setFailureReason("Damaged data: two tracks have the same melody."_zk);
    _melody->setTrack(this);
}

void SXTrack::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    if (!_melody)
        createMelody();
    if (!_mixerTrack)
        return;
    // initWithCoder has only stored and observed the mixer track. The title comes after
    // createMelody, as getName asks the melody first.
    _mixerTrack->setOutProcessor(_processor);
    _mixerTrack->setTitle(getName());
}
