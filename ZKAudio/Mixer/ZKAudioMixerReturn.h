#pragma once

#include "ZKAudio/Mixer/ZKAudioHeardGain.h"
#include "ZKAudio/Mixer/ZKAudioRunningProcessor.h"

#include <vector>

class ZKAudioMixerStrip;
struct ZKAudioMixerBuffer;

/// A mixer aux in a picture for the audio thread.
class ZKAudioMixerReturn {
public:
    /// Two channels that tracks send to, then two that the effect fills.
    std::shared_ptr<float*[]> channels;
    ZKAudioRunningProcessor processor; ///< null in an empty aux
    float gain = 0;
    std::shared_ptr<ZKAudioHeardGain> heardGain;
    bool isPreFader = false;

    // -- Audio thread

    void process(const std::vector<ZKAudioMixerStrip>& tracks, int32_t auxIndex, int32_t frames) const;
    /// The outputs are a stereo pair.
    void addToOutputChannels(float* const* outputs, const ZKAudioMixerBuffer& buffer) const;
};
