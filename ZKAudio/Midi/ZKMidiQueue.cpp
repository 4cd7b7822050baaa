/*
 * Copies packets that come on any thread into a ring and lends the copies to the one thread that
 * reads. Their places stay taken until the call after the one that answered null, so the reader
 * may use all that it got in one round. Reading event by event takes its packets in the same way.
 */
#include "ZKAudio/Midi/ZKMidiQueue.h"

#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKMidiQueue);

ZKMidiQueue::ZKMidiQueue() { _taken.reserve(capacity); }

ZKString* ZKMidiQueue::getDidReceiveEventsNotificationName() { return "ZKMidiQueueDidReceiveEventsNotification"_zk; }

void ZKMidiQueue::receivePacket(ZKMidiEventPacket* packet) {
    ZKAssert(packet);
    if (!packet->getEvents())
        return;
    _packets.put([packet](ZKMidiPacketCopy& copy) { copy.set(packet); });
    if (_postsNotification)
        ZKNotificationCenter::getDistributedCenter()->postNotification(getDidReceiveEventsNotificationName(), this);
}

// -- The thread that takes

ZKMidiEventPacket* ZKMidiQueue::popPacket() {
    if (std::exchange(_hasAnsweredNull, false))
        _taken.clear();
    // After 1024 packets in one round this answers null though more may wait; the next call frees
    // the places and goes on. The limit also keeps _taken within what was reserved.
    if (_taken.size() < capacity) {
        if (auto copy = _packets.take()) {
            _taken.push_back(std::move(copy));
            return _taken.back()->getPacket();
        }
    }
    _hasAnsweredNull = true;
    return nullptr;
}

ZKMidiEvent* ZKMidiQueue::getNextEvent(double* timeStamp, ZKMidiComponent** source) {
    while (true) {
        ZKList* events = _currentPacket ? _currentPacket->getEvents() : nullptr;
        if (events && _nextEventIndex < events->getCount()) {
            if (timeStamp)
                *timeStamp = _currentPacket->getTimeStamp();
            if (source)
                *source = _currentPacket->getSource();
            return events->getObjectAtIndex<ZKMidiEvent>(_nextEventIndex++);
        }
        // Packets with an empty list also lead here and are passed over.
        _currentPacket = popPacket();
        _nextEventIndex = 0;
        if (!_currentPacket)
            return nullptr;
    }
}
