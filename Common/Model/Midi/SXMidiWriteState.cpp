/*
 * Turns events into the bytes of a standard MIDI file. They gather in _bytes, because a chunk
 * states its length ahead of its body and the length is known only at the end; writeChunk then
 * writes both and empties the buffer. The constructor writes the header, after which each track
 * needs beginTrack, its events in order of time, and endTrack. Once a write fails, _isWritten
 * stays false and later chunks are dropped.
 */
#include "Common/Model/Midi/SXMidiWriteState.h"

#include "Common/Model/Midi/SXMidiEvent.h"
#include "ZKFoundation/Files/ZKFile.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int32_t format = 1;
constexpr int32_t ticksPerQuarterNote = 3072;

enum MetaEvent : int32_t { EndOfTrack = 0x2F, Tempo = 0x51, TimeSignature = 0x58, KeySignature = 0x59 };

} // namespace

// The count goes out at once, so exactly as many tracks have to follow.
SXMidiWriteState::SXMidiWriteState(ZKFile* file, int32_t trackCount) : _file(file) {
    writeNumber16(format);
    writeNumber16(trackCount);
    writeNumber16(ticksPerQuarterNote);
    writeChunk("MThd");
}

void SXMidiWriteState::beginTrack() {
    _bytes.clear();
    _lastTime = 0;
}

void SXMidiWriteState::writeEvent(const SXMidiEvent* event) {
    const int32_t time = event->getTime();
    // The file stores distances: events at 3072 and 4608 give 1536 for the second. An event
    // earlier than the one before it would wrap round to a huge distance, so the order matters.
    writeVariableLength(static_cast<uint32_t>(time) - static_cast<uint32_t>(_lastTime));
    _lastTime = time;

    switch (event->getEventKind()) {
    case SXMidiEvent::Tempo: return writeTempo(event->getTempo());
    case SXMidiEvent::TimeSignature: return writeTimeSignature(event->getBytes());
    case SXMidiEvent::KeySignature: return writeKeySignature(event->getBytes());
    default: return writeMessage(event);
    }
}

void SXMidiWriteState::endTrack() {
    writeVariableLength(0);
    writeBytes({0xFF, EndOfTrack, 0});
    writeChunk("MTrk");
}

/// Every message has its status byte. System messages lie in a packet that tells its length.
void SXMidiWriteState::writeMessage(const SXMidiEvent* event) {
    const int32_t length = std::clamp(event->getLength(), 0, 4);
    if (length > 0 && event->getBytes()[0] >= 0xF0) {
        // The packet's length includes the status byte, so a message of three bytes becomes F7 03
        // and then all three.
        writeBytes({0xF7});
        writeVariableLength(static_cast<uint32_t>(length));
    }
    writeBytes(event->getBytes(), length);
}

void SXMidiWriteState::writeTempo(float tempo) {
    constexpr double microsecondsPerMinute = 60e6;
    constexpr double longest = 0xFFFFFF; // three bytes: tempos below 3.58 become that one
    // The cast below cuts off the fraction, and the added 0.5 makes that a rounding. A tempo of
    // 120 gives 500000, stored as 07 A1 20. Zero, negative and NaN tempos take the longest
    // duration.
    const double microseconds = tempo > 0 ? microsecondsPerMinute / tempo + 0.5 : longest;
    const auto stored = static_cast<int32_t>(std::clamp(microseconds, 1.0, longest));
    writeBytes({0xFF, Tempo, 3, stored >> 16, stored >> 8, stored});
}

void SXMidiWriteState::writeTimeSignature(const uint8_t* bytes) {
    writeBytes({0xFF, TimeSignature, 4});
    writeBytes(bytes, 4);
}

void SXMidiWriteState::writeKeySignature(const uint8_t* bytes) {
    writeBytes({0xFF, KeySignature, 2});
    writeBytes(bytes, 2);
}

/// Seven bits a byte, the most significant first; all bytes but the last have the upper bit set.
void SXMidiWriteState::writeVariableLength(uint32_t value) {
    // Leading groups of zeros are left out, but not those further in, as the whole shifted value
    // is tested: 1536 becomes 8C 00, and 16384 becomes 81 80 00. Starting at 28 covers all 32
    // bits.
    for (int32_t shift = 28; shift > 0; shift -= 7) {
        if (value >> shift)
            writeBytes({static_cast<int32_t>(value >> shift & 0x7F) | 0x80});
    }
    writeBytes({static_cast<int32_t>(value & 0x7F)});
}

void SXMidiWriteState::writeNumber16(int32_t value) { writeBytes({value >> 8, value}); }

void SXMidiWriteState::writeNumber32(uint32_t value) {
    writeNumber16(static_cast<int32_t>(value >> 16));
    writeNumber16(static_cast<int32_t>(value & 0xFFFF));
}

void SXMidiWriteState::writeBytes(std::initializer_list<int32_t> bytes) {
    // Keeps the low eight bits of each number; callers that shift without a mask rely on this.
    for (const int32_t byte : bytes)
        _bytes.push_back(static_cast<uint8_t>(byte));
}

void SXMidiWriteState::writeBytes(const uint8_t* bytes, int32_t count) {
    _bytes.insert(_bytes.end(), bytes, bytes + count);
}

void SXMidiWriteState::writeChunk(const char* tag) {
    // The body is moved out first, which frees _bytes to build the tag and the length.
    const std::vector<uint8_t> body = std::exchange(_bytes, {});
    writeBytes(reinterpret_cast<const uint8_t*>(tag), 4);
    writeNumber32(static_cast<uint32_t>(body.size()));
    _isWritten = _isWritten && _file->writeBytes(_bytes.data(), static_cast<int32_t>(_bytes.size())) &&
                 _file->writeBytes(body.data(), static_cast<int32_t>(body.size()));
    _bytes.clear();
}
