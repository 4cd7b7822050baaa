#pragma once

#include <cstdint>
#include <limits>

/// Lets no sound begin as a key is let go: from then on the phrase gets not much louder than it was shortly before.
class OVReleaseLimiter {
public:
    /// A note begins. Its first sound may be let go at once, and be heard.
    void start(double sampleRate) noexcept;
    /// While the key is held.
    void listen(const float* left, const float* right, int32_t frames) noexcept;
    /// From then on.
    void limit(float* left, float* right, int32_t frames) const noexcept;

private:
    // It remembers this stretch and the one before. Who is never let go has a single one.
    int32_t _stretchLength = std::numeric_limits<int32_t>::max();
    int32_t _framesLeft = _stretchLength;
    float _peak = 0;
    float _peakBefore = 0;
};
