#include "ZKAudio/Sound/ZKAudioRegisterClasses.h"

#include "ZKAudio/Sound/ZKDirectSoundDevice.h"

#include <utility>

void ZKAudioRegisterClasses() {
    static bool isDone = false;
    if (!std::exchange(isDone, true))
        ZKAudioDevice::registerDevice(ZKNew<ZKDirectSoundDevice>());
}
