#include "ZKAudio/Midi/ZKMidiQueue.h"

#include "ZKAudio/Midi/ZKMidiEventPacket.h"
#include "ZKAudio/Midi/ZKMidiSystemExclusiveEvent.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKMidiQueue);

// A packet that takes on the events of one packet after the other. It makes the first event beforehand: more at once
// come only from threads that may allocate, but for the packets that are permanent.
class ZKMidiQueue::Copy {
public:
    Copy() : _packet(ZKNew<ZKMidiEventPacket>()), _list(ZKNew<ZKList>()), _events(1) { _list->setCapacity(1); }

    void set(ZKMidiEventPacket* packet) {
        _packet->setEvents(packet->isPermanent() ? packet->getEvents() : copyEvents(packet->getEvents()),
                           packet->getTimeStamp());
    }
    ZKMidiEventPacket* getPacket() const { return _packet; }

private:
    struct Event {
        ZKMidiEvent* set(ZKMidiEvent* event) {
            const uint8_t* bytes = event->getBytes();
            if (!event->isSystemExclusive()) {
                message->setBytes(bytes[0], bytes[1], bytes[2]);
                return message;
            }
            if (!exclusive)
                exclusive = ZKNew<ZKMidiSystemExclusiveEvent>();
            exclusive->setData(bytes, event->getLength());
            return exclusive;
        }

        ZKRef<ZKMidiEvent> message = ZKNew<ZKMidiEvent>();
        ZKRef<ZKMidiSystemExclusiveEvent> exclusive;
    };

    ZKList* copyEvents(ZKList* events) {
        _list->removeAllObjects();
        for (ZKMidiEvent* event : ZKEach<ZKMidiEvent>(events)) {
            const size_t index = static_cast<size_t>(_list->getCount());
            if (index == _events.size())
                _events.emplace_back();
            _list->addObject(_events[index].set(event));
        }
        return _list;
    }

    ZKRef<ZKMidiEventPacket> _packet;
    ZKRef<ZKList> _list;
    std::vector<Event> _events;
};

// The ring of a queue that copies, and the places of the copies that the taking thread still uses.
class ZKMidiQueue::Copies {
public:
    Copies() { _taken.reserve(capacity); }

    void put(ZKMidiEventPacket* packet) {
        _waiting.put([packet](Copy& copy) { copy.set(packet); });
    }

    ZKMidiEventPacket* pop() {
        if (std::exchange(_hasAnsweredNull, false))
            _taken.clear();
        if (_taken.size() < capacity) {
            if (auto copy = _waiting.take()) {
                _taken.push_back(std::move(copy));
                return _taken.back()->getPacket();
            }
        }
        _hasAnsweredNull = true;
        return nullptr;
    }

private:
    using Ring = ZKRing<Copy, capacity>;

    Ring _waiting;
    std::vector<Ring::Taken> _taken;
    bool _hasAnsweredNull = false;
};

ZKMidiQueue::ZKMidiQueue() = default;

ZKMidiQueue::~ZKMidiQueue() = default;

ZKString* ZKMidiQueue::getDidReceiveEventsNotificationName() { return "ZKMidiQueueDidReceiveEventsNotification"_zk; }

void ZKMidiQueue::setCopiesPackets(bool copiesPackets) {
    if (copiesPackets != (_copies != nullptr))
        _copies = copiesPackets ? std::make_unique<Copies>() : nullptr;
}

void ZKMidiQueue::receivePacket(ZKMidiEventPacket* packet) {
    ZKAssert(packet);
    const bool hasContent = packet->getEvents(); // made now, since from here on other threads read the packet
    if (!_copies)
        _packets.put([packet](ZKRef<ZKMidiEventPacket>& place) { place = packet; });
    else if (hasContent)
        _copies->put(packet);

    if (_postsNotification)
        ZKNotificationCenter::getDistributedCenter()->postNotification(getDidReceiveEventsNotificationName(), this);
}

// -- The thread that takes

ZKMidiEventPacket* ZKMidiQueue::popPacket() {
    if (_copies)
        return _copies->pop();
    const auto packet = _packets.take();
    return packet ? std::exchange(*packet, nullptr).autorelease() : nullptr;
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
