#pragma once

#include <array>
#include <complex>
#include <cstddef>
#include <vector>

/// The Fourier transform of real signals whose length n is a power of two from 8 on.
///
/// Bin k is the sum of x_j e^(2 pi i j k / n). The bins above n / 2 mirror the others and are left out.
class SXRealTransform {
public:
    explicit SXRealTransform(size_t size);

    /// Fills the bins.
    void forward(const float* signal);
    /// Makes a signal of the bins, n times as great as the one that they came from.
    void inverse(float* signal);

    std::vector<float> real;
    std::vector<float> imaginary;

private:
    /// Complex numbers, their two parts in different arrays.
    struct Numbers {
        explicit Numbers(size_t count) : real(count), imaginary(count) {}

        void set(size_t index, std::complex<double> value) {
            real[index] = static_cast<float>(value.real());
            imaginary[index] = static_cast<float>(value.imag());
        }

        std::vector<float> real;
        std::vector<float> imaginary;
    };
    struct View {
        explicit View(Numbers& numbers) : real(numbers.real.data()), imaginary(numbers.imaginary.data()) {}
        View(float* real, float* imaginary) : real(real), imaginary(imaginary) {}

        /// With the parts exchanged, a transform runs backwards.
        View turnedRound() const { return {imaginary, real}; }

        float* real;
        float* imaginary;
    };

    View transform(View numbers, View scratch) const;
    template <class Lanes>
    void passFour(View from, View to, size_t stride) const;
    void passFirst(View from, View to) const;
    void passTwo(View from, View to) const;
    void fold(View from, View to, float scale, float direction) const;

    size_t _count;                 ///< of the complex numbers that two samples each make
    std::array<Numbers, 3> _turns; ///< once, twice and three times as far round
    Numbers _foldTurns;
    Numbers _work;
    Numbers _scratch;
};
