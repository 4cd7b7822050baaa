#pragma once

#include "Platform/Threads.h"

#include <memory>
#include <span>
#include <string>
#include <vector>

namespace platform {

/// Hears what a MIDI device sends. All receivers are called on one thread, one after the other, which none of them
/// keeps waiting.
class MidiReceiver {
public:
    virtual ~MidiReceiver() = default;

    /// The next bytes of the device's stream, and when they came by `MidiSystem::now`. A message may lie in several
    /// calls, and several messages in one.
    virtual void receiveBytes(std::span<const uint8_t> bytes, double time) noexcept = 0;
    /// Comes several times a second, also when the device is silent.
    virtual void timePasses(double time) noexcept {}
};

/// Receives as long as it exists: when it has gone, the receiver is not called any more.
class MidiInput {
public:
    virtual ~MidiInput() = default;

    /// False when the device has gone, also when it has come back meanwhile.
    virtual bool isConnected() const = 0;
};

class MidiOutput {
public:
    virtual ~MidiOutput() = default;

    /// As for an input.
    virtual bool isConnected() const = 0;
    /// One whole message. Returns when the device has taken it, or with the error's number; 0 is none.
    virtual int send(std::span<const uint8_t> message) = 0;
};

/// The MIDI devices of the machine. A program that wants them calls `useMachineMidi` at its start
/// (Sound/MachineMidi.h). Tests install some in memory (see memory/MemoryMidiSystem.h), and nobody can tell the
/// difference.
class MidiSystem {
public:
    virtual ~MidiSystem() = default;

    /// One without devices where there is no other.
    static MidiSystem& current();
    /// The caller keeps it alive; null brings the machine's own back.
    static void install(MidiSystem* system);
    static void setMachineSystem(MidiSystem* system);
    /// Whom to tell, on any thread, that devices have come or gone. Null for nobody.
    static void setDeviceWatcher(void (*watcher)()) noexcept;

    /// No name comes twice.
    virtual std::vector<std::string> inputNames() = 0;
    virtual std::vector<std::string> outputNames() = 0;
    /// Null when there is no such device, or it does not let itself be opened.
    virtual std::unique_ptr<MidiInput> openInput(const std::string& name, MidiReceiver& receiver) = 0;
    virtual std::unique_ptr<MidiOutput> openOutput(const std::string& name) = 0;
    virtual std::string errorText(int error) = 0;

    /// Seconds, by which the times of messages go.
    virtual double now() const noexcept { return monotonicSeconds(); }
    /// Waits for the signal, but no longer than until that time.
    virtual void wait(Event& event, double until) noexcept;

protected:
    static void devicesDidChange() noexcept;
};

} // namespace platform
