#pragma once

#include "ZKAudio/Midi/ZKMidiComponent.h"

#include <memory>

class ZKMidiEvent;

/// Keeps the packets that it receives until another thread takes them. Any thread may send, the audio thread included;
/// one thread takes. Neither waits for the other.
///
/// There is room for 1024 packets. After that the oldest one goes.
class ZKMidiQueue : public ZKMidiComponent {
    ZK_OBJECT(ZKMidiQueue, ZKMidiComponent)
public:
    ZKMidiQueue();
    ~ZKMidiQueue() noexcept(false) override;

    /// The name of the notification that tells the main thread of packets, and comes once for all that wait.
    static ZKString* getDidReceiveEventsNotificationName();
    void setPostsNotification(bool postsNotification) { _postsNotification = postsNotification; }

    /// For senders who use their packets again, and for the audio thread: the queue copies each event into a packet that
    /// it has made beforehand, without the source. Set before the queue is connected.
    void setCopiesPackets(bool copiesPackets);

    void receivePacket(ZKMidiEventPacket* packet) override;

    // -- For the thread that takes

    /// The oldest packet, or null. A copy is the queue's: it stays as it is until the first call after a null.
    ZKMidiEventPacket* popPacket();
    /// The next event of all packets, or null; tells its packet's time and source to those who ask.
    ZKMidiEvent* getNextEvent(double* timeStamp = nullptr, ZKMidiComponent** source = nullptr);

private:
    struct Place;

    template <class Fill>
    void store(Fill&& fill) noexcept;
    Place* claimPlace(std::atomic<uint32_t>& count, uint32_t turnAhead) noexcept;
    static void freePlace(Place& place) noexcept;
    void freeTakenPlaces() noexcept;

    std::atomic<bool> _postsNotification{false};
    std::atomic<bool> _copiesPackets{false};

    std::unique_ptr<Place[]> _places;
    std::atomic<uint32_t> _storedCount{0};
    std::atomic<uint32_t> _takenCount{0};

    Place* _takenPlaces = nullptr; ///< those whose copies the taking thread may still read
    bool _wasEmpty = false;
    ZKRef<ZKMidiEventPacket> _currentPacket;
    int32_t _nextEventIndex = 0;
};
