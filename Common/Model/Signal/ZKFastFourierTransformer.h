#pragma once

#include "ZKFoundation/Runtime/ZKObject.h"

#include <memory>
#include <span>
#include <vector>

class SXRealTransform;

/// The spectrum of a signal of one size, and back. It is made where nobody waits for sound; the transforms then
/// allocate nothing. One thread at a time uses it.
///
/// A spectrum has n floats: the real and the imaginary part of the bins 0 to n / 2 - 1. A cosine of amplitude 1 at one
/// of these frequencies has 1 in its real part, a sine 1 in its imaginary part, and a constant 1 has 2 in bin 0. What
/// lies at half the sample rate is left out.
class ZKFastFourierTransformer : public ZKObject {
    ZK_OBJECT(ZKFastFourierTransformer, ZKObject)
public:
    ZKFastFourierTransformer();
    ~ZKFastFourierTransformer() override;

    /// Raises ZKMathException unless the size is a power of two from 8 to 8192.
    static ZKFastFourierTransformer* createWithSize(int32_t size);
    ZKFastFourierTransformer* initWithSize(int32_t size);

    int32_t getSize() const { return _size; }

    /// Both arrays have the transformer's size; they may be the same.
    void forward(float* spectrum, const float* signal);
    void inverse(const float* spectrum, float* signal);

    /// The sum of x_i * x_(i + lag) for each lag, around the circle. A signal whose second half is silent does not meet
    /// itself again.
    void autocorrelate(float* correlation, const float* signal);

private:
    size_t getBinCount() const { return static_cast<size_t>(_size) / 2; }

    int32_t _size = 0;
    std::unique_ptr<SXRealTransform> _transform;
};

/// The same spectrum in double precision, with the bin at half the sample rate: n + 2 numbers from n, a power of two.
void realForwardFFT(std::span<const double> source, std::span<double> destination);
