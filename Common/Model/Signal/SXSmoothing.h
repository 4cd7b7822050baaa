#pragma once

#include <cstdint>
#include <span>

// Smoothers of curves, all in place and without a shift in time. Their scratch memory belongs to the calling thread and
// is kept between calls.

/// What a smoother takes to lie before the first value and after the last one.
enum class SXEdgeMode : int32_t {
    Zero,
    Constant, ///< the first and the last value
    Mirror,
    PointReflection, ///< the curve turned about its end, which keeps the end's slope
    Given,           ///< values that the caller names
};

/// The mean around each value, weighted by half a period of a cosine that reaches zero `width` values away. Nothing
/// happens for a width below 1. `Given` counts as `Zero`.
void smoothCosine(std::span<float> data, double width, SXEdgeMode edges);
void smoothCosineDouble(std::span<double> data, double width);

/// Lets each value follow the curve: y = a * y + (1 - a) * x, forward and, for two passes, back again.
void smoothExponential(std::span<float> data, float coefficient, SXEdgeMode edges, float leftValue = 0,
                       float rightValue = 0, bool hasTwoPasses = true);
/// Two passes in which a value hardly counts any more `width` values away. Nothing happens for a width below 1.
void smoothExponentialWidth(std::span<float> data, float width, SXEdgeMode edges);
void smoothExponentialToValues(std::span<float> data, float width, float leftValue, float rightValue);

struct SXCurvePoint {
    double position;
    double value;
};

/// A curve with a cosine bump at each point, `width` values wide on both sides, scaled to a highest value of 1.
void buildBumpCurve(std::span<float> curve, double width, std::span<const SXCurvePoint> points);

/// Lets go of the calling thread's scratch memory, after work on long sounds.
void freeSignalScratch();
