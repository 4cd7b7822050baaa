#pragma once

#include <span>
#include <string>
#include <vector>

/// A note of a simple voice.
struct SampleTone {
    double start; ///< seconds, as is the end
    double end;
    double pitch;          ///< MIDI note
    bool isLegato = false; ///< slides from the one before, without an attack
};

std::vector<float> renderTones(std::span<const SampleTone> tones, double duration, double sampleRate);
/// Of 20 seconds, with a note in each. Only the tenth one has this key: all other samples stay the same.
std::vector<float> renderSolo(double keyOfTenthNote, double sampleRate);

/// One recorded drum at 44.1 kHz, such as "bd_haus".
std::vector<float> readDrum(const std::string& name);
void addSound(std::vector<float>& sound, std::span<const float> added, double time);
