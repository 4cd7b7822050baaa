/*
 * Wraps a real transform of one power-of-two size and sets the scale of its spectra. The forward
 * direction interleaves the bins that the transform leaves in its real and imaginary arrays, the
 * inverse fills these arrays first, and the autocorrelation works on them in place. They are
 * shared state, so each call overwrites the bins of the one before. A free function does the
 * forward step in double precision through kissfft and needs no object.
 */
#include "Common/Model/Signal/ZKFastFourierTransformer.h"

#include "Common/Model/Signal/SXLanes.h"
#include "Common/Model/Signal/SXRealTransform.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"

#include <kissfft/kissfft.hh>

#include <algorithm>
#include <bit>
#include <complex>

ZK_DESCRIBE(ZKFastFourierTransformer);

ZKFastFourierTransformer::ZKFastFourierTransformer() = default;
// Defined here, where SXRealTransform is complete, as the unique_ptr must be able to delete it.
ZKFastFourierTransformer::~ZKFastFourierTransformer() = default;

ZKFastFourierTransformer* ZKFastFourierTransformer::createWithSize(int32_t size) {
    ZKRef<ZKFastFourierTransformer> transformer = ZKRef<ZKFastFourierTransformer>::adopt(new ZKFastFourierTransformer);
    transformer->initWithSize(size);
    return transformer.autorelease();
}

ZKFastFourierTransformer* ZKFastFourierTransformer::initWithSize(int32_t size) {
    init();
    // The lower bound is tested first, as the cast alone would let a negative size through:
    // INT32_MIN has a single bit.
    if (size < 8 || size > 8192 || !std::has_single_bit(static_cast<uint32_t>(size)))
        ZKRaiseException("ZKMathException", "ZKFastFourierTransformer initialized with inappropriate table size");
    _size = size;
    _transform = std::make_unique<SXRealTransform>(static_cast<size_t>(size));
    return this;
}

void ZKFastFourierTransformer::forward(float* spectrum, const float* signal) {
    _transform->forward(signal);
    const float scale = 2.0f / static_cast<float>(_size);
    for (size_t i = 0; i < getBinCount(); i += SXLaneCount)
        storePairs(&spectrum[2 * i], {loadLanes<SXLanes>(&_transform->real[i]) * scale,
                                      loadLanes<SXLanes>(&_transform->imaginary[i]) * scale});
}

void ZKFastFourierTransformer::inverse(const float* spectrum, float* signal) {
    for (size_t i = 0; i < getBinCount(); i += SXLaneCount) {
        const SXLanePair bins = loadPairs(&spectrum[2 * i]);
        // Half of the 2 / n from forward() leaves 1 / n, the factor that autocorrelate() also uses
        // for its way there and back.
        storeLanes(&_transform->real[i], bins.even * 0.5f);
        storeLanes(&_transform->imaginary[i], bins.odd * 0.5f);
    }
    // The spectrum has no bin for half the sample rate, so without this the last one would keep
    // what an earlier call left there. A real signal has no imaginary part in the first bin
    // either.
    _transform->imaginary.front() = 0;
    _transform->real.back() = _transform->imaginary.back() = 0;
    _transform->inverse(signal);
}

void ZKFastFourierTransformer::autocorrelate(float* correlation, const float* signal) {
    _transform->forward(signal);
    std::vector<float>& real = _transform->real;
    std::vector<float>& imaginary = _transform->imaginary;
    const float scale = 1.0f / static_cast<float>(_size);
    // The inverse transform of the power of the bins is the circular autocorrelation.
    for (size_t i = 0; i < real.size(); ++i)
        real[i] = (real[i] * real[i] + imaginary[i] * imaginary[i]) * scale;
    std::fill(imaginary.begin(), imaginary.end(), 0.0f);
    _transform->inverse(correlation);
}

void realForwardFFT(std::span<const double> source, std::span<double> destination) {
    const size_t half = source.size() / 2;
    ZKAssert(half > 0 && std::has_single_bit(source.size()) && destination.size() == source.size() + 2);
    std::vector<std::complex<double>> bins(half);
    kissfft<double>(half, false).transform_real(source.data(), bins.data());

    // What stands in the imaginary part of the first bin is the last one.
    const double scale = 1 / static_cast<double>(half);
    destination[0] = bins[0].real() * scale;
    destination[1] = 0;
    destination[source.size()] = bins[0].imag() * scale;
    destination[source.size() + 1] = 0;
    for (size_t i = 1; i < half; ++i) {
        destination[2 * i] = bins[i].real() * scale;
        // The minus makes a sine positive: with n = 8 a sine of amplitude 1 has -4 here, and -(-4)
        // / 4 is 1.
        destination[2 * i + 1] = -bins[i].imag() * scale;
    }
}
