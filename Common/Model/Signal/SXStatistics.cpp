/*
 * Picks a median by partly sorting a copy, and finds a small ratio near a value by expanding it as
 * a continued fraction until a number grows beyond 8.
 */
#include "Common/Model/Signal/SXStatistics.h"

#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

float calcMedian(std::span<const float> values) {
    if (values.empty())
        return 0;
    std::vector<float> sorted(values.begin(), values.end());
    const auto middle = sorted.begin() + static_cast<ptrdiff_t>(sorted.size() / 2);
    std::nth_element(sorted.begin(), middle, sorted.end());
    return *middle;
}

SXRatio approximateRatio(double value) {
    constexpr double greatestNumber = 8;
    constexpr double tolerance = 1e-8;

    // The last two convergents; each term of the fraction makes the next one from them.
    double numerator = 1, previousNumerator = 0;
    double denominator = 0, previousDenominator = 1;
    SXRatio nearest = {1, 1};
    double rest = value;
    for (bool isFirst = true;; isFirst = false) {
        const double term = std::trunc(rest);
        previousNumerator = std::exchange(numerator, term * numerator + previousNumerator);
        previousDenominator = std::exchange(denominator, term * denominator + previousDenominator);
        // The first term is taken whatever its size, so 12.3 gives 12 / 1. For 3.14 the terms 3
        // and 7 give 3 / 1 and then 22 / 7, which is too large, so 3 / 1 is the answer.
        if (!isFirst && !(denominator <= greatestNumber && numerator <= greatestNumber))
            return nearest;
        nearest = {ZKTruncate<int32_t>(numerator), ZKTruncate<int32_t>(denominator)};
        // A remainder of zero has to end the loop here, since the next step divides by it.
        if (std::fabs(numerator / denominator - value) < tolerance || rest == term)
            return nearest;
        rest = 1 / (rest - term);
    }
}
