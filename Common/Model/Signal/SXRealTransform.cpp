/*
 * Computes the transform of a real signal and its unscaled inverse through one complex transform
 * of half the length. The forward way packs the samples, transforms them and folds the result into
 * the bins; the inverse folds the bins first and transforms after that. The passes go back and
 * forth between two work buffers, so the result may lie in either and is taken from the view that
 * comes back. The buffers belong to the object, so one object cannot serve two calls at a time.
 */
#include "Common/Model/Signal/SXRealTransform.h"

#include "Common/Model/Signal/SXLanes.h"

#include <complex>
#include <numbers>
#include <utility>

// Even samples are taken as the real parts and odd ones as the imaginary parts of half as many complex numbers. Their
// transform is cut in four again and again (Stockham's order, which needs no sorting), and then unfolded.

namespace {

template <class Lanes>
struct Complex {
    Lanes real;
    Lanes imaginary;

    Complex operator+(Complex other) const { return {real + other.real, imaginary + other.imaginary}; }
    Complex operator-(Complex other) const { return {real - other.real, imaginary - other.imaginary}; }
    template <class Other>
    Complex operator*(Complex<Other> other) const {
        return {real * other.real - imaginary * other.imaginary, real * other.imaginary + imaginary * other.real};
    }
    Complex timesI() const { return {-imaginary, real}; }
};

template <class Lanes, class View>
Complex<Lanes> load(const View& view, size_t index) {
    return {loadLanes<Lanes>(&view.real[index]), loadLanes<Lanes>(&view.imaginary[index])};
}

template <class Lanes, class View>
void store(const View& view, size_t index, Complex<Lanes> value) {
    storeLanes(&view.real[index], value.real);
    storeLanes(&view.imaginary[index], value.imaginary);
}

/// The transform of four numbers, not yet turned.
template <class Lanes>
std::array<Complex<Lanes>, 4> transformFour(Complex<Lanes> a, Complex<Lanes> b, Complex<Lanes> c, Complex<Lanes> d) {
    const Complex<Lanes> sum = a + c;
    const Complex<Lanes> difference = a - c;
    const Complex<Lanes> otherSum = b + d;
    // The positive sign of the exponent comes from here and from getTurn: the input 0, 1, 0, 0
    // gives 1, i, -1, -i.
    const Complex<Lanes> otherDifference = (b - d).timesI();
    return {sum + otherSum, difference + otherDifference, sum - otherSum, difference - otherDifference};
}

/// Four times four numbers, lines becoming columns.
void storeTransposed(float* place, SXLanes a, SXLanes b, SXLanes c, SXLanes d) {
    const SXLanes firstOfAB = __builtin_shufflevector(a, b, 0, 4, 1, 5);
    const SXLanes lastOfAB = __builtin_shufflevector(a, b, 2, 6, 3, 7);
    const SXLanes firstOfCD = __builtin_shufflevector(c, d, 0, 4, 1, 5);
    const SXLanes lastOfCD = __builtin_shufflevector(c, d, 2, 6, 3, 7);
    storeLanes(place, __builtin_shufflevector(firstOfAB, firstOfCD, 0, 1, 4, 5));
    storeLanes(place + 4, __builtin_shufflevector(firstOfAB, firstOfCD, 2, 3, 6, 7));
    storeLanes(place + 8, __builtin_shufflevector(lastOfAB, lastOfCD, 0, 1, 4, 5));
    storeLanes(place + 12, __builtin_shufflevector(lastOfAB, lastOfCD, 2, 3, 6, 7));
}

std::complex<double> getTurn(size_t part, size_t whole) {
    return std::polar(1.0, 2 * std::numbers::pi * static_cast<double>(part) / static_cast<double>(whole));
}

} // namespace

// _count has to stay declared before the tables, since their sizes are computed from it. The work
// buffers have one place more for the copy of number 0 that fold reads. Each turn is computed by
// itself in double precision, so no rounding error builds up along a table.
SXRealTransform::SXRealTransform(size_t size)
    : real(size / 2 + 1), imaginary(size / 2 + 1),
      _count(size / 2), _turns{Numbers(_count / 4), Numbers(_count / 4), Numbers(_count / 4)}, _foldTurns(_count),
      _work(_count + 1), _scratch(_count + 1) {
    for (size_t power = 1; power <= _turns.size(); ++power) {
        Numbers& turns = _turns[power - 1];
        for (size_t i = 0; i < _count / 4; ++i)
            turns.set(i, getTurn(power * i, _count));
    }
    // The division by i belongs to the unfolding: a number minus its conjugated mirror is 2i times
    // the transform of the odd samples.
    for (size_t i = 0; i < _count; ++i)
        _foldTurns.set(i, getTurn(i, size) / std::complex(0.0, 1.0));
}

void SXRealTransform::forward(const float* signal) {
    const View work(_work);
    for (size_t i = 0; i < _count; i += SXLaneCount) {
        const SXLanePair pairs = loadPairs(&signal[2 * i]);
        store<SXLanes>(work, i, {pairs.even, pairs.odd});
    }
    const View numbers = transform(work, View(_scratch));
    // The transform repeats after _count numbers, so number _count equals number 0; fold needs it
    // as the mirror of bin 0.
    numbers.real[_count] = numbers.real[0];
    numbers.imaginary[_count] = numbers.imaginary[0];
    fold(numbers, {real.data(), imaginary.data()}, 0.5f, 1);
    // Fold stops before bin n / 2. There even samples count with 1 and odd ones with -1, and their
    // two sums are the parts of number 0.
    real[_count] = numbers.real[0] - numbers.imaginary[0];
    imaginary[_count] = 0;
}

void SXRealTransform::inverse(float* signal) {
    const View work(_work);
    // Scale 1 leaves the fold's factor of 2 in, and the transform brings a factor of _count:
    // together n.
    fold({real.data(), imaginary.data()}, work, 1, -1);
    // The last exchange undoes the first one in the result. The scratch view must be exchanged as
    // well, since the result may lie there.
    const View numbers = transform(work.turnedRound(), View(_scratch).turnedRound()).turnedRound();
    for (size_t i = 0; i < _count; i += SXLaneCount) {
        const auto pairs = load<SXLanes>(numbers, i);
        storePairs(&signal[2 * i], {pairs.real, pairs.imaginary});
    }
}

/// Answers where the result lies.
SXRealTransform::View SXRealTransform::transform(View numbers, View scratch) const {
    // passFirst loads four neighbours from each quarter, so it needs at least 16 numbers. With 4
    // or 8 a quarter has only 1 or 2, and single floats do the pass.
    if (_count >= 4 * SXLaneCount)
        passFirst(numbers, scratch);
    else
        passFour<float>(numbers, scratch, 1);
    size_t stride = 4;
    // For _count = 32 the passes of four have strides 1 and 4, and passTwo does the remaining
    // factor of 2 at stride 16. For 64 the strides 1, 4 and 16 suffice.
    for (; 4 * stride <= _count; stride *= 4) {
        std::swap(numbers, scratch);
        passFour<SXLanes>(numbers, scratch, stride);
    }
    if (stride < _count) {
        std::swap(numbers, scratch);
        passTwo(numbers, scratch);
    }
    return scratch;
}

/// Makes one transform of four numbers out of each four that lie a quarter apart.
template <class Lanes>
void SXRealTransform::passFour(View from, View to, size_t stride) const {
    const size_t quarter = _count / 4;
    for (size_t block = 0; block < quarter; block += stride) {
        const auto turn = load<float>(_turns[0], block);
        const auto secondTurn = load<float>(_turns[1], block);
        const auto thirdTurn = load<float>(_turns[2], block);
        for (size_t i = block; i < block + stride; i += sizeof(Lanes) / sizeof(float)) {
            const auto [a, b, c, d] =
                transformFour(load<Lanes>(from, i), load<Lanes>(from, i + quarter), load<Lanes>(from, i + 2 * quarter),
                              load<Lanes>(from, i + 3 * quarter));
            // Each block spreads to four times its length: with _count = 32 and stride 4, block 4
            // reads from 4, 12, 20 and 28 and writes from 16, 20, 24 and 28.
            const size_t place = i + 3 * block;
            store(to, place, a);
            store(to, place + stride, b * turn);
            store(to, place + 2 * stride, c * secondTurn);
            store(to, place + 3 * stride, d * thirdTurn);
        }
    }
}

/// The same for a stride of 1, where neighbours have different turns.
void SXRealTransform::passFirst(View from, View to) const {
    const size_t quarter = _count / 4;
    for (size_t i = 0; i < quarter; i += SXLaneCount) {
        auto [a, b, c, d] = transformFour(load<SXLanes>(from, i), load<SXLanes>(from, i + quarter),
                                          load<SXLanes>(from, i + 2 * quarter), load<SXLanes>(from, i + 3 * quarter));
        b = b * load<SXLanes>(_turns[0], i);
        c = c * load<SXLanes>(_turns[1], i);
        d = d * load<SXLanes>(_turns[2], i);
        // At stride 1 the four results of one index are neighbours in the output, while each
        // vector holds one result of four indices.
        storeTransposed(&to.real[4 * i], a.real, b.real, c.real, d.real);
        storeTransposed(&to.imaginary[4 * i], a.imaginary, b.imaginary, c.imaginary, d.imaginary);
    }
}

void SXRealTransform::passTwo(View from, View to) const {
    const size_t half = _count / 2;
    for (size_t i = 0; i < half; i += SXLaneCount) {
        const auto a = load<SXLanes>(from, i);
        const auto b = load<SXLanes>(from, i + half);
        store(to, i, a + b);
        store(to, i + half, a - b);
    }
}

/// Takes the transforms of even and odd samples apart and joins them to that of the signal, or the other way round. The
/// number behind the last one is read, too.
void SXRealTransform::fold(View from, View to, float scale, float direction) const {
    for (size_t i = 0; i < _count; i += SXLaneCount) {
        const auto number = load<SXLanes>(from, i);
        // For i = 0 and _count = 8 this loads numbers 5 to 8, which reversed stand as 8, 7, 6, 5
        // beside 0, 1, 2, 3. As both ends are read, the output must not overlap the input.
        const auto other = load<SXLanes>(from, _count - i - (SXLaneCount - 1));
        const Complex<SXLanes> mirrored = {reverseLanes(other.real), -reverseLanes(other.imaginary)};
        auto turn = load<SXLanes>(_foldTurns, i);
        // A direction of -1 makes the conjugate, which takes back the turn of the forward way.
        turn.imaginary *= direction;
        const Complex<SXLanes> sum = number + mirrored + (number - mirrored) * turn;
        store<SXLanes>(to, i, {sum.real * scale, sum.imaginary * scale});
    }
}
