#pragma once

#include "ZKAudio/Processing/ZKAudioSampleFormat.h"
#include "ZKAudio/Processing/ZKHandOver.h"
#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/System/ZKTimerService.h"

#include <limits>
#include <vector>

struct ZKAudioSampleRing;
class ZKException;
class ZKFileType;
class ZKSoundFileCache;
class ZKSoundFileClient;
class ZKSoundFileReader;
class ZKSoundFileWriteQueue;
class ZKSoundFileWriter;

/// The kinds of sound files, by the numbers under which settings and archives know them.
enum ZKSoundFileFormat : int32_t {
    ZKSoundFileNoFormat = 0,
    ZKSoundFileSND = 1,
    ZKSoundFileWAVE = 2,
    ZKSoundFileAIFF = 3,
    ZKSoundFileSDII = 4, ///< Sound Designer II: known by name, and refused
};

/// A file of sound, which is opened once, either to be read or to be written. Samples pass as floats, with one buffer a
/// channel.
///
/// Two mono files "Take.L.wav" and "Take.R.wav" that belong together are one stereo sound file.
///
/// Players read through a client, which has what they need in memory in time (see ZKSoundFileClient.h). Who records on
/// the audio thread queues the samples; a timer writes them.
class ZKSoundFile : public ZKObject {
    ZK_OBJECT(ZKSoundFile, ZKObject)
public:
    // -- Kinds of files

    /// WAVE, AIFF and SND.
    static ZKList* getWritableFileTypes();
    static ZKFileType* getWAVEFileType();
    static ZKFileType* getAIFFFileType();
    static ZKFileType* getSDIIFileType();
    static ZKFileType* getSNDFileType();
    /// Null for a number that stands for none.
    static ZKFileType* getFileTypeForFormat(int32_t fileFormat);
    static ZKString* getFileFormatDescription(int32_t fileFormat);
    /// The numbers of those that can be written.
    static ZKList* getFileFormatCodes();
    static ZKList* getSampleFormatsForFileFormat(int32_t fileFormat);
    static ZKList* getSampleRatesForFileFormat(int32_t fileFormat);
    /// Finds the kind in a text such as "WAVE" or "AU".
    static int32_t getFileFormatForTypeName(ZKString* typeName);

    // -- Paths

    /// Whether a reader takes the file. Once one does, that is kept for the path.
    static bool isReadableFile(ZKFilePath* path);
    /// The other file of a stereo pair, or null when the name marks no side. The index gets the side of the given name.
    /// With `forChannel` the index tells a side, and the answer is the given name with the mark of that side.
    static ZKFilePath* getPartnerFilePath(ZKFilePath* path, int32_t* channelIndex, bool forChannel);
    /// The same, or null unless both files are there and belong together.
    static ZKFilePath* findPartnerFilePath(ZKFilePath* path);
    /// The file under which a stereo pair is known, which is the left one, or else the path itself.
    static ZKFilePath* findSoundFilePath(ZKFilePath* path);
    /// What the user has chosen, without the right files of stereo pairs whose left ones come, too.
    static ZKList* takeEachSoundOnce(ZKList* paths);
    /// A name in the folder of the path, at most 31 - reserve characters long. The name and the suffix may be null.
    /// With `unique` nothing of that name exists yet; null when ten thousand names are taken.
    static ZKFilePath* createUniqueFilePath(ZKFilePath* path, ZKString* name, ZKString* suffix, int32_t reserve,
                                            bool unique);

    // -- Opening. The factories answer null where the operations raise.

    static ZKSoundFile* soundFileWithPath(ZKFilePath* path);
    static ZKSoundFile* soundFileForWriting(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat,
                                            double sampleRate, int32_t sampleFormat, bool splitStereo = false,
                                            ZKDictionary* chunks = nullptr);
    void openForReading(ZKFilePath* path);
    /// Before it is opened, by who can write the same sound again, as an export. The file then appears when `close` has
    /// completed it, so that a crash leaves no part of it, and he tells the user himself when it could not be written.
    void setCanRepeat(bool canRepeat) { _canRepeat = canRepeat; }
    /// With `splitStereo` a stereo sound becomes two mono files. The chunks are written when the file is closed; their
    /// form is that of `getInfoDictionary`.
    ///
    /// A file that is there already stands until `close` puts the new one in its place, which it does only when all of
    /// the sound could be written.
    void openForWriting(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat, double sampleRate,
                        int32_t sampleFormat, bool splitStereo = false, ZKDictionary* chunks = nullptr);
    /// Raises ZKSoundFileCannotWriteFileException when a file that was written could not be completed.
    void close();
    /// While it is written: `close` leaves out what comes after so many samples.
    void setWrittenSampleLimit(int32_t sampleCount) { _writtenSampleLimit = sampleCount; }
    /// While it is written: `close` lets the file stand that was there before. A new one is kept as it is.
    void keepFormerFile() { _keepsFormerFile = _isReplacing; }
    /// The same, and of a new file that could be repeated nothing is left.
    void discard() { _keepsFormerFile = _isReplacing || _canRepeat; }
    /// Whether nothing of what was written is in the file, as the former one has stayed.
    bool hasKeptFormerFile() const { return _keepsFormerFile; }

    // -- What the file is

    ZKFilePath* getFilePath() const { return _filePath; }
    /// The file that holds the channel.
    ZKFilePath* getFilePathOfChannel(int32_t channel);
    /// Both of them, if the sides lie in a file each.
    void deleteFiles();
    int32_t getFileType() const { return _fileFormat; }
    int32_t getChannelFormat() const { return _channelFormat; }
    int32_t getChannelCount() const { return ZKAudioGetChannelCount(_channelFormat); }
    double getSampleRate() const { return _sampleRate; }
    int32_t getSampleCount() const;
    /// In seconds.
    double getDuration() const;
    /// Whether it was read from a file that lacks its end.
    bool isCutOff() const;
    /// Whether somebody has deleted or thrown away a file from which it is read, and put no other one there. A copy can
    /// still be made of the sound. False where only its disk is missing.
    bool isDeleted() const;
    /// The same, but another file lies there now.
    bool isReplaced() const;
    /// Whether another program has written it anew with other channels or at another rate. Then it is silent.
    bool hasOtherForm() const;
    /// In the machine's byte order.
    int32_t getSampleFormat() const { return ZKAudioGetCanonicalSampleFormat(_sampleFormat); }
    int32_t getBytesPerSample() const { return ZKAudioGetBytesPerSample(_sampleFormat); }
    bool isSplitStereo() const { return _isSplitStereo; }
    /// As in "WAVE, 16 bit linear PCM, Stereo".
    ZKString* getFormatDescription();
    /// What the file tells beside its sound: "chunks" holds what is understood, "privateChunks" the rest.
    ZKDictionary* getInfoDictionary() const { return _chunkDictionary; }

    // -- Reading from the file, on any thread but the audio thread. What lies outside the sound is silence; false when
    // the file could not be read.

    bool getSamplesOfChannelForRange(float* samples, int32_t channel, int64_t start, int32_t count);
    /// `direct` reads from the file, otherwise the samples come from the cache, which is for players.
    bool readSamplesOfChannel(float* samples, int32_t channel, int64_t start, int32_t count, bool direct);
    /// All channels; buffers may be null.
    bool readSamples(float* const* channelBuffers, int64_t start, int32_t count);
    bool fillSampleRing(ZKAudioSampleRing* ring, int32_t channel, int64_t start, int32_t count);

    // -- Players

    /// The file keeps the client until it is removed.
    ZKSoundFileClient* addClient();
    void removeClient(ZKSoundFileClient* client);
    /// Audio thread: what `ZKSoundFileClient::fillSampleRing` does.
    bool fillSampleRingForClient(ZKSoundFileClient* client, ZKAudioSampleRing* ring, int32_t channel, int64_t start,
                                 int32_t count, double secondsBefore, double secondsAfter);
    void setClientPositionRequest(ZKSoundFileClient* client, int64_t start, int64_t count);
    void requestRangeForClient(ZKSoundFileClient* client, int64_t start, int64_t count, double secondsBefore,
                               double secondsAfter);
    void setClientStartRequest(ZKSoundFileClient* client, double secondsBefore, double secondsAfter);
    void createCache();
    /// Loads at once what clients have asked for.
    void refillCache();

    /// How many seconds before and after its position a client has in memory. 0 stands for the usual.
    static double getCachePrefetchDuration();
    static void setCachePrefetchDuration(double seconds);
    static double getCacheBufferDuration();
    static void setCacheBufferDuration(double seconds);
    /// For rendering into a file, where there is time: clients then read nothing but what has been loaded for them.
    static void setSynchronousCacheRefill(bool isSynchronous);
    static bool refillsCacheSynchronously();

    // -- Writing

    /// Limits the samples, in place, to what the file can hold, and writes all of them or, when it raises, none.
    void appendSamples(float* const* channelBuffers, int32_t count);
    /// Opens it for a range of another file, which it becomes a copy of, and closes it. Raises when that cannot be read
    /// or written whole; so only a whole one appears.
    void writeCopyOfFile(ZKSoundFile* source, ZKFilePath* path, int64_t start, int64_t stop,
                         ZKDictionary* chunks = nullptr);
    /// From here on a crash costs nothing of what was written so far.
    void secure();

    /// Makes room for so many seconds that wait to be written.
    void openWriteBuffers(int32_t framesPerBuffer, double seconds);
    /// Audio thread. Takes all samples or, when there is no room for them, none; then it answers false.
    bool queueSamples(const float* const* channelBuffers, int32_t count) noexcept;
    /// The same for one whole buffer.
    bool queueSamples(const float* const* channelBuffers) noexcept;
    /// The same for a recording, where nothing comes twice: what there is no room for becomes silence, so that all else
    /// keeps its time.
    void recordSamples(const float* const* channelBuffers, int32_t count) noexcept;
    /// How often samples were lost because there was no room for them.
    int32_t getDropoutCount() const;
    /// Writes what waits. The timer does it three times a second.
    void syncWriteBuffers();
    /// The same on another thread, which saves what it can while this process crashes. Never waits for a thread that is
    /// writing, and leaves the files to it.
    void syncWriteBuffersInCrash();
    void closeWriteBuffers();

    /// Tells the musician, once, when there is a recording that takes no more.
    void reportRecordingFailure(ZKException* exception);
    /// Why the file lacks an end; null when it has one.
    ZKString* getRecordingFailure() const { return _recordingFailure; }

    void initObject() override;
    void releaseObjects() override;

private:
    enum Side { Left, Right };
    struct SplitFile {
        ZKRef<ZKFilePath> path;
        ZKRef<ZKSoundFileReader> reader;
        ZKRef<ZKSoundFileWriter> writer;
    };
    /// What of a range lies within the sound.
    struct Part {
        int64_t start = 0;
        int32_t offset = 0; ///< from the beginning of the range
        int32_t count = 0;
    };

    void joinPartner();
    void chooseSidePaths(ZKFilePath* path);
    Part getPartWithinSound(int64_t start, int32_t count) const;
    static void clearAroundPart(const Part& part, float* samples, int32_t count);
    void stopQueueing();
    void writeSamples(float* const* channelBuffers, int32_t count);
    std::vector<ZKSoundFileWriter*> getWriters() const;
    void postRecordingProblem(ZKString* message, ZKString* sharedMessage, ZKString* detail = nullptr);

    ZKRef<ZKSoundFileCache> _cache;
    ZKRef<ZKList> _clients;

    int32_t _fileFormat = ZKSoundFileNoFormat;
    int32_t _channelFormat = ZKAudioNoChannels;
    double _sampleRate = 44100;
    int32_t _sampleFormat = ZKAudioNoSampleFormat;
    int32_t _writtenSampleCount = 0;
    int32_t _writtenSampleLimit = std::numeric_limits<int32_t>::max();
    ZKRef<ZKDictionary> _chunkDictionary;
    ZKRef<ZKFilePath> _filePath;

    /// For a split file these are the left ones.
    ZKRef<ZKSoundFileReader> _reader;
    ZKRef<ZKSoundFileWriter> _writer;
    bool _isSplitStereo = false;
    SplitFile _sides[2];

    ZKPublished<std::shared_ptr<ZKSoundFileWriteQueue>> _writeQueue;
    ZKRepeatingCall _writeTimer;
    bool _canRepeat = false;
    ZKRef<ZKString> _recordingFailure;
    bool _isReplacing = false;
    bool _keepsFormerFile = false;
    ZKRef<ZKException> _writeFailure; ///< of samples that are missing; the former file is kept then
};
