#pragma once

#include "Platform/MidiSystem.h"
#include "ZKAudio/Midi/ZKMidiOutputQueue.h"

/// Plays packets on a device, each when its time has come, on a thread of its own. It can be opened again and again.
class ZKMidiPortOutput {
public:
    ~ZKMidiPortOutput() { close(); }

    /// Silent without a device of that name.
    void open(const std::string& deviceName);
    /// What is due is still sent, and what is meant for later is forgotten.
    void close();
    bool isConnected() const { return _device && _device->isConnected(); }

    // -- Any thread, the audio thread included

    void put(ZKMidiEventPacket* packet) noexcept;
    /// Sends at once what waits for its time.
    void flush() noexcept;

private:
    void run() noexcept;
    void send(std::span<const uint8_t> message);

    ZKMidiOutputQueue _queue;
    int _lastError = 0;

    std::atomic<bool> _isFlushing{false};
    std::atomic<bool> _isClosing{false};
    platform::Event _work;
    platform::MidiSystem* _system = nullptr;
    std::unique_ptr<platform::MidiOutput> _device;
    platform::Thread _thread;
};
