#pragma once

#include "Common/Model/Playing/SXPlayParameters.h"
#include "Orvo/Engine/OVGainRamp.h"
#include "Orvo/Engine/OVProgram.h"
#include "ZKAudio/Instruments/ZKPolyMidiInstrumentVoice.h"

#include <optional>

/// Plays the phrase of one key for as long as the key is held.
class OVVoice : public ZKPolyMidiInstrumentVoice {
    ZK_OBJECT(OVVoice, ZKPolyMidiInstrumentVoice)
public:
    void unprepare() override;

    // -- Audio thread

    /// Stays free when the key has no phrase.
    void startNote(int32_t key, int32_t velocity, int32_t offset) override;
    void kill() override;
    /// Adds the phrase to the outputs.
    void process(float** in, float** out, int32_t frames) override;

protected:
    OVInstrument* getOwner() const;

    /// Adds the phrase to its pair of outputs, from the first frame up to the end, where it has faded for so many
    /// frames.
    void render(float** out, int32_t first, int32_t end, int32_t fadeLength) noexcept;
    /// Begins at the gains of the key, without a ramp.
    void resetGains() noexcept;

    /// Whether the cycle comes to an end although the phrase does not loop.
    virtual bool loopsPhrase() const noexcept { return false; }
    /// The cycle has come to its end. It begins anew, unless another player takes its place here.
    virtual void phraseDidWrap() noexcept {}

    OVPhrasePlayer* _player = nullptr;

private:
    /// The program and its phrases, which stay in place while one of them is played.
    struct Hold {
        explicit Hold(const OVInstrument& instrument) noexcept;
        ZKPublished<ZKRef<OVProgram>>::Reader program;
        ZKPublished<OVProgram::Players>::Reader players;
    };
    /// What is left of a cycle: it fades under the next one.
    struct Rest {
        static constexpr int32_t length = 100;
        float left[length];
        float right[length];
        int32_t next = length;

        void take(OVPhrasePlayer& player) noexcept;
        void add(float** out, int32_t frames) noexcept;
    };

    OVGainRamp::Gains findGains() const noexcept;
    void updateParameters() noexcept;
    void renderPhrase(float** out, int32_t frames) noexcept;
    void wrap() noexcept;

    std::optional<Hold> _hold;
    SXPlayParameters _parameters;
    float _velocityFactor = 1;
    OVGainRamp _gains;
    Rest _rest;
};
