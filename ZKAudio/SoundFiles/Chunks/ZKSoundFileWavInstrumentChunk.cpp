/*
 * Reads and writes the seven one-byte fields of the WAVE instrument chunk, which are kept in
 * members of the base class. Both directions go through the fields in the same order and have to
 * change together.
 */
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileWavInstrumentChunk.h"

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileContent.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileFields.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"

#include <limits>

ZK_DESCRIBE(ZKSoundFileWavInstrumentChunk);

void ZKSoundFileWavInstrumentChunk::readFromData(ZKData* data) {
    constexpr int32_t contentLength = 7;
    // Only the lower bound matters. A longer chunk is accepted and what follows the seventh byte
    // is ignored, such as the pad byte that getDataForFile may add.
    checkLength(data, contentLength, std::numeric_limits<int32_t>::max());
    ZKSoundFileFields content(data, std::endian::little);
    _baseNote = content.readChar();
    _fineTune = content.readChar();
    _gain = content.readChar();
    _lowNote = content.readChar();
    _highNote = content.readChar();
    _lowVelocity = content.readChar();
    _highVelocity = content.readChar();
}

// Seven bytes from an even position end at an odd one: 100 + 7 = 107, so an eighth byte leads to
// 108. From 101 they end at 108 by themselves.
ZKData* ZKSoundFileWavInstrumentChunk::getDataForFile(int64_t filePosition, int32_t fileFormat) {
    ZKSoundFileContent content(std::endian::little);
    for (int32_t value : {_baseNote, _fineTune, _gain, _lowNote, _highNote, _lowVelocity, _highVelocity})
        content.writeChar(value);
    // The next chunk begins at an even position.
    if (filePosition % 2 == 0)
        content.writeChar(0);
    return content.getData();
}

const char* ZKSoundFileWavInstrumentChunk::getChunkID() { return "inst"; }
