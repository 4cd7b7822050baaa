#include "Platform/Output.h"

#include "Platform/linux/System.h"

#include <cstdio>
#include <unistd.h>

namespace platform {

bool sendOutputToErrors() noexcept {
    std::fflush(stdout);
    return dup2(STDERR_FILENO, STDOUT_FILENO) >= 0 || fail();
}

} // namespace platform
