/*
 * Shows and changes how the edited melody is sent as MIDI. updateFromSelection copies the settings
 * of the melody's MIDI output into the controls; a forced update also rebuilds the list of
 * destinations, which notifications about ports, mixer instruments and ReWire ask for. sendValue
 * turns a control's action into a number, or a list of values, and sends it on. The pop-up is the
 * delicate part: rebuildDestinationPopUp has to run before showDestination, which looks for a
 * title among the items.
 */
#include "Common/Application/Inspectors/SXInspectorMidiSend.h"

#include "Common/Application/Inspectors/SXNoteInspectorControls.h"
#include "Common/Application/Inspectors/SXValueMapView.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"

// Unlike the inspectors that make their controls in code, this one loads them from a user
// interface, and makes its fields known by name here.
ZK_DESCRIBE(SXInspectorMidiSend)
    .field<&SXInspectorMidiSend::_shouldSendMidiLabel>("_shouldSendMidiLabel")
    .field<&SXInspectorMidiSend::_shouldSendMidiButton>("_shouldSendMidiButton")
    .field<&SXInspectorMidiSend::_midiSendChannelField>("_midiSendChannelField")
    .field<&SXInspectorMidiSend::_midiSendPortIdentifierPopup>("_midiSendPortIdentifierPopup")
    .field<&SXInspectorMidiSend::_velocityMapView>("_velocityMapView")
    .field<&SXInspectorMidiSend::_shouldUsePitchBendLabel>("_shouldUsePitchBendLabel")
    .field<&SXInspectorMidiSend::_shouldUsePitchBendButton>("_shouldUsePitchBendButton")
    .field<&SXInspectorMidiSend::_pitchBendRangeField>("_pitchBendRangeField")
    .field<&SXInspectorMidiSend::_pitchBendModePopup>("_pitchBendModePopup")
    .field<&SXInspectorMidiSend::_shouldUseEnvelopeLabel>("_shouldUseEnvelopeLabel")
    .field<&SXInspectorMidiSend::_shouldUseEnvelopeButton>("_shouldUseEnvelopeButton")
    .field<&SXInspectorMidiSend::_envelopeCtrlNumField>("_envelopeCtrlNumField")
    .field<&SXInspectorMidiSend::_startEnvelopeFactorSlider>("_startEnvelopeFactorSlider")
    .field<&SXInspectorMidiSend::_envelopeMapView>("_envelopeMapView");

namespace {

// The destinations are others now.
const ZKNotificationTable<SXInspectorMidiSend>& getNotifications() {
    // Forced, because only a forced update rebuilds the pop-up.
    constexpr auto update = [](SXInspectorMidiSend& self) { self.updateFromSelection(true); };
    // Made once, at the first call, and shared by all inspectors of this class; the instance is
    // handed to the function when a notification is answered.
    static const ZKNotificationTable<SXInspectorMidiSend> notifications = {
        {"ZKMidiPortDefaultConfigurationChangedNotification"_zk, update},
        {"ZKMidiPortConfigurationDidChangeNotification"_zk, update},
        {"ZKAudioMixerInstrumentTracksDidChangedNotification"_zk, update},
        {"ZKReWireHasBusChangesNotification"_zk, update},
    };
    return notifications;
}

} // namespace

void SXInspectorMidiSend::initObject() {
    Inherited::initObject();
    // Observing begins before the view is loaded, so a notification can arrive while there are no
    // controls. updateFromSelection returns early then.
    getNotifications().observe(this);
}

void SXInspectorMidiSend::loadView() { loadViewFromUserInterface("InspectorMidiSend"_zk); }

void SXInspectorMidiSend::handleNotification(ZKNotification* notification) {
    if (!getNotifications().answer(this, notification))
        Inherited::handleNotification(notification);
}

// -- Where to: nowhere, a port, an instrument of the mixer, or another application

void SXInspectorMidiSend::rebuildDestinationPopUp() {
    // The order is "None", MIDI ports, instruments of the mixer, ReWire devices. With two ports,
    // one instrument and one device these are items 0, 1 and 2, 3, and 4. sendValue sends the
    // value of this pop-up, so a change of the order changes what a choice means.
    const ZKRef<ZKList> titles = ZKList::createWithObjects(ZKLocalizedString("None", "AudioToMidi"));
    titles->addObjectsFromList(SXTransportServices::get()->getMidiOutputNames());
    if (getArrangement())
        for (ZKAudioMixerTrack* track :
             ZKEach<ZKAudioMixerTrack>(getArrangement()->getAudioMixer()->getInstrumentTracks()))
            titles->addObject(track->getTitle());
    ZKList* devices = SXTransportServices::get()->getMidiReWireDeviceNames();
    titles->addObjectsFromList(devices);
    ZKString* device = getMelody()->getMidiOutput()->getMidiSendReWireIdentifier();
    // A ReWire device that the melody uses but that isn't available now is added at the end, so
    // that the setting can still be seen and chosen. Ports and instruments that are gone are not
    // added.
    if (device && !devices->containsObject(device)) {
        _missingDestination = device;
        titles->addObject(device);
    }
    _midiSendPortIdentifierPopup->setItemTitles(titles);
}

// Looks at the port first, then the instrument, then ReWire; the first one that is set decides. A
// port or instrument that no longer exists leaves the title null, which selects "None". A ReWire
// device needs no such test, because rebuildDestinationPopUp has added it if it was missing.
void SXInspectorMidiSend::showDestination() {
    const SXMelodyMidiOutput& output = *getMelody()->getMidiOutput();
    ZKString* title = nullptr;
    if (ZKString* port = output.getMidiSendPortIdentifier())
        title = SXTransportServices::get()->getMidiOutputNames()->containsObject(port) ? port : nullptr;
    else if (ZKAudioMixerTrack* track = output.getMidiSendInstrumentTrack())
        title = getArrangement() && getArrangement()->getAudioMixer()->getInstrumentTracks()->containsObject(track)
                    ? track->getTitle()
                    : nullptr;
    else
        title = output.getMidiSendReWireIdentifier();
    // "None" is selected first, as the result if no title matches. The search starts at 1 to pass
    // over it and ends at the first equal title.
    _midiSendPortIdentifierPopup->selectItemAtIndex(0);
    for (int32_t index = 1; title && index < _midiSendPortIdentifierPopup->getNumberOfItems(); ++index)
        if (title->isEqual(_midiSendPortIdentifierPopup->getItemTitleAtIndex(index)))
            return _midiSendPortIdentifierPopup->selectItemAtIndex(index);
}

void SXInspectorMidiSend::updateFromSelection(bool forced) {
    if (!getMelody() || !_shouldSendMidiButton)
        return;
    const SXMelodyMidiOutput& output = *getMelody()->getMidiOutput();
    // Other updates leave the destination and the channel as they are shown.
    if (forced) {
        rebuildDestinationPopUp();
        showDestination();
        // Channels are stored from 0 but shown from 1, so a stored 0 reads 1 and a stored 15 reads
        // 16; sendValue takes the 1 off again.
        _midiSendChannelField->setIntValue(output.getMidiSendChannel() + 1);
    }
    _shouldSendMidiButton->setIntValue(output.shouldSendMidi());
    _velocityMapView->setMap(output.getVelocityMapLowLimit(), output.getVelocityMapHighLimit(),
                             output.getVelocityMapPower());
    _shouldUsePitchBendButton->setIntValue(output.shouldUsePitchBend());
    _pitchBendRangeField->setIntValue(output.getPitchBendRange());
    _pitchBendModePopup->setIntValue(output.getPitchBendMode());
    _shouldUseEnvelopeButton->setIntValue(output.shouldUseEnvelope());
    _envelopeCtrlNumField->setIntValue(output.getEnvelopeCtrlNum());
    _startEnvelopeFactorSlider->setFloatValue(output.getStartEnvelopeFactor());
    _envelopeMapView->setMap(output.getEnvelopeMapLowLimit(), output.getEnvelopeMapHighLimit(),
                             output.getEnvelopeMapPower());
}

// Channels and controller numbers are parts of MIDI messages, whatever is typed.
bool SXInspectorMidiSend::sendValue(ZKAction* action) {
    // For controls that send a whole number: the offset is added first, then the sum is kept
    // between 0 and the greatest value. The defaults suit a MIDI data byte, 0 to 127.
    struct Choice {
        const char* actionName;
        ZKControl* control;
        int32_t offset = 0;
        int32_t greatest = 127;
    };
    // A typed channel of 10 is sent as 9. A typed 20 becomes 19 and is cut to 15, and a typed 0
    // becomes -1 and is raised to 0.
    const Choice choices[] = {
        {"SXSetShouldSendMidiAction", _shouldSendMidiButton},
        {"SXSetMidiSendChannelAction", _midiSendChannelField, -1, 15},
        {"SXSetShouldUsePitchBendAction", _shouldUsePitchBendButton},
        {"SXSetPitchBendRangeAction", _pitchBendRangeField},
        {"SXSetPitchBendModeAction", _pitchBendModePopup},
        {"SXSetShouldUseEnvelopeAction", _shouldUseEnvelopeButton},
        {"SXSetEnvelopeCtrlNumAction", _envelopeCtrlNumField},
    };
    // The action counts as handled although nothing is sent, since there is no melody to change.
    if (!getMelody())
        return true;
    for (const Choice& choice : choices)
        if (isNamed(action, choice.actionName)) {
            sendChoice(action, std::clamp(choice.control->getIntValue() + choice.offset, 0, choice.greatest));
            return true;
        }
    // The half keeps the number clear of the next lower one when it is cut to a whole: item 3 goes
    // out as 3.5 and is cut to 3. A missing device travels along by name, as it is not in the list
    // of present devices. The two maps consist of several values, so they are sent as a list, with
    // 0 as the number.
    if (isNamed(action, "SXSetMidiSendPortIdentifierAction"))
        send(action, static_cast<float>(_midiSendPortIdentifierPopup->getIntValue()) + 0.5f,
             _missingDestination ? ZKList::createWithObjects(_missingDestination) : nullptr);
    else if (isNamed(action, "SXSetStartEnvelopeFactorAction"))
        send(action, _startEnvelopeFactorSlider->getFloatValue());
    else if (isNamed(action, "SXSetVelocityMapValuesAction"))
        send(action, 0, _velocityMapView->getMapValues());
    else if (isNamed(action, "SXSetEnvelopeMapValuesAction"))
        send(action, 0, _envelopeMapView->getMapValues());
    else
        return false;
    return true;
}
