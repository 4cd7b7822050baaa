#pragma once

#include "ZKAudio/Processing/ZKAudioSampleFormat.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <bit>
#include <vector>

/// Writes one kind of sound file. It is opened once, and the file is complete when it has been closed.
class ZKSoundFileWriter : public ZKObject {
    ZK_OBJECT(ZKSoundFileWriter, ZKObject)
public:
    /// A writer that has created the file. Raises ZKSoundFileFormatNotSupportedException when no writer makes that
    /// format, and ZKSoundFileCannotOpenFileException when the file cannot be created.
    ///
    /// With `isReplacing` the file is written aside. It takes the place of the present one when `close` has returned;
    /// when the writer goes without it, the present one stands.
    static ZKSoundFileWriter* writerForFormat(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat,
                                              double sampleRate, int32_t sampleFormat, ZKDictionary* chunks,
                                              bool isReplacing = false);

    virtual void openWithPath(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat, double sampleRate,
                              int32_t sampleFormat, ZKDictionary* chunks);
    /// Completes the header. Raises ZKSoundFileCannotWriteFileException when something could not be stored.
    virtual void close();
    /// Appends frames from one float buffer a channel.
    virtual void writeSamples(const float* const* channelBuffers, int32_t frameCount);
    /// Makes a whole sound file of what was written so far, and goes on: for sound that no crash may cost.
    void secure();
    /// Takes back all frames after the first ones, and what a failure has left of others.
    void cutToFrameCount(int32_t frameCount);
    /// For a sound that can't begin. A file that is to be replaced stands.
    void removeNewFile();

    /// Completes a new file that nobody has closed.
    void releaseObjects() override;

protected:
    /// For a format that `openWithPath` cannot write.
    [[noreturn]] static void refuseFormat(ZKFilePath* path, int32_t sampleFormat);
    /// How a big-endian file stores samples of that format, or ZKAudioNoSampleFormat.
    static int32_t getBigEndianFormat(int32_t sampleFormat);
    /// Fills in a number of the header that was not known before.
    static void writeIntAtPosition(int64_t number, int32_t position, ZKFile* file);

    // -- For files whose frames lie one behind the other

    /// Raises ZKSoundFileCannotOpenFileException.
    void createFile(ZKFilePath* path, std::endian byteOrder);
    /// What stands before the sound. Raises ZKSoundFileCannotWriteFileException.
    void writeHeader(ZKData* header);
    /// Puts the lengths of the sound that there is by now into the header. The position in the file may change.
    virtual void writeLengths(ZKFile* file) {}
    /// Converts the frames and appends them. Raises ZKSoundFileCannotWriteFileException when the file cannot take them,
    /// also when its lengths would not fit into 32 bits.
    void writeInterleavedSamples(const float* const* channelBuffers, int32_t frameCount);
    int32_t getFrameLength() const { return _channelCount * ZKAudioGetBytesPerSample(_sampleFormat); }
    /// Of all frames that were written.
    int64_t getDataLength() const { return int64_t{_writtenFrameCount} * getFrameLength(); }

    ZKRef<ZKFile> _file;
    int32_t _sampleFormat = ZKAudioNoSampleFormat; ///< as the file stores it
    int32_t _channelCount = 0;
    int32_t _writtenFrameCount = 0;

private:
    int64_t _soundPosition = 0; ///< where the first frame lies
    int64_t _securedLength = 0;
    bool _isReplacing = false;
    std::vector<uint8_t> _writeBuffer;
};
