#pragma once

#include "tests/ZKAudio/Mixer/SampleDocument.h"
#include "tests/ZKAudio/Processing/SampleProcessors.h"

/// Plays a constant level in all its channels.
ZKRef<SampleProcessor> newSource(float level);

/// A mixer without a device, which is rendered by hand.
class SampleMixer {
public:
    explicit SampleMixer(int32_t outputCount = 2, int32_t bufferSize = 8)
        : SampleMixer(ZKNew<ZKAudioMixer>(), outputCount, bufferSize) {}
    explicit SampleMixer(ZKRef<ZKAudioMixer> mixer, int32_t outputCount = 2, int32_t bufferSize = 8);
    ~SampleMixer();

    ZKAudioMixer* operator->() const { return _mixer; }
    operator ZKAudioMixer*() const { return _mixer; }

    /// A new track at the end; the title may be null.
    ZKAudioMixerTrack* addTrack(int32_t type, int32_t channelFormat, const char* title = nullptr);
    ZKAudioMixerTrack* addSource(float level, int32_t channelFormat = ZKAudioStereo);
    ZKAudioMixerAux* addAux(ZKAudioProcessor* processor);

    /// Renders a buffer and answers the first sample of each channel.
    std::vector<float> render();
    /// Renders so many frames and answers the samples of a channel.
    std::vector<float> renderChannel(int32_t channel, int32_t frames);

private:
    ZKRef<ZKAudioMixer> _mixer;
    int32_t _outputCount;
    ZKAudioChannels _outputs;
};
