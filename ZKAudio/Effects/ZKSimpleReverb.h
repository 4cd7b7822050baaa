#pragma once

#include "ZKAudio/Processing/ZKAudioProcessor.h"

#include <array>

/// A room: echoes in eight lengths a channel, each duller than the last, which four all-pass filters blur into one
/// sound. The tuning is that of Freeverb, which is in the public domain.
class ZKSimpleReverb : public ZKAudioProcessor {
    ZK_OBJECT(ZKSimpleReverb, ZKAudioProcessor)
public:
    enum Parameter : int32_t { RoomSize, Gain, Damping, WetLevel, DryLevel, Width, ParameterCount };

    ZKSimpleReverb();
    void awakeFromCoder(ZKCoder* coder) override;

    ZKString* getName() override;
    bool canProcessInPlace() override { return true; }

    ZKString* getParameterName(int32_t index) override;
    ZKString* getParameterValueText(int32_t index, float value) override;

    /// Works in place wherever it can: there the sound itself stays beside that of the room.
    bool needsWorkBuffers() override { return getInputChannelCount() > getOutputChannelCount(); }
    void prepare() override;
    void unprepare() override;
    void reset() override;
    /// Stereo sound is added to the output, mono sound replaces it.
    void process(float** in, float** out, int32_t frames) override;

private:
    /// Each sample can be read `length` frames after it was written. In every frame a line is read, then written.
    struct DelayLine {
        float* samples = nullptr;
        int32_t length = 0;
        int32_t index = 0;

        float read() const;
        void write(float sample);
    };
    /// How echoes fade: as a whole, and their high frequencies before the others.
    struct Fading {
        float feedback;
        float damping;
    };
    struct Comb {
        DelayLine line;
        float dampedEcho = 0;

        float process(float sample, Fading fading);
    };
    struct Channel {
        std::array<Comb, 8> combs;
        std::array<DelayLine, 4> allPasses;

        float process(float sample, Fading fading);
    };
    /// The parameters as the sound takes them.
    struct Levels {
        float gain;
        Fading fading;
        float wetSame, wetOther; ///< of the room's sound from the same side and from the other one
        float dry;
    };

    Levels getLevels();
    void processStereo(float** in, float** out, int32_t frames, const Levels& levels);
    void processMono(const float* in, float* out, int32_t frames, const Levels& levels);

    std::array<Channel, 2> _channels;
    std::array<float, 25450> _samples;
};
