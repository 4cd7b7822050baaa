#pragma once

#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

/// Adds to its input the value of its first parameter; writes down what happens to it.
class SampleProcessor : public ZKAudioProcessor {
    ZK_OBJECT(SampleProcessor, ZKAudioProcessor)
public:
    static ZKRef<SampleProcessor> newWithFormats(int32_t input, int32_t output);

    bool canProcessInPlace() override { return _canProcessInPlace; }
    void prepare() override;
    void unprepare() override;
    void process(float** in, float** out, int32_t frames) override;

    int32_t getParameterCount() override { return 3; }
    void setParameterValue(float value, int32_t index) override;
    float getParameterValue(int32_t index) override;
    std::vector<float> getValues() const { return {_values[0], _values[1], _values[2]}; }

    std::string _name;
    bool _canProcessInPlace = false;
    std::atomic<float> _values[3] = {};
    int32_t _processedFrames = 0;
    inline static std::string _heard;
};

/// Takes the sound of its source, as a sound card does.
class SampleDevice : public SampleProcessor {
    ZK_OBJECT(SampleDevice, SampleProcessor)
public:
    bool needsDriving() override { return false; }
    void runWithSettingsOf(ZKAudioProcessor* model) override {}
    void stopWith(ZKAudioProcessor* model) override {}
};

/// Lets the processors know each other.
void linkProcessors(ZKAudioProcessor* source, ZKAudioProcessor* destination);
/// They hold each other until this.
void unlinkProcessors(std::initializer_list<ZKAudioProcessor*> processors);
