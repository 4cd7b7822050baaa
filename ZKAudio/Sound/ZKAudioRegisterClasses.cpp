/*
 * Registers the loudspeakers and then a device for each sound card driver, and turns on the
 * machine's MIDI.
 */
#include "ZKAudio/Sound/ZKAudioRegisterClasses.h"

#include "Platform/Sound/MachineMidi.h"
#include "ZKAudio/Devices/ZKAudioDeviceDialogs.h"
#include "ZKAudio/Sound/ZKAudioASIODevice.h"
#include "ZKAudio/Sound/ZKDirectSoundDevice.h"
#include "ZKFoundation/ZKFoundation.h"

#include <utility>

void ZKAudioRegisterClasses() {
    static bool isDone = false;
    // Marked as done before the work begins, so that a repeated call cannot register the devices
    // twice.
    if (std::exchange(isDone, true))
        return;
    ZKAudioDevice::registerDevice(ZKNew<ZKDirectSoundDevice>());
    for (ZKString* name : ZKEach<ZKString>(ZKAudioASIODevice::getInstalledDriverNames()))
        ZKAudioDevice::registerDevice(ZKAudioASIODevice::createWithDriverName(name));
    if (!ZKPreferences::getDefaultPreferences())
        ZKAudioDeviceDialogs::get()->runAlert("ASIO"_zk, ZKLocalizedString("Preferences not loaded", "Audio"));
    platform::useMachineMidi();
}
