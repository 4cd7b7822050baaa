/*
 * Runs a shelf filter over a sound forward and then, from a fresh state, backward, so that the
 * delays of the two runs cancel. The coefficients are computed once and copied for each run,
 * because a filter carries its last inputs and outputs along. When both parts are asked for, the
 * high one is the input minus the finished low one.
 */
#include "Common/Model/Signal/SXFilters.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace {

/// A second-order filter; it computes in double precision, since corners far below the sample rate ask for it.
struct Biquad {
    double b0, b1, b2, a1, a2;

    /// `sign` is 1 for a low shelf and -1 for a high one.
    static Biquad makeShelf(double sign, double gainInDecibels, double frequency, double q, double sampleRate) {
        // One run's gain is a squared: 6 dB makes a about 1.41 and lifts the shelf about 2 times,
        // and both runs together lift it about 4 times, or 12 dB.
        const double a = std::pow(10.0, gainInDecibels / 40);
        const double angle = 2 * std::numbers::pi * std::min(frequency, sampleRate / 2) / sampleRate;
        const double cosine = sign * std::cos(angle);
        const double beta = std::sqrt(a) / q * std::sin(angle);
        const double a0 = a + 1 + (a - 1) * cosine + beta;
        return {a * (a + 1 - (a - 1) * cosine + beta) / a0, sign * 2 * a * (a - 1 - (a + 1) * cosine) / a0,
                a * (a + 1 - (a - 1) * cosine - beta) / a0, sign * -2 * (a - 1 + (a + 1) * cosine) / a0,
                (a + 1 + (a - 1) * cosine - beta) / a0};
    }

    double process(double input) {
        const double raw = b0 * input + b1 * input1 + b2 * input2 - a1 * output1 - a2 * output2;
        // Outputs that fade below the smallest normal float become exact zeros, so the feedback
        // does not sink into slow denormal numbers.
        const double output = std::fabs(raw) < std::numeric_limits<float>::min() ? 0 : raw;
        input2 = input1;
        input1 = input;
        output2 = output1;
        output1 = output;
        return output;
    }

    double input1 = 0, input2 = 0, output1 = 0, output2 = 0;
};

} // namespace

void filterShelving(std::span<const float> input, SXShelfOutputs outputs, double gainInDecibels, double frequency,
                    double q, double sampleRate) {
    const bool hasLow = !outputs.low.empty();
    const std::span<float> target = hasLow ? outputs.low : outputs.high;
    if (target.empty())
        return;

    const Biquad filter = Biquad::makeShelf(hasLow ? 1 : -1, gainInDecibels, frequency, q, sampleRate);
    Biquad forward = filter;
    for (size_t i = 0; i < input.size(); ++i)
        target[i] = static_cast<float>(forward.process(input[i]));
    Biquad backward = filter;
    for (size_t i = input.size(); i-- > 0;)
        target[i] = static_cast<float>(backward.process(target[i]));

    if (hasLow && !outputs.high.empty())
        for (size_t i = 0; i < input.size(); ++i)
            outputs.high[i] = input[i] - target[i];
}
