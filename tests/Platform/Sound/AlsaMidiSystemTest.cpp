#include "Platform/Sound/linux/AlsaMidiSystem.h"

#include <gtest/gtest.h>

#include <utility>

namespace platform {
namespace {

TEST(AlsaMidiSystem, KnowsAProgramAgainThatWasStartedAnew) {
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

TEST(AlsaMidiSystem, LeavesADeviceItsNameWhileItsTwinIsAway) {
    std::vector<AlsaMidiDevice> present;
    const auto look = [&](std::initializer_list<AlsaMidiDevice> devices) {
        std::vector<AlsaMidiDevice> found = devices;
        nameMidiDevices(found, std::exchange(present, {}));
        present = found;
        std::string names;
        for (const AlsaMidiDevice& device : found)
            names += device.name + "; ";
        return names;
    };
    const AlsaMidiDevice first{"Desk", {20, 0}, ""};
    const AlsaMidiDevice second{"Desk", {24, 0}, ""};
    const AlsaMidiDevice secondByTitle{"Desk 2", {24, 1}, ""};
    EXPECT_EQ(look({first, second, secondByTitle}), "Desk; Desk 2; Desk 2 2; ");
    EXPECT_EQ(look({second, secondByTitle}), "Desk 2; Desk 2 2; ");
    EXPECT_EQ(look({second, secondByTitle, {"Desk", {28, 0}, ""}}), "Desk 2; Desk 2 2; Desk; ");
    EXPECT_EQ(look({{"Keys", {24, 0}, ""}}), "Keys; ") << "which has got the other's place";
}

} // namespace
} // namespace platform
