/*
 * Checks that nameMidiDevice joins the names of client and port without the process id, so that a
 * restarted program keeps its name.
 */
#include "Platform/Sound/linux/AlsaMidiSystem.h"

#include <gtest/gtest.h>

namespace platform {
namespace {

TEST(AlsaMidiSystem, KnowsAProgramAgainThatWasStartedAnew) {
    // Only the whole id in closed brackets is cut: 47110 stays for process 4711. A port that
    // begins with its client's name does not get it twice.
    const struct {
        const char* client;
        const char* port;
        int process;
        const char* name;
    } devices[] = {
        {"Synth (4711)", "Input (4711:0)", 4711, "Synth Input"},
        {"Synth (4711)", "Synth (4711) Input", 4711, "Synth Input"},
        {"Synth (47110)", "Input (2)", 4711, "Synth (47110) Input (2)"},
        {"Keys", "Keys MIDI 1", -1, "Keys MIDI 1"},
        {"Synth (4711", "Input", 4711, "Synth (4711 Input"},
    };
    for (const auto& [client, port, process, name] : devices)
        EXPECT_EQ(nameMidiDevice(client, port, process), name);
}

} // namespace
} // namespace platform
