/*
 * Sets a melody up, takes it apart again, and lists its undoable steps by name. The constructor
 * makes the play values and the MIDI output, and initObject begins to observe notifications. On
 * release the melody first stops what could still call on it, then clears the pointers that lead
 * back to it, and only then empties its lists. The MIDI settings live in an object of their own,
 * but a forwarding template lets them stand in the table as methods of the melody.
 */
#include "Common/Model/Melody/Notes/SXRhythmNote.h"
#include "Common/Model/Melody/SXMelodyChangedNotes.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Playing/SXPlayParameters.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/Text/ZKString.h"

// The setter is a template argument, so each one yields a distinct member function of the melody,
// whose address can go into the table. It only passes the value on and registers no undo step
// itself.
template <auto Setter, class Value>
void SXMelody::changeMidiOutput(Value value) {
    (_midiOutput.get()->*Setter)(value);
}

namespace {

// The lambda is called at once, with the setter as its argument, only to deduce the type of the
// value. For a setter that takes an int32_t the result is the address of changeMidiOutput<Setter,
// int32_t>. A setter fits if it returns void, takes one parameter and is not overloaded.
template <auto Setter>
constexpr auto midiOutputSetter =
    []<class Value>(void (SXMelodyMidiOutput::*)(Value)) { return &SXMelody::changeMidiOutput<Setter, Value>; }(Setter);

} // namespace

// The name is given apart from the pointer, so renaming a method does not change the name it is
// listed under.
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
    .method<midiOutputSetter<&SXMelodyMidiOutput::_setShouldSendMidi>>("_setShouldSendMidi")
    .method<midiOutputSetter<&SXMelodyMidiOutput::_setMidiSendChannel>>("_setMidiSendChannel")
    .method<midiOutputSetter<&SXMelodyMidiOutput::_setMidiSendPortIdentifier>>("_setMidiSendPortIdentifier")
    .method<midiOutputSetter<&SXMelodyMidiOutput::_setMidiSendReWireIdentifier>>("_setMidiSendReWireIdentifier")
    .method<midiOutputSetter<&SXMelodyMidiOutput::_setMidiSendInstrumentTrack>>("_setMidiSendInstrumentTrack")
    .method<midiOutputSetter<&SXMelodyMidiOutput::_setVelocityMapLowLimit>>("_setVelocityMapLowLimit")
    .method<midiOutputSetter<&SXMelodyMidiOutput::_setVelocityMapHighLimit>>("_setVelocityMapHighLimit")
    .method<midiOutputSetter<&SXMelodyMidiOutput::_setVelocityMapPower>>("_setVelocityMapPower")
    .method<midiOutputSetter<&SXMelodyMidiOutput::_setShouldUsePitchBend>>("_setShouldUsePitchBend")
    .method<midiOutputSetter<&SXMelodyMidiOutput::_setPitchBendMode>>("_setPitchBendMode")
    .method<midiOutputSetter<&SXMelodyMidiOutput::_setPitchBendRange>>("_setPitchBendRange")
    .method<midiOutputSetter<&SXMelodyMidiOutput::_setShouldUseEnvelope>>("_setShouldUseEnvelope")
    .method<midiOutputSetter<&SXMelodyMidiOutput::_setEnvelopeCtrlNum>>("_setEnvelopeCtrlNum")
    .method<midiOutputSetter<&SXMelodyMidiOutput::_setEnvelopeMapLowLimit>>("_setEnvelopeMapLowLimit")
    .method<midiOutputSetter<&SXMelodyMidiOutput::_setEnvelopeMapHighLimit>>("_setEnvelopeMapHighLimit")
    .method<midiOutputSetter<&SXMelodyMidiOutput::_setEnvelopeMapPower>>("_setEnvelopeMapPower")
    .method<midiOutputSetter<&SXMelodyMidiOutput::_setStartEnvelopeFactor>>("_setStartEnvelopeFactor");

// The MIDI output receives the melody while it is still being built: members declared after
// _midiOutput are not initialised yet, so its constructor must not read them.
SXMelody::SXMelody()
    : _playValues(std::make_shared<SXMelodyPlayValues>()), _midiOutput(std::make_unique<SXMelodyMidiOutput>(this)) {}

// Defined here because the header only declares SXMelodyMidiOutput and ChangedNotes, and a
// unique_ptr needs the complete type to delete its object.
SXMelody::~SXMelody() = default;

ZKModelObjectChangeKind* SXMelody::getNoteListDidChangeKind() {
    // Made on the first call and the same object ever after, so kinds can be told apart by
    // pointer. The three kinds below work likewise.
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
    // Paired with removeObserver in releaseObjects.
    getNotifications().observe(this);
}

void SXMelody::releaseObjects() {
    // Goes first, while track, notes and wave segments are still in place. The object itself stays
    // until the destructor, so getMidiOutput does not become null here.
    _midiOutput->releaseObjects();
    // From here on no notification can reach a melody that is half taken apart.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    // Undo steps and the pasteboard may keep notes for longer than the melody lives.
    for (SXMelodyNote* note : _melodyNotes)
        note->setMelody(nullptr);
    // Rhythm notes ask this pointer for their undo manager and their neighbours. With null they
    // turn to their base class for the one and have none of the other.
    for (SXRhythmNote* rhythmNote : _rhythmNotes)
        rhythmNote->setMelody(nullptr);
    // These two do not retain their notes, so they are cleared before the lists let the notes go.
    _highestNote = nullptr;
    _lowestNote = nullptr;
    _changedNotes = nullptr;
    // The lists are emptied directly and not by the undoable steps, so no undo is registered.
    // Rhythm notes go first, since the release of one still calls on its melody notes. The element
    // type is spelled out because the lists have different types and share only the conversion to
    // ZKList*.
    for (ZKList* list : std::initializer_list<ZKList*>{_rhythmNotes, _melodyNotes, _selectedNotes, _selectionRangeNotes,
                                                       _allWaveSegments})
        list->removeAllObjects();
    _playAlgorithmParams = nullptr;
    Inherited::releaseObjects();
}

// Null without a track, although hasSuperobject answers true even then, so a caller has to check
// the pointer.
ZKModelObject* SXMelody::getSuperobject() { return _track ? _track->getTrackObject() : nullptr; }
