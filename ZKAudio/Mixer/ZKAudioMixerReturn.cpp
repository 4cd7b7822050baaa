/*
 * Plays a mixer aux for the audio thread. Tracks add their sends to the first two channels, the
 * effect fills the other two from them, and those are added to the outputs afterwards, so
 * process() has to come first in a buffer.
 */
#include "ZKAudio/Mixer/ZKAudioMixerReturn.h"

#include "ZKAudio/Mixer/ZKAudioMixerStrip.h"
#include "ZKAudio/Processing/ZKAudioProcessor.h"

#include <utility>

void ZKAudioMixerReturn::process(const std::vector<ZKAudioMixerStrip>& tracks, int32_t auxIndex, int32_t frames) const {
    float** const sent = signal->channels.get();
    float** const returned = sent + 2;
    // Cleared before the early return, or a stopped effect would leave its last buffer to be added
    // again.
    ZKAudioClearChannels(sent, ZKAudioFloat32, frames, ZKAudioBus | 4);
    if (!processor || !processor->isRunning())
        return;
    if (std::exchange(signal->resetCount, resetCount) != resetCount)
        processor->reset();
    const int32_t sentCount = processor->getInputChannelCount();
    for (const ZKAudioMixerStrip& track : tracks)
        track.addToAuxBuffers(sent, sentCount, auxIndex, isPreFader);
    processor->applyQueuedEvents();
    processor->process(sent, returned, frames);
}

void ZKAudioMixerReturn::addToOutputChannels(float* const* outputs, const ZKAudioMixerBuffer& buffer) const {
    const ZKAudioGain level = signal->heardGain.goTo(gain, buffer.frames, buffer.isOnlyHeard);
    if (processor)
        ZKAudioAddStereo(outputs[0], outputs[1], signal->channels[2], signal->channels[3], {level, level},
                         buffer.frames);
}
