#include "SampleProcessors.h"

ZK_DESCRIBE(SampleProcessor);
ZK_DESCRIBE(SampleDevice);

ZKRef<SampleProcessor> SampleProcessor::newWithFormats(int32_t input, int32_t output) {
    ZKRef<SampleProcessor> processor = ZKNew<SampleProcessor>();
    processor->setInputChannelFormat(input);
    processor->setOutputChannelFormat(output);
    processor->setBufferSize(4);
    return processor;
}

void SampleProcessor::prepare() {
    _heard += "+" + _name;
    Inherited::prepare();
}

void SampleProcessor::unprepare() {
    _heard += "-" + _name;
    Inherited::unprepare();
}

void SampleProcessor::process(float** in, float** out, int32_t frames) {
    _processedFrames += frames;
    for (int32_t channel = 0; channel < getOutputChannelCount(); ++channel)
        for (int32_t i = 0; i < frames; ++i)
            out[channel][i] = _values[0] + (channel < getInputChannelCount() ? in[channel][i] : 0);
}

void SampleProcessor::setParameterValue(float value, int32_t index) {
    if (index >= 0 && index < 3)
        _values[index] = value;
    Inherited::setParameterValue(value, index);
}

float SampleProcessor::getParameterValue(int32_t index) { return _values[index]; }

void linkProcessors(ZKAudioProcessor* source, ZKAudioProcessor* destination) {
    source->setDestinationProcessor(destination);
    destination->setSourceProcessor(source);
}

void unlinkProcessors(std::initializer_list<ZKAudioProcessor*> processors) {
    for (ZKAudioProcessor* processor : processors) {
        processor->setSourceProcessor(nullptr);
        processor->setDestinationProcessor(nullptr);
    }
}
