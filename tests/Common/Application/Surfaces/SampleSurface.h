/*
 * Connects a control surface object to simulated MIDI ports and a mixer with three tracks, and
 * turns its output into text. Nothing can be read before start() has enabled the device; until the
 * port is open, takeSent() answers "closed". The methods that act end with takeSent(), so each
 * answer has just what came since the one before.
 */
#pragma once

#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "tests/Common/Application/Application/SampleStudio.h"
#include "tests/ZKAudio/Midi/SampleMidiDevices.h"

#include <optional>

/// The application with a control surface. The test is the surface: it sends what a user does there, and reads what the
/// application sends back.
template <class Surface>
class SampleSurface : public SampleStudio {
public:
    SampleSurface() {
        devices.setTime(1);
        devices.plugInInput("Desk");
        devices.plugInOutput("Desk");
        setTrackCount(3);
        getMixer()->setDevice(nullptr);
        getMixer()->setOutputChannelFormat(ZKAudioStereo);
        getMixer()->attachToDevice();
        surface->setMidiSourceIdentifier("Desk"_zk);
        surface->setMidiDestinationIdentifier("Desk"_zk);
        ZKMidiDevice::addLoadedDevice(surface);
    }
    // Runs before the members go, so the surface leaves the global list while it and its ports
    // still exist.
    ~SampleSurface() { ZKMidiDevice::removeLoadedDevice(surface); }

    /// Answers what the surface is sent.
    std::string start() {
        ZKMidiDevice::setDeviceEnabled(surface, true);
        return takeSent();
    }

    ZKAudioMixer* getMixer() { return phrase->getAudioMixer(); }
    ZKAudioMixerTrack* getTrack(int32_t index) { return getMixer()->getVisibleTrackAtIndex(index); }
    // Adds or removes at the end until the number fits, then names all tracks anew from T1 on, so
    // that displayed names can be predicted.
    void setTrackCount(int32_t count) {
        while (getMixer()->getNumberOfVisibleTracks() < count)
            phrase->addNewTrack();
        while (getMixer()->getNumberOfVisibleTracks() > count)
            phrase->removeTrack(phrase->getTracks()->getLastObject<SXTrack>());
        for (int32_t index = 0; index < count; ++index)
            getTrack(index)->setTitle(ZKString::createWithFormat("T%i", index + 1));
    }

    /// Answers what comes back.
    std::string send(const std::vector<uint8_t>& bytes) {
        devices.play("Desk", bytes);
        // Changes may be reported through the queue; without this their messages would turn up in
        // a later answer.
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        return takeSent();
    }
    std::string passTime(double seconds) {
        desktop.passTime(seconds);
        ZKEventLoop::getMainLoop().processWaiting();
        return takeSent();
    }
    /// Since the last call, in hexadecimal digits. Each line begins with a status byte, and has all messages for which
    /// that holds, as in "90 10 7f, 11 00".
    std::string takeSent() {
        constexpr uint8_t endMark = 0xFE;
        ZKMidiPort* port = ZKMidiPort::getOutputPortWithName("Desk"_zk);
        if (!port || !port->isOpen())
            return "closed";
        // The mark takes the same way as the real messages and so comes after them. Once it
        // arrives, all that was sent before has been read.
        port->receivePacket(ZKMidiEventPacket::createWithEvent(ZKMidiEvent::createWithStatusByte(endMark), 0));
        std::string text;
        uint8_t status = 0;
        // Ends only when the mark arrives; an empty batch just leads to the next try.
        for (;;)
            for (const platform::MemoryMidiSystem::Message& message : devices.takeMessages("Desk", 1)) {
                if (message.bytes.front() == endMark)
                    return text;
                // System exclusive messages, from 0xF0 on, begin a new line even when one follows
                // another.
                const bool isContinued = message.bytes.front() == status && status < 0xF0;
                status = message.bytes.front();
                text += text.empty() ? "" : isContinued ? ", " : "\n";
                text += describe(std::span(message.bytes).subspan(isContinued ? 1 : 0));
            }
    }
    static std::string describe(std::span<const uint8_t> bytes) {
        std::string text;
        // Room for a space, two digits and the closing zero.
        char digits[4];
        for (const uint8_t byte : bytes) {
            std::snprintf(digits, sizeof digits, text.empty() ? "%02x" : " %02x", byte);
            text += digits;
        }
        return text;
    }

    SampleMidiDevices devices;
    const ZKRef<Surface> surface = ZKNew<Surface>();
};
