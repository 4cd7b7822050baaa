/*
 * Declares a reader that keeps one file open and answers for it what its base class asks: formats,
 * rate, length, chunks, and samples from a given start frame, as floats with one buffer a channel.
 */
#pragma once

#include "ZKAudio/SoundFiles/ZKSoundFileReader.h"

/// Reads SND files of integers.
class ZKSoundFileSNDReader : public ZKSoundFileReader {
    ZK_OBJECT(ZKSoundFileSNDReader, ZKSoundFileReader)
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

    void initObject() override;
    void releaseObjects() override;

private:
    ZKRef<ZKFile> _file;
};
