/*
 * Sends a single loud sample through a mono or a stereo reverb and examines the echo: when it
 * starts, how strong it is, how it spreads over the channels and whether it dies away. The dry
 * level is zero by default, so the echo comes without the sound itself. A reverb remembers what it
 * heard, so tests that use one twice reset or run it in between where the old tail would disturb.
 * The rest covers levels, texts of parameters and old archives.
 */
#include "Platform/FlushToZero.h"
#include "ZKAudio/ZKAudio.h"
#include "tests/ZKAudio/Processing/SampleProcessors.h"
#include "tests/ZKFoundation/Archives/SampleRecord.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

using Reverb = ZKSimpleReverb;

ZKRef<Reverb> newReverb(int32_t channelFormat) {
    ZKRef<Reverb> reverb = ZKNew<Reverb>();
    reverb->setInputChannelFormat(channelFormat);
    reverb->setOutputChannelFormat(channelFormat);
    reverb->setBufferSize(512);
    reverb->setSampleRate(44100);
    return reverb;
}

// What comes after a short sound of that level on the first channel, in buffers of that size.
std::vector<std::vector<float>> getEcho(Reverb* reverb, float level, size_t length, size_t bufferSize = 512) {
    const platform::FlushToZero mode; // as drivers have it
    const size_t channelCount = static_cast<size_t>(reverb->getInputChannelCount());
    std::vector<std::vector<float>> in(channelCount, std::vector<float>(length));
    // The output starts silent because a stereo reverb adds to what it finds there.
    std::vector<std::vector<float>> out = in;
    in[0][0] = level;
    for (size_t start = 0; start < length; start += bufferSize) {
        // With one channel, front and back are the same vector, so the same two pointers serve
        // mono and stereo.
        float* inBuffers[] = {in.front().data() + start, in.back().data() + start};
        float* outBuffers[] = {out.front().data() + start, out.back().data() + start};
        // The last buffer may be shorter: 5000 frames in buffers of 37 leave 5 at the end.
        reverb->process(inBuffers, outBuffers, static_cast<int32_t>(std::min(bufferSize, length - start)));
    }
    return out;
}

// The first frame that is not silent.
size_t getStart(const std::vector<float>& sound) {
    // Gives the length of the sound if all of it is silent.
    return static_cast<size_t>(std::find_if(sound.begin(), sound.end(), [](float sample) { return sample != 0; }) -
                               sound.begin());
}

class ZKSimpleReverbTest : public Test {
protected:
    // Declared first and so destroyed last, after the reverbs.
    ZKPoolScope pool;
    ZKRef<Reverb> mono = newReverb(ZKAudioMono);
    ZKRef<Reverb> stereo = newReverb(ZKAudioStereo);
};

TEST_F(ZKSimpleReverbTest, EchoesFirstAfterItsShortestDelay) {
    // 1200 frames hold just the first two echoes, at 1116 and 1188.
    const std::vector<float> echo = getEcho(mono, 1, 1200)[0];
    EXPECT_EQ(getStart(echo), 1116);
    EXPECT_FLOAT_EQ(echo[1116], 0.015f);
    EXPECT_FLOAT_EQ(echo[1188], 0.015f);
}

TEST_F(ZKSimpleReverbTest, SpreadsTheRoomAsWideAsAsked) {
    const auto wide = getEcho(stereo, 1, 1200);
    EXPECT_EQ(getStart(wide[0]), 1116);
    // The right channel's shortest delay is 23 frames longer than the left one's, which makes the
    // room sound wide.
    EXPECT_EQ(getStart(wide[1]), 1139);
    stereo->reset();
    stereo->setParameterValue(0, Reverb::Width);
    const auto narrow = getEcho(stereo, 1, 1200);
    // With no width both channels get the same mixture, in which the left echo of 0.015 counts
    // half.
    EXPECT_FLOAT_EQ(narrow[0][1116], 0.0075f);
    EXPECT_EQ(narrow[0], narrow[1]);
}

TEST_F(ZKSimpleReverbTest, AddsToStereoSoundAndReplacesMonoSound) {
    float left[] = {0.5f}, right[] = {0.25f};
    float* buffers[] = {left, right};
    stereo->process(buffers, buffers, 1);
    EXPECT_EQ(left[0], 0.5f);
    stereo->setParameterValue(0.25f, Reverb::DryLevel);
    stereo->process(buffers, buffers, 1);
    EXPECT_EQ(left[0], 0.75f);
    EXPECT_EQ(right[0], 0.375f);
    mono->setParameterValue(0.25f, Reverb::DryLevel);
    mono->process(buffers, buffers, 1);
    EXPECT_EQ(left[0], 0.375f);
    mono->setParameterValue(0, Reverb::Gain);
    mono->setParameterValue(0, Reverb::DryLevel);
    // With gain and dry level both zero, the mono reverb leaves the buffer as it is instead of
    // silencing it.
    mono->process(buffers, buffers, 1);
    EXPECT_EQ(left[0], 0.375f);
}

TEST_F(ZKSimpleReverbTest, LeavesTheSoundOfItsSourceInTheOutput) {
    const ZKRef<SampleProcessor> source = SampleProcessor::newWithFormats(ZKAudioStereo, ZKAudioStereo);
    source->setParameterValue(0.5f, 0);
    stereo->setSourceProcessor(source);
    stereo->run();
    float left[4], right[4];
    float* out[] = {left, right};
    // Four frames are too few for an echo, so the 0.5 can come only from the source.
    stereo->renderOutput(out, 4);
    EXPECT_THAT(left, Each(0.5f));
    stereo->stop();
}

TEST_F(ZKSimpleReverbTest, LimitsWhatItHears) {
    // Input is held between -3 and 3, while tiny levels and NaN count as silence.
    const std::pair<float, float> cases[] = {{5, 3}, {-100, -3}, {0.000009f, 0}, {NAN, 0}};
    for (const auto& [level, heard] : cases) {
        // 1117 frames are just enough to reach the first echo at index 1116.
        EXPECT_FLOAT_EQ(getEcho(mono, level, 1117)[0][1116], 0.015f * heard);
        mono->reset();
    }
}

TEST_F(ZKSimpleReverbTest, SoundsTheSameInBuffersOfEverySizeAndAfterAReset) {
    const auto expected = getEcho(stereo, 1, 5000);
    stereo->reset();
    EXPECT_EQ(getEcho(stereo, 1, 5000, 37), expected);
    // No reset comes before this, so run() itself must clear the tail of the previous pass.
    stereo->run();
    EXPECT_EQ(getEcho(stereo, 1, 5000, 1), expected);
    stereo->stop();
}

TEST_F(ZKSimpleReverbTest, FadesToSilence) {
    // Even the smallest room echoes for more than 100000 frames, but the end must be exactly zero
    // and not merely quiet.
    mono->setParameterValue(0, Reverb::RoomSize);
    const std::vector<float> echo = getEcho(mono, 1, 500000)[0];
    EXPECT_NE(echo[100000], 0);
    EXPECT_THAT(std::vector(echo.end() - 2000, echo.end()), Each(0));
}

TEST_F(ZKSimpleReverbTest, FadesAlsoInARoomBeyondAllMeasure) {
    // Values this far out must not let the feedback grow: after 200000 frames the echo has to be
    // weaker than its first return of 0.015.
    mono->setParameterValue(100, Reverb::RoomSize);
    mono->setParameterValue(100, Reverb::Damping);
    const std::vector<float> echo = getEcho(mono, 1, 200000)[0];
    EXPECT_LT(*std::max_element(echo.end() - 2000, echo.end()), 0.015f);
}

TEST_F(ZKSimpleReverbTest, TellsWhatItsParametersMean) {
    std::string table;
    // Goes one past the last parameter on purpose. That index yields the plain name and empty
    // texts.
    for (int32_t index = 0; index <= Reverb::ParameterCount; ++index)
        table += ZKString::createWithFormat("%@: %@ %@, ", mono->getParameterName(index),
                                            mono->getParameterCurrentValueText(index), mono->getParameterUnit(index))
                     ->getCString();
    EXPECT_EQ(table, "Room Size: 0.840000 , Gain: 100 % gain, Damping: 50 %, Wet level: 0.0 dB, "
                     "Dry level: -inf dB, Width: 100 %, Parameter:  , ");
    // The decibels are 20 * log10(2 * value), so 0.25 gives -6.0. 0.499 comes out slightly below
    // zero and must still read 0.0 without a minus sign.
    const std::pair<float, const char*> levels[] = {{1, "6.0"}, {0.499f, "0.0"}, {0.25f, "-6.0"}, {0.0005f, "-60.0"}};
    for (const auto& [value, text] : levels)
        EXPECT_STREQ(mono->getParameterValueText(Reverb::DryLevel, value)->getCString(), text);
    // 0.29f lies just under 0.29, so cutting off the fraction could show 28.
    EXPECT_STREQ(mono->getParameterValueText(Reverb::Gain, 0.29f)->getCString(), "29 %");
}

TEST_F(ZKSimpleReverbTest, ReadsWhatOlderVersionsHaveWritten) {
    const auto decode = [](const char* archive) {
        return ZKCast<Reverb>(ZKNew<ZKUnarchiver>()->getRootObjectForData(dataOf(items(archive))));
    };
    // They wrote the first parameter alone.
    Reverb* reverb = decode("i1 i2 i1 i3 *ZKAudioProcessor i2 i1 *ZKSimpleReverb i1 i2 i0 i0 cY i1 f0.25 i1");
    ASSERT_TRUE(reverb);
    EXPECT_EQ(reverb->getParameterValue(Reverb::RoomSize), 0.25f);
    // A parameter that the archive lacks keeps its default.
    EXPECT_EQ(reverb->getParameterValue(Reverb::Width), 1);
    // Those of the first mixers begin anew.
    reverb = decode("i1 i2 i1 i3 *ZKAudioMixer i2 i1 *ZKSimpleReverb i1 i2 i0 i0 cY i1 f0.25 i1");
    ASSERT_TRUE(reverb);
    // The archive again holds 0.25, but under this older base class the value is not taken over.
    EXPECT_EQ(reverb->getParameterValue(Reverb::RoomSize), 0.5f);
}

} // namespace
