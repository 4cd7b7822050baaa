#include "Common/Application/Documents/SXRunningRecording.h"

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Platform/CrashedThreads.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

#include <algorithm>

namespace {

bool isBeingRecorded(SXArrangement* arrangement) {
    ZKAudioMixer* mixer = arrangement ? arrangement->getAudioMixer() : nullptr;
    if (!mixer || mixer->getRecordingMode() != ZKAudioMixer::PunchRecording)
        return false;
    const ZKEach<ZKAudioMixerTrack> tracks(mixer->getTracks());
    return std::ranges::any_of(tracks, [](ZKAudioMixerTrack* track) { return track->isCapturing(); });
}

} // namespace

bool SXEndRunningRecording(SXArrangement* arrangement) {
    constexpr int32_t endRecording = 0;
    if (!isBeingRecorded(arrangement))
        return true;
    const auto translate = [](const char* text) { return ZKLocalizedString(text, "Application"); };
    if (ZKApplication::getApplication()->runAlertPanel(translate("Recording"),
                                                       translate("This arrangement is being recorded."),
                                                       translate("End Recording"), translate("Cancel")) != endRecording)
        return false;
    ZKAudioTimeManager::getDefaultTimeManager()->stop();
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); // the user hears what it lacks while he can
    return true;
}

bool SXEndRecordingAlongMachine() {
    const bool isLed =
        !ZKAudioTimeManager::getDefaultTimeManager()->applicationCanControlTransport() && !platform::hasThreadCrashed();
    return !isLed || SXEndRunningRecording(SXCurrentWork::get()->getCurrentArrangement());
}
