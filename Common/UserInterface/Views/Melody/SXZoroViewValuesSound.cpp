// How the notes are played, and where their melody goes as MIDI.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/UserInterface/Views/Melody/SXZoroViewActions.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/ZKFoundation.h"

#include <array>

// -- Playing

namespace {

using Params = SXPlayAlgorithmParams;

/// Each wave segment keeps its other parameters.
void setParameter(SXMelody& melody, ZKList* notes, int32_t Params::*parameter, int32_t value) {
    constexpr int32_t setByUser = 2;
    // A new object carries the one value to the melody, so nothing has to be read from the wave
    // segments first.
    const ZKRef<Params> parameters = ZKNew<Params>();
    // The caller picks the field with a pointer to member, so one function serves playback mode,
    // time mode, both variations and Fourier size.
    parameters.get()->*parameter = value;
    parameters->_setByUser = setByUser;
    melody.applyPlayAlgorithmParams(parameters, notes);
}

/// One menu has the materials of both ways to play: those of plain playback are its last ones.
void setMaterial(SXMelody& melody, ZKList* notes, int32_t choice) {
    // Choices 0 to 7 go to _timeMode as they are. From 8 on they go to _plainVariation, counted
    // from 0 again: 8 gives 0 and 10 gives 2. The two limits must stay neighbours, or a choice
    // between them would become a negative variation.
    constexpr int32_t lastProcessedMaterial = 7;
    constexpr int32_t firstPlainChoice = 8;
    if (choice <= lastProcessedMaterial)
        setParameter(melody, notes, &Params::_timeMode, choice);
    else
        setParameter(melody, notes, &Params::_plainVariation, choice - firstPlainChoice);
}

} // namespace

// Maps the name of an action to the function that carries it out. The entries get the view as an
// argument, so one table built on the first call serves all views.
const SXZoroView::ValueActions& SXZoroView::getPlaySettings() {
    using Sent = SentValue;
    using Choose = void (*)(SXMelody & melody, ZKList * notes, int32_t choice);
    // The function pointer is captured by value because the entry outlives this call. The inner
    // lambda may capture by reference, as changePlaySetting runs it before it returns.
    constexpr auto choose = [](Choose change) {
        return [change](SXZoroView& view, const Sent& sent) {
            view.changePlaySetting([&](SXMelody& melody, ZKList* notes) { change(melody, notes, sent.integer); });
        };
    };
    // The counterpart of choose for settings with a fraction: it reads sent.number instead of
    // sent.integer and calls a method of the melody directly.
    constexpr auto take = [](void (SXMelody::*change)(ZKList * notes, float value)) {
        return [change](SXZoroView& view, const Sent& sent) {
            view.changePlaySetting([&](SXMelody& melody, ZKList* notes) { (melody.*change)(notes, sent.number); });
        };
    };
    static const ValueActions settings = {
        {"SXSelectPlaybackModeAction", choose([](SXMelody& melody, ZKList* notes, int32_t choice) {
             setParameter(melody, notes, &Params::_playbackMode, choice);
         })},
        {"SXSelectTimeModeAction", choose(setMaterial)},
        {"SXSelectPlayAlgorithmAction", choose([](SXMelody& melody, ZKList* notes, int32_t choice) {
             setParameter(melody, notes, &Params::_algorithmVariation, choice);
         })},
        {"SXSelectFourierSizeAction", choose([](SXMelody& melody, ZKList* notes, int32_t choice) {
             // The menu sends a position, not a size: 0 gives 4096 and any other choice 2048.
             setParameter(melody, notes, &Params::_fourierSize, choice == 0 ? 4096 : 2048);
         })},
        {"SXTakePeriodMultipleAction",
         choose([](SXMelody& melody, ZKList* notes, int32_t delta) { melody.takePeriodMultiple(notes, delta); })},
        {"SXTakeFormantCorrectionAction", take(&SXMelody::takeFormantCorrection)},
        {"SXTakeAttackValueAction", take(&SXMelody::takeTransientsIntensity)},
        {"SXTakeFormantResolutionAction", take(&SXMelody::takeFormantTuning)},
        {"SXTakeStretchPositionRatioAction", take(&SXMelody::takeStretchPositionRatio)},
        {"SXTakeStretchScalePowAction", take(&SXMelody::takeStretchScalePow)},
        {"SXTakeOverallDecayFactorAction", take(&SXMelody::takeOverallDecayFactor)},
        {"SXTakeReleaseRampTimeAction", take(&SXMelody::takeReleaseRampTime)},
    };
    return settings;
}

// Runs the change on the current melody and the selected notes, then closes the undo step. Without
// a melody nothing happens and no step is recorded. Unless the melody has exactly one wave segment
// or no note was selected, the selection then grows to all notes of the wave segments concerned,
// because the parameters belong to segments rather than to single notes.
void SXZoroView::changePlaySetting(const std::function<void(SXMelody& melody, ZKList* notes)>& change) {
    const ZKRef<SXMelody> melody = getCurrentMelody();
    // Held until the end, as the same list is needed after the change to find the notes to select.
    const ZKRef<ZKList> notes = getSelectedNotes();
    if (!melody)
        return;
    change(*melody, notes);
    finishUndoStep("Changing Algorithm");
    // The same notes are still selected at this point, but their values are new.
    selectionDidChange(true);
    // The user sees which notes the change has reached.
    if (melody->getAllWaveSegments()->getCount() != 1 && notes->getCount() > 0)
        _currentRepresentation->selectRepresentationsOfItems(_selectableRepresentationTypes,
                                                             melody->getAllNotesOfWaveSegments(notes));
}

// -- MIDI

namespace {

using Output = SXMelodyMidiOutput;
using MapSetters = std::array<void (Output::*)(float), 3>;

/// A map is a list of its lower and upper limit and its power.
bool takeMapValues(Output& output, ZKObject* object, const MapSetters& setters) {
    const auto* values = ZKCast<ZKList>(object);
    // The count is tested before the first setter runs, so a list of two values is refused whole
    // and no map is left half changed.
    if (!values || values->getCount() != std::ssize(setters))
        return false;
    int32_t index = 0;
    // The order of the setters has to match that of the list: the value at 0 goes to the first
    // setter, the one at 2 to the last.
    for (const auto setter : setters)
        (output.*setter)(values->getObjectAtIndex<ZKNumber>(index++)->getFloatValue());
    return true;
}

/// There is one at most. It comes before the former one goes, as a melody that sends to none takes the first output.
void setMidiDestination(Output& output, ZKString* portName, ZKAudioMixerTrack* instrumentTrack,
                        ZKString* reWireDeviceName) {
    // The first pass sets the destination that was given, the second passes null to the others.
    // For a port, pass one takes its name and pass two clears track and device. If all three are
    // null, the first pass does nothing and the second clears everything.
    for (const bool isChosen : {true, false}) {
        if (isChosen == (portName != nullptr))
            output.takeMidiSendPortIdentifier(portName);
        if (isChosen == (instrumentTrack != nullptr))
            output.takeMidiSendInstrumentTrack(instrumentTrack);
        if (isChosen == (reWireDeviceName != nullptr))
            output.takeMidiSendReWireIdentifier(reWireDeviceName);
    }
}

/// The choices are none, the outputs, the phrase's instrument tracks and the devices of other applications. Behind them
/// stands one device that is not there now, and which the list names.
bool chooseMidiDestination(Output& output, SXArrangement* arrangement, int32_t choice, ZKObject* object) {
    if (choice < 0)
        return false;
    // Sending is switched off before the destinations go, so that the melody is not left sending
    // to none.
    if (choice == 0) {
        output.takeShouldSendMidi(false);
        setMidiDestination(output, nullptr, nullptr, nullptr);
        return true;
    }
    // The choice is counted down through the lists in the order of the menu. With 2 ports, 3
    // tracks and 1 device, choice 4 starts as index 3, passes the ports and becomes track 1.
    // Choice 6 ends as device 0, and 7 lies behind the devices.
    const ZKList* ports = SXTransportServices::get()->getMidiOutputNames();
    int32_t index = choice - 1;
    if (index < ports->getCount()) {
        setMidiDestination(output, ports->getObjectAtIndex<ZKString>(index), nullptr, nullptr);
        return true;
    }
    // Without an arrangement the number of tracks is unknown, so a choice behind the ports can't
    // be told apart and is refused.
    if (!arrangement)
        return false;
    index -= ports->getCount();
    const ZKList* tracks = arrangement->getAudioMixer()->getInstrumentTracks();
    if (index < tracks->getCount()) {
        setMidiDestination(output, nullptr, tracks->getObjectAtIndex<ZKAudioMixerTrack>(index), nullptr);
        return true;
    }
    index -= tracks->getCount();
    const ZKList* devices = SXTransportServices::get()->getMidiReWireDeviceNames();
    const auto* missingDevices = ZKCast<ZKList>(object);
    // An empty list names no device to fall back on, so the choice is refused before anything is
    // changed.
    if (index >= devices->getCount() && missingDevices && missingDevices->getCount() == 0)
        return false;
    // An index behind the present devices means the missing one. Its name comes from the sent
    // list, or, if no list was sent, from what the output already holds.
    ZKString* device = index < devices->getCount() ? devices->getObjectAtIndex<ZKString>(index)
                       : missingDevices            ? missingDevices->getFirstObject<ZKString>()
                                                   : output.getMidiSendReWireIdentifier();
    setMidiDestination(output, nullptr, nullptr, device);
    return true;
}

} // namespace

const SXZoroView::ValueActions& SXZoroView::getMidiSettings() {
    using Sent = SentValue;
    // The type of the setter's parameter decides which sent value is read. Only float takes
    // sent.number; everything else is cast from sent.integer, so a bool is true for any number but
    // 0. A setter with a double would lose its fraction here.
    constexpr auto take = []<class Value>(void (Output::*setter)(Value value)) {
        return [setter](SXZoroView& view, const Sent& sent) {
            view.changeMidiSetting([&](Output& output) {
                if constexpr (std::is_same_v<Value, float>)
                    (output.*setter)(sent.number);
                else
                    (output.*setter)(static_cast<Value>(sent.integer));
                return true;
            });
        };
    };
    // The setters are copied into the entry, as the array written in the table is a temporary.
    constexpr auto takeMap = [](const MapSetters& setters) {
        return [setters](SXZoroView& view, const Sent& sent) {
            view.changeMidiSetting([&](Output& output) { return takeMapValues(output, sent.object, setters); });
        };
    };
    constexpr auto chooseDestination = [](SXZoroView& view, const Sent& sent) {
        view.changeMidiSetting([&](Output& output) {
            return chooseMidiDestination(output, view.getArrangement(), sent.integer, sent.object);
        });
    };
    static const ValueActions settings = {
        {"SXSetShouldSendMidiAction", take(&Output::takeShouldSendMidi)},
        {"SXSetMidiSendChannelAction", take(&Output::_setMidiSendChannel)},
        {"SXSetShouldUsePitchBendAction", take(&Output::_setShouldUsePitchBend)},
        {"SXSetPitchBendRangeAction", take(&Output::_setPitchBendRange)},
        {"SXSetPitchBendModeAction", take(&Output::_setPitchBendMode)},
        {"SXSetShouldUseEnvelopeAction", take(&Output::_setShouldUseEnvelope)},
        {"SXSetEnvelopeCtrlNumAction", take(&Output::_setEnvelopeCtrlNum)},
        {"SXSetStartEnvelopeFactorAction", take(&Output::_setStartEnvelopeFactor)},
        {"SXSetMidiSendPortIdentifierAction", chooseDestination},
        {"SXSetVelocityMapValuesAction",
         takeMap({&Output::_setVelocityMapLowLimit, &Output::_setVelocityMapHighLimit, &Output::_setVelocityMapPower})},
        {"SXSetEnvelopeMapValuesAction",
         takeMap({&Output::_setEnvelopeMapLowLimit, &Output::_setEnvelopeMapHighLimit, &Output::_setEnvelopeMapPower})},
    };
    return settings;
}

// The change reports whether it accepted the value. A refusal, such as a map list of the wrong
// length, ends here without an undo step or an update of the selection.
void SXZoroView::changeMidiSetting(const std::function<bool(SXMelodyMidiOutput& output)>& change) {
    const ZKRef<SXMelody> melody = getCurrentMelody();
    if (!melody || !change(*melody->getMidiOutput()))
        return;
    finishUndoStep("Changing Midi Send Mode");
    selectionDidChange(true);
}
