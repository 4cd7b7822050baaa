#include "Common/Model/Arrangements/SXMelodyMidiSender.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/SXModelServices.h"
#include "ZKAudio/Midi/ZKMidiConnection.h"
#include "ZKAudio/Midi/ZKMidiQueue.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"

// Where the notes of the melody go as MIDI.

namespace {

bool hasDestination(const SXMelodyMidiOutput& settings) {
    return settings.getMidiSendPortIdentifier() || settings.getMidiSendInstrumentTrack() ||
           settings.getMidiSendReWireIdentifier();
}

// Only the first setting that the melody has counts.
ZKMidiComponent* findChosenOutput(const SXMelodyMidiOutput& settings) {
    if (ZKString* name = settings.getMidiSendPortIdentifier())
        return SXModelServices::get()->getMidiOutput(name);
    if (const ZKAudioMixerTrack* instrumentTrack = settings.getMidiSendInstrumentTrack())
        return instrumentTrack->getMidiQueue();
    if (ZKString* name = settings.getMidiSendReWireIdentifier())
        return SXModelServices::get()->getReWireMidiOutput(name);
    return nullptr;
}

// What the user has chosen stays so while it is away: another synthesizer would play it with any sound.
ZKMidiComponent* findOutput(SXMelodyMidiOutput& settings) {
    if (hasDestination(settings))
        return findChosenOutput(settings);
    ZKString* name = SXModelServices::get()->getFirstMidiOutputName();
    if (!name)
        return nullptr;
    settings._setMidiSendPortIdentifier(name);
    return SXModelServices::get()->getMidiOutput(name);
}

bool isConnected(SXMelodyMidiSender* sender) { return sender && sender->getOutgoingConnections()->getCount() > 0; }

} // namespace

void SXTrack::createMidiSender() {
    if (!_melody || isConnected(_midiSender))
        return;
    ZKMidiComponent* output = findOutput(*_melody->getMidiOutput());
    if (isConnected(_midiSender)) // by then the melody has been given an output, and has connected itself
        return;
    if (!_midiSender)
        _midiSender = ZKNew<SXMelodyMidiSender>();
    if (!output)
        return;
    _midiSender->takeMelody(_melody);
    ZKMidiConnection::connect(_midiSender, output);
}

void SXTrack::removeMidiSender() {
    if (_midiSender)
        _midiSender->finish();
    _midiSender = nullptr;
}

void SXTrack::midiSendEventsDidChange() {
    if (_midiSender)
        _midiSender->takeMelody(_melody);
}
