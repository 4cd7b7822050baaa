#pragma once

#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"

#include <optional>

// What devices, clocks and effects ask the song for.

/// The one that everybody follows.
inline ZKAudioTimeManager* ZKGetTransport() { return ZKAudioTimeManager::getDefaultTimeManager(); }

/// The beat of the time stamp. Where only its song time is known, the transport knows the beat.
inline std::optional<double> ZKFindBeat(const ZKAudioTimeStamp* timeStamp, ZKAudioTimeManager* transport) {
    if (timeStamp && timeStamp->isBeatValid())
        return timeStamp->getBeat();
    if (timeStamp && timeStamp->isSongTimeValid())
        return transport->getBeatForTime(timeStamp->getSongTime());
    return std::nullopt;
}
