#pragma once

/// Finds the devices that sound can leave by, and those for MIDI, for all who list them. Once, when an application
/// starts.
void ZKAudioRegisterClasses();
