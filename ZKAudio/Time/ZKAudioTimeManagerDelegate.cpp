/*
 * Converts between beats and seconds at one constant tempo, for delegates that don't do it
 * themselves: at 120, 4 beats take 4 / 120 * 60 = 2 seconds.
 */
#include "ZKAudio/Time/ZKAudioTimeManagerDelegate.h"

#include "ZKAudio/Time/ZKAudioTimeManager.h"

namespace {

double getTempo(ZKAudioTimeManager* timeManager) {
    // Held until the tempo is read, since it keeps the environment in place.
    const auto setup = timeManager->readSetup();
    const ZKAudioTimeEnvironment* timeEnvironment = setup->timeEnvironment;
    return timeEnvironment && timeEnvironment->isTempoValid() ? timeEnvironment->getTempo() : 120;
}

} // namespace

double ZKAudioTimeManagerDelegate::audioTimeManagerGetTimeForBeat(ZKAudioTimeManager* timeManager, double beats) {
    return beats / getTempo(timeManager) * 60;
}

double ZKAudioTimeManagerDelegate::audioTimeManagerGetBeatForTime(ZKAudioTimeManager* timeManager, double seconds) {
    return getTempo(timeManager) * seconds / 60;
}
