/*
 * Plays each track in its own instance of the plug-in and adds them all up in stereo. The
 * constructor gives every instance its state and its first gains; each call of play then renders
 * strip after strip into shared buffers, applies the gains there and adds the result to the
 * output. The position moves on by the length of each call, so calls have to follow one another in
 * the order of the song.
 */
#include "tools/Play/SongPlayer.h"

#include "Host/HostException.h"
#include "tools/Play/PhraseProgram.h"

#include <algorithm>
#include <cmath>

namespace {

void addSamples(const std::vector<float>& samples, std::span<float> sum) {
    for (size_t frame = 0; frame < sum.size(); ++frame)
        sum[frame] += samples[frame];
}

} // namespace

SongPlayer::SongPlayer(const HostPlugIn& plugIn, const HostSong& song, std::span<const Track> tracks, double sampleRate)
    : _sampleRate(sampleRate) {
    const PlugInType* const stereo = plugIn.findType(2);
    if (!stereo)
        throw HostException("The plug-in has no stereo outputs.");
    for (const auto& [part, state] : tracks) {
        Strip strip{part,
                    part.makeSong(song),
                    ChannelMix(song, part.sound.channel),
                    {},
                    std::make_unique<HostInstance>(*stereo, sampleRate)};
        strip.instance->setOffline(true);
        if (!strip.instance->setState(state))
            throw HostException("The plug-in refuses its state.");
        // Set at once, so that the first frames don't glide from some other gain.
        strip.gains.set(strip.mix.getMoment(0).gains);
        _strips.push_back(std::move(strip));
    }
}

void SongPlayer::play(std::span<float> left, std::span<float> right) {
    for (std::vector<float>& buffer : _buffers)
        buffer.resize(left.size());
    std::ranges::fill(left, 0.0f);
    std::ranges::fill(right, 0.0f);
    for (Strip& strip : _strips) {
        playInstance(strip, left.size());
        strip.instance->getProcess().idle();
        mix(strip, left, right);
    }
    // Only after all strips, which have to play the same frames of the song.
    _position += left.size();
}

/// Whoever takes a large buffer hears the pitch wheel where it moves all the same.
void SongPlayer::playInstance(Strip& strip, size_t frameCount) {
    for (size_t frame = 0, count = 0; frame < frameCount; frame += count) {
        const double seconds = getSeconds(frame);
        // A bend 0.01 seconds ahead at 44100 ends this piece after 441 frames. The lower limit of
        // 1 keeps the loop moving when the bend is due now, and the upper one keeps it within the
        // buffer.
        const double framesToBend = std::ceil((strip.mix.findNextBend(seconds) - seconds) * _sampleRate);
        count = static_cast<size_t>(std::clamp(framesToBend, 1.0, static_cast<double>(frameCount - frame)));
        const double octaves = strip.mix.getMoment(seconds).octaves;
        // Maps -1 to 1 octaves onto 0 to 1, so an unbent note gives 0.5.
        for (const int32_t control : {PhraseProgram::pitchControl, PhraseProgram::formantControl})
            strip.instance->getProcess().setControlValue(control, (1 + octaves) / 2);
        float* const channels[] = {&_buffers[0][frame], &_buffers[1][frame]};
        strip.instance->play(strip.song, static_cast<int64_t>(_position + frame), channels,
                             static_cast<int32_t>(count));
    }
}

/// In steps as short as a gain takes to move.
void SongPlayer::mix(Strip& strip, std::span<float> left, std::span<float> right) {
    for (size_t frame = 0; frame < left.size(); frame += OVGainRamp::length) {
        const size_t count = std::min<size_t>(left.size() - frame, OVGainRamp::length);
        const double end = getSeconds(frame + count);
        // Taken at the end of the step, since that is where the ramp is to arrive.
        const OVGainRamp::Gains gains = strip.mix.getMoment(end).gains;
        const float level = strip.part.getLevel(end);
        strip.gains.approach({gains.left * level, gains.right * level});
        strip.gains.apply(&_buffers[0][frame], &_buffers[1][frame], static_cast<int32_t>(count));
    }
    addSamples(_buffers[0], left);
    addSamples(_buffers[1], right);
}
