#pragma once

#include "ZKAudio/Midi/ZKMidiSender.h"

/// Leads other machines by MIDI clock: 24 clocks a quarter note while the transport plays, and where it starts.
class ZKMidiClockSender : public ZKMidiSender {
    ZK_OBJECT(ZKMidiClockSender, ZKMidiSender)
public:
    void timeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) override;
    void timeManagerWillStartPlaying(ZKAudioTimeManager* timeManager) override;
    void timeManagerDidStopPlaying(ZKAudioTimeManager* timeManager) override;

    /// For a transport that has jumped while it plays, on its thread.
    void relocate(double quarterNotes) noexcept;
};
