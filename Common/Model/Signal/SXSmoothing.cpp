/*
 * Smooths curves in place, either by convolution with a cosine kernel or by a value that follows
 * the curve, and builds curves of bumps from the same kernel. Both smoothers first write what lies
 * beyond the ends into scratch memory and only then overwrite the data. Scratch is kept for each
 * thread and number type, and a span of it holds good only until the same buffer is taken again.
 */
#include "Common/Model/Signal/SXSmoothing.h"

#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace {

template <class Value>
struct Scratch {
    std::vector<Value> kernel;
    std::vector<Value> work;
};

template <class Value>
Scratch<Value>& getScratch() {
    static thread_local Scratch<Value> scratch;
    return scratch;
}

/// A buffer that never shrinks.
template <class Value>
std::span<Value> take(std::vector<Value>& buffer, size_t count) {
    // A new vector instead of a resize saves copying the old values. The span may hold leftovers
    // of earlier calls, so callers have to write each place before they read it.
    if (buffer.size() < count)
        buffer = std::vector<Value>(count);
    return std::span(buffer).first(count);
}

/// Half a period of a cosine with 1 in its middle.
template <class Value>
std::span<Value> makeCosineKernel(double width) {
    // The subtraction drops end weights of zero: width 3 gives half = 2 and the kernel 0.5, 0.87,
    // 1, 0.87, 0.5.
    const auto half = ZKTruncate<int32_t>(width - 0.001);
    const std::span<Value> kernel = take(getScratch<Value>().kernel, 2 * static_cast<size_t>(half) + 1);
    for (int32_t i = 0; i <= half; ++i) {
        const auto value = static_cast<Value>(std::cos(i * std::numbers::pi / 2 / width));
        kernel[static_cast<size_t>(half - i)] = kernel[static_cast<size_t>(half + i)] = value;
    }
    return kernel;
}

/// The value that lies `distance` values beyond an end. Where the array is shorter, the mirror shows its other end.
template <class Value>
Value getValueBeyond(std::span<const Value> data, size_t distance, bool isLeft, SXEdgeMode edges) {
    const size_t last = data.size() - 1;
    const Value end = data[isLeft ? 0 : last];
    // For the data 1, 2, 4 the value one place before the start is 2 by the mirror and 2 * 1 - 2 =
    // 0 by point reflection. From distance 2 on, the mirror stays at 4.
    const size_t inside = std::min(distance, last);
    const Value mirrored = data[isLeft ? inside : last - inside];
    switch (edges) {
    case SXEdgeMode::Constant: return end;
    case SXEdgeMode::Mirror: return mirrored;
    case SXEdgeMode::PointReflection: return 2 * end - mirrored;
    default: return 0;
    }
}

template <class Value>
void convolveWithCosine(std::span<Value> data, double width, SXEdgeMode edges) {
    if (data.empty() || !(width >= 1))
        return;
    const std::span<Value> kernel = makeCosineKernel<Value>(width);
    const size_t half = kernel.size() / 2;
    if (half == 0)
        return;
    Value sum = 0;
    // Weights that sum to 1 keep a level stretch at its height. buildBumpCurve uses the kernel
    // undivided.
    for (const Value value : kernel)
        sum += value;
    for (Value& value : kernel)
        value /= sum;

    const std::span<Value> extended = take(getScratch<Value>().work, data.size() + 2 * half);
    std::copy(data.begin(), data.end(), extended.begin() + static_cast<ptrdiff_t>(half));
    for (size_t i = 1; i <= half; ++i) {
        extended[half - i] = getValueBeyond<Value>(data, i, true, edges);
        extended[half + data.size() - 1 + i] = getValueBeyond<Value>(data, i, false, edges);
    }

    // Value by value of the kernel: the inner loop runs along the data and becomes vector code.
    std::fill(data.begin(), data.end(), Value(0));
    for (size_t i = 0; i < kernel.size(); ++i) {
        const Value weight = kernel[i];
        // At i = half the source is the data itself, so the kernel's middle lies on the value and
        // nothing shifts.
        const Value* source = &extended[i];
        for (size_t j = 0; j < data.size(); ++j)
            data[j] += weight * source[j];
    }
}

float getCoefficientForWidth(float width) { return std::exp(-2.5f / width); }

} // namespace

void smoothCosine(std::span<float> data, double width, SXEdgeMode edges) { convolveWithCosine(data, width, edges); }

void smoothCosineDouble(std::span<double> data, double width) {
    convolveWithCosine(data, width, SXEdgeMode::PointReflection);
}

void smoothExponential(std::span<float> data, float coefficient, SXEdgeMode edges, float leftValue, float rightValue,
                       bool hasTwoPasses) {
    if (data.empty())
        return;

    // The smoother runs in beyond the ends until only e^-2.5 of its starting value is left.
    constexpr int32_t longestPad = 1 << 24;
    // This turns getCoefficientForWidth round: a coefficient of 0.78, which belongs to a width of
    // 10, gives a pad of 10. The upper bound limits the memory for coefficients just below 1.
    const int32_t padLength = std::clamp(ZKTruncate<int32_t>(-2.5 / std::log(coefficient)), 1, longestPad);
    const auto padCount = static_cast<size_t>(padLength);
    const std::span<float> pads = take(getScratch<float>().work, 2 * padCount);
    for (size_t i = 1; i <= padCount; ++i) {
        const bool isGiven = edges == SXEdgeMode::Given;
        // Both pads run in the order of the curve, so the left one ends and the right one starts
        // next to the data. The right one has to be filled now, before the forward run changes the
        // data.
        pads[padCount - i] = isGiven ? leftValue : getValueBeyond<float>(data, i, true, edges);
        pads[padCount + i - 1] = isGiven ? rightValue : getValueBeyond<float>(data, i, false, edges);
    }

    float value = pads[0];
    const auto follow = [&value, coefficient](float target) { return value = (value - target) * coefficient + target; };
    for (const float before : pads.first(padCount))
        follow(before);
    for (float& sample : data)
        sample = follow(sample);
    if (!hasTwoPasses)
        return;
    const std::span<float> right = pads.last(padCount);
    // The forward run goes on into the right pad and leaves its path there, so that the backward
    // run returns over smoothed values and has settled when it enters the data.
    for (float& after : right)
        after = follow(after);
    for (size_t i = padCount; i-- > 0;)
        follow(right[i]);
    for (size_t i = data.size(); i-- > 0;)
        data[i] = follow(data[i]);
}

void smoothExponentialWidth(std::span<float> data, float width, SXEdgeMode edges) {
    if (width >= 1)
        smoothExponential(data, getCoefficientForWidth(width), edges);
}

void smoothExponentialToValues(std::span<float> data, float width, float leftValue, float rightValue) {
    if (width >= 1)
        smoothExponential(data, getCoefficientForWidth(width), SXEdgeMode::Given, leftValue, rightValue);
}

void buildBumpCurve(std::span<float> curve, double width, std::span<const SXCurvePoint> points) {
    if (!(width >= 1))
        return;
    std::fill(curve.begin(), curve.end(), 0.0f);
    const std::span<const float> kernel = makeCosineKernel<float>(width);
    const auto half = static_cast<int64_t>(kernel.size() / 2);
    const auto count = static_cast<int64_t>(curve.size());
    for (const SXCurvePoint& point : points) {
        // For width 3 and position 4.6 the middle is 5 and half is 2, so the bump covers 3 to 7.
        // What falls outside the curve is cut off, and overlapping bumps add up.
        const int64_t first = ZKTruncate<int32_t>(point.position + 0.5) - half;
        const int64_t end = std::min(count, first + 2 * half + 1);
        for (int64_t i = std::max<int64_t>(first, 0); i < end; ++i)
            curve[static_cast<size_t>(i)] += static_cast<float>(point.value) * kernel[static_cast<size_t>(i - first)];
    }

    const float highest = curve.empty() ? 0 : *std::max_element(curve.begin(), curve.end());
    // A curve without a positive value has no peak to scale by and stays as it is.
    if (highest > 0)
        for (float& value : curve)
            value /= highest;
}

void freeSignalScratch() {
    // Assigning empty vectors gives the memory back, which clearing them would not do.
    getScratch<float>() = {};
    getScratch<double>() = {};
}
