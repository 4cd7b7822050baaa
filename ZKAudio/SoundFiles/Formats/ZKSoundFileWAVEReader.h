#pragma once

#include "ZKAudio/SoundFiles/Formats/ZKSoundFileReader.h"

struct ZKSoundFileChunkHeader;

/// Reads RIFF WAVE files: integers, floats, and the ADPCM codings of Microsoft and IMA.
class ZKSoundFileWAVEReader : public ZKSoundFileReader {
    ZK_OBJECT(ZKSoundFileWAVEReader, ZKSoundFileReader)
public:
    /// Whether the file is a WAVE file in the form that leaves it to a longer header how the samples are stored. No
    /// reader takes it.
    static bool isExtensible(ZKFilePath* path);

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
    enum FormatTag : uint16_t {
        NoFormat = 0,
        Integers = 1,
        MicrosoftAdpcm = 2,
        Floats = 3,
        ImaAdpcm = 17,
        Extensible = 0xFFFE
    };

    /// The weights of the last two samples in the prediction of the next one.
    struct Coefficients {
        int32_t newer = 0;
        int32_t older = 0;
    };
    struct MicrosoftState {
        Coefficients coefficients;
        int32_t delta = 0;
        int32_t newerSample = 0;
        int32_t olderSample = 0;
    };

    // -- Opening

    int64_t readFileHeader();
    void readChunk(const ZKSoundFileChunkHeader& header, int64_t endPosition, ZKDictionary* chunks,
                   ZKList* privateChunks);
    void readFormat(int64_t length);
    void checkFormat();
    void readMicrosoftFormat();
    void readImaFormat();
    void measureData(int64_t length, int64_t endPosition);
    int32_t countFrames() const;
    int32_t getBytesPerSample() const { return (_bitsPerSample + 7) / 8; }
    bool isAdpcm() const { return _formatTag == MicrosoftAdpcm || _formatTag == ImaAdpcm; }

    // -- ADPCM: sound in blocks, which are decoded one at a time, up to a frame

    void readAdpcmSamples(float* const* channelBuffers, int64_t startFrame, int32_t frameCount);
    void decodeMSADPCMBlock(int32_t endFrame);
    void decodeIMAADPCMBlock(int32_t endFrame);
    static int16_t decodeMSADPCMNibble(int32_t nibble, MicrosoftState& state);
    void copyBlockSamples(int32_t firstFrame, int32_t frameCount, float* const* channelBuffers,
                          int32_t outputIndex) const;

    ZKRef<ZKDictionary> _chunkDictionary;

    uint16_t _formatTag = NoFormat;
    int32_t _channelCount = 0;
    int32_t _sampleRate = 0;
    int32_t _blockAlign = 0;
    int32_t _bitsPerSample = 0;
    int64_t _dataOffset = 0; ///< 0 until the sound is found
    int64_t _dataLength = 0;
    int32_t _frameCount = 0;

    int32_t _framesPerBlock = 0;
    std::vector<Coefficients> _coefficients;
    std::vector<uint8_t> _block;
    std::vector<int16_t> _blockSamples; ///< what the block holds, interleaved
};
