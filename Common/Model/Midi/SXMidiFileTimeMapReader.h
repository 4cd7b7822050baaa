#pragma once

#include "ZKAudio/Midi/ZKMidiFileReader.h"

class ZKAudioTimeEnvironment;
class ZKAudioTimeStamp;

/// Reads the tempos and time signatures of a standard MIDI file. They are those of its first track.
class SXMidiFileTimeMapReader : public ZKObject, private ZKMidiFileReaderDelegate {
    ZK_OBJECT(SXMidiFileTimeMapReader, ZKObject)
public:
    /// Raises ZKMidiFileReaderException where the file is damaged, or counts the frames of a film in place of beats.
    void readFile(ZKFilePath* path);
    /// For each place where something changes a time stamp with its beat, followed by a time environment with the tempo
    /// or the signature that begins there.
    ZKList* getTimeMap() const { return _timeMap; }

    void initObject() override;

private:
    void header(ZKMidiFileReader* reader, uint16_t format, uint16_t trackCount, uint16_t division) override;
    void tempo(ZKMidiFileReader* reader, uint32_t microsecondsPerQuarter) override;
    void timeSignature(ZKMidiFileReader* reader, uint8_t numerator, uint8_t denominator, uint8_t clocksPerClick,
                       uint8_t thirtySecondsPerQuarter) override;
    /// Null for what lies in another track.
    ZKAudioTimeEnvironment* getEnvironment(ZKMidiFileReader* reader);

    ZKRef<ZKList> _timeMap;
};
