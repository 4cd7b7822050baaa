#pragma once

#include <cstdint>
#include <span>
#include <stdexcept>
#include <string>

/// What somebody has written on the command line that it does not understand.
class WrongOption : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

/// What is to be played, and how.
struct PlayOptions {
    bool showsEditor = false; ///< in place of a song
    std::string song;         ///< a MIDI file; empty for the demo song
    std::string soundbank;    ///< empty for the demo soundbank
    std::string output;       ///< a WAVE file; empty for one with the song's name, in the present folder
    double sampleRate = 44100;
    int32_t bufferSize = 512;

    /// Raises WrongOption.
    static PlayOptions parse(std::span<const char* const> arguments);
};
