#include "ZKAudio/Sound/ZKAudioRegisterClasses.h"

#include "Platform/Sound/MachineMidi.h"
#include "ZKAudio/Sound/ZKDirectSoundDevice.h"

#include <utility>

void ZKAudioRegisterClasses() {
    static bool isDone = false;
    if (std::exchange(isDone, true))
        return;
    ZKAudioDevice::registerDevice(ZKNew<ZKDirectSoundDevice>());
    platform::useMachineMidi();
}
