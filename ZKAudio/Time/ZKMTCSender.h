#pragma once

#include "ZKAudio/Midi/ZKMidiSender.h"
#include "ZKAudio/Processing/ZKSmpteTime.h"

class ZKMidiEvent;

/// Leads other machines by MIDI time code while the transport plays, and tells them where it stands when it does not.
class ZKMTCSender : public ZKMidiSender {
    ZK_OBJECT(ZKMTCSender, ZKMidiSender)
public:
    void initObject() override;
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;
    bool leadsMachines() const override { return true; }

    void timeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) override;
    void timeManagerWillStartPlaying(ZKAudioTimeManager* timeManager) override;
    void timeManagerDidStopPlaying(ZKAudioTimeManager* timeManager) override;

    /// A ZKSmpteRate: 24, 25 or 29.97 frames a second. Others are ignored.
    void setSmpteType(int32_t type);

private:
    static constexpr int32_t pieceCount = 8; ///< in which a time is told

    void sendPlayRangeTimeCode();
    void goTo(double timeCode);
    void sendQuarterFrame(double time);

    std::atomic<bool> _isRunning{false};
    std::atomic<int32_t> _smpteType{ZKSmpte24};
    std::atomic<double> _position{0}; ///< of the next quarter frame, in seconds of time code
    std::atomic<int32_t> _piece{0};   ///< of the time that is being told

    // Of the thread that fills the buffers.
    ZKSmpteTime _time;
    ZKRef<ZKMidiEvent> _event;
    ZKRef<ZKMidiEventPacket> _packet;
};
