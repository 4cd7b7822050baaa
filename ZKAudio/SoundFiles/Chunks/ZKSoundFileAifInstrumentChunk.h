/*
 * Declares the instrument values as AIFF lays them out, both for reading them and for building the
 * content anew.
 */
#pragma once

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileInstrumentChunk.h"

/// The "INST" chunk of AIFF files.
class ZKSoundFileAifInstrumentChunk : public ZKSoundFileInstrumentChunk {
    ZK_OBJECT(ZKSoundFileAifInstrumentChunk, ZKSoundFileInstrumentChunk)
public:
    void readFromData(ZKData* data) override;
    ZKData* getDataForFile(int64_t filePosition, int32_t fileFormat) override;
    const char* getChunkID() override;
};
