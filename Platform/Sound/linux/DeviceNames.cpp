#include "Platform/Sound/linux/DeviceNames.h"

#include <algorithm>
#include <utility>

namespace platform {

std::vector<std::string> DeviceNames::find(const std::vector<Device>& devices) {
    const std::lock_guard finding(_finding);
    const std::vector<NamedDevice> former = std::exchange(_present, {});
    for (const Device& device : devices) {
        const auto known = std::ranges::find_if(former, [&](const NamedDevice& other) {
            return other.title == device.title && other.address == device.address;
        });
        _present.push_back({device, known == former.end() ? std::string() : known->name});
    }

    std::vector<std::string> names;
    for (NamedDevice& device : _present) {
        std::string name = device.name.empty() ? device.title : device.name;
        for (int number = 2; device.name.empty() && std::ranges::count(_present, name, &NamedDevice::name) > 0;
             ++number)
            name = device.title + ' ' + std::to_string(number);
        device.name = name;
        names.push_back(name);
    }
    return names;
}

} // namespace platform
