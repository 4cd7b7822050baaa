#pragma once

#include "Platform/Processes.h"

#include <string>

/// The file of a little library, which lies beside the tests.
inline std::string findTestLibrary(const std::string& name) {
    const std::string program = platform::modulePath();
    return program.substr(0, program.rfind('/')) + "/ZKAudio/libraries/" + name + ".so";
}
