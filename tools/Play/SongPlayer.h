#pragma once

#include "Host/HostInstance.h"
#include "Host/HostPlugIn.h"
#include "Host/HostSong.h"
#include "tools/Play/SongPart.h"

#include <memory>
#include <vector>

/// Plays a song with an instance of the plug-in for each of its parts, and mixes them.
class SongPlayer {
public:
    SongPlayer(const HostPlugIn& plugIn, const HostSong& song, double sampleRate);

    void addPart(const SongPart& part, std::span<const std::byte> state);

    /// The next frames of the song, in stereo.
    void play(float* left, float* right, int32_t frameCount);

private:
    struct Track {
        HostSong song; ///< what the part plays of it
        float leftGain;
        float rightGain;
        std::unique_ptr<HostInstance> instance;
    };

    const HostPlugIn& _plugIn;
    const HostSong& _song;
    double _sampleRate;
    int64_t _position = 0;
    std::vector<Track> _tracks;
};
