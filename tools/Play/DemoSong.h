#pragma once

#include <string>

/// The song that shows what the instrument does: phrases on several keys and in chords, and a tempo that changes.
class DemoSong {
public:
    /// Its MIDI file.
    static std::string makeFile();
};
