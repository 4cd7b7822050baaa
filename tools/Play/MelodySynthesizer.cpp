/*
 * Renders melodies and single notes to stereo sound with FluidSynth. Each sound begins by choosing
 * an instrument, which first silences the synthesizer and brings it to the start of one of its
 * blocks. Notes are then switched on and off between stretches of rendering, and renderUpTo is the
 * one place where frames are made and counted.
 */
#include "tools/Play/MelodySynthesizer.h"

#include "tools/Play/WrittenNote.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <stdexcept>
#include <string>

namespace {

constexpr const char* soundfont = "/usr/share/sounds/sf2/FluidR3_GM.sf2";
constexpr int32_t channel = 0;
constexpr int32_t drumBank = 128;
constexpr int32_t loud = 100; // velocities
constexpr int32_t soft = 84;

} // namespace

// A melody that is not for drums needs at least one note here.
int32_t Melody::getKey() const { return instrument == drums ? 0 : WrittenNote::parse(notes).front().key; }

// Whole beats only: 32 steps at 4 to the beat are 8, and 30 would be 7.
int32_t Melody::countBeats() const { return WrittenNote::countSteps(notes) / stepsPerBeat; }

MelodySynthesizer::MelodySynthesizer() : _settings(new_fluid_settings()) {
    // The settings come before the synthesizer, which takes its sample rate from them when it is
    // made.
    fluid_settings_setnum(_settings.get(), "synth.sample-rate", StereoSound::sampleRate);
    fluid_settings_setnum(_settings.get(), "synth.gain", 0.5);
    fluid_settings_setint(_settings.get(), "synth.chorus.active", 0);
    _synthesizer.reset(new_fluid_synth(_settings.get()));
    if (!_synthesizer || fluid_synth_sfload(_synthesizer.get(), soundfont, true) == FLUID_FAILED)
        throw std::runtime_error(std::string("The soundfont ") + soundfont + " cannot be read.");
}

void MelodySynthesizer::chooseInstrument(int32_t instrument) {
    awaitSilence();
    const bool isDrums = instrument == Melody::drums;
    fluid_synth_set_channel_type(_synthesizer.get(), channel, isDrums ? CHANNEL_TYPE_DRUM : CHANNEL_TYPE_MELODIC);
    fluid_synth_bank_select(_synthesizer.get(), channel, isDrums ? drumBank : 0);
    // Comes last, since FluidSynth looks for the preset now, in the bank that was selected before.
    fluid_synth_program_change(_synthesizer.get(), channel, isDrums ? 0 : instrument);
}

/// Notes that are reset fade, and would be heard in the next sound. That begins with a block of the synthesizer, and so
/// at once.
void MelodySynthesizer::awaitSilence() {
    constexpr float silence = 1e-5f;
    constexpr int32_t blockCount = 64;
    const int32_t blockLength = fluid_synth_get_internal_bufsize(_synthesizer.get());
    fluid_synth_system_reset(_synthesizer.get());
    StereoSound rest;
    do {
        rest = {};
        // Ends on a border between blocks: with blocks of 64 frames and 100 frames played, it
        // renders 4096 - 36 = 4060, which makes 4160, or 65 blocks. Each pass starts with an empty
        // sound, so that only the newest stretch is tested for silence.
        renderUpTo(blockCount * blockLength - _frameCount % blockLength, rest);
    } while (rest.findPeak() > silence);
}

StereoSound MelodySynthesizer::playLoop(const Melody& melody, double tempo) {
    chooseInstrument(melody.instrument);
    // At 44100 frames a second, tempo 120 and 4 steps to the beat, this is 5512.5.
    const double framesPerStep = StereoSound::sampleRate * 60 / tempo / melody.stepsPerBeat;
    StereoSound firstRound, secondRound;
    play(melody, framesPerStep, firstRound);
    // Nothing is reset between the rounds, so the second one begins with what still rings from the
    // first.
    play(melody, framesPerStep, secondRound);
    return secondRound;
}

void MelodySynthesizer::play(const Melody& melody, double framesPerStep, StereoSound& sound) {
    // Entries of the same step stay in the order in which they were put in. The ends, which have
    // velocity 0, go in first: otherwise a key that is struck again as its last note ends would
    // fall silent at once.
    std::multimap<int32_t, std::pair<int32_t, int32_t>> events; // keys and velocities by their steps
    for (const WrittenNote& note : WrittenNote::parse(melody.notes))
        events.emplace(note.step + note.length, std::pair(note.key, 0));
    for (const WrittenNote& note : WrittenNote::parse(melody.notes))
        events.emplace(note.step, std::pair(note.key, note.step % melody.stepsPerBeat == 0 ? loud : soft));
    for (const auto& [step, event] : events) {
        // Counted from the beginning each time, so that the rounding of half frames does not add
        // up.
        renderUpTo(step * framesPerStep, sound);
        fluid_synth_noteon(_synthesizer.get(), channel, event.first, event.second);
    }
    renderUpTo(WrittenNote::countSteps(melody.notes) * framesPerStep, sound);
}

StereoSound MelodySynthesizer::playNote(int32_t instrument, int32_t key, double longest) {
    constexpr float silence = 0.003f; // of the loudest moment
    constexpr double step = 0.1;      // seconds
    chooseInstrument(instrument);
    StereoSound sound;
    fluid_synth_noteon(_synthesizer.get(), channel, key, loud);
    // These values let the first step run. After it, a last tenth of a second at or below 0.3
    // percent of the peak ends the note, as does complete silence.
    float peak = 0, lastPeak = 1;
    for (int32_t count = 1; count <= std::lround(longest / step) && lastPeak > silence * peak; ++count) {
        const size_t start = sound.getFrameCount();
        renderUpTo(count * step * StereoSound::sampleRate, sound);
        lastPeak = sound.findPeak(start);
        peak = std::max(peak, lastPeak);
    }
    return sound;
}

void MelodySynthesizer::renderUpTo(double frame, StereoSound& sound) {
    // The frame is counted from the start of this sound, and must not lie before its present end,
    // or resize would cut it.
    const auto start = static_cast<int>(sound.getFrameCount());
    const auto end = static_cast<int>(std::lround(frame));
    sound.left.resize(static_cast<size_t>(end));
    sound.right.resize(static_cast<size_t>(end));
    _frameCount += end - start;
    fluid_synth_write_float(_synthesizer.get(), end - start, sound.left.data(), start, 1, sound.right.data(), start, 1);
}
