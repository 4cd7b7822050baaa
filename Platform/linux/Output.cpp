/*
 * Fills gaps among the three standard streams with /dev/null, writes text to standard output at
 * once, and can turn that output over to standard errors.
 */
#include "Platform/Output.h"

#include "Platform/linux/BrokenPipeSignalBlock.h"
#include "Platform/linux/System.h"

#include <cstdio>
#include <fcntl.h>
#include <unistd.h>

namespace platform {

void provideStandardStreams() noexcept {
    int stream = STDIN_FILENO;
    do
        stream = open("/dev/null", O_RDWR); // takes the lowest number that is free
    while (stream >= STDIN_FILENO && stream <= STDERR_FILENO);
    if (stream > STDERR_FILENO)
        close(stream);
}

void print(std::string_view text) noexcept {
    const BrokenPipeSignalBlock block;
    std::fwrite(text.data(), 1, text.size(), stdout);
    std::fflush(stdout);
}

bool sendOutputToErrors() noexcept {
    // Text still in the buffer belongs to the old target, so it must leave before the descriptor
    // changes.
    std::fflush(stdout);
    return dup2(STDERR_FILENO, STDOUT_FILENO) >= 0 || fail();
}

} // namespace platform
