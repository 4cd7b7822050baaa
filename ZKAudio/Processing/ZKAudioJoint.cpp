/*
 * Hides the jump at a cut by adding an offset to the new sound that shrinks to zero within 128
 * frames.
 */
#include "ZKAudio/Processing/ZKAudioJoint.h"

void ZKAudioJoint::join(std::span<float> samples, bool isCut) noexcept {
    if (samples.empty())
        return;
    if (isCut) {
        _step = _lastSample - samples.front();
        _framesLeft = length;
    }
    for (size_t frame = 0; frame < samples.size() && _framesLeft > 0; ++frame)
        samples[frame] += _step * static_cast<float>(--_framesLeft) / length;
    // Taken after the offset is added, so a cut during a joint starts from what was heard.
    _lastSample = samples.back();
}
