#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <vector>

class ZKFileType;
class ZKMidiFileReader;

/// Hears what a standard MIDI file holds, in the order of the file. The reader tells where the event stands.
class ZKMidiFileReaderDelegate {
public:
    virtual ~ZKMidiFileReaderDelegate() = default;

    virtual void header(ZKMidiFileReader* reader, uint16_t format, uint16_t trackCount, uint16_t division) {}
    virtual void systemExclusive(ZKMidiFileReader* reader, int32_t length, const uint8_t* bytes) {}
    /// Every meta event that has no function of its own here.
    virtual void metaEvent(ZKMidiFileReader* reader, uint8_t type, int32_t length, const uint8_t* bytes) {}
    /// Data bytes that the message does not have are 0; those of a careless file may be above 127.
    virtual void midiMessage(ZKMidiFileReader* reader, uint8_t status, uint8_t data1, uint8_t data2) {}
    virtual void sequenceNumber(ZKMidiFileReader* reader, uint16_t number) {}
    /// The denominator is 0 where the file tells one that no time signature has.
    virtual void timeSignature(ZKMidiFileReader* reader, uint8_t numerator, uint8_t denominator, uint8_t clocksPerClick,
                               uint8_t thirtySecondsPerQuarter) {}
    /// As the file has them: 0xFF stands for one flat.
    virtual void keySignature(ZKMidiFileReader* reader, uint8_t sharpsOrFlats, uint8_t minor) {}
    virtual void smpteOffset(ZKMidiFileReader* reader, uint8_t hours, uint8_t minutes, uint8_t seconds, uint8_t frames,
                             uint8_t subframes) {}
    virtual void endOfTrack(ZKMidiFileReader* reader) {}
    /// May be 0.
    virtual void tempo(ZKMidiFileReader* reader, uint32_t microsecondsPerQuarter) {}
    /// Meta events 1 (any text) to 9; the text ends with a zero byte more than the length.
    virtual void text(ZKMidiFileReader* reader, uint8_t type, int32_t length, const char* text) {}
};

/// Reads a standard MIDI file and tells a delegate of everything in it.
class ZKMidiFileReader : public ZKObject, public ZKMidiFileReaderDelegate {
    ZK_OBJECT(ZKMidiFileReader, ZKObject)
public:
    static ZKFileType* getFileType();
    static void registerFileType();

    /// The delegate may be null, and is not retained.
    void setData(ZKData* data, ZKMidiFileReaderDelegate* delegate);
    void setFile(ZKFilePath* path, ZKMidiFileReaderDelegate* delegate);
    /// Raises ZKMidiFileReaderException where the file is damaged; the delegate has heard what stands before.
    void read();

    // -- For the delegate

    /// Ticks per quarter note, or the form for film frames.
    uint16_t getDivision() const { return _division; }
    uint16_t getCurrentTrack() const { return _currentTrack; }
    /// From the start of the track.
    uint32_t getTicks() const { return _ticks; }

private:
    void readHeader();
    void readTrack();
    void readEvent();
    void readMidiMessage(uint8_t status);
    void readSystemExclusive();
    void readMetaEvent();
    void readSequenceNumber();
    void readText(uint8_t type);
    const uint8_t* readMetaBytes(uint8_t length);

    // These raise where the file is too short.
    const uint8_t* readBytes(uint32_t length);
    uint8_t readByte();
    uint16_t readShort();
    uint32_t readInt();
    uint32_t readQuantity();
    void readTag(const char* tag);

    ZKMidiFileReaderDelegate* _delegate = this;
    ZKRef<ZKData> _data;
    uint16_t _division = 0;
    uint16_t _trackCount = 0;
    uint16_t _currentTrack = 0;
    uint8_t _runningStatus = 0; ///< of the event before; 0 for none
    bool _isAtEndOfTrack = false;
    uint32_t _ticks = 0;
    std::vector<uint8_t> _scratch;
    // While the file is read.
    const uint8_t* _position = nullptr;
    const uint8_t* _end = nullptr;
};
