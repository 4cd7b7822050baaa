#pragma once

#include "ZKAudio/Midi/ZKMidiComponent.h"

/// Follows another machine that leads by MIDI time code: it locates and starts the transport when the code runs, tells
/// where in the song the machine is at any moment, and stops the transport when the code stops or jumps.
class ZKMTCReceiver : public ZKMidiComponent {
    ZK_OBJECT(ZKMTCReceiver, ZKMidiComponent)
public:
    /// The thread of the MIDI input.
    void receivePacket(ZKMidiEventPacket* packet) override;

    /// In seconds of the song, on the thread that fills the buffers.
    double getSongTimeForSystemTime(double systemTime) noexcept;
    /// With the first buffer of a playback that follows this receiver, on that thread.
    void startFollowing() noexcept;
    /// When that playback has stopped.
    void stopFollowing();

    /// Many machines begin a song at an hour of their own. On at first.
    void setIgnoresHours(bool ignoresHours);
};
