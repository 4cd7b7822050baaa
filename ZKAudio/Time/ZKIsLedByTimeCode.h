#pragma once

#include "ZKAudio/Time/ZKMTCReceiver.h"
#include "ZKAudio/Time/ZKMidiClockReceiver.h"

/// Of two machines the one leads that has started the transport. Only the first buffer can tell: later the other one
/// may have asked for a start, too. If none runs any more, since the start had to wait, time code notices that it is
/// lost. Both may be null.
inline bool ZKIsLedByTimeCode(const ZKMTCReceiver* timeCode, const ZKMidiClockReceiver* clock,
                              bool isFirstBuffer) noexcept {
    if (!clock || !timeCode)
        return timeCode;
    return isFirstBuffer ? timeCode->hasRequestedPlay() || !clock->isRunning() : timeCode->isFollowing();
}
