#pragma once

#include "ZKAudio/Midi/ZKMidiSender.h"

/// Leads other machines by MIDI time code while the transport plays, and tells them where it stands when it does not.
class ZKMTCSender : public ZKMidiSender {
    ZK_OBJECT(ZKMTCSender, ZKMidiSender)
public:
    void timeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) override;
    void timeManagerWillStartPlaying(ZKAudioTimeManager* timeManager) override;
    void timeManagerDidStopPlaying(ZKAudioTimeManager* timeManager) override;

    /// A ZKSmpteRate: 24, 25 or 29.97 frames a second. Others are ignored.
    void setSmpteType(int32_t type);
};
