#pragma once

#include "AudioPlugins/RTAS/PlugInInterface.h"

#include <functional>
#include <string>
#include <vector>

/// A song as the host plays it: its MIDI messages, tempos and meters in the order of time, from a standard MIDI file.
class HostSong {
public:
    struct Message {
        double quarterNote;
        uint8_t bytes[3];
        int32_t length;
    };

    /// At 120 quarter notes a minute, in 4/4, without messages.
    HostSong();
    /// Raises ZKMidiFileReaderException when the file is none.
    static HostSong read(const std::string& path);

    /// The same song with those messages alone, as one of its tracks has them.
    HostSong select(const std::function<bool(const Message&)>& isSelected) const;

    const std::vector<Message>& getMessages() const { return _messages; }
    /// Where the last message stands, in seconds.
    double getDuration() const;

    double getQuarterNoteAt(double seconds) const;
    double getSecondsAt(double quarterNote) const;
    /// Tempo, meter and position when the song has played for so long.
    PlugInTransport getTransportAt(double seconds) const;

private:
    friend class HostSongReader;

    struct Tempo {
        double quarterNote;
        double seconds;
        double quarterNotesPerMinute;
    };
    struct Meter {
        double quarterNote;
        int32_t numerator;
        int32_t denominator;
    };

    const Tempo& findTempoAtQuarterNote(double quarterNote) const;

    std::vector<Message> _messages;
    std::vector<Tempo> _tempos;
    std::vector<Meter> _meters;
};
