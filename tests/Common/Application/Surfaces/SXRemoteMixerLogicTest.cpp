/*
 * Checks how the surface answers system exclusive messages: a question is answered with figures
 * made from its own bytes, a confirmation brings the whole picture, and what has another length,
 * command or device number gets no answer.
 */
#include "Common/Application/Surfaces/SXRemoteMixerLogic.h"
#include "SampleSurface.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SXRemoteMixerLogicTest : public Test, protected SampleSurface<SXRemoteMixerLogic> {};

TEST_F(SXRemoteMixerLogicTest, GivesTheRightAnswerToTheSurfacesQuestion) {
    EXPECT_THAT(start(), StartsWith("f0 00 00 66 10 00 f7\n"));
    // The seven bytes after 01 come back unchanged. The four after them decide the last four of
    // the answer, here 01 02 03 04 gives 05 05 7b 2f, and each stays below 80 as a data byte must.
    EXPECT_EQ(send({0xF0, 0x00, 0x00, 0x66, 0x10, 0x01, 'A', 'B', 'C', '1', '2', '3', '4', 1, 2, 3, 4, 0xF7}),
              "f0 00 00 66 10 02 41 42 43 31 32 33 34 05 05 7b 2f f7");
    EXPECT_EQ(send({0xF0, 0x00, 0x00, 0x66, 0x10, 0x01, 0, 0, 0, 0, 0, 0, 0, 0x7F, 0, 0x55, 0x2A, 0xF7}),
              "f0 00 00 66 10 02 00 00 00 00 00 00 00 5f 2c 29 7b f7");
    const std::string picture = send({0xF0, 0x00, 0x00, 0x66, 0x10, 0x03, 'A', 'B', 'C', '1', '2', '3', '4', 0xF7});
    EXPECT_THAT(picture, HasSubstr("f0 00 00 66 10 12 00 20 20 54 31")) << "the first track's name";
}

TEST_F(SXRemoteMixerLogicTest, IgnoresOtherMessages) {
    start();
    // In turn: three figures instead of four, a serial number that is too short, an unknown
    // command, another device number, and the general reply to an identity request.
    const std::vector<uint8_t> inputs[] = {
        {0xF0, 0x00, 0x00, 0x66, 0x10, 0x01, 0, 0, 0, 0, 0, 0, 0, 1, 2, 3, 0xF7},
        {0xF0, 0x00, 0x00, 0x66, 0x10, 0x03, 0, 0xF7},
        {0xF0, 0x00, 0x00, 0x66, 0x10, 0x04, 0, 0, 0, 0, 0, 0, 0, 0xF7},
        {0xF0, 0x00, 0x00, 0x66, 0x14, 0x03, 0, 0, 0, 0, 0, 0, 0, 0xF7},
        {0xF0, 0x7E, 0x00, 0x06, 0x02, 0x00, 0x00, 0x66, 0xF7},
    };
    for (const std::vector<uint8_t>& input : inputs)
        EXPECT_EQ(send(input), "") << describe(input);
}

} // namespace
