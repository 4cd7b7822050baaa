#pragma once

#include "Platform/Files.h"
#include "ZKAudio/Mixer/ZKAudioMeter.h"
#include "ZKAudio/Mixer/ZKAudioRecordedBeats.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"

#include <atomic>
#include <memory>
#include <optional>
#include <vector>

class ZKAudioMixer;
class ZKSoundFile;
struct ZKTakeInfo;

/// A sound file that a mixer records into, and when its sound begins.
///
/// The audio thread only queues samples. Offline there is time, and each buffer is written at once.
class ZKAudioMixerRecording {
public:
    /// Makes the file with the mixer's settings; it raises what the file raises. The mixer has a device. What comes in
    /// cannot be played again, what goes out can.
    ZKAudioMixerRecording(ZKAudioMixer* mixer, ZKFilePath* path, int32_t channelFormat, bool isOfInput);

    ZKSoundFile* getSoundFile() const { return _soundFile; }
    /// Whether the path leads to it, by its own name or by one that another program has given it meanwhile.
    bool isWrittenTo(ZKFilePath* path) const;
    /// The greatest level that was written since the last call, whatever the mixer's meters show. Beyond 1 it clips.
    float takePeakLevel() noexcept { return _meter.takePeak(); }

    // -- Audio thread

    /// As many channels as the file has.
    void write(float* const* channels, int32_t frames);
    /// The recording begins at this time, unless it has begun already.
    void begin(const ZKAudioTimeStamp* timeStamp) noexcept;
    /// The same for input that comes with the buffer of the shared transport. The buffer lasts so many seconds.
    void beginNow(double duration) noexcept;
    /// Where another machine leads the song: keeps at which beat the next buffer is recorded.
    void noteBeat(double duration) noexcept;
    /// Tells the log, when the recording ends, that the punch range was unknown for a while.
    void missSongTime() noexcept { _missedSongTime.store(true, std::memory_order_relaxed); }

    // -- Editing side, when the audio thread gets the recording no more.

    // Neither raises: whatever the disk does, what came in is kept, and the user hears what is missing.

    /// Writes what waits. The file is still open.
    void finish();
    void close();
    /// Of a take without sound. What was there before stays, and so does what another program has put in its place.
    void deleteFiles();
    /// Once it is closed.
    ZKTakeInfo getTakeInfo() const;

private:
    struct WrittenFile {
        ZKRef<ZKFilePath> path; ///< null when it was closed and could not be found
        std::optional<platform::FileIdentity> identity;
        platform::File openFile; ///< until it is closed: tells of itself, wherever it lies
    };

    template <class Step>
    void attempt(Step&& step);
    void lookForFiles();
    static bool isAtItsPlace(const WrittenFile& file);
    static ZKFilePath* find(const WrittenFile& file);
    ZKFilePath* restore(const WrittenFile& file);

    ZKRef<ZKSoundFile> _soundFile;
    std::vector<WrittenFile> _inputFiles; ///< a stereo sound may be two
    ZKRef<ZKFilePath> _newPath;
    bool _isReplaced = false;
    bool _isLost = false;
    const int32_t _channelCount;
    ZKAudioMeter _meter;
    const bool _isWrittenAtOnce;
    ZKRef<ZKAudioTimeStamp> _start;
    double _leadIn = 0;
    std::unique_ptr<ZKAudioRecordedBeats> _beats;
    std::atomic<bool> _hasBegun{false};
    std::atomic<bool> _isStartEstimated{false};
    std::atomic<bool> _missedSongTime{false};
};
