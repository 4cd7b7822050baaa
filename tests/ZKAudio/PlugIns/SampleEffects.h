#pragma once

#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "tests/ZKAudio/PlugIns/effects/Effect.h"

// Effects in real libraries: each source in the folder "effects" is one.

std::string getEffectPath(const std::string& name);

/// As a search finds it. In a library that holds several effects, the number tells which one.
ZKRef<ZKAudioPlugInDescription> describeEffect(const std::string& name, const std::string& number = "");

/// The effect behind the processor that was made last of this library.
Effect& getLastEffect(const std::string& name);
