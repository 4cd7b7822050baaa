#pragma once

#include "ZKAudio/Processing/ZKAudioSampleRing.h"
#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"

#include <atomic>
#include <vector>

class ZKSoundFile;
class ZKSoundFileClient;

/// One range of a sound file on its way through a ZKAudioFilePlayer.
class ZKAudioFilePlayback {
public:
    ZKAudioFilePlayback(ZKSoundFile* soundFile, ZKRange range, int32_t position);
    ~ZKAudioFilePlayback() { close(); }

    // -- Any thread

    /// The next frame of the file.
    int32_t getPosition() const { return _position.load(std::memory_order_relaxed); }
    bool isAtEnd() const { return getPosition() >= _end; }

    // -- Editing side

    ZKSoundFile* getSoundFile() const { return _soundFile; }
    /// Whether it is open, and within the range.
    bool isPlaying() const { return _client && getPosition() >= _start && !isAtEnd(); }

    /// Has the sound in memory. The audio thread must not know the playback yet, or not any more; so for `close`.
    void open(int32_t outputChannelCount, double outputSampleRate);
    void close();
    /// Whether the beginning of the range is in memory, too.
    void setLoopInMemory(bool isInMemory);

    // -- Audio thread

    struct Output {
        float** channels;
        int32_t start; ///< the first frame to write
        int32_t count;
        float gain;
    };
    /// Answers how many frames it has written: fewer where the range ends.
    int32_t render(const Output& output, bool loops) noexcept;

private:
    void beginPass(int32_t position) noexcept;
    bool hasPassEnded() const noexcept { return _renderedCount == _passLength; }
    int32_t continuePass(Output output) noexcept;
    void renderStretch(const Output& output) noexcept;
    int32_t findFrame(int64_t renderedCount) const noexcept;

    const ZKRef<ZKSoundFile> _soundFile;
    const int32_t _start;
    const int32_t _end;
    std::atomic<int32_t> _position;

    ZKRef<ZKSoundFileClient> _client;
    std::vector<ZKAudioSampleRing> _rings; ///< for as many channels of the file as there are in the output
    int32_t _outputChannelCount = 0;
    double _step = 1; ///< frames of the file for each of the output

    // One pass through the range. It counts the frames of the output, so that the buffers' size changes no sample.
    int32_t _passStart = 0;
    int64_t _passLength = 0;
    int64_t _renderedCount = 0;
};
