#pragma once

#include "ZKAudio/SoundFiles/Formats/ZKSoundFileWriter.h"

/// Refuses to write: Sound Designer II files are known by name alone.
class ZKSoundFileSDIIWriter : public ZKSoundFileWriter {
    ZK_OBJECT(ZKSoundFileSDIIWriter, ZKSoundFileWriter)
public:
    void openWithPath(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat, double sampleRate,
                      int32_t sampleFormat, ZKDictionary* chunks) override;
    void close() override {}
};
