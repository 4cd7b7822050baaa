/*
 * Declares the WAVE form of the instrument chunk, which adds just a byte layout and an ID to its
 * base class.
 */
#pragma once

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileInstrumentChunk.h"

/// The "inst" chunk of WAVE files.
class ZKSoundFileWavInstrumentChunk : public ZKSoundFileInstrumentChunk {
    ZK_OBJECT(ZKSoundFileWavInstrumentChunk, ZKSoundFileInstrumentChunk)
public:
    void readFromData(ZKData* data) override;
    ZKData* getDataForFile(int64_t filePosition, int32_t fileFormat) override;
    const char* getChunkID() override;
};
