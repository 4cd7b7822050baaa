#pragma once

#include "ZKAudio/SoundFiles/Formats/ZKSoundFileWriter.h"

/// Writes RIFF WAVE files of integers or floats, with the chunks that the reader understands.
class ZKSoundFileWAVEWriter : public ZKSoundFileWriter {
    ZK_OBJECT(ZKSoundFileWAVEWriter, ZKSoundFileWriter)
public:
    void openWithPath(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat, double sampleRate,
                      int32_t sampleFormat, ZKDictionary* chunks) override;
    void close() override;
    void writeSamples(const float* const* channelBuffers, int32_t frameCount) override {
        writeInterleavedSamples(channelBuffers, frameCount);
    }

private:
    ZKData* createHeader() const;
    void writeLengths(ZKFile* file) override;
    /// Answers the length of what it has appended.
    int64_t appendChunks(ZKFile* file);

    ZKRef<ZKDictionary> _chunkDictionary;
    int32_t _sampleRate = 0;
};
