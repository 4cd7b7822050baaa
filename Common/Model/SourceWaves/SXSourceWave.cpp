#include "Common/Model/SourceWaves/SXSourceWave.h"

#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXKeptAnalysis.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

ZK_DESCRIBE(SXSourceWave)
    .method<&SXSourceWave::getSoundFilePath>("getSoundFilePath")
    .method<&SXSourceWave::getSoundFile>("getSoundFile")
    .method<&SXSourceWave::getDetectSoundfileParameters>("getDetectSoundfileParameters")
    .method<&SXSourceWave::_setPitchDetectionValues>("_setPitchDetectionValues")
    .method<&SXSourceWave::_setNotes>("_setNotes");

void SXSourceWave::initObject() {
    Inherited::initObject();
    _toneScale = ZKNew<ZTToneScale>();
    _toneScale->setNotesPerOctave(12);
    _toneScale->_setSuperobject(this);
    _timeTrack = ZKNew<SXTimeTrack>();
    _detectSoundfileParameters = ZKNew<SXDetectSoundfileParameters>();
    _detectSoundfileParameters->setAutomaticPreset();
    _playAlgorithmParams = SXPlayAlgorithmParams::createPlain();
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, SXWaveSegment::getDidBecomeUnusedNotificationName());
}

void SXSourceWave::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    _savedAnalysis = nullptr;
    // Others may hold what belongs to this wave for longer than it lives.
    for (SXMelodyNote* note : _notes)
        note->setSourceWave(nullptr);
    // The document in front lives on, and would bring back a wave that is gone.
    if (_toneScale && _toneScale->getSuperobject() == this)
        ZKWorkWithoutUndo(getUndoManager(), [this] { _toneScale->_setSuperobject(nullptr); });
    Inherited::releaseObjects();
}

/// The editor that is changing the analysis takes it back; otherwise the document does. Whoever takes a step back makes
/// it again.
ZKUndoManager* SXSourceWave::getUndoManager() {
    if (ZKUndoManager* undoManager = findPerformingUndoManager())
        return undoManager;
    if (_editedWaveSegment && _editedWaveSegment->getMelody())
        return _editedWaveSegment->getUndoManager();
    return SXModelServices::get()->getUndoManagerOfSourceWave(this);
}

void SXSourceWave::setFileArchiveIdentifier(ZKString* identifier) { _fileArchiveIdentifier = identifier; }

void SXSourceWave::setPlayAlgorithmParams(SXPlayAlgorithmParams* params) { _playAlgorithmParams = params; }

bool SXSourceWave::hasTonalNotes() { return _detectSoundfileParameters->notesHaveTonalMeaning() && _isDetected; }

// -- Wave segments

void SXSourceWave::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqual(getEndOfUndoNotificationName()))
        return letNotesFollowThatComeBack();
    if (!notification->getName()->isEqual(SXWaveSegment::getDidBecomeUnusedNotificationName())) {
        Inherited::handleNotification(notification);
        return;
    }
    // The list and the notification hold the segment: nobody else does.
    constexpr int32_t countOfUnusedSegment = 2;
    SXWaveSegment* segment = ZKCast<SXWaveSegment>(notification->getSender());
    if (segment && segment->getRetainCount() == countOfUnusedSegment &&
        _waveSegments->containsObjectIdenticalTo(segment))
        removeWaveSegment(segment);
}

void SXSourceWave::setEditedWaveSegment(SXWaveSegment* segment) { _editedWaveSegment = segment; }

void SXSourceWave::addWaveSegment(SXWaveSegment* segment) {
    if (!_waveSegments->containsObjectIdenticalTo(segment))
        _waveSegments.add(segment);
    // The removal of the last segment was taken back.
    if (_wasRemovedFromPool)
        SXSourceWavePool::getSharedPool()->takeBackSourceWave(this);
}

void SXSourceWave::removeWaveSegment(SXWaveSegment* segment) {
    const ZKRef<SXSourceWave> self = this; // the segment or the pool may be the last to hold it
    if (_waveSegments->containsObjectIdenticalTo(segment))
        _waveSegments->removeObjectIdenticalTo(segment);
    SXSourceWavePool::getSharedPool()->removeSourceWaveIfUnused(this);
}
