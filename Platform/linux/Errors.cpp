/*
 * Remembers the last error number for each thread separately, so a failing function can return
 * fail(error) and its caller can then ask lastError().
 */
#include "Platform/Errors.h"

#include "Platform/linux/System.h"

#include <system_error>

namespace platform {

namespace {
thread_local int lastErrorOfThread = 0;
}

int lastError() noexcept { return lastErrorOfThread; }

std::string errorText(int error) { return std::generic_category().message(error); }

bool fail(int error) noexcept {
    lastErrorOfThread = error;
    return false;
}

} // namespace platform
