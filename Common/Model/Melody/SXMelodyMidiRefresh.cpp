/*
 * Delays the rebuilding of a melody's MIDI events until edits pause, and applies the user's
 * choices of where MIDI goes. flushPendingUpdates hands waiting melodies to scheduleMidiRefresh,
 * which notes the time and starts a timer if none runs. checkMidiRefreshTimer drops the timer
 * after the pause and calls rebuildMidiSendEvents, which tells the track.
 */
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/Melody/SXWaveSegment.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/System/ZKTimerService.h"
#include "ZKFoundation/Text/ZKString.h"

// Keeps what is sent as MIDI up to date while notes are edited.

namespace {

// In seconds. Each edit puts the refresh off.
constexpr double pauseBeforeRefresh = 0.1;
constexpr double checkInterval = 0.05;

// Two nulls are equal; null and an object are not.
bool areEqual(ZKObject* first, ZKObject* second) {
    return first == second || (first && second && first->isEqual(second));
}

} // namespace

void SXMelody::flushPendingUpdates() {
    SXWaveSegment::flushPendingTableUpdates();
    // The loop ends only because scheduleMidiRefresh takes the melody off the list before any of
    // its early returns.
    while (auto* melody = getMelodiesWithPendingMidiRefresh()->getLastObject<SXMelody>())
        melody->scheduleMidiRefresh();
}

void SXMelody::scheduleMidiRefresh() {
    getMelodiesWithPendingMidiRefresh()->removeObjectIfPresent(this);
    if (!_shouldSendMidi || _isMidiOutputValid)
        return;
    // Renewed even while the timer runs; this is what puts the refresh off.
    _midiRefreshRequestTime = ZKGetTime();
    if (_midiRefreshTimer)
        return;
    _midiRefreshTimer = std::make_unique<ZKRepeatingCall>();
    _midiRefreshTimer->start(checkInterval, [this] { checkMidiRefreshTimer(); });
}

void SXMelody::checkMidiRefreshTimer() {
    if (ZKGetTime() - _midiRefreshRequestTime <= pauseBeforeRefresh)
        return;
    _midiRefreshTimer = nullptr;
    rebuildMidiSendEvents();
}

void SXMelody::rebuildMidiSendEvents() {
    if (!_track)
        return;
    // The range 0 to -1 stands for all notes.
    _midiSendEvents = createMidiSendEvents(0, -1);
    // Null means the events could not be made yet. The output then stays invalid, so a later
    // request tries again.
    _isMidiOutputValid = _midiSendEvents.get() != nullptr;
    _track->midiSendEventsDidChange();
}

// -- As the user chooses

void SXMelody::takeShouldSendMidi(bool shouldSendMidi) {
    // Until detection is complete the choice is ignored, switching off included.
    if (!areAllSourceWavesDetected())
        return;
    if (shouldSendMidi && _track)
        _track->createMidiSender(); // may choose an output, which an undo must take away after the switch
    _setShouldSendMidi(shouldSendMidi);
}

void SXMelody::takeMidiSendPortIdentifier(ZKString* identifier) {
    if (!areEqual(_midiSendPortIdentifier, identifier))
        _setMidiSendPortIdentifier(identifier);
}

void SXMelody::takeMidiSendReWireIdentifier(ZKString* identifier) {
    if (!areEqual(_midiSendReWireIdentifier, identifier))
        _setMidiSendReWireIdentifier(identifier);
}

void SXMelody::takeMidiSendInstrumentTrack(ZKAudioMixerTrack* track) {
    if (!areEqual(_midiSendInstrumentTrack, track))
        _setMidiSendInstrumentTrack(track);
}
