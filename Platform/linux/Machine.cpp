/*
 * Describes the computer and its system from uname, sysinfo and text files; what can't be read
 * gives an empty text or 0.
 */
#include "Platform/Machine.h"

#include <sys/sysinfo.h>
#include <sys/utsname.h>

#include <fstream>

namespace platform {

namespace {

// Of a file with lines such as "name : value" or name="value".
std::string readEntry(const char* file, std::string_view name) {
    std::ifstream stream(file);
    for (std::string line; std::getline(stream, line);) {
        if (!line.starts_with(name))
            continue;
        // PRETTY_NAME="Some System" gives Some System: separators and quotes are skipped in front,
        // blanks and quotes behind. The first line that starts with the name counts, so of many
        // processors the first is told.
        const size_t start = line.find_first_not_of(" \t:=\"", name.size());
        const size_t end = line.find_last_not_of(" \t\"");
        return start == std::string::npos || end < start ? std::string() : line.substr(start, end + 1 - start);
    }
    return {};
}

utsname getNames() {
    // Zeroed, so that the texts are empty if uname fails.
    utsname names{};
    uname(&names);
    return names;
}

} // namespace

std::string operatingSystemName() {
    const utsname names = getNames();
    const std::string kernel = std::string(names.sysname) + " " + names.release;
    const std::string name = readEntry("/etc/os-release", "PRETTY_NAME");
    return name.empty() ? kernel : name + ", " + kernel;
}

std::string computerName() { return getNames().nodename; }
std::string processorName() { return readEntry("/proc/cpuinfo", "model name"); }

uint64_t physicalMemorySize() {
    struct sysinfo info {};
    // The size is counted in units of mem_unit bytes and widened to 64 bits before it is
    // multiplied.
    return sysinfo(&info) == 0 ? uint64_t(info.totalram) * info.mem_unit : 0;
}

} // namespace platform
