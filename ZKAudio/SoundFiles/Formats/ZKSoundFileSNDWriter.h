/*
 * Declares a writer that keeps no fields of its own: interleaving is left to the base class, and
 * only header and length are particular to SND.
 */
#pragma once

#include "ZKAudio/SoundFiles/Formats/ZKSoundFileWriter.h"

/// Writes SND files of integers.
class ZKSoundFileSNDWriter : public ZKSoundFileWriter {
    ZK_OBJECT(ZKSoundFileSNDWriter, ZKSoundFileWriter)
public:
    void openWithPath(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat, double sampleRate,
                      int32_t sampleFormat, ZKDictionary* chunks) override;
    void close() override;
    void writeSamples(const float* const* channelBuffers, int32_t frameCount) override {
        writeInterleavedSamples(channelBuffers, frameCount);
    }

private:
    // Writes the current length of the sound into the header that openWithPath has laid down.
    void writeLengths(ZKFile* file) override;
};
