#pragma once

#include "Host/HostInstance.h"
#include "Host/HostPlugIn.h"
#include "tools/Play/ChannelMix.h"
#include "tools/Play/SongPart.h"

#include <memory>

/// Plays a song from its beginning, each part on an instance of the plug-in, and mixes them.
class SongPlayer {
public:
    /// A part with what the instance is to play it on: a state as sessions store it.
    struct Track {
        SongPart part;
        std::vector<std::byte> state;
    };

    /// Raises HostException when the plug-in refuses.
    SongPlayer(const HostPlugIn& plugIn, const HostSong& song, std::span<const Track> tracks, double sampleRate);

    /// The next frames.
    void play(std::span<float> left, std::span<float> right);

private:
    struct Strip {
        const SongPart& part;
        HostSong song; ///< what the part plays of it
        ChannelMix mix;
        OVGainRamp gains;
        std::unique_ptr<HostInstance> instance;
    };

    void playInstance(Strip& strip, size_t frameCount);
    void mix(Strip& strip, std::span<float> left, std::span<float> right);
    double getSeconds(size_t frame) const { return static_cast<double>(_position + frame) / _sampleRate; }

    std::vector<Strip> _strips;
    std::vector<float> _buffers[2];
    size_t _position = 0; ///< in frames
    double _sampleRate;
};
