#pragma once

#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

/// Sounds as a constant level, its velocity / 128, and fades within 16 frames when the note is released. All levels and
/// their sums are exact.
class SampleVoice : public ZKPolyMidiInstrumentVoice {
    ZK_OBJECT(SampleVoice, ZKPolyMidiInstrumentVoice)
public:
    static constexpr int32_t fadeLength = 16;

    void startNote(int32_t note, int32_t velocity, int32_t offset) override;
    void process(float** in, float** out, int32_t frames) override;

private:
    int32_t _remainingFade = 0;
};

class SampleInstrument : public ZKPolyMidiInstrument {
    ZK_OBJECT(SampleInstrument, ZKPolyMidiInstrument)
public:
    /// A stereo instrument that runs.
    static ZKRef<SampleInstrument> newRunning(int32_t bufferSize, bool usesVoiceBuffers = true);

    int32_t getVoiceLimit() override { return _voiceLimit; }
    ZKPolyMidiInstrumentVoice* createVoice() override { return ZKNew<SampleVoice>().autorelease(); }

    /// Renders one buffer, as a driver does.
    void render(ZKList* events, float** out, int32_t frames);

    int32_t _voiceLimit = 32;
};
