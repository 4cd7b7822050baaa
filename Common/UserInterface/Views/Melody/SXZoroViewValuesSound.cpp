// How the notes are played, and where their melody goes as MIDI.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Melody/SXPlayAlgorithmParams.h"
#include "Common/UserInterface/Views/Melody/SXZoroViewSentValue.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/ZKFoundation.h"

// -- Playing

namespace {

using Params = SXPlayAlgorithmParams;

/// Each wave segment keeps its other parameters.
void setParameter(SXMelody& melody, ZKList* notes, int32_t Params::*parameter, int32_t value) {
    constexpr int32_t setByUser = 2;
    const ZKRef<Params> parameters = ZKNew<Params>();
    parameters.get()->*parameter = value;
    parameters->_setByUser = setByUser;
    melody.applyPlayAlgorithmParams(parameters, notes);
}

/// One menu has the materials of both ways to play: those of plain playback are its last ones.
void setMaterial(SXMelody& melody, ZKList* notes, int32_t choice) {
    constexpr int32_t lastProcessedMaterial = 7;
    constexpr int32_t firstPlainChoice = 8;
    if (choice <= lastProcessedMaterial)
        setParameter(melody, notes, &Params::_timeMode, choice);
    else
        setParameter(melody, notes, &Params::_plainVariation, choice - firstPlainChoice);
}

} // namespace

bool SXZoroView::changePlaySetting(const SentValue& sent) {
    struct Setting {
        std::string_view name;
        void (*choose)(SXMelody& melody, ZKList* notes, int32_t choice);
        void (SXMelody::*take)(ZKList* notes, float value) = nullptr;
    };
    static constexpr Setting settings[] = {
        {"SXSelectPlaybackModeAction",
         [](SXMelody& melody, ZKList* notes, int32_t choice) {
             setParameter(melody, notes, &Params::_playbackMode, choice);
         }},
        {"SXSelectTimeModeAction", setMaterial},
        {"SXSelectPlayAlgorithmAction",
         [](SXMelody& melody, ZKList* notes, int32_t choice) {
             setParameter(melody, notes, &Params::_algorithmVariation, choice);
         }},
        {"SXSelectFourierSizeAction",
         [](SXMelody& melody, ZKList* notes, int32_t choice) {
             setParameter(melody, notes, &Params::_fourierSize, choice == 0 ? 4096 : 2048);
         }},
        {"SXTakePeriodMultipleAction",
         [](SXMelody& melody, ZKList* notes, int32_t delta) { melody.takePeriodMultiple(notes, delta); }},
        {"SXTakeFormantCorrectionAction", nullptr, &SXMelody::takeFormantCorrection},
        {"SXTakeAttackValueAction", nullptr, &SXMelody::takeTransientsIntensity},
        {"SXTakeFormantResolutionAction", nullptr, &SXMelody::takeFormantTuning},
        {"SXTakeStretchPositionRatioAction", nullptr, &SXMelody::takeStretchPositionRatio},
        {"SXTakeStretchScalePowAction", nullptr, &SXMelody::takeStretchScalePow},
        {"SXTakeOverallDecayFactorAction", nullptr, &SXMelody::takeOverallDecayFactor},
        {"SXTakeReleaseRampTimeAction", nullptr, &SXMelody::takeReleaseRampTime},
    };
    const Setting* setting = sent.findIn(settings);
    const ZKRef<SXMelody> melody = getCurrentMelody();
    if (!setting || !melody)
        return setting;
    const ZKRef<ZKList> notes = getSelectedNotes();
    if (setting->take)
        (melody.get()->*setting->take)(notes, sent.number);
    else
        setting->choose(*melody, notes, sent.integer);
    finishUndoStep("Changing Algorithm");
    selectionDidChange(true);
    // The user sees which notes the change has reached.
    if (melody->getAllWaveSegments()->getCount() != 1 && notes->getCount() > 0)
        _currentRepresentation->selectRepresentationsOfItems(_selectableRepresentationTypes,
                                                             melody->getAllNotesOfWaveSegments(notes));
    return true;
}

// -- MIDI

namespace {

using Output = SXMelodyMidiOutput;

void set(Output& output, void (Output::*setter)(bool), float value) { (output.*setter)(ZKTruncate(value) != 0); }
void set(Output& output, void (Output::*setter)(int32_t), float value) { (output.*setter)(ZKTruncate(value)); }
void set(Output& output, void (Output::*setter)(float), float value) { (output.*setter)(value); }

template <auto setter>
void take(Output& output, float value) {
    set(output, setter, value);
}

using LimitSetter = void (Output::*)(float);

/// A map is a list of its lower and upper limit and its power.
bool takeMap(Output& output, ZKObject* object, const LimitSetter (&setters)[3]) {
    const auto* values = ZKCast<ZKList>(object);
    if (!values || values->getCount() != std::ssize(setters))
        return false;
    int32_t index = 0;
    for (const LimitSetter setter : setters)
        (output.*setter)(values->getObjectAtIndex<ZKNumber>(index++)->getFloatValue());
    return true;
}

/// There is one at most. It comes before the former one goes, as a melody that sends to none takes the first output.
void setMidiDestination(Output& output, ZKString* portName, ZKAudioMixerTrack* instrumentTrack,
                        ZKString* reWireDeviceName) {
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
    if (choice == 0) {
        output.takeShouldSendMidi(false);
        setMidiDestination(output, nullptr, nullptr, nullptr);
        return true;
    }
    const ZKList* ports = SXTransportServices::get()->getMidiOutputNames();
    int32_t index = choice - 1;
    if (index < ports->getCount()) {
        setMidiDestination(output, ports->getObjectAtIndex<ZKString>(index), nullptr, nullptr);
        return true;
    }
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
    if (index >= devices->getCount() && missingDevices && missingDevices->getCount() == 0)
        return false;
    ZKString* device = index < devices->getCount() ? devices->getObjectAtIndex<ZKString>(index)
                       : missingDevices            ? missingDevices->getFirstObject<ZKString>()
                                                   : output.getMidiSendReWireIdentifier();
    setMidiDestination(output, nullptr, nullptr, device);
    return true;
}

} // namespace

bool SXZoroView::changeMidiSetting(const SentValue& sent) {
    struct Setting {
        std::string_view name;
        void (*take)(Output& output, float value);
    };
    static constexpr Setting settings[] = {
        {"SXSetShouldSendMidiAction", take<&Output::takeShouldSendMidi>},
        {"SXSetMidiSendChannelAction", take<&Output::_setMidiSendChannel>},
        {"SXSetShouldUsePitchBendAction", take<&Output::_setShouldUsePitchBend>},
        {"SXSetPitchBendRangeAction", take<&Output::_setPitchBendRange>},
        {"SXSetPitchBendModeAction", take<&Output::_setPitchBendMode>},
        {"SXSetShouldUseEnvelopeAction", take<&Output::_setShouldUseEnvelope>},
        {"SXSetEnvelopeCtrlNumAction", take<&Output::_setEnvelopeCtrlNum>},
        {"SXSetStartEnvelopeFactorAction", take<&Output::_setStartEnvelopeFactor>},
        {"SXSetMidiSendPortIdentifierAction", nullptr},
        {"SXSetVelocityMapValuesAction", nullptr},
        {"SXSetEnvelopeMapValuesAction", nullptr},
    };
    const Setting* setting = sent.findIn(settings);
    const ZKRef<SXMelody> melody = getCurrentMelody();
    if (!setting || !melody)
        return setting;
    bool isChanged = true;
    if (setting->take)
        setting->take(*melody->getMidiOutput(), sent.number);
    else if (sent.name == "SXSetMidiSendPortIdentifierAction")
        isChanged = chooseMidiDestination(*melody->getMidiOutput(), getArrangement(), sent.integer, sent.object);
    else if (sent.name == "SXSetVelocityMapValuesAction")
        isChanged = takeMap(
            *melody->getMidiOutput(), sent.object,
            {&Output::_setVelocityMapLowLimit, &Output::_setVelocityMapHighLimit, &Output::_setVelocityMapPower});
    else
        isChanged = takeMap(
            *melody->getMidiOutput(), sent.object,
            {&Output::_setEnvelopeMapLowLimit, &Output::_setEnvelopeMapHighLimit, &Output::_setEnvelopeMapPower});
    if (isChanged) {
        finishUndoStep("Changing Midi Send Mode");
        selectionDidChange(true);
    }
    return true;
}
