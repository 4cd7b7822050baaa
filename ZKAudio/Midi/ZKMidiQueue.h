#pragma once

#include "ZKAudio/Midi/ZKMidiComponent.h"
#include "ZKAudio/Midi/ZKMidiPacketCopy.h"

class ZKMidiEvent;

/// Keeps copies of the packets that it receives until another thread takes them. Any thread may send, the audio thread
/// included; one thread takes, and neither waits for the other.
///
/// There is room for 1024 packets. When nobody takes them, the oldest goes for each new one.
class ZKMidiQueue : public ZKMidiComponent {
    ZK_OBJECT(ZKMidiQueue, ZKMidiComponent)
public:
    ZKMidiQueue();

    /// The notification by which the main thread hears of packets; one tells of all that wait.
    static ZKString* getDidReceiveEventsNotificationName();
    void setPostsNotification(bool postsNotification) { _postsNotification = postsNotification; }

    void receivePacket(ZKMidiEventPacket* packet) override;

    // -- For the thread that takes. What it gets stays the queue's, which uses it again after the call that answers
    // null. That comes after 1024 packets at the latest.

    /// The oldest packet, or null.
    ZKMidiEventPacket* popPacket();
    /// The next event of all packets, or null; tells its packet's time and source to those who ask.
    ZKMidiEvent* getNextEvent(double* timeStamp = nullptr, ZKMidiComponent** source = nullptr);

private:
    static constexpr uint32_t capacity = 1024;
    using Packets = ZKRing<ZKMidiPacketCopy, capacity>;

    std::atomic<bool> _postsNotification{false};
    Packets _packets;

    // Of the thread that takes.
    std::vector<Packets::Taken> _taken; ///< the places of the packets that it still uses
    bool _hasAnsweredNull = false;
    ZKMidiEventPacket* _currentPacket = nullptr;
    int32_t _nextEventIndex = 0;
};
