#pragma once

#include "AudioPlugins/RTAS/PlugInInterface.h"

#include <map>
#include <string>
#include <vector>

/// A song as the host plays it: its MIDI messages, tempos and meters in the order of time, from a standard MIDI file.
class HostSong {
public:
    /// The status of the message that stands for "GM System On", after which all channels are as at the song's start.
    static constexpr uint8_t reset = 0xFF;

    struct Message {
        double quarterNote;
        uint8_t bytes[3];
        int32_t length;
        int32_t track = 0; ///< of the file, from 0
    };

    /// At 120 quarter notes a minute, in 4/4, without messages.
    HostSong();
    /// Raises ZKMidiFileReaderException when the file is none. Of a damaged one there is what stands before the damage.
    static HostSong read(const std::string& path);
    bool isDamaged() const { return _isDamaged; }

    /// The same song with other messages. They stand in the order of time.
    HostSong withMessages(std::vector<Message> messages) const;

    const std::vector<Message>& getMessages() const { return _messages; }
    /// Empty where the file gives the track no name.
    std::string getTrackName(int32_t track) const;
    /// Where the last message stands, in seconds.
    double getDuration() const;
    /// In seconds: where the last of its tracks ends, which may be long after the last message.
    double getEnd() const;

    double getQuarterNoteAt(double seconds) const;
    double getSecondsAt(double quarterNote) const;
    /// In seconds: where the tempo changes next after that moment. Infinite after the last change.
    double findNextTempo(double seconds) const;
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
    std::map<int32_t, std::string> _trackNames;
    bool _isDamaged = false;
    double _lastQuarterNote = 0; ///< of the longest track
    std::vector<Tempo> _tempos;
    std::vector<Meter> _meters;
};
