#pragma once

#include "tools/Play/SongPlayer.h"

#include <string>

class Progress;
class ZKSoundFile;

/// Renders songs into sound files.
class SongRenderer {
public:
    SongRenderer(const HostPlugIn& plugIn, double sampleRate, int32_t bufferSize)
        : _plugIn(plugIn), _sampleRate(sampleRate), _bufferSize(bufferSize) {}

    /// In seconds, as no sound file is longer than 4 GB.
    static double getLongestDuration(double sampleRate);
    /// Whether the file is what another song, or this one, was rendered into.
    static bool hasRendered(const std::string& path);

    /// Replaces the file whole. It ends when the last note has faded, and uses all the room that it has without
    /// clipping. Raises an exception that tells what is wrong.
    void render(const HostSong& song, std::span<const SongPlayer::Track> tracks, const std::string& path,
                Progress& progress) const;

private:
    float play(const HostSong& song, std::span<const SongPlayer::Track> tracks, ZKSoundFile* file,
               Progress& progress) const;

    const HostPlugIn& _plugIn;
    double _sampleRate;
    int32_t _bufferSize;
};
