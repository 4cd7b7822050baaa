/*
 * Connects and disconnects ports while two other threads keep messages flowing, to show that this
 * neither loses the flow for good nor hangs. One thread moves the clock on and plays the keyboard,
 * the other sends packets that are due slightly later. The main thread waits in each round for an
 * event from the one side and a message on the other.
 */
#include "SampleMidiDevices.h"

#include <gtest/gtest.h>
#include <thread>

namespace {

// The main thread connects and disconnects while a device plays and the audio thread sends.
TEST(ZKMidiPortThreads, AreConnectedWhileMessagesFlow) {
    ZKPoolScope pool;
    SampleMidiDevices devices;
    devices.plugInInput("Keyboard");
    devices.plugInOutput("Synthesizer");
    ZKMidiPort* keyboard = ZKMidiPort::getInputPortWithName("Keyboard"_zk);
    ZKMidiPort* synthesizer = ZKMidiPort::getOutputPortWithName("Synthesizer"_zk);
    const ZKRef<ZKMidiSender> sender = ZKNew<ZKMidiSender>();

    std::atomic<bool> isDone{false};
    std::thread driver([&] {
        for (int32_t turn = 0; !isDone; ++turn) {
            devices.setTime(turn * 0.001);
            devices.play("Keyboard", {0x90, 60, 100, 0xF0, 1, 2, 0xF7});
        }
    });
    std::thread audio([&] {
        ZKEnter([&] {
            const ZKRef<ZKMidiEventPacket> packet = ZKNew<ZKMidiEventPacket>();
            packet->setEvent(ZKMidiEvent::createNoteOn(0, 60, 100));
            while (!isDone) {
                // Due 0.01 seconds ahead, which is ten turns of the driver, so messages wait in
                // the port when it is disconnected.
                packet->setTimeStamp(devices.now() + 0.01);
                sender->sendPacket(packet);
            }
        });
    });
    for (int32_t turn = 0; turn < 20; ++turn) {
        ZKPoolScope editing;
        const ZKRef<ZKMidiQueue> queue = ZKNew<ZKMidiQueue>();
        ZKMidiConnection::connect(keyboard, queue);
        ZKMidiConnection::connect(sender, synthesizer);
        // Spins until the keyboard has been heard through this round's new queue.
        while (!queue->getNextEvent())
            std::this_thread::yield();
        EXPECT_FALSE(devices.takeMessages("Synthesizer", 1).empty());
        queue->disconnectAll();
        sender->disconnectAll();
    }
    // Both threads use the devices and the sender, so they have to end before these are destroyed.
    isDone = true;
    driver.join();
    audio.join();
}

} // namespace
