#pragma once

#include <cstdint>
#include <span>

/// The upper one of the two middle values for an even count; 0 for no values.
float calcMedian(std::span<const float> values);

struct SXRatio {
    int32_t numerator;
    int32_t denominator;
};

/// The nearest ratio of numbers up to 8 on the way of the continued fraction of a positive value: 3 / 2 for 1.5.
SXRatio approximateRatio(double value);
