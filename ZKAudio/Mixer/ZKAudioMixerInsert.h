#pragma once

#include "ZKAudio/Mixer/ZKAudioRunningProcessor.h"
#include "ZKFoundation/Model/ZKModelObject.h"

class ZKAudioMixer;
class ZKAudioMixerTrack;
class ZKAudioProcessor;

/// A place for an effect in a mixer track. All tracks of a mixer have the same number of them; those without a
/// processor are free.
class ZKAudioMixerInsert : public ZKModelObject {
    ZK_OBJECT(ZKAudioMixerInsert, ZKModelObject)
public:
    static ZKModelObjectChangeKind* getProcessorChangeKind();
    static ZKModelObjectChangeKind* getBypassChangeKind();

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    bool hasSuperobject() override { return true; }
    ZKModelObject* getSuperobject() override;
    void observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) override;

    /// Null frees the slot.
    virtual void setProcessor(ZKAudioProcessor* processor);
    ZKAudioProcessor* getProcessor() const { return _processor; }
    void setIsBypassing(bool isBypassing);
    bool isBypassing() const { return _isBypassing; }

    /// Not retained.
    void _setTrack(ZKAudioMixerTrack* track) { _track = track; }
    ZKAudioMixerTrack* getTrack() const { return _track; }
    /// Null without a track.
    ZKAudioMixer* getMixer() const;

    /// Tells the log when the effect cannot work in this track; then the slot does nothing.
    void checkProcessor() const;
    /// For the mixer's next picture; null when there is nothing to run.
    ZKAudioRunningProcessor runProcessor();
    /// How much of what it has heard the effect may still have. For the audio thread.
    const std::shared_ptr<int32_t>& getRingingFrames() const { return _ringingFrames; }
    /// Whether the effect works with the channels that the track has.
    bool canProcess() const;

protected:
    void exchangeProcessor(ZKAudioProcessor* processor);
    /// What the log says of an effect that needs other buffers for its output.
    virtual const char* getInPlaceWarning() const { return "Insert effect cannot process input buffers. Ignoring."; }

    ZKRef<ZKAudioProcessor> _processor;
    ZKAudioMixerTrack* _track = nullptr;
    bool _isBypassing = false;
    std::shared_ptr<int32_t> _ringingFrames = std::make_shared<int32_t>(0);
};
