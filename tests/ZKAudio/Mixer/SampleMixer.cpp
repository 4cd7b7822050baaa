/*
 * Builds the mixer that tests render by hand. The constructor sets the rate, the buffer and the
 * output format, then attaches the mixer and runs it, so that tracks and auxes can follow at once;
 * the destructor stops it. Both ways of rendering write into the same output channels and answer
 * copies, so a result outlasts the next call.
 */
#include "SampleMixer.h"

ZK_DESCRIBE(SampleDocument);

ZKRef<SampleProcessor> newSource(float level) {
    ZKRef<SampleProcessor> source = ZKNew<SampleProcessor>();
    source->setParameterValue(level, 0);
    return source;
}

SampleMixer::SampleMixer(ZKRef<ZKAudioMixer> mixer, int32_t outputCount, int32_t bufferSize)
    : _mixer(std::move(mixer)), _outputCount(outputCount),
      _outputs(ZKAudioMakeChannels(bufferSize, ZKAudioBus | outputCount)) {
    _mixer->setRecordsOnlyWhilePlaying(false);
    _mixer->setSampleRate(44100);
    _mixer->setBufferSize(bufferSize);
    _mixer->setOutputChannelFormat(ZKAudioBus | outputCount);
    _mixer->attachToDevice();
    _mixer->run();
}

SampleMixer::~SampleMixer() { _mixer->stop(); }

ZKAudioMixerTrack* SampleMixer::addTrack(int32_t type, int32_t channelFormat, const char* title) {
    const ZKRef<ZKAudioMixerTrack> track = ZKNew<ZKAudioMixerTrack>();
    track->setType(type);
    track->setChannelFormat(channelFormat);
    if (title)
        track->setTitle(ZKString::createWithCString(title));
    _mixer->_addTrack(track);
    return track;
}

ZKAudioMixerTrack* SampleMixer::addSource(float level, int32_t channelFormat) {
    ZKAudioMixerTrack* track = addTrack(ZKAudioMixerAudioTrack, channelFormat);
    track->setOutProcessor(newSource(level));
    return track;
}

ZKAudioMixerAux* SampleMixer::addAux(ZKAudioProcessor* processor) {
    const ZKRef<ZKAudioMixerAux> aux = ZKNew<ZKAudioMixerAux>();
    aux->setProcessor(processor);
    _mixer->_addAux(aux);
    return aux;
}

std::vector<float> SampleMixer::render() {
    // Only the first sample of each channel is taken, which is enough for sources of a constant
    // level.
    _mixer->process(nullptr, _outputs.get(), _mixer->getBufferSize());
    std::vector<float> samples;
    for (int32_t channel = 0; channel < _outputCount; ++channel)
        samples.push_back(_outputs[channel][0]);
    return samples;
}

// The outputs hold one buffer, so longer stretches are rendered in pieces: 20 frames with a buffer
// of 8 give 8, 8 and 4. With no frames the result is empty and the mixer is not called.
std::vector<float> SampleMixer::renderChannel(int32_t channel, int32_t frames) {
    std::vector<float> samples;
    while (frames > 0) {
        const int32_t count = std::min(frames, _mixer->getBufferSize());
        _mixer->process(nullptr, _outputs.get(), count);
        samples.insert(samples.end(), _outputs[channel], _outputs[channel] + count);
        frames -= count;
    }
    return samples;
}
