#include "ZKAudio/Midi/ZKMidiQueue.h"

#include "ZKAudio/Midi/ZKMidiEventPacket.h"
#include "ZKAudio/Midi/ZKMidiSystemExclusiveEvent.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKMidiQueue);

namespace {

constexpr uint32_t placeCount = 1024;
static_assert((placeCount & (placeCount - 1)) == 0, "or the places get out of step when the counts wrap");
constexpr uint32_t maxTakenPlaceCount = placeCount / 2;

} // namespace

/// A packet that is made once and holds one event after the other.
class ZKMidiQueue::Copy {
public:
    void prepare() {
        if (_packet)
            return;
        _packet = ZKNew<ZKMidiEventPacket>();
        _event = ZKNew<ZKMidiEvent>();
        _events = ZKNew<ZKList>();
        _events->addObject(_event);
    }

    void set(ZKMidiEvent* event, double timeStamp) {
        _events->setObjectAtIndex(event->isSystemExclusive() ? copyExclusive(event) : copyShort(event), 0);
        _packet->setEvents(_events, timeStamp);
    }

    ZKMidiEventPacket* getPacket() const { return _packet; }

private:
    ZKMidiEvent* copyShort(ZKMidiEvent* event) {
        const uint8_t* bytes = event->getBytes();
        _event->setBytes(bytes[0], bytes[1], bytes[2]);
        return _event;
    }

    // Only ports receive messages of any length, and those on a thread that may allocate.
    ZKMidiEvent* copyExclusive(ZKMidiEvent* event) {
        if (!_exclusiveEvent)
            _exclusiveEvent = ZKNew<ZKMidiSystemExclusiveEvent>();
        _exclusiveEvent->setData(event->getBytes(), event->getLength());
        return _exclusiveEvent;
    }

    ZKRef<ZKMidiEventPacket> _packet;
    ZKRef<ZKList> _events;
    ZKRef<ZKMidiEvent> _event;
    ZKRef<ZKMidiSystemExclusiveEvent> _exclusiveEvent;
};

/// Where a packet waits. The turn tells whose the place is: with the number of a packet it is free for that packet, and
/// with one more that packet is there. Who counts the packet as stored or taken has the place to himself, until he
/// moves the turn on.
struct ZKMidiQueue::Place {
    void finishStoring() noexcept { turn.fetch_add(1, std::memory_order_release); }
    void finishTaking() noexcept {
        packet = nullptr;
        turn.fetch_add(placeCount - 1, std::memory_order_release);
    }

    std::atomic<uint32_t> turn{0};
    ZKRef<ZKMidiEventPacket> packet; ///< null where the copy counts
    Copy copy;
    Place* nextTaken = nullptr;
};

ZKMidiQueue::ZKMidiQueue() : _places(new Place[placeCount]) {
    for (uint32_t number = 0; number < placeCount; ++number)
        _places[number].turn = number;
}

ZKMidiQueue::~ZKMidiQueue() noexcept(false) = default;

ZKString* ZKMidiQueue::getDidReceiveEventsNotificationName() { return "ZKMidiQueueDidReceiveEventsNotification"_zk; }

void ZKMidiQueue::setCopiesPackets(bool copiesPackets) {
    if (copiesPackets)
        for (uint32_t number = 0; number < placeCount; ++number)
            _places[number].copy.prepare();
    _copiesPackets = copiesPackets;
}

// -- Any thread

void ZKMidiQueue::receivePacket(ZKMidiEventPacket* packet) {
    ZKAssert(packet);
    ZKList* events = packet->getEvents();
    if (_copiesPackets)
        for (ZKMidiEvent* event : ZKEach<ZKMidiEvent>(events))
            store([&](Place& place) { place.copy.set(event, packet->getTimeStamp()); });
    else
        store([&](Place& place) { place.packet = packet; });

    if (_postsNotification)
        ZKNotificationCenter::getDistributedCenter()->postNotification(getDidReceiveEventsNotificationName(), this);
}

template <class Fill>
void ZKMidiQueue::store(Fill&& fill) noexcept {
    Place* place = claimPlace(_storedCount, 0);
    while (!place) {
        if (!dropOldestPacket())
            return; // the taking thread still uses the copy there
        place = claimPlace(_storedCount, 0);
    }
    fill(*place);
    place->finishStoring();
}

bool ZKMidiQueue::dropOldestPacket() noexcept {
    const bool isFull = _storedCount - _takenCount >= placeCount;
    Place* oldest = isFull ? claimPlace(_takenCount, 1) : nullptr;
    if (oldest)
        oldest->finishTaking();
    return oldest;
}

/// Counts the next packet and answers its place; null when it is not that packet's turn yet.
ZKMidiQueue::Place* ZKMidiQueue::claimPlace(std::atomic<uint32_t>& count, uint32_t turnAhead) noexcept {
    uint32_t number = count.load(std::memory_order_relaxed);
    while (true) {
        Place& place = _places[number % placeCount];
        const uint32_t turn = place.turn.load(std::memory_order_acquire);
        const int32_t lead = static_cast<int32_t>(turn - (number + turnAhead));
        if (lead < 0)
            return nullptr;
        if (lead > 0) // another thread has just counted this one
            number = count.load(std::memory_order_relaxed);
        else if (count.compare_exchange_weak(number, number + 1, std::memory_order_relaxed))
            return &place;
    }
}

// -- The thread that takes

ZKMidiEventPacket* ZKMidiQueue::popPacket() {
    if (std::exchange(_hasAnsweredNull, false))
        freeTakenPlaces();
    Place* place = _takenPlaceCount < maxTakenPlaceCount ? claimPlace(_takenCount, 1) : nullptr;
    if (!place) {
        _hasAnsweredNull = true;
        return nullptr;
    }
    if (ZKRef<ZKMidiEventPacket> packet = std::move(place->packet)) {
        place->finishTaking();
        return packet.autorelease();
    }
    place->nextTaken = std::exchange(_takenPlaces, place);
    ++_takenPlaceCount;
    return place->copy.getPacket();
}

void ZKMidiQueue::freeTakenPlaces() noexcept {
    while (Place* place = _takenPlaces) {
        _takenPlaces = place->nextTaken;
        place->finishTaking();
    }
    _takenPlaceCount = 0;
}

ZKMidiEvent* ZKMidiQueue::getNextEvent(double* timeStamp, ZKMidiComponent** source) {
    while (true) {
        ZKList* events = _currentPacket ? _currentPacket->getEvents() : nullptr;
        if (events && _nextEventIndex < events->getCount()) {
            if (timeStamp)
                *timeStamp = _currentPacket->getTimeStamp();
            if (source)
                *source = _currentPacket->getSource();
            return ZKRef<ZKMidiEvent>(events->getObjectAtIndex<ZKMidiEvent>(_nextEventIndex++)).autorelease();
        }
        _currentPacket = popPacket();
        _nextEventIndex = 0;
        if (!_currentPacket)
            return nullptr;
    }
}
