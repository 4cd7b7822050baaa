#pragma once

#include "ZKAudio/Mixer/ZKAudioMixing.h"

#include <algorithm>

/// A gain that somebody may change while it is heard. Loudspeakers would click at a jump, and so it glides there. It
/// belongs to the audio thread, and goes on from one picture of the mixer to the next.
class ZKAudioHeardGain {
public:
    /// In frames.
    static constexpr int32_t glideLength = 512;

    /// For the next buffer. Without a glide it begins with its own gain, as after a pause and in files.
    ZKAudioGain goTo(float gain, int32_t frames, bool glides) noexcept {
        if (!glides || !_isHeard)
            _last = _goal = gain;
        _isHeard = true;
        if (gain != _goal)
            _framesLeft = glideLength;
        _goal = gain;
        const float start = _last;
        _last = frames < _framesLeft
                    ? start + (gain - start) * static_cast<float>(frames) / static_cast<float>(_framesLeft)
                    : gain;
        _framesLeft = std::max(_framesLeft - frames, 0);
        return {start, _last};
    }

private:
    bool _isHeard = false;
    float _last = 0;
    float _goal = 0;
    int32_t _framesLeft = 0;
};
