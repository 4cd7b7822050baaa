/*
 * Keeps what the header of an open SND file tells, so that the getters and readSamples need not
 * read it again. readHeader fills all fields but the frame count, which countFrames derives from
 * them.
 */
#pragma once

#include "ZKAudio/SoundFiles/Formats/ZKSoundFileReader.h"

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

    void releaseObjects() override;

private:
    void readHeader();
    void countFrames();

    int32_t _sampleFormat = ZKAudioNoSampleFormat;
    int32_t _channelCount = 0;
    int32_t _sampleRate = 0;
    // In bytes from the start of the file.
    int64_t _dataOffset = 0;
    int64_t _dataLength = 0; ///< as the file tells it
    // Goes by the bytes that are there, so it can be lower than _dataLength suggests.
    int32_t _frameCount = 0;
};
