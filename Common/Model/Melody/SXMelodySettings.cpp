/*
 * Sets the melody's name, tonal meaning and sound values so that each undoable setter serves as
 * its own undo action. Three templates carry the pattern: the plain one records the old value and
 * stores the new one, the second also announces a changed setting, and the third does so for
 * values that are dragged. Pitch, formant and global offset values live in the shared play values,
 * not in the melody itself. Setters that influence MIDI mark the MIDI notes as changed after
 * storing.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Playing/SXPlayParameters.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <cmath>

template <auto Setter, class Member, class Value>
void SXMelody::change(Member& member, Value value) {
    // The old value has to be recorded before the assignment overwrites it. It is converted to the
    // setter's argument type, since the member may be stored as another type. On undo the setter
    // runs again and passes through here once more, which records the way back.
    registerUndo<Setter>(static_cast<Value>(member));
    member = value;
}

template <auto Setter, class Member, class Value>
void SXMelody::changeSetting(Member& member, Value value) {
    change<Setter>(member, value);
    didChangeWithKind(getSettingDidChangeKind());
}

/// The user drags these: the undo step keeps the value from before the drag.
template <auto Setter, class Member, class Value>
void SXMelody::changePlayValue(Member& member, Value value) {
    // Infinite values and NaN are turned away before anything is recorded, so they leave neither
    // an undo step nor a change message.
    if (!std::isfinite(static_cast<double>(value)))
        return;
    // A drag from 1 through 1.2 to 1.5 thus goes back to 1 in one step, not to 1.2.
    registerUndoOnce<Setter>(static_cast<Value>(member));
    member = value;
    didChangeWithKind(getSettingDidChangeKind());
}

// -- Name

void SXMelody::_setMelodyName(ZKString* name) {
    change<&SXMelody::_setMelodyName>(_melodyName, name);
    // The name is already stored, so whoever is notified at once reads the new one.
    if (ZKObject* arrangement = _track ? _track->getArrangementObject() : nullptr)
        ZKNotificationCenter::getDefaultCenter()->postNotification("MelodyNameDidChangeNotification"_zk, arrangement,
                                                                   nullptr, ZKPostNow);
    didChangeWithKind(getSettingDidChangeKind());
}

void SXMelody::_setMelodyNameIsInital(bool isInitial) {
    changeSetting<&SXMelody::_setMelodyNameIsInital>(_melodyNameIsInital, isInitial);
}

void SXMelody::setInitialName(ZKString* name) {
    _tookDetectedNotes = false;
    _isPitchSummaryValid = true;
    setNameFromUser(name);
    // This must come last, because setNameFromUser clears the flag if it was set.
    _setMelodyNameIsInital(true);
}

void SXMelody::setNameFromUser(ZKString* name) {
    _setMelodyName(name);
    // The test spares an undo step and a change message when the name was the user's before.
    if (_melodyNameIsInital)
        _setMelodyNameIsInital(false);
    if (ZKAudioMixerTrack* mixerTrack = _track ? _track->getMixerTrack() : nullptr)
        mixerTrack->setTitle(name);
}

// -- What the notes mean and how they sound

void SXMelody::_setPlayTempoAdaption(double adaption) {
    changeSetting<&SXMelody::_setPlayTempoAdaption>(_playTempoAdaption, adaption);
}

// Undoable, but without the message that a setting has changed.
void SXMelody::_setTookDetectedNotes(bool tookDetectedNotes) {
    change<&SXMelody::_setTookDetectedNotes>(_tookDetectedNotes, tookDetectedNotes);
}

// The flag is stored first, so that notes which draw their score again find the new meaning. The
// notes are then announced for the display alone, without an update of the tables.
void SXMelody::_setNotesHaveTonalMeaning(bool hasTonalMeaning) {
    change<&SXMelody::_setNotesHaveTonalMeaning>(_notesHaveTonalMeaning, hasTonalMeaning);
    for (SXMelodyNote* note : _melodyNotes)
        note->invalidateScoreRepresentations();
    notesDidChange(ZKList::createWithList(_melodyNotes), SXPitchChange, SXUpdateDisplay);
    didChangeWithKind(getSettingDidChangeKind());
}

void SXMelody::_setReferencePitch(float hertz) { changeSetting<&SXMelody::_setReferencePitch>(_referencePitch, hertz); }

float SXMelody::getPitchRatio() const { return _playValues->melodyPitchRatio; }

void SXMelody::_setPitchRatio(float ratio) {
    changePlayValue<&SXMelody::_setPitchRatio>(_playValues->melodyPitchRatio, ratio);
    // The mark comes after the new ratio is stored, so MIDI events prepared from here on can take
    // it in.
    _midiOutput->markChangedForMidi(SXMelodyMidiOutput::MidiNotesChange);
}

float SXMelody::getFormantRatio() const { return _playValues->melodyFormantRatio; }

void SXMelody::_setFormantRatio(float ratio) {
    changePlayValue<&SXMelody::_setFormantRatio>(_playValues->melodyFormantRatio, ratio);
}

bool SXMelody::takesGlobalOffsets() const { return _playValues->melodyTakesGlobalOffsets; }

void SXMelody::_setTakesGlobalOffsets(bool takesGlobalOffsets) {
    changePlayValue<&SXMelody::_setTakesGlobalOffsets>(_playValues->melodyTakesGlobalOffsets, takesGlobalOffsets);
    _midiOutput->markChangedForMidi(SXMelodyMidiOutput::MidiNotesChange);
}

float SXMelody::getStepFrequency() const { return _playValues->melodyTargetPitch; }

// A negative note number switches the target pitch off, which is stored as -1; the end of playback
// stores the same value. This is written directly, with no undo step and no change message.
void SXMelody::setStepFrequencyForScaleNote(int32_t scaleNoteNumber) {
    _playValues->melodyTargetPitch =
        scaleNoteNumber < 0 ? -1 : ZTToneScale::centsToHertz(getToneScale()->getCentsForNote(scaleNoteNumber));
}
