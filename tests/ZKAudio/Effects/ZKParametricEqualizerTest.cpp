/*
 * Sends impulses, sine tones and short fixed sounds through mono equalizers in place and compares
 * the result with known samples, with the gain in decibels or with a second equalizer. The helpers
 * at the top agree on 44100 Hz, so a tone's frequency and the filter's refer to the same rate.
 * Much of it is about the filter's memory: it must carry over from buffer to buffer, outlast a
 * time at 0 dB, vanish on reset and recover from NaN. The last tests look at parameters as
 * numbers, texts and undoable edits.
 */
#include "Platform/FlushToZero.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>
#include <gmock/gmock.h>
#include <limits>
#include <numbers>

using namespace testing;

namespace {

// Q keeps its default here. The result is typed as the base class, so different equalizers fit in
// one table of cases.
template <class Equalizer = ZKPeakingEqualizer>
ZKRef<ZKParametricEqualizer> newEqualizer(float dbGain, float frequency, int32_t channelFormat = ZKAudioMono) {
    ZKRef<Equalizer> equalizer = ZKNew<Equalizer>();
    equalizer->setDbGain(dbGain);
    equalizer->setFreq(frequency);
    equalizer->setInputChannelFormat(channelFormat);
    equalizer->setOutputChannelFormat(channelFormat);
    equalizer->setSampleRate(44100);
    equalizer->setBufferSize(64);
    return equalizer;
}

// Filters one channel in place, as a driver does.
void filter(ZKParametricEqualizer* equalizer, std::vector<float>& sound) {
    // Works until the function returns. Without it the tail of an impulse would pass through
    // subnormal numbers, which FadesToSilence forbids.
    const platform::FlushToZero mode;
    // There is one channel pointer, so an equalizer that read a second channel would run past the
    // array.
    float* buffers[] = {sound.data()};
    equalizer->process(buffers, buffers, static_cast<int32_t>(sound.size()));
}

// The amplitude is 1, so the peak of a filtered tone is the gain itself. The phase is computed in
// double, since float would lose precision over 100000 samples.
std::vector<float> makeTone(double frequency, size_t length) {
    std::vector<float> tone(length);
    for (size_t i = 0; i < length; ++i)
        tone[i] = static_cast<float>(std::sin(static_cast<double>(i) * 2 * std::numbers::pi * frequency / 44100));
    return tone;
}

// The length must be at least 1.
std::vector<float> makeImpulse(size_t length) {
    std::vector<float> impulse(length);
    impulse[0] = 1;
    return impulse;
}

// Vectors are compared with ==, so even another order of the same arithmetic in the filter may
// break this test. The last case shows that the base class has no curve of its own: in spite of
// its 12 dB the source comes out unchanged.
TEST(ZKParametricEqualizer, FiltersAsItsFormulaSaysToTheLastBit) {
    ZKPoolScope pool;
    const std::vector<float> source = {0.1f, 0.7f, -0.3f, 0.9f, 0.3f};
    const std::pair<ZKRef<ZKParametricEqualizer>, std::vector<float>> cases[] = {
        {newEqualizer<ZKPeakingEqualizer>(6, 1000),
         {0.104763009f, 0.742319286f, -0.243587643f, 0.977594137f, 0.423829406f}},
        {newEqualizer<ZKLoShelfEqualizer>(12, 500),
         {0.103224419f, 0.729182363f, -0.256474644f, 0.964803934f, 0.4061746f}},
        {newEqualizer<ZKHiShelfEqualizer>(-12, 4000),
         {0.0325681157f, 0.243871316f, 0.0299316868f, 0.374550909f, 0.30459097f}},
        {newEqualizer<ZKParametricEqualizer>(12, 500), source},
    };
    for (const auto& [equalizer, expected] : cases) {
        std::vector<float> sound = source;
        filter(equalizer, sound);
        EXPECT_EQ(sound, expected) << equalizer->getName()->getCString();
    }
}

// A shelf reaches half its decibels at its own frequency, hence 6 for a gain of 12 at 1000 Hz.
TEST(ZKParametricEqualizer, RaisesEachFrequencyByTheMagnitudeThatItTells) {
    ZKPoolScope pool;
    struct Case {
        ZKRef<ZKParametricEqualizer> equalizer;
        float frequency;
        float decibels;
    };
    const Case cases[] = {
        {newEqualizer<ZKPeakingEqualizer>(6, 1000), 1000, 6},
        {newEqualizer<ZKPeakingEqualizer>(6, 1000), 20000, 0},
        {newEqualizer<ZKPeakingEqualizer>(-18, 1000), 1000, -18},
        {newEqualizer<ZKLoShelfEqualizer>(12, 1000), 50, 12},
        {newEqualizer<ZKLoShelfEqualizer>(12, 1000), 1000, 6},
        {newEqualizer<ZKLoShelfEqualizer>(12, 1000), 20000, 0},
        {newEqualizer<ZKHiShelfEqualizer>(12, 1000), 50, 0},
        {newEqualizer<ZKHiShelfEqualizer>(12, 1000), 20000, 12},
    };
    for (const auto& [equalizer, frequency, decibels] : cases) {
        std::vector<float> tone = makeTone(frequency, 44100);
        filter(equalizer, tone);
        // Looks at the last tenth of a second, when the filter has settled after the sudden start
        // of the tone. Even 50 Hz has five whole periods there. A peak of about 2 gives 20 *
        // log10(2), roughly 6 dB.
        const float peak = *std::max_element(tone.end() - 4410, tone.end());
        EXPECT_NEAR(20 * std::log10(peak), decibels, 0.1) << equalizer->getName()->getCString();
        EXPECT_NEAR(equalizer->getMagnitudeAtFrequency(frequency), decibels, 0.1);
    }
    // Nobody knows the sample rate yet.
    EXPECT_EQ(ZKNew<ZKPeakingEqualizer>()->getMagnitudeAtFrequency(1000), 0);
}

TEST(ZKParametricEqualizer, SoundsTheSameInBuffersOfEverySizeAndOnBothSides) {
    ZKPoolScope pool;
    const ZKRef<ZKParametricEqualizer> whole = newEqualizer(6, 1000);
    const std::vector<float> tone = makeTone(777, 1000);
    std::vector<float> expected = tone;
    filter(whole, expected);

    const ZKRef<ZKParametricEqualizer> equalizer = newEqualizer(6, 1000, ZKAudioStereo);
    equalizer->run();
    // The right input is silent and its output starts at 9, so zeros there prove that the channel
    // was written and that nothing leaked over from the left.
    std::vector<float> left = tone, right(1000), leftOut(1000), rightOut(1000, 9);
    // Twenty buffers of 50 frames must equal one of 1000, which holds only if the filter's memory
    // passes from one call to the next.
    for (size_t start = 0; start < 1000; start += 50) {
        float* in[] = {left.data() + start, right.data() + start};
        float* out[] = {leftOut.data() + start, rightOut.data() + start};
        equalizer->process(in, out, 50);
    }
    EXPECT_EQ(leftOut, expected);
    EXPECT_THAT(rightOut, Each(0));
    equalizer->stop();
}

TEST(ZKParametricEqualizer, KeepsItsSoundWhileItsParametersChange) {
    ZKPoolScope pool;
    const ZKRef<ZKParametricEqualizer> equalizer = newEqualizer(12, 100);
    // At 100 Hz the filter still rings after ten samples, so some of the sound stays in its
    // memory.
    std::vector<float> sound = makeImpulse(10);
    filter(equalizer, sound);

    equalizer->setDbGain(0); // lets all through, and keeps the end of the last sound for later
    // 1e-40 is subnormal, and arithmetic in the mode that filter() sets would turn it into 0. It
    // comes through only if the samples are left untouched.
    std::vector<float> other = {0.5f, 1e-40f, 0.25f};
    filter(equalizer, other);
    EXPECT_THAT(other, ElementsAre(0.5f, 1e-40f, 0.25f));

    equalizer->setDbGain(12);
    // Ten silent frames must bring out samples 10 to 19 of an unbroken impulse response, as if the
    // buffer at 0 dB had not been there.
    std::vector<float> rest(10);
    filter(equalizer, rest);
    std::vector<float> expected = makeImpulse(20);
    filter(newEqualizer(12, 100), expected);
    EXPECT_TRUE(std::equal(rest.begin(), rest.end(), expected.begin() + 10));

    equalizer->reset();
    // Refills the vector with zeros before the call, so anything heard would come from memory that
    // reset() had left.
    filter(equalizer, rest = std::vector<float>(10));
    EXPECT_THAT(rest, Each(0));
}

TEST(ZKParametricEqualizer, FadesToSilence) {
    ZKPoolScope pool;
    std::vector<float> sound = makeImpulse(100000);
    filter(newEqualizer(12, 1000), sound);
    // The tail is still sounding here, so the zero at the end is a real fade and not a filter that
    // did nothing.
    EXPECT_NE(sound[1000], 0);
    EXPECT_EQ(sound.back(), 0);
    EXPECT_TRUE(
        std::none_of(sound.begin(), sound.end(), [](float sample) { return std::fpclassify(sample) == FP_SUBNORMAL; }));
}

TEST(ZKParametricEqualizer, StaysCalmWithSettingsAndSoundsThatNoFilterCanHave) {
    ZKPoolScope pool;
    constexpr float noNumber = std::numeric_limits<float>::quiet_NaN();
    const std::vector<float> tone = makeTone(5000, 100000);
    // 22050 Hz is half the sample rate, the highest frequency that samples can carry. The others
    // lie above it, at zero, below zero or are no number.
    for (const float frequency : {22050.0f, 30000.0f, 0.0f, -100.0f, noNumber}) {
        for (const float q : {1.0f, 0.0f, -1.0f, noNumber}) {
            for (const ZKRef<ZKParametricEqualizer>& equalizer :
                 {newEqualizer<ZKPeakingEqualizer>(12, frequency), newEqualizer<ZKLoShelfEqualizer>(12, frequency),
                  newEqualizer<ZKHiShelfEqualizer>(12, frequency)}) {
                equalizer->setQ(q);
                std::vector<float> sound = tone;
                filter(equalizer, sound);
                // 12 dB is a factor of about 4, so a tone of amplitude 1 stays within 5 even when
                // fully raised. A NaN fails both comparisons and so fails the test too.
                EXPECT_THAT(sound.back(), AllOf(Ge(-5), Le(5))) << frequency << " " << q;
            }
        }
    }
    // A low shelf beyond all that sounds raises everything.
    EXPECT_NEAR(newEqualizer<ZKLoShelfEqualizer>(12, 22050)->getMagnitudeAtFrequency(5000), 12, 0.1);

    for (const float noSound : {noNumber, std::numeric_limits<float>::infinity()}) {
        const ZKRef<ZKParametricEqualizer> equalizer = newEqualizer(12, 1000);
        // The output feeds back into the filter, so one NaN kept in its memory would spoil each
        // later sample.
        std::vector<float> sound = {1, noSound, 0, 0};
        filter(equalizer, sound);
        filter(equalizer, sound = {1, 1});
        // Above 1 means that the filter not only returns numbers again but also boosts again.
        EXPECT_GT(sound[1], 1);
    }
}

TEST(ZKParametricEqualizer, FiltersOnlyMonoAndStereo) {
    ZKPoolScope pool;
    const ZKRef<ZKParametricEqualizer> equalizer = newEqualizer(6, 1000);
    EXPECT_TRUE(equalizer->supportsChannelFormats(ZKAudioStereo, ZKAudioStereo));
    EXPECT_FALSE(equalizer->supportsChannelFormats(ZKAudioStereo, ZKAudioMono));
    // Makes the pair stereo in and mono out, which was refused above. The impulse must then pass
    // unfiltered.
    equalizer->setInputChannelFormat(ZKAudioStereo);
    std::vector<float> sound = makeImpulse(4);
    filter(equalizer, sound);
    EXPECT_THAT(sound, ElementsAre(1, 0, 0, 0));
}

// A parameter value is the base-2 logarithm of a ratio. For frequency the reference is about
// 659.26 Hz: 1 doubles it to 1318.51 and -1 halves it to 329.63. For Q the reference is 1, so a Q
// of 4 reads as 2.
TEST(ZKParametricEqualizer, CountsFrequencyAndQInOctaves) {
    ZKPoolScope pool;
    const ZKRef<ZKLoShelfEqualizer> equalizer = ZKNew<ZKLoShelfEqualizer>();
    EXPECT_EQ(equalizer->getParameterValue(ZKParametricEqualizer::Frequency), 0);
    EXPECT_FLOAT_EQ(equalizer->getParameterValue(ZKParametricEqualizer::Q), std::log2(0.8f));
    equalizer->setParameterValue(1, ZKParametricEqualizer::Frequency);
    EXPECT_FLOAT_EQ(equalizer->getFreq(), 1318.5102f);
    equalizer->setParameterValue(-1, ZKParametricEqualizer::Frequency);
    EXPECT_FLOAT_EQ(equalizer->getFreq(), 329.62755f);
    equalizer->setQ(4);
    EXPECT_EQ(equalizer->getParameterValue(ZKParametricEqualizer::Q), 2);
    EXPECT_TRUE(equalizer->getParameterValueText(ZKParametricEqualizer::Q, 2)->isEqual("2.000000"_zk));
    // Index 3 has no text, so the result is an empty string and not an error.
    EXPECT_TRUE(equalizer->getParameterValueText(3, 2)->isEqual(""_zk));
}

// An equalizer whose edits can be taken back.
class Band : public ZKPeakingEqualizer {
    ZK_OBJECT(Band, ZKPeakingEqualizer)
public:
    ZKUndoManager* getUndoManager() override { return _undoManager; }

    ZKRef<ZKUndoManager> _undoManager = ZKNew<ZKUndoManager>();
};
ZK_DESCRIBE(Band);

// Its track may be muted, or there is no sound device.
TEST(ZKParametricEqualizer, TakesEditsAndTheirUndoAlsoWhenNobodyHearsIt) {
    ZKPoolScope pool;
    const ZKRef<Band> band = ZKNew<Band>();
    band->setDbGain(3);
    // The band never runs, so no process call would pick up a queued change. The edit must take
    // effect at once.
    band->editParameterAtIndex(6, ZKParametricEqualizer::Gain);
    // Ends the group of edits, so that undo() takes back this one and leaves the 3 that was set
    // before it.
    band->_undoManager->closeCurrentFrame();
    EXPECT_EQ(band->getDbGain(), 6);
    band->_undoManager->undo();
    EXPECT_EQ(band->getDbGain(), 3);
    // If the edit had also been left in the queue, the 6 would return here after the undo.
    band->applyQueuedEvents(); // nothing comes later
    EXPECT_EQ(band->getDbGain(), 3);
    band->_undoManager = nullptr;
}

} // namespace
