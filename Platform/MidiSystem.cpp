/*
 * Chooses the MIDI system that callers get and passes on word of changed devices. The choice and
 * the watcher are atomic pointers shared by all threads; install and setMachineSystem store first
 * and notify second, so a watcher that calls current() finds the new system.
 */
#include "Platform/MidiSystem.h"

#include <algorithm>
#include <cmath>

namespace platform {

namespace {

class NoDevices final : public MidiSystem {
public:
    std::vector<std::string> inputNames() override { return {}; }
    std::vector<std::string> outputNames() override { return {}; }
    std::unique_ptr<MidiInput> openInput(const std::string&, MidiReceiver&) override { return nullptr; }
    std::unique_ptr<MidiOutput> openOutput(const std::string&) override { return nullptr; }
    std::string errorText(int) override { return {}; }
};

constinit std::atomic<MidiSystem*> installedSystem = nullptr;
constinit std::atomic<MidiSystem*> machineSystem = nullptr;
constinit std::atomic<void (*)()> deviceWatcher = nullptr;

} // namespace

MidiSystem& MidiSystem::current() {
    // Lets current() return a reference in every case: with nothing set, callers see empty lists
    // and null ports.
    static NoDevices none;
    // An installed system wins over the machine's; install(nullptr) brings the machine's back.
    for (MidiSystem* system : {installedSystem.load(), machineSystem.load()})
        if (system)
            return *system;
    return none;
}

void MidiSystem::install(MidiSystem* system) {
    installedSystem = system;
    devicesDidChange();
}

void MidiSystem::setMachineSystem(MidiSystem* system) {
    machineSystem = system;
    devicesDidChange();
}

void MidiSystem::setDeviceWatcher(void (*watcher)()) noexcept { deviceWatcher = watcher; }

void MidiSystem::devicesDidChange() noexcept {
    // Loaded once, so that the pointer tested is the one called.
    if (const auto watcher = deviceWatcher.load())
        watcher();
}

void MidiSystem::wait(Event& event, double until) noexcept {
    constexpr double longest = 1e6;
    const double seconds = until - now();
    // Rounded up so as not to wake early: 0.0123 s becomes 13 ms, and a moment already past
    // becomes 0. From 1e6 seconds on, infinity included, it waits forever, which keeps llround
    // within its range.
    event.wait(seconds < longest ? Milliseconds(std::max<int64_t>(0, std::llround(std::ceil(seconds * 1000))))
                                 : forever);
}

} // namespace platform
