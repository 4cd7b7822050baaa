/*
 * Reads a standard MIDI file in one pass and calls the delegate for each event as soon as it is
 * read. setData or setFile comes first; read then takes the header and as many tracks as it
 * announces. While reading, _position moves on only in readBytes, which raises if too few bytes
 * are left, so its callers need no check of their own. The delegate gets pointers into the file's
 * bytes or into _scratch, which the next text or system exclusive event overwrites, so it must
 * copy what it wants to keep.
 */
#include "ZKAudio/Midi/ZKMidiFileReader.h"

#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKFoundation/Files/ZKFileType.h"
#include "ZKFoundation/Files/ZKNewFileType.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>

ZK_DESCRIBE(ZKMidiFileReader);

namespace {

enum MetaEvent : uint8_t {
    SequenceNumber = 0x00,
    FirstText = 0x01,
    LastText = 0x09,
    EndOfTrack = 0x2F,
    Tempo = 0x51,
    SmpteOffset = 0x54,
    TimeSignature = 0x58,
    KeySignature = 0x59,
};

constexpr uint8_t metaEventStatus = 0xFF;

// As this never returns, readQuantity can end with it and needs no value to answer.
[[noreturn]] void fail() { ZKRaiseExceptionWithName("ZKMidiFileReaderException"); }

// Raises unless the file goes on as it must.
void expect(bool isAsExpected) {
    if (!isAsExpected)
        fail();
}

} // namespace

ZKFileType* ZKMidiFileReader::getFileType() {
    static ZKFileType* const type = ZKNewFileType(ZKLocalizedString("MIDI File Format", "Midi"), "global.midi"_zk,
                                                  {"midi"_zk, "mid"_zk}, {"MIDI"_zk, "Midi"_zk});
    return type;
}

void ZKMidiFileReader::registerFileType() { ZKFileType::registerFileType(getFileType()); }

void ZKMidiFileReader::setData(ZKData* data, ZKMidiFileReaderDelegate* delegate) {
    // Without a delegate the reader tells itself, and the functions it inherits do nothing. So no
    // call has to ask for null.
    _delegate = delegate ? delegate : this;
    _data = data;
    _division = _trackCount = _currentTrack = 0;
    _runningStatus = 0;
    _isAtEndOfTrack = false;
    _ticks = 0;
}

void ZKMidiFileReader::setFile(ZKFilePath* path, ZKMidiFileReaderDelegate* delegate) {
    setData(ZKData::createWithContentsOfFile(path), delegate);
}

void ZKMidiFileReader::read() {
    expect(_data);
    const ZKLockedBytes bytes(_data);
    _position = bytes.begin();
    _end = bytes.end();
    // Runs also when an exception leaves read, and before the bytes are unlocked, as it is
    // declared after them. No pointer into the data outlives the lock.
    const ZKScopeExit forgetBytes([this] { _position = _end = nullptr; });

    readHeader();
    // The count was set by readHeader just before. The loop runs on the member itself so that the
    // delegate can ask for the current track.
    for (_currentTrack = 0; _currentTrack < _trackCount; ++_currentTrack)
        readTrack();
}

void ZKMidiFileReader::readHeader() {
    constexpr uint32_t knownLength = 6;
    readTag("MThd");
    const uint32_t length = readInt();
    expect(length >= knownLength);
    const uint16_t format = readShort();
    _trackCount = readShort();
    _division = readShort();
    _delegate->header(this, format, _trackCount, _division);
    // A header may be longer than the six bytes known here: with length 8, two more are passed
    // over, and the first track is found behind them.
    readBytes(length - knownLength);
}

void ZKMidiFileReader::readTrack() {
    // Neither running status nor time goes on from one track to the next.
    _runningStatus = 0;
    _isAtEndOfTrack = false;
    _ticks = 0;
    readTag("MTrk");
    readInt(); // the length: the track ends where it says so itself
    while (!_isAtEndOfTrack)
        readEvent();
}

void ZKMidiFileReader::readEvent() {
    constexpr ptrdiff_t endOfTrackLength = 3; // so many bytes are left at least, since that event comes last
    // The time is added before the event is read, so getTicks already tells the event's own time
    // when the delegate is called. Ticks 0, 96 and 96 in the file put three events at 0, 96 and
    // 192.
    _ticks += readQuantity();
    expect(_end - _position >= endOfTrackLength);

    // Without a status byte of its own an event takes that of the one before: after 90 3C 40 and a
    // time, 3E 40 is another note on. The byte is only looked at here, which the check above
    // allows, and stays to be read as data.
    uint8_t status = _runningStatus;
    if (*_position & 0x80) {
        status = readByte();
        _runningStatus = 0;
    }
    switch (status) {
    case ZKMidiEvent::SystemExclusive: readSystemExclusive(); break;
    // Must be caught here, since ZKMidiGetDataByteCount gives 0 for 0xFF, and readMidiMessage
    // would pass it on as a message without data.
    case metaEventStatus: readMetaEvent(); break;
    default: readMidiMessage(status);
    }
    _runningStatus = status;
}

void ZKMidiFileReader::readMidiMessage(uint8_t status) {
    const int32_t dataByteCount = ZKMidiGetDataByteCount(status);
    // Raises also if a track begins with a data byte: the status is then still 0, for which the
    // count is -1.
    expect(dataByteCount >= 0);
    const uint8_t data1 = dataByteCount > 0 ? readByte() : 0;
    const uint8_t data2 = dataByteCount > 1 ? readByte() : 0;
    _delegate->midiMessage(this, status, data1, data2);
}

void ZKMidiFileReader::readSystemExclusive() {
    const uint32_t length = readQuantity();
    const uint8_t* bytes = readBytes(length);
    _scratch.clear();
    if (_runningStatus != 0)
        _scratch.push_back(_runningStatus);
    _scratch.insert(_scratch.end(), bytes, bytes + length);
    _delegate->systemExclusive(this, static_cast<int32_t>(_scratch.size()), _scratch.data());
}

// -- Meta events

void ZKMidiFileReader::readMetaEvent() {
    const uint8_t type = readByte();
    if (type >= FirstText && type <= LastText)
        return readText(type);
    switch (type) {
    case SequenceNumber: return readSequenceNumber();
    case EndOfTrack: {
        const uint8_t length = readByte();
        expect(length <= _end - _position);
        // Apart from an exception, only this ends the loop in readTrack.
        _isAtEndOfTrack = true;
        return _delegate->endOfTrack(this);
    }
    case Tempo: {
        const uint8_t* bytes = readMetaBytes(3);
        // Three bytes, the highest first: 07 A1 20 is 500000 microseconds, or 120 quarter notes a
        // minute.
        return _delegate->tempo(this, static_cast<uint32_t>(bytes[0] << 16 | bytes[1] << 8 | bytes[2]));
    }
    case SmpteOffset: {
        const uint8_t* bytes = readMetaBytes(5);
        return _delegate->smpteOffset(this, bytes[0], bytes[1], bytes[2], bytes[3], bytes[4]);
    }
    case TimeSignature: {
        const uint8_t* bytes = readMetaBytes(4);
        // The file tells the power of two: 3 stands for eighths. 7 gives 128, the last that fits
        // in a byte; from 8 on the answer is 0.
        const uint8_t denominator = bytes[1] < 8 ? static_cast<uint8_t>(1 << bytes[1]) : 0;
        return _delegate->timeSignature(this, bytes[0], denominator, bytes[2], bytes[3]);
    }
    case KeySignature: {
        const uint8_t* bytes = readMetaBytes(2);
        return _delegate->keySignature(this, bytes[0], bytes[1]);
    }
    default:
        // Read in a statement of its own, as C++ leaves open in which order the arguments of the
        // call below are worked out.
        const uint32_t length = readQuantity();
        _delegate->metaEvent(this, type, static_cast<int32_t>(length), readBytes(length));
    }
}

void ZKMidiFileReader::readSequenceNumber() {
    const uint8_t length = readByte();
    // With length 0 the event brings no number, and the delegate hears 0.
    expect(length == 0 || length == 2);
    _delegate->sequenceNumber(this, length > 0 ? readShort() : 0);
}

void ZKMidiFileReader::readText(uint8_t type) {
    const uint32_t length = readQuantity();
    const uint8_t* bytes = readBytes(length);
    // The text in the file has no zero at its end, and the next event follows directly, so it is
    // copied to get one. Two letters take three bytes here, but the length told is 2.
    _scratch.assign(bytes, bytes + length);
    _scratch.push_back(0);
    _delegate->text(this, type, static_cast<int32_t>(length), reinterpret_cast<const char*>(_scratch.data()));
}

// The bytes of an event that always has that many.
const uint8_t* ZKMidiFileReader::readMetaBytes(uint8_t length) {
    // Any other length raises, so callers may use fixed indexes into the answer.
    expect(readByte() == length);
    return readBytes(length);
}

// -- Numbers

const uint8_t* ZKMidiFileReader::readBytes(uint32_t length) {
    // Compares with what is left instead of moving the pointer first, so that even a length of
    // 0xFFFFFFFF never makes a pointer beyond the data.
    expect(length <= static_cast<size_t>(_end - _position));
    // Answers the place before the step; the bytes are not copied.
    return std::exchange(_position, _position + length);
}

uint8_t ZKMidiFileReader::readByte() { return *readBytes(1); }

uint16_t ZKMidiFileReader::readShort() {
    const uint8_t* bytes = readBytes(2);
    // The high byte comes first: 01 E0 is 480.
    return static_cast<uint16_t>(bytes[0] << 8 | bytes[1]);
}

uint32_t ZKMidiFileReader::readInt() {
    // The upper half needs its own statement, since C++ does not say which side of the or below is
    // worked out first.
    const uint32_t high = readShort();
    return high << 16 | readShort();
}

// Seven bits a byte, the highest first; every byte but the last has its high bit set.
uint32_t ZKMidiFileReader::readQuantity() {
    constexpr int32_t longestQuantity = 4;
    uint32_t quantity = 0;
    for (int32_t count = 0; count < longestQuantity; ++count) {
        const uint8_t byte = readByte();
        // 81 48 gives 1, then 1 * 128 + 72 = 200. Four bytes hold 28 bits, so the result also fits
        // in the int32_t that the delegate gets as a length. If the fourth byte still has its high
        // bit set, the loop ends and fail raises.
        quantity = quantity << 7 | (byte & 0x7F);
        if (!(byte & 0x80))
            return quantity;
    }
    fail();
}

// Compares just the four letters, without the zero that ends the tag in memory.
void ZKMidiFileReader::readTag(const char* tag) { expect(std::equal(tag, tag + 4, readBytes(4))); }
