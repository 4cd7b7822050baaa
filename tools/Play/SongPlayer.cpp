#include "tools/Play/SongPlayer.h"

#include "Host/HostException.h"
#include "ZKAudio/Effects/ZKSimpleLimiter.h"

#include <algorithm>

SongPlayer::SongPlayer(const HostPlugIn& plugIn, const HostSong& song, double sampleRate)
    : _plugIn(plugIn), _song(song), _sampleRate(sampleRate) {}

void SongPlayer::addPart(const SongPart& part, std::span<const std::byte> state) {
    const PlugInType* const stereo = _plugIn.findType(2);
    if (!stereo)
        throw HostException("The plug-in has no stereo outputs.");
    // Drums ring on when their keys are released.
    const auto belongsToPart = [&](const HostSong::Message& message) {
        const int32_t kind = message.bytes[0] & 0xF0;
        const bool isNoteOff = kind == 0x80 || (kind == 0x90 && message.bytes[2] == 0);
        return (message.bytes[0] & 0xF) == part.channel && !(part.isDrums() && isNoteOff);
    };
    Track track{_song.select(belongsToPart), part.volume * std::min(1.0f, 1 - part.pan),
                part.volume * std::min(1.0f, 1 + part.pan), std::make_unique<HostInstance>(*stereo, _sampleRate)};
    track.instance->setOffline(true);
    if (!track.instance->setState(state))
        throw HostException("The plug-in refuses its program.");
    _tracks.push_back(std::move(track));
}

void SongPlayer::play(float* left, float* right, int32_t frameCount) {
    constexpr float kneeLevel = 0.9f;
    std::vector<float> trackLeft(static_cast<size_t>(frameCount)), trackRight(static_cast<size_t>(frameCount));
    float* const channels[] = {trackLeft.data(), trackRight.data()};
    std::fill_n(left, frameCount, 0.0f);
    std::fill_n(right, frameCount, 0.0f);
    for (Track& track : _tracks) {
        track.instance->play(track.song, _position, channels, frameCount);
        track.instance->getProcess().idle();
        for (int32_t frame = 0; frame < frameCount; ++frame) {
            left[frame] += trackLeft[static_cast<size_t>(frame)] * track.leftGain;
            right[frame] += trackRight[static_cast<size_t>(frame)] * track.rightGain;
        }
    }
    for (int32_t frame = 0; frame < frameCount; ++frame) {
        left[frame] = ZKAudioSoftLimit(left[frame], kneeLevel);
        right[frame] = ZKAudioSoftLimit(right[frame], kneeLevel);
    }
    _position += frameCount;
}
