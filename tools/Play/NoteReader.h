#pragma once

#include "Host/HostSong.h"
#include "tools/Play/ChannelTuning.h"

#include <array>
#include <compare>
#include <map>

/// On what a note is played.
struct SongSound {
    int32_t channel = 0;
    int32_t instrument = 0; ///< General MIDI's number of it, from 0; 0 for drums and phrases
    std::string phrase;     ///< that the track asks for; empty for single notes

    /// In seconds: how long a single note is heard after its end.
    static constexpr double fadeTime = 0.2;

    bool isDrums() const { return channel == 9 && phrase.empty(); }
    /// Drums and phrases end at once.
    bool fades() const { return phrase.empty() && !isDrums(); }
    auto operator<=>(const SongSound&) const = default;
};

/// A note as it is heard: a pedal may hold it longer than its key. Times are seconds of the song.
struct SongNote {
    double start;
    double end;
    int32_t key; ///< as the channel is tuned: not always the one that was pressed
    int32_t velocity;
    int32_t track = 0; ///< of the song
};

/// Finds the notes of a song, in the order in which they begin. Drums last until they are struck again.
class NoteReader {
public:
    using Notes = std::map<SongSound, std::vector<SongNote>>;

    static Notes read(const HostSong& song);

private:
    /// Phrases may share a channel, and each has keys of its own.
    struct HeldKey {
        std::string phrase;
        int32_t key;
        bool isOlder = false; ///< than the last one of the key: a note that the pedal holds under a softer one
        auto operator<=>(const HeldKey&) const = default;
    };
    struct HeldNote {
        std::vector<SongNote>* notes;
        size_t index;
        bool isDrum;
        bool isKeyDown;
    };
    struct Channel {
        int32_t instrument = 0;
        bool isPedalDown = false;
        ChannelTuning tuning;
        std::map<HeldKey, HeldNote> heldNotes;
    };

    void take(const HostSong::Message& message, double seconds, const std::string& phrase);
    void reset(double seconds);
    void beginNote(Channel& channel, const SongSound& sound, SongNote note);
    static void leaveLoudNoteToPedal(Channel& channel, const HeldKey& key, const SongNote& next);
    static void releaseKey(Channel& channel, const HeldKey& key, double seconds);
    static void takeController(Channel& channel, int32_t controller, int32_t value, double seconds);
    static void endNote(Channel& channel, const HeldKey& key, double seconds);
    template <class Predicate>
    static void endNotes(Channel& channel, double seconds, Predicate&& isMeant);

    std::array<Channel, 16> _channels;
    Notes _notes;
};
