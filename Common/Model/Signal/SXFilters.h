#pragma once

#include <span>

/// Which part of a sound a shelf filter is asked for. `low` takes what a low shelf of that gain leaves, `high` the rest
/// of the input; `high` alone takes what a high shelf leaves. Either may be empty, and `low` may be the input.
struct SXShelfOutputs {
    std::span<float> low;
    std::span<float> high;
};

/// A shelf that runs forward and back, so that nothing moves in time. The gain is that of one run.
void filterShelving(std::span<const float> input, SXShelfOutputs outputs, double gainInDecibels, double frequency,
                    double q, double sampleRate);
