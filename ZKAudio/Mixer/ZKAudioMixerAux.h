#pragma once

#include "ZKFoundation/Model/ZKModelObject.h"

#include <memory>

class ZKAudioMixer;
class ZKAudioMixerReturn;
struct ZKAudioMixerReturnSignal;
class ZKAudioProcessor;

/// An effect that all tracks of a mixer share. Each sends a part of its sound there, and what the effect makes of the
/// sum goes to the main output.
class ZKAudioMixerAux : public ZKModelObject {
    ZK_OBJECT(ZKAudioMixerAux, ZKModelObject)
public:
    static ZKModelObjectChangeKind* getProcessorChangeKind();
    static ZKModelObjectChangeKind* getGainChangeKind();

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    bool hasSuperobject() override { return true; }
    ZKModelObject* getSuperobject() override;

    /// Null makes the aux an empty one.
    void setProcessor(ZKAudioProcessor* processor);
    ZKAudioProcessor* getProcessor() const { return _processor; }
    void setGainFloatValue(float gain);
    float getGainFloatValue() const { return _gain; }
    /// Whether tracks send before their own gain.
    bool isPreFader() const { return _isPreFader; }

    /// Not retained.
    void _setMixer(ZKAudioMixer* mixer);
    void forgetMixer() { _mixer = nullptr; }
    ZKAudioMixer* getMixer() const { return _mixer; }

    // -- For the mixer

    void startProcessing();
    void stopProcessing();
    /// Forgets the sound of the effect at the next buffer.
    void resetEffect() { ++_resetCount; }
    /// The aux as the audio thread sees it.
    ZKAudioMixerReturn makeReturn();

private:
    int32_t getInputChannelFormat() const;
    void checkProcessor() const;

    float _gain = 0.5f;
    ZKAudioMixer* _mixer = nullptr;
    ZKRef<ZKAudioProcessor> _processor;
    bool _isPreFader = false;
    std::shared_ptr<ZKAudioMixerReturnSignal> _signal; ///< null while the mixer stands still
    int32_t _resetCount = 0;
};
