#pragma once

#include "Platform/MidiSystem.h"

#include <condition_variable>
#include <mutex>

namespace platform {

/// MIDI devices that a test plugs in, plays and listens to, by a clock that it sets.
class MemoryMidiSystem : public MidiSystem {
public:
    struct Message {
        std::vector<uint8_t> bytes;
        double time; ///< when the device took it
        bool operator==(const Message&) const = default;
    };

    MemoryMidiSystem();
    ~MemoryMidiSystem() override;

    void plugInInput(const std::string& name);
    void plugInOutput(const std::string& name);
    void unplug(const std::string& name);
    /// Whether somebody listens to the device or may play on it.
    bool isOpen(const std::string& name) const;

    /// Whoever listens to the device hears it now, on this thread.
    void play(const std::string& input, const std::vector<uint8_t>& bytes);

    /// What the device was sent since the last call: waits until there are so many messages, but not for ever.
    std::vector<Message> takeMessages(const std::string& output, size_t count);
    /// What the device answers to messages from now on.
    void setError(const std::string& output, int error);

    /// Whoever waits for that time goes on.
    void setTime(double time);

    std::vector<std::string> inputNames() override;
    std::vector<std::string> outputNames() override;
    std::unique_ptr<MidiInput> openInput(const std::string& name, MidiReceiver& receiver) override;
    std::unique_ptr<MidiOutput> openOutput(const std::string& name) override;
    std::string errorText(int error) override { return "Error " + std::to_string(error); }
    double now() const noexcept override { return _time; }
    void wait(Event& event, double until) noexcept override;

private:
    struct Device;
    using Devices = std::vector<std::shared_ptr<Device>>;
    class Input;
    class Output;

    void plugIn(Devices& devices, const std::string& name);
    std::vector<std::string> names(const Devices& devices) const;
    static std::shared_ptr<Device> find(const Devices& devices, const std::string& name);

    /// Held while receivers are called, so that they are called one after the other, and by nobody once they have gone.
    mutable std::recursive_mutex _receiving;
    mutable std::mutex _lock;
    std::condition_variable _hasMessages;
    Devices _inputs;
    Devices _outputs;
    std::vector<Event*> _waiting;
    std::atomic<double> _time{0};
};

} // namespace platform
