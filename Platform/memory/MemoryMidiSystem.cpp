#include "Platform/memory/MemoryMidiSystem.h"

#include <algorithm>
#include <utility>

namespace platform {

struct MemoryMidiSystem::Device {
    std::string name;
    bool isPluggedIn = true;
    int openCount = 0;
    MidiReceiver* receiver = nullptr;
    int error = 0;
    std::vector<Message> messages;
};

class MemoryMidiSystem::Input final : public MidiInput {
public:
    Input(MemoryMidiSystem& system, std::shared_ptr<Device> device, MidiReceiver& receiver)
        : _system(system), _device(std::move(device)) {
        const std::lock_guard receiving(_system._receiving);
        const std::lock_guard guard(_system._lock);
        ++_device->openCount;
        _device->receiver = &receiver;
    }
    ~Input() override {
        const std::lock_guard receiving(_system._receiving);
        const std::lock_guard guard(_system._lock);
        --_device->openCount;
        _device->receiver = nullptr;
    }

    bool isConnected() const override {
        const std::lock_guard guard(_system._lock);
        return _device->isPluggedIn;
    }

private:
    MemoryMidiSystem& _system;
    const std::shared_ptr<Device> _device;
};

class MemoryMidiSystem::Output final : public MidiOutput {
public:
    Output(MemoryMidiSystem& system, std::shared_ptr<Device> device) : _system(system), _device(std::move(device)) {
        const std::lock_guard guard(_system._lock);
        ++_device->openCount;
    }
    ~Output() override {
        const std::lock_guard guard(_system._lock);
        --_device->openCount;
    }

    bool isConnected() const override {
        const std::lock_guard guard(_system._lock);
        return _device->isPluggedIn;
    }

    int send(std::span<const uint8_t> message) override {
        constexpr int noSuchDevice = 19;
        const std::lock_guard guard(_system._lock);
        if (!_device->isPluggedIn)
            return noSuchDevice;
        if (_device->error == 0)
            _device->messages.push_back({{message.begin(), message.end()}, _system.now()});
        _system._hasMessages.notify_all();
        return _device->error;
    }

private:
    MemoryMidiSystem& _system;
    const std::shared_ptr<Device> _device;
};

MemoryMidiSystem::MemoryMidiSystem() = default;

MemoryMidiSystem::~MemoryMidiSystem() = default;

// -- Devices

void MemoryMidiSystem::plugIn(Devices& devices, const std::string& name) {
    {
        const std::lock_guard guard(_lock);
        devices.push_back(std::make_shared<Device>(Device{.name = name}));
    }
    devicesDidChange();
}

void MemoryMidiSystem::plugInInput(const std::string& name) { plugIn(_inputs, name); }

void MemoryMidiSystem::plugInOutput(const std::string& name) { plugIn(_outputs, name); }

void MemoryMidiSystem::unplug(const std::string& name) {
    {
        const std::lock_guard guard(_lock);
        for (Devices* devices : {&_inputs, &_outputs})
            if (const std::shared_ptr<Device> device = find(*devices, name)) {
                device->isPluggedIn = false;
                std::erase(*devices, device);
            }
    }
    devicesDidChange();
}

std::shared_ptr<MemoryMidiSystem::Device> MemoryMidiSystem::find(const Devices& devices, const std::string& name) {
    const auto found = std::ranges::find(devices, name, &Device::name);
    return found == devices.end() ? nullptr : *found;
}

std::vector<std::string> MemoryMidiSystem::names(const Devices& devices) const {
    const std::lock_guard guard(_lock);
    std::vector<std::string> names;
    for (const std::shared_ptr<Device>& device : devices)
        names.push_back(device->name);
    return names;
}

std::vector<std::string> MemoryMidiSystem::inputNames() { return names(_inputs); }

std::vector<std::string> MemoryMidiSystem::outputNames() { return names(_outputs); }

bool MemoryMidiSystem::isOpen(const std::string& name) const {
    const std::lock_guard guard(_lock);
    const auto isOpenIn = [&](const Devices& devices) {
        const std::shared_ptr<Device> device = find(devices, name);
        return device && device->openCount > 0;
    };
    return isOpenIn(_inputs) || isOpenIn(_outputs);
}

std::unique_ptr<MidiInput> MemoryMidiSystem::openInput(const std::string& name, MidiReceiver& receiver) {
    std::shared_ptr<Device> device;
    {
        const std::lock_guard guard(_lock);
        device = find(_inputs, name);
    }
    return device ? std::make_unique<Input>(*this, std::move(device), receiver) : nullptr;
}

std::unique_ptr<MidiOutput> MemoryMidiSystem::openOutput(const std::string& name) {
    std::shared_ptr<Device> device;
    {
        const std::lock_guard guard(_lock);
        device = find(_outputs, name);
    }
    return device ? std::make_unique<Output>(*this, std::move(device)) : nullptr;
}

// -- Messages

void MemoryMidiSystem::play(const std::string& input, const std::vector<uint8_t>& bytes) {
    const std::lock_guard receiving(_receiving);
    MidiReceiver* receiver = nullptr;
    {
        const std::lock_guard guard(_lock);
        if (const std::shared_ptr<Device> device = find(_inputs, input))
            receiver = device->receiver;
    }
    if (receiver)
        receiver->receiveBytes(bytes, now());
}

std::vector<MemoryMidiSystem::Message> MemoryMidiSystem::takeMessages(const std::string& output, size_t count) {
    std::unique_lock guard(_lock);
    const std::shared_ptr<Device> device = find(_outputs, output);
    if (!device)
        return {};
    _hasMessages.wait_for(guard, std::chrono::seconds(10), [&] { return device->messages.size() >= count; });
    return std::exchange(device->messages, {});
}

void MemoryMidiSystem::setError(const std::string& output, int error) {
    const std::lock_guard guard(_lock);
    if (const std::shared_ptr<Device> device = find(_outputs, output))
        device->error = error;
}

// -- Time

void MemoryMidiSystem::setTime(double time) {
    const std::lock_guard receiving(_receiving);
    std::vector<MidiReceiver*> receivers;
    {
        const std::lock_guard guard(_lock);
        _time = time;
        for (Event* event : _waiting)
            event->signal();
        for (const std::shared_ptr<Device>& input : _inputs)
            if (input->receiver)
                receivers.push_back(input->receiver);
    }
    for (MidiReceiver* receiver : receivers)
        receiver->timePasses(time);
}

void MemoryMidiSystem::wait(Event& event, double until) noexcept {
    {
        const std::lock_guard guard(_lock);
        if (_time >= until)
            return;
        _waiting.push_back(&event);
    }
    event.wait();
    const std::lock_guard guard(_lock);
    _waiting.erase(std::ranges::find(_waiting, &event));
}

} // namespace platform
