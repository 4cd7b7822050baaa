#pragma once

#include "ZKAudio/Processing/ZKAudioSampleFormat.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <vector>

/// Reads one kind of sound file. It is opened once and used by one thread at a time.
class ZKSoundFileReader : public ZKObject {
    ZK_OBJECT(ZKSoundFileReader, ZKObject)
public:
    /// A reader that has opened the file. Raises ZKSoundFileFormatNotSupportedException when no kind fits, and what the
    /// reader raises when the file is damaged.
    static ZKSoundFileReader* readerForPath(ZKFilePath* path);

    /// Raises ZKSoundFileFormatNotSupportedException for a file of another kind, and ZKSoundFileCannotReadFileException
    /// for one of this kind that cannot be understood.
    virtual void openWithPath(ZKFilePath* path);
    virtual void close();
    virtual int32_t getFileFormat();
    /// As stored in the file; ZKAudioNoSampleFormat when it cannot be decoded.
    virtual int32_t getSampleFormat();
    virtual int32_t getChannelFormat();
    virtual double getSampleRate();
    /// In frames.
    virtual int32_t getSampleCount();
    /// Whether the header tells of more sound than there is, as after a copy that has broken off.
    bool isCutOff() const { return _isCutOff; }
    /// Whether the file is only there for as long as it is open, or until somebody empties the trash.
    bool isDeleted() const;
    /// What the file tells beside its sound, or null.
    virtual ZKDictionary* getChunkDictionary();
    virtual void copyChunks(ZKDictionary* dictionary);
    /// Fills one float buffer a channel; null buffers are passed over. What cannot be read becomes silence, and may
    /// raise an exception.
    virtual void readSamples(float* const* channelBuffers, int64_t startFrame, int32_t frameCount);
    /// The same from a file that stays open for long. Another program may write it anew meanwhile, and in another form:
    /// it is read on as long as the sound has the channels and the rate that it had.
    void readPresentSamples(float* const* channelBuffers, int64_t startFrame, int32_t frameCount);
    /// Whether it has others now. Raises what the reader of the new sound raises.
    bool hasOtherForm();

    void initObject() override;
    void setReadBufferSize(int32_t size);
    /// For files whose frames lie one behind the other from an offset on.
    void readInterleavedSamples(float* const* channelBuffers, int64_t startFrame, int32_t frameCount,
                                int32_t sampleFormat, int32_t channelFormat, int64_t dataOffset, ZKFile* file);

    static constexpr int32_t greatestChannelCount = 0xFF; // of a channel format
    /// A damaged header with less would make hours of some seconds.
    static constexpr int32_t lowestRate = 2000;
    /// ZKAudioMono, ZKAudioStereo, or a bus.
    static int32_t getChannelFormatForCount(int32_t channelCount);

protected:
    /// Raises ZKSoundFileCannotReadFileException.
    static ZKFile* openFile(ZKFilePath* path);
    /// For sound that no file of this kind can hold, or that we cannot.
    [[noreturn]] static void refuseShape(ZKFilePath* path, int32_t channelCount, int32_t sampleRate);
    /// Whether a program has died while it wrote the file: the header tells of no sound and of nothing behind it, and
    /// yet the file goes on. All that follows is sound then.
    static bool isUnfinished(int64_t dataLength, int64_t dataOffset, int64_t endPosition, ZKFile* file);
    /// As many frames as we can count, which are fewer than a long file may hold.
    static int32_t limitFrameCount(int64_t frameCount, ZKFile* file);
    /// Silence for the frames from the first one up to the end.
    static void clearSamples(float* const* channelBuffers, int32_t channelCount, int32_t firstFrame, int32_t endFrame);

    /// In the header of a file that was written into a pipe.
    static constexpr int64_t unknownLength = 0xFFFFFFFF;

    ZKRef<ZKFile> _file;
    bool _isCutOff = false;

private:
    ZKSoundFileReader* getPresentReader();
    bool differsInForm(ZKSoundFileReader* other);

    ZKRef<ZKSoundFileReader> _presentReader; ///< once the file was written anew
    std::vector<uint8_t> _readBuffer;
};
