#pragma once

#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "tests/ZKAudio/PlugIns/effects/Effect.h"

// Effects in real libraries: each source in the folder "effects" is one.

std::string getEffectPath(const std::string& name);

/// As a search finds it. In a library that holds several effects, the number tells which one.
ZKRef<ZKAudioPlugInDescription> describeEffect(const std::string& name, const std::string& number = "");

/// The effect behind the processor that was made last of this library.
Effect& getLastEffect(const std::string& name);

/// From now on that effect throws when it gets sound.
inline void failAtSound(Effect& effect) {
    effect.process = effect.processReplacing = [](AEffect*, float**, float**, int32_t) { throw 1; };
}

/// While it lives, all effects throw when they are asked for that.
class EffectFailure {
public:
    explicit EffectFailure(int32_t opcode) { setenv("SAMPLE_EFFECT_THROWS_AT", std::to_string(opcode).c_str(), 1); }
    ~EffectFailure() { unsetenv("SAMPLE_EFFECT_THROWS_AT"); }
    EffectFailure(const EffectFailure&) = delete;
};
