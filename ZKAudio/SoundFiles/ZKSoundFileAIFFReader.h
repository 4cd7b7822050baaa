#pragma once

#include "ZKAudio/SoundFiles/ZKSoundFileReader.h"

/// Reads AIFF files, and AIFC files that are not compressed.
class ZKSoundFileAIFFReader : public ZKSoundFileReader {
    ZK_OBJECT(ZKSoundFileAIFFReader, ZKSoundFileReader)
public:
    void openWithPath(ZKFilePath* path) override;
    void close() override;
    int32_t getFileFormat() override;
    int32_t getSampleFormat() override;
    int32_t getChannelFormat() override;
    double getSampleRate() override;
    int32_t getSampleCount() override;
    ZKDictionary* getChunkDictionary() override;
    void readSamples(float* const* channelBuffers, int64_t startFrame, int32_t frameCount) override;

    /// The whole part of a positive 80-bit number of ten bytes.
    static int32_t extendedToInteger(const uint8_t* bytes);

    void initObject() override;
    void releaseObjects() override;

private:
    ZKRef<ZKFile> _file;
    ZKRef<ZKDictionary> _chunkDictionary;
};
