/*
 * Checks the queue that takes packets in from senders and hands them out to a reader, whole or
 * event by event. Packets go in through receivePacket and are copied, so senders may use theirs
 * again at once. The reader calls popPacket or getNextEvent until it gets null, which also ends
 * its use of the copies popped before. The queue holds a limited number of packets, allocates
 * nothing while they pass through, and posts a notification if asked to.
 */
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKAudio/SampleAllocations.h"

#include <gtest/gtest.h>

namespace {

// The list is autoreleased, so a pool has to be in place. Without notes the packet has an empty
// list, which is not the same as a packet that was given no list.
ZKMidiEventPacket* packetOf(double time, std::initializer_list<int32_t> notes) {
    ZKList* events = ZKNew<ZKList>().autorelease();
    for (int32_t note : notes)
        events->addObject(ZKMidiEvent::createNoteOn(0, note, 100));
    return ZKMidiEventPacket::createWithEvents(events, time);
}

class ZKMidiQueueTest : public testing::Test {
protected:
    ZKPoolScope pool;
    ZKRef<ZKMidiQueue> queue = ZKNew<ZKMidiQueue>();
};

TEST_F(ZKMidiQueueTest, GivesPacketsInTheOrderOfTheirArrival) {
    EXPECT_FALSE(queue->popPacket());
    queue->receivePacket(packetOf(1, {60}));
    queue->receivePacket(packetOf(2, {61}));
    EXPECT_EQ(queue->popPacket()->getTimeStamp(), 1);
    queue->receivePacket(packetOf(3, {62}));
    EXPECT_EQ(queue->popPacket()->getTimeStamp(), 2);
    EXPECT_EQ(queue->popPacket()->getTimeStamp(), 3);
    EXPECT_FALSE(queue->popPacket());
}

TEST_F(ZKMidiQueueTest, GivesEventsWithTheTimeAndSourceOfTheirPacket) {
    const ZKRef<ZKMidiComponent> port = ZKNew<ZKMidiComponent>();
    ZKMidiEventPacket* first = packetOf(1, {60, 61});
    first->setSource(port);
    queue->receivePacket(first);
    // Neither the empty packet nor the one without content yields an event or ends the reading, so
    // note 62 follows directly on 61.
    queue->receivePacket(packetOf(2, {}));
    queue->receivePacket(ZKNew<ZKMidiEventPacket>());
    queue->receivePacket(packetOf(3, {62}));

    double time = 0;
    ZKMidiComponent* source = nullptr;
    std::vector<std::tuple<int32_t, double, ZKMidiComponent*>> events;
    while (ZKMidiEvent* event = queue->getNextEvent(&time, &source))
        events.emplace_back(event->getData1(), time, source);
    // The last source is null although the variable held the port before: it is written anew for
    // each event.
    EXPECT_EQ(events, (decltype(events){{60, 1, port}, {61, 1, port}, {62, 3, nullptr}}));

    // Having returned null once, the queue goes on when something new arrives.
    queue->receivePacket(packetOf(4, {63}));
    EXPECT_EQ(queue->getNextEvent()->getData1(), 63);
}

TEST_F(ZKMidiQueueTest, KeepsCopiesOfWhatSendersUseAgain) {
    const ZKRef<ZKMidiEvent> note = ZKNew<ZKMidiEvent>();
    const ZKRef<ZKMidiSystemExclusiveEvent> exclusive = ZKNew<ZKMidiSystemExclusiveEvent>();
    // Both events and the packet are changed on each turn below, so a queue that kept references
    // would show the number 3 three times.
    ZKMidiEventPacket* reused = ZKMidiEventPacket::createWithEvents(ZKList::createWithObjects(note, exclusive), 0);
    for (uint8_t number = 1; number <= 3; ++number) {
        const uint8_t message[] = {0xF0, number, 0xF7};
        note->setBytes(ZKMidiEvent::NoteOn, number, 100);
        exclusive->setData(message, 3);
        reused->setTimeStamp(number);
        queue->receivePacket(reused);
    }
    for (uint8_t number = 1; number <= 3; ++number) {
        ZKMidiEventPacket* packet = queue->popPacket();
        ASSERT_TRUE(packet);
        EXPECT_EQ(packet->getTimeStamp(), number);
        ASSERT_EQ(packet->getEvents()->getCount(), 2);
        // The second byte is the number in both events: the key of the note and the byte after
        // 0xF0.
        for (ZKMidiEvent* event : ZKEach<ZKMidiEvent>(packet->getEvents()))
            EXPECT_EQ(event->getBytes()[1], number);
        EXPECT_TRUE(packet->getEvents()->getLastObject<ZKMidiEvent>()->isSystemExclusive());
    }
    EXPECT_FALSE(queue->popPacket());
}

TEST_F(ZKMidiQueueTest, KeepsPacketsWithoutEventsButNoneWithoutContent) {
    queue->receivePacket(ZKNew<ZKMidiEventPacket>());
    EXPECT_FALSE(queue->popPacket());
    queue->receivePacket(packetOf(1, {}));
    ZKMidiEventPacket* packet = queue->popPacket();
    ASSERT_TRUE(packet);
    EXPECT_EQ(packet->getEvents()->getCount(), 0);
}

TEST_F(ZKMidiQueueTest, ForgetsTheOldestPacketsWhenNobodyTakesThem) {
    for (int32_t time = 0; time < 5000; ++time)
        queue->receivePacket(packetOf(time, {60}));
    // Of the 5000 packets the last 1024 are left, so the first to come out has the time 3976.
    int32_t nextTime = 5000 - 1024;
    while (ZKMidiEventPacket* packet = queue->popPacket())
        ASSERT_EQ(packet->getTimeStamp(), nextTime++);
    EXPECT_EQ(nextTime, 5000);
}

TEST_F(ZKMidiQueueTest, LeavesCopiesAloneWhileTheyAreInUse) {
    std::vector<ZKMidiEventPacket*> packets;
    for (int32_t time = 0; time < 1024; ++time) {
        queue->receivePacket(packetOf(time, {60}));
        // The packets are kept in use, since popPacket has not returned null yet.
        packets.push_back(queue->popPacket());
    }
    // These 3976 packets find the copies in use and must not overwrite them.
    for (int32_t time = 1024; time < 5000; ++time)
        queue->receivePacket(packetOf(time, {60}));
    for (int32_t time = 0; time < 1024; ++time)
        EXPECT_EQ(packets[static_cast<size_t>(time)]->getTimeStamp(), time);
    // Null does not mean here that nothing waits. It marks the end of the reader's turn, after
    // which the pointers in packets must no longer be used.
    EXPECT_FALSE(queue->popPacket());
    EXPECT_TRUE(queue->popPacket()); // the others come now
}

TEST_F(ZKMidiQueueTest, TouchesNoMemoryForWhatAudioThreadsSend) {
    ZKMidiEventPacket* note = packetOf(1, {60});
    ZKMidiEventPacket* allNotesOff = ZKMidiEventPacket::getAllNotesOffPacket(3);
    int32_t eventCount = 0;
    // Counting starts before the first packet is received, so even that one must find its memory
    // ready.
    const SampleAllocations allocations;
    for (int32_t buffer = 0; buffer < 3000; ++buffer) {
        queue->receivePacket(note);
        queue->receivePacket(allNotesOff);
        while (ZKMidiEventPacket* packet = queue->popPacket())
            eventCount += packet->getEvents()->getCount();
    }
    EXPECT_EQ(allocations.getCount(), 0);
    // A turn gives one note and 128 note-offs.
    EXPECT_EQ(eventCount, 3000 * 129);
}

class QueueObserver : public ZKObject {
    ZK_OBJECT(QueueObserver, ZKObject)
public:
    void handleNotification(ZKNotification* notification) override { ++_notificationCount; }
    int32_t _notificationCount = 0;
};

ZK_DESCRIBE(QueueObserver);

TEST_F(ZKMidiQueueTest, TellsOnceOfAllThatWaits) {
    const ZKRef<QueueObserver> observer = ZKNew<QueueObserver>();
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    // Listens to this queue alone. The packet that follows arrives while notifications are still
    // off, so it is kept without a word.
    center->addObserver(observer, ZKMidiQueue::getDidReceiveEventsNotificationName(), queue);
    queue->receivePacket(packetOf(0, {60}));
    center->fireQueuedNotifications();
    EXPECT_EQ(observer->_notificationCount, 0);

    queue->setPostsNotification(true);
    // The three packets share one notification, so an observer has to read until the queue is
    // empty and not take one packet per call.
    for (int32_t time = 1; time <= 3; ++time)
        queue->receivePacket(packetOf(time, {60}));
    center->fireQueuedNotifications();
    EXPECT_EQ(observer->_notificationCount, 1);
    // The default center outlives the test, so the observer has to be taken out before it is
    // destroyed.
    center->removeObserver(observer);
}

} // namespace
