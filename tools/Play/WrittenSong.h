#pragma once

#include <cstdint>
#include <string>
#include <vector>

/// A song in bars of four quarters, as one writes it down.
struct WrittenSong {
    struct Tempo {
        double bar; ///< from 0
        double quarterNotesPerMinute;
    };
    struct Track {
        const char* name; ///< as in "Phrase: Rolling Bass"
        int32_t velocity;
        int32_t pan;      ///< 0 left ... 64 ... 127 right
        const char* bars; ///< its notes, with a word for each bar: see WrittenNote
    };

    std::string name;
    std::vector<Tempo> tempos;
    std::vector<Track> tracks;

    /// The bytes of a standard MIDI file, with a channel for each track; the drums' stays free.
    std::string makeMidiFile() const;
};
