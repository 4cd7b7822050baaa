#pragma once

namespace platform {

/// From now on `MidiSystem::current` has the devices of this machine, and the MIDI programs that run on it. Does
/// nothing on a machine that knows no MIDI.
void useMachineMidi();

} // namespace platform
