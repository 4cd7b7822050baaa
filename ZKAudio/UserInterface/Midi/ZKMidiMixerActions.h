#pragma once

class ZKAction;

/// Does on the mixer what a MIDI controller asks for. False for an action that is not for the mixer, or for a track or
/// an effect that it does not have.
bool ZKPerformMidiMixerAction(ZKAction* action);
