/*
 * Drives MIDI ports against simulated devices whose clock the tests set by hand. Bytes played on
 * the keyboard pass through its input port to a listener, which writes the events down as text
 * with time and hexadecimal bytes. Packets from the sender go through the output port to the
 * synthesizer, where they are recorded with the time at which they were sent. Ports are used only
 * through connections, which open the devices, and these have to be undone before the test's
 * objects go away.
 */
#include "SampleMidiDevices.h"
#include "tests/ZKAudio/SampleAllocations.h"

#include <gtest/gtest.h>

namespace {

using Bytes = std::vector<uint8_t>;
using Message = platform::MemoryMidiSystem::Message;

class ZKMidiPortTest : public testing::Test {
protected:
    ZKMidiPortTest() {
        devices.plugInInput("Keyboard");
        devices.plugInOutput("Synthesizer");
        keyboard = ZKMidiPort::getInputPortWithName("Keyboard"_zk);
        synthesizer = ZKMidiPort::getOutputPortWithName("Synthesizer"_zk);
    }
    // Runs before the members are destroyed, so that the connections end while the devices and the
    // pool still exist.
    ~ZKMidiPortTest() override {
        listener->disconnectAll();
        sender->disconnectAll();
    }

    // The time has to be set before the bytes are played, since the events are stamped with it.
    // Taking what was heard also empties the listener, so the next call starts afresh.
    std::string hear(double time, const Bytes& bytes) {
        devices.setTime(time);
        devices.play("Keyboard", bytes);
        return listener->takeHeard();
    }

    void send(double time, int32_t note) {
        sender->sendPacket(ZKMidiEventPacket::createWithEvent(ZKMidiEvent::createNoteOn(0, note, 100), time));
    }

    // The time is that of the device when the message went out, not the time stamp of the packet.
    static Message noteOn(uint8_t note, double time) { return {{0x90, note, 100}, time}; }

    ZKPoolScope pool;
    SampleMidiDevices devices;
    ZKRef<SampleListener> listener = ZKNew<SampleListener>();
    ZKRef<ZKMidiComponent> sender = ZKNew<ZKMidiComponent>();
    // Plain pointers, looked up by name once the devices are plugged in.
    ZKMidiPort* keyboard;
    ZKMidiPort* synthesizer;
};

TEST_F(ZKMidiPortTest, MakesEventsOfWhatTheDeviceSends) {
    ZKMidiConnection::connect(keyboard, listener);
    // A message takes the time at which it is complete: with 90 3c 64 3d in second 1 and 65 in
    // second 2, the second note is stamped 2. System exclusive takes the time of its beginning
    // instead, so f0 01 from second 1 is still stamped 1 when f7 comes in second 3. A clock in
    // between passes ahead of the unfinished message. Data bytes without a status to belong to are
    // dropped, as are messages that another status cuts short.
    const struct {
        const char* what;
        std::vector<Bytes> bytes; ///< one call a second, beginning with second 1
        const char* events;
    } cases[] = {
        {"messages of each length", {{0x91, 60, 100, 0xC2, 5, 0xF6, 0xFA}}, "1: 91 3c 64\n1: c2 05\n1: f6\n1: fa\n"},
        {"running status", {{0x90, 60, 100, 61}, {101, 62, 102}}, "1: 90 3c 64\n2: 90 3d 65\n2: 90 3e 66\n"},
        {"running status of one data byte", {{0xD0, 1, 2}, {3}}, "1: d0 01\n1: d0 02\n2: d0 03\n"},
        {"a clock within a message", {{0x90, 60, 0xF8, 100}}, "1: f8\n1: 90 3c 64\n"},
        {"no running status after a system message", {{0x90, 60, 100, 0xF2, 1, 2, 3, 4}}, "1: 90 3c 64\n1: f2 01 02\n"},
        {"running status after a clock", {{0x90, 60, 100, 0xF8, 61, 100}}, "1: 90 3c 64\n1: f8\n1: 90 3d 64\n"},
        {"a new message before the old one is complete", {{0x90, 60, 0x80, 61, 0}}, "1: 80 3d 00\n"},
        {"system exclusive in pieces", {{0xF0, 1}, {2, 0xF8, 3}, {0xF7}}, "2: f8\n1: f0 01 02 03 f7\n"},
        {"system exclusive without an end", {{0xF0, 1}, {2, 0x90, 60, 100, 0xF7}}, "2: 90 3c 64\n"},
        {"another one instead", {{0xF0, 1}, {0xF0, 2, 0xF7, 3}}, "2: f0 02 f7\n"},
        {"data for nobody", {{1, 2, 3}, {0xF7, 4}}, ""},
        {"the device telling that it is there", {{0xFE}}, ""},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.what);
        // The cases share one port, so a running status or an open system exclusive message could
        // leak into the next case. A lone 0xF7 ends both and yields no event itself.
        hear(0, {0xF7}); // whatever came before
        std::string events;
        for (size_t index = 0; index < each.bytes.size(); ++index)
            events += hear(1.0 + static_cast<double>(index), each.bytes[index]);
        EXPECT_EQ(events, each.events);
    }
    EXPECT_EQ(listener->_lastSource, keyboard);
}

TEST_F(ZKMidiPortTest, KeepsLongSystemExclusiveMessagesWhole) {
    // A queue gives access to the event itself, with its bytes, time and source, where the
    // listener gives only text.
    const ZKRef<ZKMidiQueue> queue = ZKNew<ZKMidiQueue>();
    ZKMidiConnection::connect(keyboard, queue);
    Bytes message(600, 5);
    message.front() = 0xF0;
    message.back() = 0xF7;
    // Plays three pieces that start at 0, 256 and 512, the last of 88 bytes. Each start also
    // serves as the time, so the expected 0 is that of the first piece.
    for (size_t start = 0; start < message.size(); start += 256) {
        devices.setTime(static_cast<double>(start));
        const size_t end = std::min(start + 256, message.size());
        devices.play("Keyboard",
                     {message.begin() + static_cast<ptrdiff_t>(start), message.begin() + static_cast<ptrdiff_t>(end)});
    }
    // Begins with a value that no piece has, so that the 0 expected below must have been written
    // by the queue.
    double time = -1;
    ZKMidiComponent* source = nullptr;
    ZKMidiEvent* event = queue->getNextEvent(&time, &source);
    ASSERT_TRUE(event);
    EXPECT_EQ(Bytes(event->getBytes(), event->getBytes() + event->getLength()), message);
    EXPECT_EQ(time, 0);
    EXPECT_EQ(source, keyboard);
    EXPECT_FALSE(queue->getNextEvent());
    // The fixture disconnects just its listener and sender, so a queue made within a test has to
    // do this itself.
    queue->disconnectAll();
}

TEST_F(ZKMidiPortTest, DropsSystemExclusiveMessagesThatNeverEnd) {
    ZKMidiConnection::connect(keyboard, listener);
    hear(1, {0xF0});
    // More than 1.2 million bytes without an end. The port gives the message up on the way, so the
    // 0xF7 that follows yields no event, and the note after it is read as usual.
    for (int32_t part = 0; part < 300; ++part)
        devices.play("Keyboard", Bytes(4096, 5));
    EXPECT_EQ(hear(2, {0xF7, 0x90, 60, 100}), "2: 90 3c 64\n");
}

TEST_F(ZKMidiPortTest, EndsNotesWhenADeviceThatToldOfItselfFallsSilent) {
    ZKMidiConnection::connect(keyboard, listener);
    // Moves the clock on in steps of 0.05 seconds, as real time would pass, and returns what was
    // heard on the way.
    const auto waitFrom = [&](double time, double seconds) {
        for (double passed = 0; passed <= seconds; passed += 0.05)
            devices.setTime(time + passed);
        return listener->takeHeard();
    };
    hear(10, {0x90, 60, 100});
    EXPECT_EQ(waitFrom(10, 5), "") << "a key may be held as long as one likes";

    // The device tells of itself from 20 to 22.75. Gaps of a quarter of a second do not count as
    // silence.
    for (double time = 20; time < 23; time += 0.25)
        EXPECT_EQ(hear(time, {0xFE}), "");
    // Silence lasts until about 23.45, which is enough. The port does not look for the keys that
    // are down but ends all 128 notes on all 16 channels, 2048 events from 80 00 to 8f 7f.
    const std::string noteOffs = waitFrom(22.75, 0.7);
    EXPECT_EQ(std::ranges::count(noteOffs, '\n'), 16 * 128);
    EXPECT_NE(noteOffs.find(": 80 3c"), std::string::npos);
    EXPECT_NE(noteOffs.find(": 8f 7f"), std::string::npos);
    EXPECT_EQ(listener->_lastSource, keyboard);
    EXPECT_EQ(waitFrom(24, 5), "") << "once is enough";
}

TEST_F(ZKMidiPortTest, OpensItsDeviceWhileItIsConnected) {
    EXPECT_FALSE(devices.isOpen("Keyboard"));
    EXPECT_STREQ(keyboard->getObjectDescription()->getCString(), "MidiPort \"Keyboard\" (source, inactive)");
    // Connecting the same two twice makes two connections, and the device stays open until the
    // last of them is gone.
    const ZKRef<ZKMidiConnection> first = ZKMidiConnection::connect(keyboard, listener);
    const ZKRef<ZKMidiConnection> second = ZKMidiConnection::connect(keyboard, listener);
    ZKMidiConnection::connect(sender, synthesizer);
    EXPECT_TRUE(devices.isOpen("Keyboard"));
    EXPECT_TRUE(devices.isOpen("Synthesizer"));
    EXPECT_STREQ(synthesizer->getObjectDescription()->getCString(), "MidiPort \"Synthesizer\" (destination, active)");
    first->disconnect();
    EXPECT_TRUE(devices.isOpen("Keyboard"));
    second->disconnect();
    sender->disconnectAll();
    EXPECT_FALSE(devices.isOpen("Keyboard"));
    EXPECT_FALSE(devices.isOpen("Synthesizer"));
}

// -- Output

TEST_F(ZKMidiPortTest, SendsEachPacketWhenItsTimeHasCome) {
    ZKMidiConnection::connect(sender, synthesizer);
    devices.setTime(10);
    send(12, 62);
    send(11, 61);
    send(9, 59);
    send(3, 58);
    // Both are overdue and go out at once, stamped 10, in the order in which they were sent and
    // not by their time stamps 9 and 3.
    EXPECT_EQ(devices.takeMessages("Synthesizer", 2), (std::vector{noteOn(59, 10), noteOn(58, 10)}));
    devices.setTime(10.999); // a little earlier, since the thread may be late
    EXPECT_EQ(devices.takeMessages("Synthesizer", 1), std::vector{noteOn(61, 10.999)});
    devices.setTime(11.9);
    // Time 0 has long passed, so this overtakes note 62, which is still 0.1 seconds early and has
    // to wait.
    send(0, 57);
    EXPECT_EQ(devices.takeMessages("Synthesizer", 1), std::vector{noteOn(57, 11.9)});
    devices.setTime(12);
    EXPECT_EQ(devices.takeMessages("Synthesizer", 1), std::vector{noteOn(62, 12)});
}

TEST_F(ZKMidiPortTest, KeepsManyMessagesForTheirTime) {
    ZKMidiConnection::connect(sender, synthesizer);
    constexpr int32_t count = 4000;
    // All are sent while the clock stands before 11, so the port has to hold the 4000 messages
    // together until then.
    for (int32_t index = 0; index < count; ++index)
        send(11, index & 0x7F);
    devices.setTime(11);
    EXPECT_EQ(devices.takeMessages("Synthesizer", count).size(), static_cast<size_t>(count));
}

TEST_F(ZKMidiPortTest, SendsAtOnceWhatWaitsWhenItIsFlushed) {
    ZKMidiConnection::connect(sender, synthesizer);
    send(12, 62);
    send(11, 61);
    // The clock still stands at 0. Flushing sends the packets in the order of their arrival, 62
    // before 61, although 61 has the earlier time.
    sender->flush();
    EXPECT_EQ(devices.takeMessages("Synthesizer", 2), (std::vector{noteOn(62, 0), noteOn(61, 0)}));
}

TEST_F(ZKMidiPortTest, SendsWhatIsDueBeforeItCloses) {
    ZKMidiConnection::connect(sender, synthesizer);
    // Its time has not come when the port closes, so it is discarded, while the 128 note-offs sent
    // after it still go out.
    send(5, 65);
    sender->sendPacket(ZKMidiEventPacket::getAllNotesOffPacket(3));
    sender->disconnectAll();
    EXPECT_EQ(devices.takeMessages("Synthesizer", 128).size(), 128u);
    ZKMidiConnection::connect(sender, synthesizer);
    // By now note 65 would be overdue, so it would show up here had it outlived the closing.
    devices.setTime(6);
    send(0, 60);
    EXPECT_EQ(devices.takeMessages("Synthesizer", 1), std::vector{noteOn(60, 6)}) << "the old packet was forgotten";
}

TEST_F(ZKMidiPortTest, GoesOnAfterErrors) {
    ZKMidiConnection::connect(sender, synthesizer);
    devices.setError("Synthesizer", 5);
    // Capturing has to begin before the first failure and end after the sending is over, which
    // disconnecting makes sure of.
    testing::internal::CaptureStdout();
    for (int32_t note = 60; note < 64; ++note)
        send(0, note);
    sender->disconnectAll(); // when it has tried
    const std::string log = testing::internal::GetCapturedStdout();
    // Four failures in a row are to be logged once, so the first place of the message must also be
    // the last.
    EXPECT_EQ(log.find("Cannot send midi: 5 Error 5"), log.rfind("Cannot send midi:")) << log;
    ZKMidiConnection::connect(sender, synthesizer);
    devices.setError("Synthesizer", 0);
    send(0, 64);
    EXPECT_EQ(devices.takeMessages("Synthesizer", 1), std::vector{noteOn(64, 0)});
}

// -- Devices that come and go

class PortObserver : public ZKObject {
    ZK_OBJECT(PortObserver, ZKObject)
public:
    void handleNotification(ZKNotification* notification) override { ++_notificationCount; }
    int32_t _notificationCount = 0;
};

ZK_DESCRIBE(PortObserver);

// Puts a space after each name, the last one included, so no ports give an empty string and one
// gives "Keyboard ".
std::string getNames(ZKList* ports) {
    std::string names;
    for (ZKMidiPort* port : ZKEach<ZKMidiPort>(ports))
        names += port->getName()->getUTF8String() + ' ';
    return names;
}

TEST_F(ZKMidiPortTest, FollowsDevicesThatGoAndComeBack) {
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    // Plugging in the devices of the fixture may have queued notifications. They are delivered
    // before the observer is added, so that it does not count them.
    center->fireQueuedNotifications();
    const ZKRef<PortObserver> observer = ZKNew<PortObserver>();
    center->addObserver(observer, "ZKMidiPortConfigurationDidChangeNotification"_zk);
    ZKMidiConnection::connect(keyboard, listener);
    ZKMidiConnection::connect(sender, synthesizer);
    // A list that was handed out earlier does not change when devices go, so it can still be
    // walked through.
    const ZKRef<ZKList> oldInputs = ZKMidiPort::getInputPorts();

    devices.unplug("Keyboard");
    devices.unplug("Synthesizer");
    center->fireQueuedNotifications();
    EXPECT_EQ(observer->_notificationCount, 2);
    EXPECT_EQ(getNames(ZKMidiPort::getInputPorts()), "");
    EXPECT_EQ(getNames(oldInputs), "Keyboard ");
    EXPECT_FALSE(ZKMidiPort::getOutputPortWithName("Synthesizer"_zk));
    EXPECT_EQ(hear(1, {0x90, 60, 100}), "");
    // There is no device to take it, and it is not kept for later: after the return of the
    // synthesizer just note 61 arrives.
    send(0, 60);

    devices.plugInInput("Pads");
    devices.plugInInput("Keyboard");
    devices.plugInOutput("Synthesizer");
    center->fireQueuedNotifications();
    EXPECT_EQ(getNames(ZKMidiPort::getInputPorts()), "Pads Keyboard ");
    // The port object is the same as before and has kept its connections, so playing and sending
    // work again without a new connect.
    EXPECT_EQ(ZKMidiPort::getInputPortWithName("Keyboard"_zk), keyboard);
    EXPECT_EQ(hear(2, {0x90, 61, 100}), "2: 90 3d 64\n");
    send(0, 61);
    EXPECT_EQ(devices.takeMessages("Synthesizer", 1), std::vector{noteOn(61, 2)});
    center->removeObserver(observer);
}

TEST_F(ZKMidiPortTest, LetsGoOfTheKeysOfADeviceThatIsUnplugged) {
    devices.plugInInput("Pads");
    ZKMidiConnection::connect(keyboard, listener);
    // Running status makes this three messages on the second channel: 60 down, 61 down, and 61 up
    // again through velocity 0. Key 60 alone stays down.
    hear(1, {0x91, 60, 100, 61, 100, 61, 0});
    devices.unplug("Pads");
    // The result is not needed. Asking for the ports makes them follow the change of devices
    // before the listener is read.
    ZKMidiPort::getInputPorts();
    EXPECT_EQ(listener->takeHeard(), "") << "that was another one";
    devices.unplug("Keyboard");
    ZKMidiPort::getInputPorts();
    EXPECT_EQ(listener->takeHeard(), "1: 81 3c 00\n");
    EXPECT_EQ(listener->_lastSource, keyboard);
}

TEST_F(ZKMidiPortTest, TellsWhichPortsAreTheDefault) {
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    center->fireQueuedNotifications();
    const ZKRef<PortObserver> observer = ZKNew<PortObserver>();
    center->addObserver(observer, "ZKMidiPortDefaultConfigurationChangedNotification"_zk);
    ZKMidiPort::setDefaultInputPorts(ZKMidiPort::getInputPorts());
    // Setting none counts as a change too, which makes the second notification.
    ZKMidiPort::setDefaultOutputPorts(nullptr);
    center->fireQueuedNotifications();
    EXPECT_EQ(observer->_notificationCount, 2);
    EXPECT_EQ(getNames(ZKMidiPort::getDefaultInputPorts()), "Keyboard ");
    EXPECT_FALSE(ZKMidiPort::getDefaultOutputPorts());
    center->removeObserver(observer);
    // The default ports belong to the class and not to the fixture, so they would last into other
    // tests.
    ZKMidiPort::setDefaultInputPorts(nullptr);
}

TEST_F(ZKMidiPortTest, TouchesNoMemoryForMessagesInOrOut) {
    const ZKRef<ZKMidiQueue> queue = ZKNew<ZKMidiQueue>();
    ZKMidiConnection::connect(keyboard, queue);
    ZKMidiConnection::connect(sender, synthesizer);
    ZKMidiEventPacket* note = ZKMidiEventPacket::createWithEvent(ZKMidiEvent::createNoteOn(0, 60, 100), 0);
    const Bytes message{0x90, 60, 100, 0xF8};
    // One round in each direction comes before the counting, so that whatever is set up on first
    // use does not count.
    devices.play("Keyboard", message);
    sender->sendPacket(note);
    const SampleAllocations allocations;
    for (int32_t turn = 0; turn < 1000; ++turn) {
        devices.play("Keyboard", message);
        sender->sendPacket(note);
        // Emptied on each turn, so that the queue can use its packets again.
        while (queue->popPacket()) {
        }
    }
    EXPECT_EQ(allocations.getCount(), 0);
    queue->disconnectAll();
}

} // namespace
