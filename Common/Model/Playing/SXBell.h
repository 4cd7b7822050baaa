#pragma once

/// The window of all grains: it rises from 0 to 1 and falls to 0 again while the position goes from 0 to 1.
inline float SXGetBell(float position) noexcept {
    // The square of a cosine, whose series is as long as a float can tell.
    const float distance = position - 0.5f;
    const float square = distance * distance;
    float cosine = 0.2353306f + square * -0.0258069f;
    cosine = -1.3352628f + square * cosine;
    cosine = 4.0587121f + square * cosine;
    cosine = -4.9348022f + square * cosine;
    cosine = 1 + square * cosine;
    return cosine * cosine;
}
