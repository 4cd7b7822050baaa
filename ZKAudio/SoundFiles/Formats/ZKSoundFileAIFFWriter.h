#pragma once

#include "ZKAudio/SoundFiles/Formats/ZKSoundFileWriter.h"

/// Writes AIFF files of integers, and AIFC files of floats.
class ZKSoundFileAIFFWriter : public ZKSoundFileWriter {
    ZK_OBJECT(ZKSoundFileAIFFWriter, ZKSoundFileWriter)
public:
    void openWithPath(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat, double sampleRate,
                      int32_t sampleFormat, ZKDictionary* chunks) override;
    void close() override;
    void writeSamples(const float* const* channelBuffers, int32_t frameCount) override {
        writeInterleavedSamples(channelBuffers, frameCount);
    }

    /// Writes the number as ten bytes of an 80-bit one.
    static void integerToExtended(int32_t number, uint8_t* bytes);

private:
    ZKData* createHeader(int32_t sampleRate) const;
    bool hasCoding() const { return _sampleFormat == ZKAudioFloat32BigEndian; }
    int32_t getCodingLength() const { return hasCoding() ? 20 : 0; }
    /// As the header tells it, without chunks behind the sound.
    int64_t getFileLength() const;
    void writeLengths(ZKFile* file) override;
    /// Answers the length of what it has appended.
    int64_t appendChunks(ZKFile* file);

    ZKRef<ZKDictionary> _chunkDictionary;
};
