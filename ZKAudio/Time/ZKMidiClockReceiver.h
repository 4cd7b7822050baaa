#pragma once

#include "ZKAudio/Midi/ZKMidiComponent.h"

/// Follows another machine that leads by MIDI clock: it starts, stops and locates the transport as the machine does,
/// and tells where the machine is at any moment.
class ZKMidiClockReceiver : public ZKMidiComponent {
    ZK_OBJECT(ZKMidiClockReceiver, ZKMidiComponent)
public:
    /// The thread of the MIDI input.
    void receivePacket(ZKMidiEventPacket* packet) override;

    /// The machine's position in quarter notes, on the thread that fills the buffers.
    double getBeatForSystemTime(double systemTime) noexcept;

    // -- The machine's tempo, written down while the transport plays: one time stamp a clock, with its system time and
    // its beat. The main thread, while the transport does not play.

    void setRecordsTimeStamps(bool recordsTimeStamps);
    /// Null when it does not record.
    ZKList* getRecordedTimeStamps();
};
