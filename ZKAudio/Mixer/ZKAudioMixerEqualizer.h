#pragma once

#include "ZKAudio/Mixer/ZKAudioMixerInsert.h"

/// A place for an equalizer, which a track passes before its inserts. The slot is its processor's superobject, and what
/// it holds can be undone.
class ZKAudioMixerEqualizer : public ZKAudioMixerInsert {
    ZK_OBJECT(ZKAudioMixerEqualizer, ZKAudioMixerInsert)
public:
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void finishDecodingWithCoder(ZKCoder* coder) override;

    void setProcessor(ZKAudioProcessor* processor) override;

protected:
    const char* getInPlaceWarning() const override { return "EQ cannot process input buffers. Ignoring."; }
};
