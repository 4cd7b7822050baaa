/*
 * Checks the conversion of samples between formats, the facts told about each format, and the
 * helpers for clipping, channels and fader levels. ZKAudioConvertSampleFormat takes a buffer, its
 * format, its channel count and a channel, first for the source and then for the destination, and
 * last the number of frames. The helpers read and write call it for one sample with 32 bit floats
 * on the other side. The expected bytes of formats without a named byte order are those of a
 * little-endian machine.
 */
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gmock/gmock.h>

#include <bit>
#include <cmath>
#include <limits>

using namespace testing;

namespace {

constexpr float nan = std::numeric_limits<float>::quiet_NaN();
constexpr float infinity = std::numeric_limits<float>::infinity();

using Bytes = std::vector<uint8_t>;

// Takes the bytes by value because a conversion may change its input. The 99 remains if nothing is
// converted, which tells that case from a sample of 0.
float read(Bytes bytes, int32_t format) {
    float sample = 99;
    ZKAudioConvertSampleFormat(bytes.data(), format, 1, 0, &sample, ZKAudioFloat32, 1, 0, 1);
    return sample;
}

// The bytes start as zeros, so a format that is not converted yields zeros in its own size.
Bytes write(float sample, int32_t format) {
    Bytes bytes(static_cast<size_t>(ZKAudioGetBytesPerSample(format)));
    ZKAudioConvertSampleFormat(&sample, ZKAudioFloat32, 1, 0, bytes.data(), format, 1, 0, 1);
    return bytes;
}

TEST(ZKAudioSampleFormat, ReadsAndWritesEachKind) {
    struct Case {
        int32_t format;
        Bytes bytes;
        float sample;
    };
    // Each value has an exact float, so it can be compared without tolerance in both directions.
    // For 16 bits, 0x4000 is 16384, and 16384 / 32768 is 0.5. The float cases lie above 1 and must
    // pass without being limited.
    const Case cases[] = {
        {ZKAudioInt16BigEndian, {0x40, 0x00}, 0.5f},
        {ZKAudioInt16LittleEndian, {0x00, 0x40}, 0.5f},
        {ZKAudioInt16, {0x00, 0x80}, -1},
        {ZKAudioInt24BigEndian, {0x40, 0x00, 0x01}, 0.5f + 0x1p-23f},
        {ZKAudioInt24LittleEndian, {0x01, 0x00, 0x40}, 0.5f + 0x1p-23f},
        {ZKAudioInt24, {0xFF, 0xFF, 0xFF}, -0x1p-23f},
        {ZKAudioInt32BigEndian, {0xC0, 0, 0, 0}, -0.5f},
        {ZKAudioInt32LittleEndian, {0, 0, 0, 0xC0}, -0.5f},
        {ZKAudioInt32, {0, 0, 0, 0x80}, -1},
        {ZKAudioFloat32BigEndian, {0x40, 0x49, 0x0F, 0xDB}, 3.14159274f},
        {ZKAudioFloat32LittleEndian, {0xDB, 0x0F, 0x49, 0x40}, 3.14159274f},
        {ZKAudioInt8, {0}, 0},
        {ZKAudioUInt8, {0}, -1},
        {ZKAudioUInt8, {255}, 1},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.format);
        EXPECT_EQ(read(each.bytes, each.format), each.sample);
        EXPECT_EQ(write(each.sample, each.format), each.bytes);
    }
    // These two do not read what they write.
    EXPECT_EQ(read({0xC0}, ZKAudioInt8), -0.5f);
    // 0xC0 is -64, and -64 / 128 is -0.5; written again, -0.5 becomes 0xC1, which is -63.
    EXPECT_EQ(write(-0.5f, ZKAudioInt8), Bytes{0xC1});
    // With 0 read as -1 and 255 as 1, the middle would be 127.5, so no byte means exactly 0.
    EXPECT_EQ(write(0, ZKAudioUInt8), Bytes{127});
}

TEST(ZKAudioSampleFormat, LimitsWhatDoesNotFit) {
    struct Case {
        int32_t format;
        Bytes highest, lowest, silence;
    };
    const Case cases[] = {
        {ZKAudioInt8, {0x7F}, {0x80}, {0}},
        {ZKAudioUInt8, {0xFF}, {0}, {127}},
        {ZKAudioInt16, {0xFF, 0x7F}, {0x00, 0x80}, {0, 0}},
        {ZKAudioInt24, {0xFF, 0xFF, 0x7F}, {0, 0, 0x80}, {0, 0, 0}},
        {ZKAudioInt32, {0xFF, 0xFF, 0xFF, 0x7F}, {0, 0, 0, 0x80}, {0, 0, 0, 0}},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.format);
        // Converting a float that does not fit an integer is undefined in C++, so the limits must
        // be applied before the conversion. Infinity has to end at the same bytes as 1.01.
        for (const float high : {1.01f, 1e9f, infinity}) {
            EXPECT_EQ(write(high, each.format), each.highest);
            EXPECT_EQ(write(-high, each.format), each.lowest);
        }
        // Not a number is in no range at all and becomes silence, which is 127 for unsigned bytes
        // and 0 elsewhere.
        EXPECT_EQ(write(nan, each.format), each.silence);
    }
}

TEST(ZKAudioSampleFormat, ConvertsOneChannelOfManyAndTouchesNoOther) {
    // More than the converter takes at a time.
    constexpr int32_t frames = 3000;
    for (const int32_t channelCount : {1, 2, 3}) {
        std::vector<int16_t> interleaved(static_cast<size_t>(frames * channelCount));
        // With two or three channels the products pass 32767 and wrap to negative values, so both
        // signs occur. A float holds each 16 bit value exactly, so the way there and back loses
        // nothing.
        for (size_t i = 0; i < interleaved.size(); ++i)
            interleaved[i] = static_cast<int16_t>(i * 7);
        std::vector<int16_t> copy(interleaved.size());
        for (int32_t channel = 0; channel < channelCount; ++channel) {
            std::vector<float> samples(frames);
            ZKAudioConvertSampleFormat(interleaved.data(), ZKAudioInt16, channelCount, channel, samples.data(),
                                       ZKAudioFloat32, 1, 0, frames);
            ZKAudioConvertSampleFormat(samples.data(), ZKAudioFloat32, 1, 0, copy.data(), ZKAudioInt16LittleEndian,
                                       channelCount, channel, frames);
        }
        // Each channel is read and written on its own. If writing one spoiled a channel done
        // before it, or mixed up the two, the arrays would differ.
        EXPECT_EQ(copy, interleaved);
    }
}

TEST(ZKAudioSampleFormat, LeavesBigEndianInputInTheMachinesOrder) {
    uint16_t samples[] = {0x0102, 0x0304, 0x0506};
    uint16_t copy[3] = {};
    // Converts channel 0 of two, which is elements 0 and 2. The converter swaps these bytes in the
    // source itself, so the source must be writable, and converting it a second time would give
    // other samples. Element 1 belongs to the other channel and stays as it was in both arrays.
    ZKAudioConvertSampleFormat(samples, ZKAudioInt16BigEndian, 2, 0, copy, ZKAudioInt16BigEndian, 2, 0, 2);
    EXPECT_THAT(samples, ElementsAre(0x0201, 0x0304, 0x0605));
    EXPECT_THAT(copy, ElementsAre(0x0102, 0, 0x0506));
}

TEST(ZKAudioSampleFormat, ConvertsNothingFromOrToCompressedFormats) {
    // Eight bytes are enough for a 64 bit sample, so reading stops at the format and not at a lack
    // of data.
    EXPECT_EQ(read({1, 2, 3, 4, 5, 6, 7, 8}, ZKAudioULaw), 99);
    EXPECT_EQ(read({1, 2, 3, 4, 5, 6, 7, 8}, ZKAudioFloat64BigEndian), 99);
    EXPECT_EQ(write(0.5f, ZKAudioFloat64LittleEndian), Bytes(8));
}

TEST(ZKAudioSampleFormat, KnowsEachFormat) {
    ZKPoolScope pool;
    struct Case {
        int32_t format, bytes, bits, canonical;
        float greatest;
        const char* name;
    };
    constexpr float greatestFloat = std::numeric_limits<float>::max();
    // Bits and bytes are told apart: format 25 has 18 bits in 4 bytes. Where there is no canonical
    // format the answer is 9999, which is itself an unknown format. The greatest values are
    // compared exactly, so their cut decimals matter: 127 / 128 is 0.9921875, but 0.992187f is
    // expected.
    const Case cases[] = {
        {0, 2, 16, 64, 0.999969f, "16 bit linear PCM"},
        {17, 3, 24, 65, 0.999999f, "24 bit linear PCM"},
        {18, 4, 32, 66, 0.999999f, "32 bit linear PCM"},
        {19, 4, 32, 68, greatestFloat, "32 bit floating PCM"},
        {20, 8, 64, 9999, greatestFloat, "Unknown sample format"},
        {8, 4, 16, 9999, 0.999969f, "Unknown sample format"},
        {25, 4, 18, 9999, 1, "Unknown sample format"},
        {11, 4, 24, 9999, 0.999999f, "Unknown sample format"},
        {40, 4, 32, 9999, 0.999999f, "Unknown sample format"},
        {67, 1, 8, 67, 0.992187f, "8 bit linear PCM"},
        {69, 1, 8, 67, 0.992187f, "8 bit linear PCM"},
        {70, 0, 0, 9999, 1, "ULaw"},
        {73, 0, 0, 9999, 1, "Microsoft ADPCM"},
        {9999, 0, 0, 9999, 1, "Unknown sample format"},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.format);
        EXPECT_EQ(ZKAudioGetBytesPerSample(each.format), each.bytes);
        EXPECT_EQ(ZKAudioGetBitsPerSample(each.format), each.bits);
        EXPECT_EQ(ZKAudioGetCanonicalSampleFormat(each.format), each.canonical);
        EXPECT_EQ(ZKAudioGetMaxSampleValue(each.format), each.greatest);
        EXPECT_STREQ(ZKAudioGetSampleFormatName(each.format)->getCString(), each.name);
    }
    EXPECT_STREQ(ZKAudioGetChannelFormatName(ZKAudioBus | 4)->getCString(), "Bus (4 channels)");
    EXPECT_STREQ(ZKAudioGetChannelFormatName(ZKAudioQuad)->getCString(), "Unknown channel format");
}

TEST(ZKAudioSampleFormat, ClipsBothWays) {
    float samples[] = {2, -2, 0.25f, -0.25f};
    // A 0 as the third argument leaves the samples alone, even those beyond the limit.
    ZKAudioClipSamples(samples, 4, 0, 0.5f);
    EXPECT_THAT(samples, ElementsAre(2, -2, 0.25f, -0.25f));
    ZKAudioClipSamples(samples, 4, 1, 0.5f);
    EXPECT_THAT(samples, ElementsAre(0.5f, -0.5f, 0.25f, -0.25f));
}

TEST(ZKAudioChannels, SpreadAndMix) {
    const ZKAudioChannels mono = ZKAudioMakeChannels(2, ZKAudioMono);
    const ZKAudioChannels stereo = ZKAudioMakeChannels(2, ZKAudioStereo);
    // The other samples are not set here; the 0 expected in the second frame relies on
    // ZKAudioMakeChannels clearing them.
    mono[0][0] = 1;
    ZKAudioCopyChannels(mono.get(), ZKAudioMono, stereo.get(), ZKAudioStereo, 2);
    // Source and destination are the same here, which doubles the 1 that was copied into both
    // channels.
    ZKAudioAddChannels(stereo.get(), stereo.get(), ZKAudioFloat32, 2, ZKAudioStereo);
    for (int32_t channel = 0; channel < 2; ++channel)
        EXPECT_THAT(std::vector<float>(stereo[channel], stereo[channel] + 2), ElementsAre(2, 0));
    ZKPoolScope pool;
    // There is no channel to copy from, so this throws instead of leaving the destination
    // unfilled.
    EXPECT_THROW(ZKAudioCopyChannels(mono.get(), ZKAudioNoChannels, stereo.get(), ZKAudioStereo, 2), ZKException*);
}

TEST(ZKAudioLevels, MoveFadersThereAndBack) {
    EXPECT_EQ(ZKAudioFaderPositionToGain(0), 0);
    EXPECT_EQ(ZKAudioFaderPositionToGain(1), 1);
    // In this stretch the fader moves 30 decibels for a full length: (0.15 - 1) * 30 is -25.5
    // decibels, or a gain of 10 to the power of -25.5 / 20. Likewise 0.5 gives -15.
    EXPECT_FLOAT_EQ(ZKAudioFaderPositionToGain(0.15f), std::pow(10.0f, -1.275f));
    EXPECT_FLOAT_EQ(ZKAudioGainToDecibels(ZKAudioFaderPositionToGain(0.5f)), -15);
    EXPECT_EQ(ZKAudioGainToDecibels(0), -infinity);
    // Goes past 1, where the gain exceeds 1, and starts at 0, where the gain has no finite
    // decibels but must still lead back to 0.
    for (float position = 0; position < 1.3f; position += 0.01f)
        EXPECT_NEAR(ZKAudioGainToFaderPosition(ZKAudioFaderPositionToGain(position)), position, 1e-6f);
}

} // namespace
