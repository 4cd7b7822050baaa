#include "Common/Model/Melody/SXMelodyChangedNotes.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/Melody/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/SXRhythmNote.h"
#include "Common/Model/Melody/SXWaveSegment.h"
#include "Common/Model/Playing/SXPlayParameters.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/System/ZKTimerService.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(SXMelody)
    .method<&SXMelody::_addMelodyNote>("_addMelodyNote")
    .method<&SXMelody::_insertMelodyNoteAtIndex>("_insertMelodyNoteAtIndex")
    .method<&SXMelody::_removeMelodyNote>("_removeMelodyNote")
    .method<&SXMelody::_setMelodyNotes>("_setMelodyNotes")
    .method<&SXMelody::_addRhythmNote>("_addRhythmNote")
    .method<&SXMelody::_insertRhythmNoteAtIndex>("_insertRhythmNoteAtIndex")
    .method<&SXMelody::_removeRhythmNote>("_removeRhythmNote")
    .method<&SXMelody::_setRhythmNotes>("_setRhythmNotes")
    .method<&SXMelody::_insertWaveSegmentToAllWaveSegmentsAtIndex>("_insertWaveSegmentToAllWaveSegmentsAtIndex")
    .method<&SXMelody::_removeWaveSegmentFromAllWaveSegments>("_removeWaveSegmentFromAllWaveSegments")
    .method<&SXMelody::_setAllWaveSegments>("_setAllWaveSegments")
    .method<&SXMelody::_setMelodyName>("_setMelodyName")
    .method<&SXMelody::_setMelodyNameIsInital>("_setMelodyNameIsInital")
    .method<&SXMelody::_setPlayTempoAdaption>("_setPlayTempoAdaption")
    .method<&SXMelody::_setTookDetectedNotes>("_setTookDetectedNotes")
    .method<&SXMelody::_setNotesHaveTonalMeaning>("_setNotesHaveTonalMeaning")
    .method<&SXMelody::_setPitchRatio>("_setPitchRatio")
    .method<&SXMelody::_setFormantRatio>("_setFormantRatio")
    .method<&SXMelody::_setTakesGlobalOffsets>("_setTakesGlobalOffsets")
    .method<&SXMelody::_setShouldSendMidi>("_setShouldSendMidi")
    .method<&SXMelody::_setMidiSendChannel>("_setMidiSendChannel")
    .method<&SXMelody::_setMidiSendPortIdentifier>("_setMidiSendPortIdentifier")
    .method<&SXMelody::_setMidiSendReWireIdentifier>("_setMidiSendReWireIdentifier")
    .method<&SXMelody::_setMidiSendInstrumentTrack>("_setMidiSendInstrumentTrack")
    .method<&SXMelody::_setVelocityMapLowLimit>("_setVelocityMapLowLimit")
    .method<&SXMelody::_setVelocityMapHighLimit>("_setVelocityMapHighLimit")
    .method<&SXMelody::_setVelocityMapPower>("_setVelocityMapPower")
    .method<&SXMelody::_setShouldUsePitchBend>("_setShouldUsePitchBend")
    .method<&SXMelody::_setPitchBendMode>("_setPitchBendMode")
    .method<&SXMelody::_setPitchBendRange>("_setPitchBendRange")
    .method<&SXMelody::_setShouldUseEnvelope>("_setShouldUseEnvelope")
    .method<&SXMelody::_setEnvelopeCtrlNum>("_setEnvelopeCtrlNum")
    .method<&SXMelody::_setEnvelopeMapLowLimit>("_setEnvelopeMapLowLimit")
    .method<&SXMelody::_setEnvelopeMapHighLimit>("_setEnvelopeMapHighLimit")
    .method<&SXMelody::_setEnvelopeMapPower>("_setEnvelopeMapPower")
    .method<&SXMelody::_setStartEnvelopeFactor>("_setStartEnvelopeFactor");

namespace {

constexpr const char* observedNotifications[] = {
    "ZKUndoManagerWillPerformNotification",
    "ZKUndoManagerWillFinishPerformingNotification",
    "ZKAudioTimeManagerDidStopPlayingNotification",
};

} // namespace

SXMelody::SXMelody() : _playValues(std::make_shared<SXMelodyPlayValues>()) {}

SXMelody::~SXMelody() = default;

ZKModelObjectChangeKind* SXMelody::getNoteListDidChangeKind() {
    static auto* const kind = ZKModelObjectChangeKind::createWithName("noteListDidChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* SXMelody::getWaveSegmentListDidChangeKind() {
    static auto* const kind = ZKModelObjectChangeKind::createWithName("waveSegmentListDidChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* SXMelody::getMidiOutDidChangeKind() {
    static auto* const kind = ZKModelObjectChangeKind::createWithName("melodyMidiOutDidChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* SXMelody::getSettingDidChangeKind() {
    static auto* const kind = ZKModelObjectChangeKind::createWithName("xxxxDidChangeKind"_zk);
    return kind;
}

void SXMelody::initObject() {
    Inherited::initObject();
    for (const char* name : observedNotifications)
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, ZKString::createWithCString(name));
}

void SXMelody::releaseObjects() {
    getMelodiesWithPendingMidiRefresh()->removeObjectIfPresent(this);
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    _midiRefreshTimer = nullptr;
    // Undo steps and the pasteboard may keep notes for longer than the melody lives.
    for (SXMelodyNote* note : _melodyNotes)
        note->setMelody(nullptr);
    for (SXRhythmNote* rhythmNote : _rhythmNotes)
        rhythmNote->setMelody(nullptr);
    _highestNote = nullptr;
    _lowestNote = nullptr;
    _changedNotes = nullptr;
    for (ZKList* list : std::initializer_list<ZKList*>{_rhythmNotes, _melodyNotes, _selectedNotes, _selectionRangeNotes,
                                                       _allWaveSegments})
        list->removeAllObjects();
    _midiSendEvents = nullptr;
    _playAlgorithmParams = nullptr;
    _midiSendInstrumentTrack = nullptr;
    Inherited::releaseObjects();
}

ZKModelObject* SXMelody::getSuperobject() { return _track ? _track->getTrackObject() : nullptr; }
