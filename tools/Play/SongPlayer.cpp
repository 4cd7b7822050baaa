#include "tools/Play/SongPlayer.h"

#include "Host/HostException.h"

#include <algorithm>

namespace {

/// Drums ring on when their keys are released.
bool belongsToPart(const HostSong::Message& message, const SongPart& part) {
    const int32_t kind = message.bytes[0] & 0xF0;
    const bool isNoteOff = kind == 0x80 || (kind == 0x90 && message.bytes[2] == 0);
    return (message.bytes[0] & 0xF) == part.channel && !(part.isDrums() && isNoteOff);
}

void addSamples(const std::vector<float>& samples, float gain, std::span<float> sum) {
    for (size_t frame = 0; frame < sum.size(); ++frame)
        sum[frame] += samples[frame] * gain;
}

} // namespace

SongPlayer::SongPlayer(const HostPlugIn& plugIn, const HostSong& song, std::span<const Track> tracks,
                       double sampleRate) {
    const PlugInType* const stereo = plugIn.findType(2);
    if (!stereo)
        throw HostException("The plug-in has no stereo outputs.");
    for (const auto& [part, state] : tracks) {
        Strip strip{song.select([&](const HostSong::Message& message) { return belongsToPart(message, part); }),
                    part.volume * std::min(1.0f, 1 - part.pan), part.volume * std::min(1.0f, 1 + part.pan),
                    std::make_unique<HostInstance>(*stereo, sampleRate)};
        strip.instance->setOffline(true);
        if (!strip.instance->setState(state))
            throw HostException("The plug-in refuses its state.");
        _strips.push_back(std::move(strip));
    }
}

void SongPlayer::play(std::span<float> left, std::span<float> right) {
    for (std::vector<float>& buffer : _buffers)
        buffer.resize(left.size());
    float* const channels[] = {_buffers[0].data(), _buffers[1].data()};
    std::ranges::fill(left, 0.0f);
    std::ranges::fill(right, 0.0f);
    for (Strip& strip : _strips) {
        strip.instance->play(strip.song, _position, channels, static_cast<int32_t>(left.size()));
        strip.instance->getProcess().idle();
        addSamples(_buffers[0], strip.leftGain, left);
        addSamples(_buffers[1], strip.rightGain, right);
    }
    _position += static_cast<int64_t>(left.size());
}
