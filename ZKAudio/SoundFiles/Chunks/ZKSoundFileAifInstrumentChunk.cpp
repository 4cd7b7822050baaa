/*
 * Reads and writes the notes, velocities and gain of an AIFF instrument. Both directions use the
 * same big-endian order, so a change to one has to be made in the other.
 */
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileAifInstrumentChunk.h"

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileContent.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileFields.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"

#include <limits>

ZK_DESCRIBE(ZKSoundFileAifInstrumentChunk);

namespace {

constexpr int32_t valuesLength = 8;
constexpr int32_t loopsLength = 12;

} // namespace

void ZKSoundFileAifInstrumentChunk::readFromData(ZKData* data) {
    // Only the first 8 bytes are needed. Longer contents are accepted, and the loops that follow
    // are not read.
    checkLength(data, valuesLength, std::numeric_limits<int32_t>::max());
    ZKSoundFileFields content(data, std::endian::big);
    _baseNote = content.readChar();
    _fineTune = content.readChar();
    _lowNote = content.readChar();
    _highNote = content.readChar();
    _lowVelocity = content.readChar();
    _highVelocity = content.readChar();
    _gain = content.readShort();
}

// Gives 20 bytes, 8 of values and 12 of loops, wherever the chunk begins.
ZKData* ZKSoundFileAifInstrumentChunk::getDataForFile(int64_t filePosition, int32_t fileFormat) {
    ZKSoundFileContent content(std::endian::big);
    for (int32_t value : {_baseNote, _fineTune, _lowNote, _highNote, _lowVelocity, _highVelocity})
        content.writeChar(value);
    content.writeShort(_gain);
    content.writeZeros(loopsLength); // both loops are off
    return content.getData();
}

const char* ZKSoundFileAifInstrumentChunk::getChunkID() { return "INST"; }
