// What MIDI keyboards do to the notes, and which MIDI devices there are.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"

void SXSonopticApplication::toggleMidiEditsPolyTracks() {
    _midiEditsPolyTracks = !_midiEditsPolyTracks;
    if (_menuItems.midiEditsPolyTracks)
        _menuItems.midiEditsPolyTracks->setChecked(_midiEditsPolyTracks);
}

void SXSonopticApplication::setMidiInMode(int32_t mode) {
    _midiInMode = mode;
    updateMidiMenu();
    SXSettings::midiInMode.set(mode);
}

void SXSonopticApplication::setMidiChannelMode(int32_t mode) {
    _midiChannelMode = mode;
    setMidiInMode(_midiInMode);
}

// All channels play the selected track, or each channel the track of its number. Editing notes is always the first.
void SXSonopticApplication::updateMidiMenu() {
    constexpr int32_t modeCount = 5;
    constexpr int32_t firstChannelItem = 6;
    const ZKMenu* menu = _menuItems.midi;
    if (!menu)
        return;
    for (int32_t index = 0; index < modeCount; ++index)
        menu->getItemAtIndex(index)->setChecked(index == _midiInMode);
    const bool editsNotes = _midiInMode == 2;
    const bool hasChannelMode = _midiInMode == 1 || _midiInMode == 4;
    for (int32_t mode = 0; mode < 2; ++mode)
        menu->getItemAtIndex(firstChannelItem + mode)
            ->setChecked(editsNotes ? mode == 0 : hasChannelMode && mode == _midiChannelMode);
}

ZKMidiComponent* SXSonopticApplication::getMidiInputComponent() { return _midiInputQueue; }

// Those that are connected stay so: a key may be down there.
void SXSonopticApplication::connectMidiInputPorts() {
    if (!_midiInputQueue)
        return;
    for (ZKMidiPort* port : ZKEach<ZKMidiPort>(ZKMidiPort::getInputPorts()))
        if (!port->reachesComponent(_midiInputQueue))
            ZKMidiConnection::connect(port, _midiInputQueue);
}

void SXSonopticApplication::midiPortsDidChange() {
    connectMidiInputPorts();
    connectSyncPorts();
    connectMidiSenders();
}

/// To what was away when the song was opened, and of tracks that have come since.
void SXSonopticApplication::connectMidiSenders() {
    if (SXArrangement* arrangement = getCurrentArrangement())
        arrangement->updateMidiSenders();
}

// -- Where melodies may be sent

ZKList* SXSonopticApplication::getMidiOutputNames() {
    ZKRef<ZKList> names = ZKNew<ZKList>();
    for (ZKMidiPort* port : ZKEach<ZKMidiPort>(ZKMidiPort::getOutputPorts()))
        names->addObject(port->getName());
    return names.autorelease();
}

ZKList* SXSonopticApplication::getMidiReWireDeviceNames() {
    return ZKReWireAudioProcessor::updateAllMidiChannelNames();
}
