#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <vector>

/// What a song plays on one of its MIDI channels.
struct SongPart {
    int32_t channel = 0;
    std::string name;       ///< that of the track with its first note
    int32_t instrument = 0; ///< General MIDI's number of it, from 0
    float volume = 1;
    float pan = 0; ///< -1 left ... 1 right
    std::set<int32_t> keys;

    bool isDrums() const { return channel == 9; }

    /// Raises ZKMidiFileReaderException when the file is none.
    static std::vector<SongPart> read(const std::string& path);
};
