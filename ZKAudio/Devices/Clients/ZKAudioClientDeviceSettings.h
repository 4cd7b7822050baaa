#pragma once

#include <cstdint>

class ZKAudioDevice;

// What the user chooses for the exchange of sound with a host that takes it through a bridge. The host learns it from
// the device's start-up message.

struct ZKAudioClientDeviceSettings {
    int32_t bufferCount = 8;
    int32_t preloadCount = 2; ///< so many buffers are filled before the first one sounds
    int32_t bufferSize = 0;   ///< in frames
};

/// Takes the choice from the preferences, and writes down there what is missing.
void ZKAudioClientDeviceLoadPreferences(ZKAudioDevice* device);
/// Any thread.
ZKAudioClientDeviceSettings ZKAudioClientDeviceGetSettings();
double ZKAudioClientDeviceGetPreloadFrames();

/// The size of the buffers that the user has chosen.
int32_t ZKAudioClientDeviceGetPreferredBufferSize();
/// The nearest one that works: sound for all channels of a host has to fit into its messages.
int32_t ZKAudioClientDeviceLimitBufferSize(int32_t frames);
