#include "Common/Model/Signal/ZKFastFourierTransformer.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"

#include <kissfft/kiss_fftr.h>
#include <kissfft/kissfft.hh>

#include <bit>
#include <complex>

ZK_DESCRIBE(ZKFastFourierTransformer);

namespace {

struct PlanDeleter {
    void operator()(kiss_fftr_state* plan) const { kiss_fftr_free(plan); }
};
using Plan = std::unique_ptr<kiss_fftr_state, PlanDeleter>;

} // namespace

struct ZKFastFourierTransformer::Plans {
    explicit Plans(int32_t size)
        : forward(kiss_fftr_alloc(size, 0, nullptr, nullptr)), inverse(kiss_fftr_alloc(size, 1, nullptr, nullptr)),
          bins(static_cast<size_t>(size / 2 + 1)) {}

    Plan forward;
    Plan inverse;
    std::vector<kiss_fft_cpx> bins;
};

ZKFastFourierTransformer::ZKFastFourierTransformer() = default;
ZKFastFourierTransformer::~ZKFastFourierTransformer() = default;

ZKFastFourierTransformer* ZKFastFourierTransformer::createWithSize(int32_t size) {
    ZKRef<ZKFastFourierTransformer> transformer = ZKRef<ZKFastFourierTransformer>::adopt(new ZKFastFourierTransformer);
    transformer->initWithSize(size);
    return transformer.autorelease();
}

ZKFastFourierTransformer* ZKFastFourierTransformer::initWithSize(int32_t size) {
    init();
    if (size < 8 || size > 8192 || !std::has_single_bit(static_cast<uint32_t>(size)))
        ZKRaiseException("ZKMathException", "ZKFastFourierTransformer initialized with inappropriate table size");
    _size = size;
    _plans = std::make_unique<Plans>(size);
    return this;
}

void ZKFastFourierTransformer::forward(float* spectrum, const float* signal) {
    kiss_fft_cpx* bins = _plans->bins.data();
    kiss_fftr(_plans->forward.get(), signal, bins);
    const float scale = 2.0f / static_cast<float>(_size);
    for (int32_t i = 0; i < _size / 2; ++i) {
        spectrum[2 * i] = bins[i].r * scale;
        spectrum[2 * i + 1] = bins[i].i * -scale;
    }
}

void ZKFastFourierTransformer::inverse(const float* spectrum, float* signal) {
    kiss_fft_cpx* bins = _plans->bins.data();
    for (int32_t i = 0; i < _size / 2; ++i)
        bins[i] = {spectrum[2 * i] * 0.5f, spectrum[2 * i + 1] * -0.5f};
    bins[0].i = 0;
    bins[_size / 2] = {};
    kiss_fftri(_plans->inverse.get(), bins, signal);
}

void ZKFastFourierTransformer::autocorrelate(float* correlation, const float* signal) {
    kiss_fftr(_plans->forward.get(), signal, _plans->bins.data());
    const float scale = 1.0f / static_cast<float>(_size);
    for (kiss_fft_cpx& bin : _plans->bins)
        bin = {(bin.r * bin.r + bin.i * bin.i) * scale, 0};
    kiss_fftri(_plans->inverse.get(), _plans->bins.data(), correlation);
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
        destination[2 * i + 1] = -bins[i].imag() * scale;
    }
}
