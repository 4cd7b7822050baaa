/*
 * Checks the Fourier transforms of real signals against known amplitudes, against kissfft and
 * against their own inverse. A transformer is made for one size, and its spectrum has as many
 * floats as the signal. Each bin takes two places, the cosine amplitude and then the sine
 * amplitude, so bin k lies at 2k and 2k + 1. The bin at half the sample rate has no place there,
 * while realForwardFFT keeps it in two more values.
 */
#include "Common/Model/Signal/ZKFastFourierTransformer.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gmock/gmock.h>
#include <kissfft/kiss_fftr.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

using namespace testing;

namespace {

/// What the frequency `bin` of a signal of that size has at sample i, as an angle.
double getAngle(double bin, size_t i, size_t size) {
    return 2 * std::numbers::pi * bin * static_cast<double>(i) / static_cast<double>(size);
}

TEST(ZKFastFourierTransformer, MeasuresTheAmplitudesOfCosinesAndSines) {
    ZKPoolScope pool;
    for (const int32_t size : {8, 16, 2048, 8192}) {
        ZKFastFourierTransformer* transformer = ZKFastFourierTransformer::createWithSize(size);
        const auto count = static_cast<size_t>(size);
        std::vector<float> signal(count);
        std::vector<float> spectrum(count);
        for (size_t i = 0; i < count; ++i)
            signal[i] =
                static_cast<float>(0.5 + 0.7 * std::cos(getAngle(2, i, count)) + 0.3 * std::sin(getAngle(3, i, count)));
        transformer->forward(spectrum.data(), signal.data());

        std::vector<float> expected(count);
        // Bin 0 holds twice the mean, so the constant 0.5 gives 1. The cosine of bin 2 lands at 2
        // * 2 = 4, the sine of bin 3 at 2 * 3 + 1 = 7, which for size 8 is the last place.
        expected[0] = 1;
        expected[4] = 0.7f;
        expected[7] = 0.3f;
        EXPECT_THAT(spectrum, Pointwise(FloatNear(2e-6f), expected));
    }
}

TEST(ZKFastFourierTransformer, AgreesWithAnotherTransform) {
    ZKPoolScope pool;
    // The seed is fixed, so a failure comes back on the next run.
    std::mt19937 random(1);
    std::uniform_real_distribution<float> noise(-1, 1);
    for (int32_t size = 8; size <= 8192; size *= 2) {
        SCOPED_TRACE(size);
        const auto count = static_cast<size_t>(size);
        std::vector<float> signal(count);
        std::generate(signal.begin(), signal.end(), [&] { return noise(random); });
        // For real input kissfft gives the bins from 0 up to and including half the sample rate,
        // hence one more than half the size.
        std::vector<kiss_fft_cpx> bins(count / 2 + 1);
        kiss_fftr_state* const other = kiss_fftr_alloc(size, false, nullptr, nullptr);
        kiss_fftr(other, signal.data(), bins.data());
        kiss_fftr_free(other);
        std::vector<float> expected;
        // kissfft does not scale, and its imaginary part is the negative of the sine part. Hence
        // the sign and the factor 2 / size. The last bin is left out, as the transformer has no
        // place for it.
        for (size_t bin = 0; bin < count / 2; ++bin)
            for (const float part : {bins[bin].r, -bins[bin].i})
                expected.push_back(2 * part / static_cast<float>(size));

        ZKFastFourierTransformer* transformer = ZKFastFourierTransformer::createWithSize(size);
        std::vector<float> result(count);
        transformer->forward(result.data(), signal.data());
        EXPECT_THAT(result, Pointwise(FloatNear(5e-7f), expected));

        // What lies at half the sample rate does not come back.
        transformer->inverse(result.data(), result.data());
        // The lost part alternates between plus and minus at each sample. It is taken out of the
        // signal before the comparison, with 1 / size rather than 2 / size because this bin has no
        // mirrored partner.
        for (size_t i = 0; i < count; ++i)
            signal[i] -= (i % 2 ? -1.0f : 1.0f) * bins.back().r / static_cast<float>(size);
        EXPECT_THAT(result, Pointwise(FloatNear(2e-6f), signal));
    }
}

TEST(ZKFastFourierTransformer, GivesBackWhatItTransformed) {
    ZKPoolScope pool;
    constexpr size_t size = 64;
    ZKFastFourierTransformer* transformer = ZKFastFourierTransformer::createWithSize(size);
    std::vector<float> signal(size);
    // Bin 31 is the highest that survives at size 64, where half the sample rate is bin 32.
    for (size_t i = 0; i < size; ++i) // frequencies below half the sample rate only
        signal[i] = static_cast<float>(0.25 + std::sin(getAngle(5, i, size)) - 0.4 * std::cos(getAngle(31, i, size)));
    std::vector<float> result(size);
    transformer->forward(result.data(), signal.data());
    // Input and output may be the same array.
    transformer->inverse(result.data(), result.data());
    EXPECT_THAT(result, Pointwise(FloatNear(1e-6f), signal));
}

TEST(ZKFastFourierTransformer, CorrelatesSignalsWithThemselves) {
    ZKPoolScope pool;
    ZKFastFourierTransformer* transformer = ZKFastFourierTransformer::createWithSize(8);
    // The other five values are zero. The correlation is circular: shift 0 gives 1 + 4 + 9 = 14,
    // shift 1 gives 2 + 6 = 8, shift 2 gives 3, and shifts 7 and 6 are the same as -1 and -2.
    const float signal[8] = {1, 2, 3};
    float correlation[8];
    transformer->autocorrelate(correlation, signal);
    EXPECT_THAT(correlation, Pointwise(FloatNear(1e-5f), {14.0f, 8.0f, 3.0f, 0.0f, 0.0f, 0.0f, 3.0f, 8.0f}));
}

TEST(ZKFastFourierTransformer, RefusesOtherSizes) {
    ZKPoolScope pool;
    // Sizes must be powers of two from 8 to 8192. These are negative, zero, too small, no power of
    // two and too large.
    for (const int32_t size : {-8, 0, 4, 100, 16384}) {
        try {
            ZKFastFourierTransformer::createWithSize(size);
            ADD_FAILURE() << size;
        } catch (ZKException* exception) {
            EXPECT_TRUE(exception->hasName("ZKMathException"));
        }
    }
}

TEST(RealForwardFFT, KeepsTheBinAtHalfTheSampleRate) {
    constexpr size_t size = 8;
    std::vector<double> signal(size);
    for (size_t i = 0; i < size; ++i)
        signal[i] = 1 + 0.5 * std::sin(getAngle(1, i, size)) + 0.25 * std::cos(getAngle(4, i, size));
    // Two values more than the signal has, for the bin at half the sample rate.
    std::vector<double> spectrum(size + 2);
    realForwardFFT(signal, spectrum);
    // The mean 1 gives 2 at place 0 and the sine of bin 1 gives 0.5 at place 3. Bin 4 is scaled
    // like the others, so its cosine of 0.25 shows up doubled at place 8.
    EXPECT_THAT(spectrum, Pointwise(DoubleNear(1e-12), {2.0, 0.0, 0.0, 0.5, 0.0, 0.0, 0.0, 0.0, 0.5, 0.0}));
}

} // namespace
