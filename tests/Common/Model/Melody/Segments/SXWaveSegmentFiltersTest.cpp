/*
 * Derives the filter that gives one tone the spectrum of another and checks its values. ToneMelody
 * overwrites the sample's sound file with two sines of known strength, so the expected factors are
 * simply ratios of amplitudes. SmoothingServices installs itself as the model services for as long
 * as it lives and supplies the amount of smoothing.
 */
#include "Common/Model/Melody/Segments/SXTransformationFilter.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SXModelServices.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

#include <cmath>
#include <fstream>
#include <numbers>

namespace {

/// A melody whose recording is a tone of 440 Hz with an octave above it.
struct ToneMelody : SampleMelody {
    ToneMelody(double amplitude, double octaveAmplitude) : SampleMelody(1, 3) {
        // Opened for reading as well as writing, because opening for writing alone would truncate
        // the file that the base class has made.
        std::fstream file(sourceWave->getSoundFilePath()->getPosixPath()->getUTF8String(),
                          std::ios::binary | std::ios::in | std::ios::out);
        file.seekp(44);
        for (int32_t sample = 0; sample < sourceWave->getSampleCount(); ++sample) {
            const double phase = 2 * std::numbers::pi * 440 * sample / SampleSourceWave::sampleRate;
            const double value = amplitude * std::sin(phase) + octaveAmplitude * std::sin(2 * phase);
            // The two amplitudes must not add up to more than 1, or the value may no longer fit 16
            // bits. It is written low byte first.
            const auto bits = static_cast<int16_t>(std::lround(value * 32767));
            file.put(static_cast<char>(bits & 255)).put(static_cast<char>(bits >> 8));
        }
    }
    SXWaveSegment* getSegment() const { return melody->getWaveSegmentOfFirstNote(); }
};

/// A developer who tries out how much is smoothed.
struct SmoothingServices : SXModelServices {
    explicit SmoothingServices(float value) : value(value) { install(this); }
    ~SmoothingServices() override { install(nullptr); }
    float getTestValue(int32_t index) override { return index == 9 ? value : 0; }
    float value;
};

TEST(SXWaveSegmentFilters, LearnWhatMakesOneToneOfAnother) {
    ToneMelody tone(0.2, 0.2);
    ToneMelody model(0.4, 0.1);
    // The tones are steady, so smoothing must not change the result.
    for (float smoothing : {0.0f, 0.5f})
        for (bool hasPhases : {false, true}) {
            SCOPED_TRACE(hasPhases);
            const SmoothingServices services(smoothing);
            if (hasPhases)
                tone.getSegment()->calcTransformationFilterWithPhases(model.getSegment());
            else
                tone.getSegment()->calcTransformationFilter(model.getSegment());
            SXTransformationFilter* filter = tone.getSegment()->getTransformationFilter();
            ASSERT_TRUE(filter);
            EXPECT_EQ(filter->_binCount, 256);
            EXPECT_EQ(filter->_hasValuePairs, hasPhases);
            EXPECT_NEAR(filter->_rowCount, 0.95 * 220, 3); // half a second
            const SXElements<float> values(filter->getFilterData());
            ASSERT_EQ(values.getCount(), filter->_rowCount * filter->getValuesPerRow());
            // Takes a row in the middle. Halving the row count before multiplying keeps the index
            // at the start of a row: 209 rows of 256 values give 104 * 256.
            const int32_t row = filter->_rowCount / 2 * filter->getValuesPerRow();
            // With phases a bin takes up two values, so the next bin is two places on.
            const int32_t step = hasPhases ? 2 : 1;
            // The first bin belongs to 440 Hz, where 0.4 / 0.2 = 2, and the second to the octave,
            // where 0.1 / 0.2 = 0.5.
            EXPECT_NEAR(values[row], 2, 0.1);
            EXPECT_NEAR(values[row + step], 0.5, 0.1);
            EXPECT_EQ(values[row + 255 * step], 0);
        }
}

TEST(SXWaveSegmentFilters, AreLeftAloneWithoutTones) {
    ToneMelody tone(0.2, 0.2);
    SXWaveSegment* segment = tone.getSegment();
    // Neither the segment itself nor null can serve as the model.
    segment->calcTransformationFilter(segment);
    segment->calcTransformationFilter(nullptr);
    EXPECT_FALSE(segment->getTransformationFilter());

    ToneMelody model(0.4, 0.1);
    // With all notes muted there is nothing to learn from, even with a proper model.
    for (int32_t index = 0; index < 3; ++index)
        tone.getNote(index)->_setIsMuted(true);
    segment->calcTransformationFilter(model.getSegment());
    segment->calcTransformationFilterWithPhases(model.getSegment());
    EXPECT_FALSE(segment->getTransformationFilter());
}

} // namespace
