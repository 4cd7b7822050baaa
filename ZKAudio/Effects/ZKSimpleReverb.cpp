/*
 * Makes reverberation by sending limited input through parallel combs and then through all-pass
 * filters in series, once for each channel of the room. The constructor cuts one sample array into
 * the delay lines that hold the echoes. For each buffer, getLevels turns the parameters into
 * factors, and the stereo or mono loop mixes the room with the direct sound. The delay lines carry
 * echoes from buffer to buffer until reset silences them.
 */
#include "ZKAudio/Effects/ZKSimpleReverb.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(ZKSimpleReverb);

namespace {

constexpr ZKAudioParameter parameters[] = {
    {.name = "Room Size", .defaultValue = 0.5f},
    {.name = "Gain", .unit = "gain", .defaultValue = 1},
    {.name = "Damping", .unit = "%", .defaultValue = 0.5f},
    {.name = "Wet level", .unit = "dB", .defaultValue = 1.0f / 3},
    {.name = "Dry level", .unit = "dB"},
    {.name = "Width", .unit = "%", .defaultValue = 1},
};
static_assert(std::size(parameters) == ZKSimpleReverb::ParameterCount);

// What the value of each parameter means to the sound.
constexpr struct {
    // A room size of 0.5 becomes a feedback of 0.5 * 0.28 + 0.7 = 0.84. Even a value of 1 gives
    // 0.98, which is below 1, so echoes still die away.
    float factor;
    float offset;

    float operator()(float value) const { return value * factor + offset; }
} meanings[] = {{0.28f, 0.7f}, {0.015f, 0}, {0.4f, 0}, {3, 0}, {2, 0}, {1, 0}};
static_assert(std::size(meanings) == ZKSimpleReverb::ParameterCount);

// In samples, whatever the sample rate.
constexpr int32_t combLengths[] = {1116, 1188, 1277, 1356, 1422, 1491, 1557, 1617};
constexpr int32_t allPassLengths[] = {556, 441, 341, 225};
// How much longer the lines of the right channel are, so that the room sounds wide.
constexpr int32_t stereoSpread = 23;

constexpr float allPassFeedback = 0.5f;

// Nothing for what cannot be heard.
float limitInput(float sample) { return std::abs(sample) >= 0.00001f ? std::clamp(sample, -3.0f, 3.0f) : 0; }

ZKString* getDecibelText(float factor) {
    // Written as a negation so that NaN ends here too, not just zero and negative factors.
    if (!(factor > 0))
        return "-inf"_zk;
    // In tenths of a decibel: a factor of 2 gives 60.2, rounded to 60 and shown as 6.0.
    const float tenths = std::round(200 * std::log10(factor));
    return ZKString::createWithFormat("%0.1f", tenths / 10 + 0.0f); // never "-0.0"
}

} // namespace

ZKSimpleReverb::ZKSimpleReverb() : ZKAudioProcessor(parameters) {
    // The lines lie one after another in _samples and must fit exactly: 12587 samples for the left
    // channel and 12 * 23 more for the right make 25450. Whoever changes a length or the spread
    // must change the array's size as well. The lines point into this very object, so a plain copy
    // would share the original's samples.
    float* samples = _samples.data();
    const auto setUp = [&samples](DelayLine& line, int32_t length) {
        line = {.samples = samples, .length = length};
        samples += length;
    };
    for (int32_t spread = 0; Channel & channel : _channels) {
        for (size_t i = 0; i < channel.combs.size(); ++i)
            setUp(channel.combs[i].line, combLengths[i] + spread);
        for (size_t i = 0; i < channel.allPasses.size(); ++i)
            setUp(channel.allPasses[i], allPassLengths[i] + spread);
        spread += stereoSpread;
    }
    reset();
}

void ZKSimpleReverb::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    // Those of old mixers begin anew.
    const int32_t mixerVersion = coder->getVersionForClassname("ZKAudioMixer"_zk);
    // Follows the inherited call, so that the defaults replace whatever that has restored.
    if (mixerVersion >= 1 && mixerVersion <= 3)
        setDefaultParameterValues();
}

ZKString* ZKSimpleReverb::getName() { return "Reverb"_zk; }

// -- Parameters

ZKString* ZKSimpleReverb::getParameterName(int32_t index) {
    return hasParameter(index) ? Inherited::getParameterName(index) : "Parameter"_zk;
}

ZKString* ZKSimpleReverb::getParameterValueText(int32_t index, float value) {
    switch (index) {
    case RoomSize: return ZKString::createWithFormat("%f", meanings[index](value));
    case WetLevel:
    case DryLevel: return getDecibelText(meanings[index](value));
    // Gain shows the parameter itself, 1 as "100 %", and not the factor of 0.015 that the sound
    // gets.
    case Gain: return ZKString::createWithFormat("%i %%", ZKTruncate(std::round(value * 100)));
    case Damping:
    case Width: return ZKString::createWithFormat("%i", ZKTruncate(value * 100));
    default: return ""_zk;
    }
}

ZKSimpleReverb::Levels ZKSimpleReverb::getLevels() {
    const auto get = [this](Parameter index) { return meanings[index](getParameterValue(index)); };
    const float wet = get(WetLevel);
    const float width = get(Width);
    // The two wet shares add up to wet at any width. A width of 1 keeps each side's room to
    // itself; a width of 0 gives both sides half of each.
    return {
        .gain = get(Gain),
        .fading = {.feedback = get(RoomSize), .damping = get(Damping)},
        .wetSame = wet * (width / 2 + 0.5f),
        .wetOther = wet * ((1 - width) / 2),
        .dry = get(DryLevel),
    };
}

// -- Sound

void ZKSimpleReverb::prepare() {
    Inherited::prepare();
    reset();
}

void ZKSimpleReverb::unprepare() {
    reset();
    Inherited::unprepare();
}

void ZKSimpleReverb::reset() {
    // The positions in the lines may stay where they are, since a line full of zeros sounds the
    // same from anywhere. The damped echoes live outside the array and would otherwise feed old
    // sound back in.
    _samples.fill(0);
    for (Channel& channel : _channels)
        for (Comb& comb : channel.combs)
            comb.dampedEcho = 0;
}

inline float ZKSimpleReverb::DelayLine::read() const { return samples[index]; }

inline void ZKSimpleReverb::DelayLine::write(float sample) {
    // Overwrites the oldest sample, the one that read has just returned; a write before the read
    // would lose it.
    samples[index] = sample;
    if (++index == length)
        index = 0;
}

inline float ZKSimpleReverb::Comb::process(float sample, Fading fading) {
    const float echo = line.read();
    // A one-pole low-pass in the feedback path: the more damping, the more of the previous value
    // remains and the faster high frequencies fade. The echo returned is the one before this
    // filtering.
    dampedEcho = fading.damping * dampedEcho + (1 - fading.damping) * echo;
    line.write(sample + dampedEcho * fading.feedback);
    return echo;
}

inline float ZKSimpleReverb::Channel::process(float sample, Fading fading) {
    float sound = 0;
    for (Comb& comb : combs)
        sound += comb.process(sample, fading);
    // Each all-pass takes the result of the one before it, whereas the combs all hear the same
    // input.
    for (DelayLine& line : allPasses) {
        const float echo = line.read();
        line.write(sound + echo * allPassFeedback);
        sound = echo - sound;
    }
    return sound;
}

void ZKSimpleReverb::process(float** in, float** out, int32_t frames) {
    const Levels levels = getLevels();
    // Returns without touching the output, so a buffer processed in place keeps its sound.
    if (levels.gain == 0 || getInputChannelFormat() != getOutputChannelFormat())
        return;
    if (getInputChannelFormat() == ZKAudioStereo)
        processStereo(in, out, frames, levels);
    else if (getInputChannelFormat() == ZKAudioMono)
        processMono(in[0], out[0], frames, levels);
}

void ZKSimpleReverb::processStereo(float** in, float** out, int32_t frames, const Levels& levels) {
    auto& [leftRoom, rightRoom] = _channels;
    for (int32_t i = 0; i < frames; ++i) {
        // Both sides are read before either output is written, because the output may be the same
        // memory.
        const float left = in[0][i];
        const float right = in[1][i];
        // Both rooms get the same sum; they differ by the lengths of their lines. NaN fails the
        // comparison in limitInput and becomes 0, so it cannot circulate in the feedback.
        const float sound = limitInput(left + right) * levels.gain;
        const float wetLeft = leftRoom.process(sound, levels.fading);
        const float wetRight = rightRoom.process(sound, levels.fading);
        // In place, the output still holds the input here, so the direct sound comes out at 1 +
        // dry.
        out[0][i] = out[0][i] + levels.wetSame * wetLeft + levels.wetOther * wetRight + levels.dry * left;
        out[1][i] = out[1][i] + levels.wetSame * wetRight + levels.wetOther * wetLeft + levels.dry * right;
    }
}

void ZKSimpleReverb::processMono(const float* in, float* out, int32_t frames, const Levels& levels) {
    for (int32_t i = 0; i < frames; ++i) {
        // Mono uses the first room alone and leaves out wetOther, so a width of 0 halves the
        // room's sound.
        const float wet = _channels[0].process(limitInput(in[i]) * levels.gain, levels.fading);
        out[i] = levels.dry * in[i] + levels.wetSame * wet;
    }
}
