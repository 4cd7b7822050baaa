#pragma once

#include "ZKAudio/SoundFiles/Formats/ZKSoundFileReader.h"

/// Refuses every file: Sound Designer II files are known by name alone.
class ZKSoundFileSDIIReader : public ZKSoundFileReader {
    ZK_OBJECT(ZKSoundFileSDIIReader, ZKSoundFileReader)
public:
    void openWithPath(ZKFilePath* path) override;
    void close() override {}
    int32_t getFileFormat() override;
};
