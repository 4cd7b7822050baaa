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
    ~ZKMidiQueue() noexcept(false) override;

    /// The notification by which the main thread hears of packets; one tells of all that wait.
    static ZKString* getDidReceiveEventsNotificationName();
    void setPostsNotification(bool postsNotification) { _postsNotification = postsNotification; }

    /// For an audio thread that takes or sends, and for senders who use their packets again. Each event then waits as a
    /// copy, without its source, in a packet of its own that the queue has made beforehand.
    void setCopiesPackets(bool copiesPackets);

    void receivePacket(ZKMidiEventPacket* packet) override;

    // -- For the thread that takes

    /// The oldest packet, or null. A copy stays the queue's, which uses it again after the call that answers null. That
    /// comes after 512 copies at the latest, so that a buffer gets no more; the next one gets the others.
    ZKMidiEventPacket* popPacket();
    /// The next event of all packets, or null; tells its packet's time and source to those who ask.
    ZKMidiEvent* getNextEvent(double* timeStamp = nullptr, ZKMidiComponent** source = nullptr);

private:
    class Copy;
    struct Place;

    template <class Fill>
    void store(Fill&& fill) noexcept;
    bool dropOldestPacket() noexcept;
    Place* claimPlace(std::atomic<uint32_t>& count, uint32_t turnAhead) noexcept;
    void freeTakenPlaces() noexcept;

    std::atomic<bool> _postsNotification{false};
    std::atomic<bool> _copiesPackets{false};

    // The packet with number n waits in place n modulo the number of places.
    std::unique_ptr<Place[]> _places;
    std::atomic<uint32_t> _storedCount{0};
    std::atomic<uint32_t> _takenCount{0};

    // Of the thread that takes.
    Place* _takenPlaces = nullptr; ///< with copies that are still in use
    uint32_t _takenPlaceCount = 0;
    bool _hasAnsweredNull = false;
    ZKRef<ZKMidiEventPacket> _currentPacket;
    int32_t _nextEventIndex = 0;
};
