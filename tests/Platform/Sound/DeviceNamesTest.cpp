/*
 * Asks one DeviceNames object four times in a row, so that each answer depends on the devices it
 * was shown before, and compares the names joined into one text.
 */
#include "Platform/Sound/linux/DeviceNames.h"

#include <gtest/gtest.h>

namespace platform {
namespace {

TEST(DeviceNames, LeaveADeviceItsNameWhileItsTwinIsAway) {
    DeviceNames deviceNames;
    const auto look = [&](const std::vector<DeviceNames::Device>& devices) {
        std::string names;
        for (const std::string& name : deviceNames.find(devices))
            names += name + "; ";
        return names;
    };
    const DeviceNames::Device first{"Desk", "20:0"};
    const DeviceNames::Device second{"Desk", "24:0"};
    const DeviceNames::Device secondByTitle{"Desk 2", "24:1"};
    EXPECT_EQ(look({first, second, secondByTitle}), "Desk; Desk 2; Desk 2 2; ");
    EXPECT_EQ(look({second, secondByTitle}), "Desk 2; Desk 2 2; ");
    // The device at "28:0" gets the plain name that has become free, while "24:0" stays "Desk 2"
    // from the first call on.
    EXPECT_EQ(look({second, secondByTitle, {"Desk", "28:0"}}), "Desk 2; Desk 2 2; Desk; ");
    EXPECT_EQ(look({{"Keys", "24:0"}}), "Keys; ") << "which has got the other's place";
}

} // namespace
} // namespace platform
