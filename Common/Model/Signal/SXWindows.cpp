/*
 * Computes a periodic Hann window in double precision and, on request, divides it by its sum.
 */
#include "Common/Model/Signal/SXWindows.h"

#include <cmath>
#include <numbers>
#include <numeric>

void fillHannWindow(std::span<float> window, bool isNormalised) {
    const double step = 2 * std::numbers::pi / static_cast<double>(window.size());
    for (size_t i = 0; i < window.size(); ++i)
        window[i] = static_cast<float>((1 - std::cos(static_cast<double>(i) * step)) / 2);
    if (!isNormalised)
        return;

    const double sum = std::accumulate(window.begin(), window.end(), 0.0);
    // A window of one value holds just 0, so its sum must not divide.
    if (sum > 0)
        for (float& value : window)
            value = static_cast<float>(value / sum);
}
