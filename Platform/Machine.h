#pragma once

#include <cstdint>
#include <string>

// What this machine is, in words for a report. A text is empty when the machine does not say.
namespace platform {

/// With the version of its kernel.
std::string operatingSystemName();
std::string computerName();
std::string processorName();
/// In bytes.
uint64_t physicalMemorySize();

} // namespace platform
