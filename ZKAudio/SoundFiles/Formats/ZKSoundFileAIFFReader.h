#pragma once

#include "ZKAudio/SoundFiles/Formats/ZKSoundFileReader.h"

struct ZKSoundFileChunkHeader;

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
    int64_t readFileHeader();
    void readChunk(const ZKSoundFileChunkHeader& header, int64_t endPosition, ZKDictionary* chunks,
                   ZKDictionary* privateChunks);
    void readFormat(int64_t length);
    void findSound(int64_t length, int64_t endPosition);
    void countFrames();

    ZKRef<ZKDictionary> _chunkDictionary;

    bool _hasCoding = false; ///< an AIFC file, which tells how its samples are stored
    int32_t _sampleFormat = ZKAudioNoSampleFormat;
    int32_t _channelCount = 0;
    int32_t _sampleRate = 0;
    int64_t _storedFrameCount = 0; ///< as the file tells it
    bool _isUnfinished = false;
    int32_t _frameCount = 0;
    int64_t _dataOffset = 0; ///< 0 until the sound is found
    int64_t _dataEnd = 0;
};
