#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// Writes standard MIDI files of format 1, with 3072 ticks a quarter note. A track is a list of SXMidiEvent in the
/// order of their times.
class SXMidiFile : public ZKObject {
    ZK_OBJECT(SXMidiFile, ZKObject)
public:
    /// Replaces the file whole, or answers false and leaves it as it was. Raises ZKFileException when the file cannot
    /// be opened.
    static bool writeTracksToPath(ZKList* tracks, ZKFilePath* path);
    /// Writes into an open file, from its present position.
    static bool writeTracks(ZKFile* file, ZKList* tracks);
    /// The same bytes in memory; null when there are no tracks.
    static ZKData* createDataWithTracks(ZKList* tracks);
};
