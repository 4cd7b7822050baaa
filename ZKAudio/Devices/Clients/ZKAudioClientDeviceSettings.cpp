/*
 * Holds one copy of the buffer settings for the client devices, taken from the preferences and
 * guarded by a lock. A load puts the new settings together first and then replaces the old ones
 * whole, so that a reader on another thread gets values that belong together. The preferred buffer
 * size goes past that copy and is read from the preferences at each call.
 */
#include "ZKAudio/Devices/Clients/ZKAudioClientDeviceSettings.h"

#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKFoundation/System/ZKPreferences.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <mutex>

namespace {

std::mutex settingsLock;
ZKAudioClientDeviceSettings settings;

int32_t loadCount(ZKString* key, int32_t defaultCount) {
    constexpr int32_t mostBuffers = 256;
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (!preferences)
        return defaultCount;
    if (!preferences->getObjectForKey(key))
        preferences->setObjectForKey(ZKNumber::createWithInt(defaultCount), key);
    // Only the answer is limited, not what is stored: 0 counts as 1, and 1000 as 256.
    return std::clamp(preferences->getIntForKey(key), 1, mostBuffers);
}

} // namespace

void ZKAudioClientDeviceLoadPreferences(ZKAudioDevice* device) {
    const ZKAudioClientDeviceSettings defaults;
    const ZKAudioClientDeviceSettings loaded = {
        .bufferCount = loadCount("ZKAudioClientDeviceBufferCount"_zk, defaults.bufferCount),
        .preloadCount = loadCount("ZKAudioClientDeviceBufferPreload"_zk, defaults.preloadCount),
        .bufferSize = device->getBufferSize()};
    // Preferences and device have been asked by now, so a reader waits no longer than the copy
    // takes.
    const std::lock_guard guard(settingsLock);
    settings = loaded;
}

ZKAudioClientDeviceSettings ZKAudioClientDeviceGetSettings() {
    const std::lock_guard guard(settingsLock);
    return settings;
}

double ZKAudioClientDeviceGetPreloadFrames() {
    const ZKAudioClientDeviceSettings current = ZKAudioClientDeviceGetSettings();
    // Two buffers of 512 frames make 1024. Before the first load the size is 0, and so is the
    // product.
    return static_cast<double>(current.preloadCount) * current.bufferSize;
}

int32_t ZKAudioClientDeviceGetPreferredBufferSize() {
    constexpr int32_t defaultSize = 2048;
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKString* key = "ZKAudioClientDeviceBufferSize"_zk;
    if (!preferences || !preferences->getObjectForKey(key))
        return defaultSize;
    return ZKAudioClientDeviceLimitBufferSize(preferences->getIntForKey(key));
}

int32_t ZKAudioClientDeviceLimitBufferSize(int32_t frames) { return std::clamp(frames, 64, 8192); }
