#pragma once

#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Midi/ZKMidiSender.h"

/// Leads other machines by MIDI clock: 24 clocks a quarter note while the transport plays, and where it starts.
class ZKMidiClockSender : public ZKMidiSender {
    ZK_OBJECT(ZKMidiClockSender, ZKMidiSender)
public:
    void initObject() override;
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;
    bool leadsMachines() const override { return true; }

    void timeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) override;
    void timeManagerWillStartPlaying(ZKAudioTimeManager* timeManager) override;
    void timeManagerDidStopPlaying(ZKAudioTimeManager* timeManager) override;

    /// For a transport that jumps while it plays, on its thread.
    void relocate(double quarterNotes) noexcept;

private:
    /// A packet with one event, which is sent again and again.
    struct Message {
        explicit Message(uint8_t status);
        ZKRef<ZKMidiEvent> event;
        ZKRef<ZKMidiEventPacket> packet;
    };
    /// By these other machines know where to go. A start is always told as a continuation from a position.
    struct Commands {
        Message stop{ZKMidiEvent::Stop};
        Message position{ZKMidiEvent::SongPosition};
        Message start{ZKMidiEvent::Continue};
    };

    void sendPlayRangePosition();
    void sendPosition(Commands& commands, double quarterNotes, double time);
    void send(Message& message, double time);
    double getTimeAfterClocks() const;

    std::atomic<bool> _isRunning{false};
    std::atomic<double> _nextClock{0}; ///< its position in quarter notes
    Message _clock{ZKMidiEvent::Clock};
    // Each thread has its own.
    Commands _commands;
    Commands _bufferCommands;
};
