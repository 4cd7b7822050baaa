#pragma once

#include "ZKAudio/Mixer/ZKAudioHeardGain.h"
#include "ZKAudio/Mixer/ZKAudioRunningProcessor.h"

#include <vector>

class ZKAudioMixerStrip;
struct ZKAudioMixerBuffer;

/// The sound of an aux. It goes on from one picture of the mixer to the next, and belongs to the audio thread.
struct ZKAudioMixerReturnSignal {
    std::shared_ptr<float*[]> channels; ///< two that tracks send to, then two that the effect fills
    int32_t resetCount = 0;
    ZKAudioHeardGain heardGain;
};

/// A mixer aux in a picture for the audio thread.
class ZKAudioMixerReturn {
public:
    std::shared_ptr<ZKAudioMixerReturnSignal> signal;
    ZKAudioRunningProcessor processor; ///< null in an empty aux
    float gain = 0;
    bool isPreFader = false;
    int32_t resetCount = 0; ///< how often the effect was told to forget its sound

    // -- Audio thread

    void process(const std::vector<ZKAudioMixerStrip>& tracks, int32_t auxIndex, int32_t frames) const;
    /// The outputs are a stereo pair.
    void addToOutputChannels(float* const* outputs, const ZKAudioMixerBuffer& buffer) const;
};
