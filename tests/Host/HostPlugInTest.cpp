#include "Host/HostPlugIn.h"

#include "Host/HostException.h"
#include "Host/HostInstance.h"

#include <gtest/gtest.h>

namespace {

TEST(HostPlugIn, CanBeLoadedAgain) {
    for (int32_t round = 0; round < 3; ++round) {
        const HostPlugIn plugIn(PLUG_IN);
        HostInstance instance(*plugIn.findType(2), 48000);
        std::vector<float> left(5000, 1), right(5000, 1);
        float* const channels[] = {left.data(), right.data()};
        const PlugInMidiPacket noteOn{0, 3, {0x90, 60, 127}};
        instance.play({&noteOn, 1}, channels, 5000);
        EXPECT_EQ(left, std::vector<float>(5000));
        instance.getProcess().idle();
        EXPECT_GT(instance.getState().size(), 100);
    }
    EXPECT_THROW(HostPlugIn("/nowhere.so"), HostException);
}

} // namespace
