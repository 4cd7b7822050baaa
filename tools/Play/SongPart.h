#pragma once

#include "tools/Play/NoteReader.h"

#include <set>

/// What one instance of the plug-in plays of a song.
///
/// A single note fades when it has ended. The instrument has no such release, so whoever mixes it lets it fade, which
/// takes an instance for each note that is heard at a time: a chord is played by several parts. Drums and phrases need
/// no fading, and are one part each.
struct SongPart {
    SongSound sound;
    std::vector<SongNote> notes;

    static std::vector<SongPart> findAll(const HostSong& song);

    std::set<int32_t> getKeys() const;
    /// In seconds: where its last note ends, which may be long after the last message of the song.
    double getEnd() const;
    /// The song with these notes alone.
    HostSong makeSong(const HostSong& song) const;
    /// How much is left of the note that ended last, from 0 to 1; 1 for one that is held.
    float getLevel(double seconds) const;
};
