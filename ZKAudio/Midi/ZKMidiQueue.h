#pragma once

#include "ZKAudio/Midi/ZKMidiComponent.h"

#include <memory>

class ZKMidiEvent;

/// Keeps the packets that it receives until another thread takes them. Any thread may send, the audio thread included;
/// one thread takes, and neither waits for the other.
///
/// There is room for 1024 packets. When nobody takes them, the oldest goes for each new one.
class ZKMidiQueue : public ZKMidiComponent {
    ZK_OBJECT(ZKMidiQueue, ZKMidiComponent)
public:
    ZKMidiQueue();
    ~ZKMidiQueue() override;

    /// The notification by which the main thread hears of packets; one tells of all that wait.
    static ZKString* getDidReceiveEventsNotificationName();
    void setPostsNotification(bool postsNotification) { _postsNotification = postsNotification; }

    /// For an audio thread that takes or sends, and for senders who use their packets again. Copies of the packets then
    /// wait, without their source, in packets that the queue has made beforehand. Set before anybody sends.
    void setCopiesPackets(bool copiesPackets);

    void receivePacket(ZKMidiEventPacket* packet) override;

    // -- For the thread that takes

    /// The oldest packet, or null. A copy stays the queue's, which uses it again after the call that answers null. That
    /// comes after 1024 copies at the latest.
    ZKMidiEventPacket* popPacket();
    /// The next event of all packets, or null; tells its packet's time and source to those who ask.
    ZKMidiEvent* getNextEvent(double* timeStamp = nullptr, ZKMidiComponent** source = nullptr);

private:
    static constexpr uint32_t capacity = 1024;
    class Copy;
    class Copies;

    std::atomic<bool> _postsNotification{false};
    ZKRing<ZKRef<ZKMidiEventPacket>, capacity> _packets;
    std::unique_ptr<Copies> _copies; ///< in place of the packets, or null

    // Of the thread that takes.
    ZKRef<ZKMidiEventPacket> _currentPacket;
    int32_t _nextEventIndex = 0;
};
