#pragma once

#include "ZKAudio/Processing/ZKAudioSampleFormat.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <vector>

/// Writes one kind of sound file. It is opened once, and the file is complete when it has been closed.
class ZKSoundFileWriter : public ZKObject {
    ZK_OBJECT(ZKSoundFileWriter, ZKObject)
public:
    /// A writer that has created the file. Raises ZKSoundFileFormatNotSupportedException when no writer makes that
    /// format, and ZKSoundFileCannotOpenFileException when the file cannot be created.
    static ZKSoundFileWriter* writerForFormat(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat,
                                              double sampleRate, int32_t sampleFormat, ZKDictionary* chunks);

    virtual void openWithPath(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat, double sampleRate,
                              int32_t sampleFormat, ZKDictionary* chunks);
    /// Completes the header. Raises ZKSoundFileCannotWriteFileException when something could not be stored.
    virtual void close();
    /// Appends frames from one float buffer a channel.
    virtual void writeSamples(const float* const* channelBuffers, int32_t frameCount);

    /// Completes a file that nobody has closed.
    void releaseObjects() override;

protected:
    /// How a big-endian file stores samples of that format, or ZKAudioNoSampleFormat.
    static int32_t getBigEndianFormat(int32_t sampleFormat);
    /// For files whose frames lie one behind the other: converts and appends them. Raises
    /// ZKSoundFileCannotWriteFileException when the file cannot take them, also when it would grow beyond 2^31 - 1
    /// bytes.
    void writeInterleavedSamples(const float* const* channelBuffers, int32_t frameCount, int32_t sampleFormat,
                                 int32_t channelCount, ZKFile* file);
    /// Fills in a number of the header that was not known before.
    static void writeIntAtPosition(int64_t number, int32_t position, ZKFile* file);

private:
    std::vector<uint8_t> _writeBuffer;
};
