#pragma once

#include "Common/Model/SourceWaves/SXTempoWalk.h"
#include "ZKAudio/Midi/ZKMidiFileReader.h"

#include <array>
#include <optional>

class SXRawNote;

/// Makes an analysis dictionary from the MIDI file that an analysis file holds. Its first track is the tempo map; the
/// next three have the same notes in three timings.
class SXSxdInfoParser : private ZKMidiFileReaderDelegate {
public:
    SXSxdInfoParser();

    /// Null when there are no notes. Raises ZKMidiFileReaderException for a damaged file.
    ZKDictionary* parse(ZKData* midiData, double timeOffset);

private:
    static constexpr int32_t noteTrackCount = 3;

    struct NoteTrack {
        ZKRef<ZKList> notes;
        /// The last note of each channel and key.
        std::array<std::array<SXRawNote*, 256>, 16> lastNotes{};
    };

    void header(ZKMidiFileReader* reader, uint16_t format, uint16_t trackCount, uint16_t division) override;
    void midiMessage(ZKMidiFileReader* reader, uint8_t status, uint8_t data1, uint8_t data2) override;
    void timeSignature(ZKMidiFileReader* reader, uint8_t numerator, uint8_t denominator, uint8_t clocksPerClick,
                       uint8_t thirtySecondsPerQuarter) override;
    void keySignature(ZKMidiFileReader* reader, uint8_t sharpsOrFlats, uint8_t minor) override;
    void tempo(ZKMidiFileReader* reader, uint32_t microsecondsPerQuarter) override;

    static double getBeat(ZKMidiFileReader* reader);
    static void closeOpenNotes(ZKList* notes, double secondsPerBeat);
    void combineTimings();

    std::array<NoteTrack, noteTrackCount> _noteTracks;
    ZKRef<ZKList> _tempoChanges;
    ZKRef<ZKList> _timeSignatures;
    int32_t _keySignature = 0;
    int32_t _walkedTrack = 0;
    std::optional<SXTempoWalk> _tempoWalk;
};
