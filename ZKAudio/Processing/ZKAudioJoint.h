#pragma once

#include <cstdint>
#include <span>

/// Where a sound is cut and another one follows, or silence, loudspeakers click. With a joint the other one begins
/// where the first has ended, and goes over to its own within a moment. Each channel has one, through which all its
/// buffers go.
class ZKAudioJoint {
public:
    /// In frames.
    static constexpr int32_t length = 128;

    /// The buffer that follows the last one: after a cut it doesn't go on from there.
    void join(std::span<float> samples, bool isCut) noexcept;
    /// Whether what follows still goes over to its own.
    bool isJoining() const noexcept { return _framesLeft > 0; }

private:
    float _lastSample = 0;
    float _step = 0; ///< from the sound that follows to the one before
    int32_t _framesLeft = 0;
};
