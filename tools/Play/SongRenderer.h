#pragma once

#include "tools/Play/SongPlayer.h"

#include <string>

class Progress;

/// Renders songs into sound files.
class SongRenderer {
public:
    SongRenderer(const HostPlugIn& plugIn, double sampleRate, int32_t bufferSize)
        : _plugIn(plugIn), _sampleRate(sampleRate), _bufferSize(bufferSize) {}

    /// Replaces the file whole. The song is played twice: first to hear how loud it is, so that the file uses all the
    /// room that it has and nothing clips. Raises an exception that tells what is wrong.
    void render(const HostSong& song, std::span<const SongPlayer::Track> tracks, const std::string& path,
                Progress& progress) const;

private:
    const HostPlugIn& _plugIn;
    double _sampleRate;
    int32_t _bufferSize;
};
