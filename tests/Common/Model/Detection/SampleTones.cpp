/*
 * Makes test sounds as mono float samples: harmonic tones rendered from a list of notes, recorded
 * drums decoded by the sox tool, and a solo in which one note can be exchanged. The solo is built
 * on the tone renderer, and a sound can be mixed into another one that already has its full
 * length.
 */
#include "SampleTones.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <stdexcept>

namespace {

constexpr double attack = 0.01; // seconds
constexpr double release = 0.03;
constexpr double slide = 0.05;

double getLevel(const SampleTone& tone, bool isSlurred, double time) {
    const double rise = tone.isLegato ? 1 : std::min((time - tone.start) / attack, 1.0);
    const double fall = isSlurred ? 1 : std::min((tone.end - time) / release, 1.0);
    return std::min(rise, fall);
}

} // namespace

// The phase is counted in cycles and runs on from tone to tone, so a slur makes no jump in the
// wave. Gaps between the tones stay zero.
std::vector<float> renderTones(std::span<const SampleTone> tones, double duration, double sampleRate) {
    std::vector<float> samples(static_cast<size_t>(duration * sampleRate));
    double phase = 0;
    double pitch = 0;
    for (size_t i = 0; i < tones.size(); ++i) {
        const SampleTone& tone = tones[i];
        const bool isSlurred = i + 1 < tones.size() && tones[i + 1].isLegato;
        const auto end = static_cast<size_t>(tone.end * sampleRate);
        for (auto k = static_cast<size_t>(tone.start * sampleRate); k < std::min(end, samples.size()); ++k) {
            const double time = static_cast<double>(k) / sampleRate;
            // A slide adds the same part of the interval at each sample, over 2205 samples at
            // 44100 Hz. The first tone can't be legato, as this reads the one before it.
            const double step = tone.isLegato ? (tone.pitch - tones[i - 1].pitch) / slide / sampleRate : 0;
            pitch = time < tone.start + slide && step != 0 ? pitch + step : tone.pitch;
            phase += 440 * std::exp2((pitch - 69) / 12) / sampleRate;
            double value = 0;
            for (int harmonic = 1; harmonic <= 6; ++harmonic)
                value += std::sin(2 * M_PI * harmonic * phase) / harmonic;
            samples[k] = static_cast<float>(0.2 * getLevel(tone, isSlurred, time) * value);
        }
    }
    return samples;
}

std::vector<float> readDrum(const std::string& name) {
    const std::string command =
        "sox /usr/share/sonic-pi/samples/" + name + ".flac --type f32 --channels 1 --rate 44100 - 2> /dev/null";
    FILE* pipe = popen(command.c_str(), "r");
    std::vector<float> samples;
    std::array<float, 4096> block;
    while (const size_t count = std::fread(block.data(), sizeof(float), block.size(), pipe))
        samples.insert(samples.end(), block.begin(), block.begin() + static_cast<ptrdiff_t>(count));
    // The messages of sox are thrown away, so a failure shows in its exit status or in a lack of
    // samples.
    if (pclose(pipe) != 0 || samples.empty())
        throw std::runtime_error("cannot read " + name);
    return samples;
}

void addSound(std::vector<float>& sound, std::span<const float> added, double time) {
    const auto start = static_cast<size_t>(time * 44100);
    for (size_t i = 0; i < added.size() && start + i < sound.size(); ++i)
        sound[start + i] += added[i];
}

std::vector<float> renderSolo(double keyOfTenthNote, double sampleRate) {
    constexpr double duration = 20;
    std::vector<SampleTone> tones;
    for (double start = 0; start < duration; ++start)
        tones.push_back({start + 0.1, start + 0.5, 60});
    std::vector<float> solo = renderTones(tones, duration, sampleRate);
    const SampleTone newNote[] = {{0, 0.4, keyOfTenthNote}};
    // The new tenth note is rendered by itself and laid over the old one. Another key in the list
    // itself would shift the phase of the notes behind it.
    std::ranges::copy(renderTones(newNote, 0.4, sampleRate), solo.begin() + static_cast<ptrdiff_t>(9.1 * sampleRate));
    return solo;
}
