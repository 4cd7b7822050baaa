#pragma once

#include "ZKFoundation/ZKForward.h"

#include <cstdint>
#include <initializer_list>
#include <vector>

class SXMidiEvent;

/// Puts the bytes of a standard MIDI file together, track by track. Each track goes to the file when it ends.
class SXMidiWriteState {
public:
    SXMidiWriteState(ZKFile* file, int32_t trackCount);

    void beginTrack();
    void writeEvent(const SXMidiEvent* event);
    void endTrack();
    /// False when something could not be written.
    bool finish() const { return _isWritten; }

private:
    void writeMessage(const SXMidiEvent* event);
    void writeTempo(float tempo);
    void writeTimeSignature(const uint8_t* bytes);
    void writeKeySignature(const uint8_t* bytes);
    void writeVariableLength(uint32_t value);
    void writeNumber16(int32_t value);
    void writeNumber32(uint32_t value);
    void writeBytes(std::initializer_list<int32_t> bytes);
    void writeBytes(const uint8_t* bytes, int32_t count);
    void writeChunk(const char* tag);

    ZKFile* _file;
    std::vector<uint8_t> _bytes; ///< of the chunk that is being made
    int32_t _lastTime = 0;
    bool _isWritten = true;
};
