/*
 * Declares a reader that keeps a WAVE file open together with what describes its samples: format
 * tag, sizes, and the offset and length of the sample data. Plain and ADPCM files share these
 * fields, and the ADPCM codings have some of their own for blocks and predictors.
 */
#pragma once

#include "ZKAudio/SoundFiles/ZKSoundFileReader.h"

#include <array>

struct ZKSoundFileChunkHeader;
class ZKSoundFileFields;

/// Reads RIFF WAVE files: integers, floats, and the ADPCM codings of Microsoft and IMA.
class ZKSoundFileWAVEReader : public ZKSoundFileReader {
    ZK_OBJECT(ZKSoundFileWAVEReader, ZKSoundFileReader)
public:
    void openWithPath(ZKFilePath* path) override;
    void close() override;
    int32_t getFileFormat() override;
    int32_t getSampleFormat() override;
    int32_t getChannelFormat() override;
    double getSampleRate() override;
    int32_t getSampleCount() override;
    ZKDictionary* getChunkDictionary() override;
    void copyChunks(ZKDictionary* dictionary) override;
    void readSamples(float* const* channelBuffers, int64_t startFrame, int32_t frameCount) override;

    void initObject() override;
    void releaseObjects() override;

private:
    // The values are the format tags that stand in the file itself, so they must not be
    // renumbered.
    enum FormatTag : uint16_t { None = 0, Integer = 1, MicrosoftAdpcm = 2, Float = 3, ImaAdpcm = 17 };
    struct Coefficients {
        int32_t first = 0;
        int32_t second = 0;
    };

    ZKRef<ZKFile> _file;
    ZKRef<ZKDictionary> _chunkDictionary;

    uint16_t _formatTag = None;
    int32_t _channelCount = 0;
    int32_t _sampleRate = 0;
    // In bytes. For plain integers it is one sample of every channel, 4 for 16-bit stereo; for
    // ADPCM it is a whole coded block.
    int32_t _blockAlign = 0;
    int32_t _bitsPerSample = 0;
    int32_t _bytesPerSample = 0;
    int32_t _sampleCount = 0;
    int64_t _dataOffset = 0;
    int64_t _dataLength = 0;

    int32_t _samplesPerBlock = 0; ///< of an ADPCM file
    int32_t _coefficientCount = 0;
    std::array<Coefficients, 255> _coefficients;
    std::vector<int16_t> _dviSamples;
};
