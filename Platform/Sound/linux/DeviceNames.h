#pragma once

#include <mutex>
#include <string>
#include <vector>

namespace platform {

/// What devices are called in songs and settings. Two of one kind have the same title, and programs may call their
/// ports as they like: one that comes later gets a number. Whichever was there before keeps its name, as somebody may
/// play on it while another is pulled out.
class DeviceNames {
public:
    struct Device {
        std::string title;
        std::string address;
    };

    /// The names of those that are there now, in the same order.
    std::vector<std::string> find(const std::vector<Device>& devices);
    /// The same for devices that have their titles for names so far.
    template <class NamedByTitle, class GetAddress>
    void giveTo(std::vector<NamedByTitle>& devices, GetAddress getAddress) {
        std::vector<Device> present;
        for (const NamedByTitle& device : devices)
            present.push_back({device.name, getAddress(device)});
        const std::vector<std::string> names = find(present);
        for (size_t index = 0; index < devices.size(); ++index)
            devices[index].name = names[index];
    }

private:
    struct NamedDevice : Device {
        std::string name;
    };

    std::mutex _finding;
    std::vector<NamedDevice> _present; ///< at the last look
};

} // namespace platform
