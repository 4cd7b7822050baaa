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

    /// Has the sound in memory. The audio thread must not know it yet, or any more; the same holds for `close`.
    void open(int32_t outputChannelCount, double outputSampleRate);
    void close();
    /// Has the beginning of the range in memory, too.
    void prepareLoop();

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
    int32_t continuePass(Output output) noexcept;
    void renderFromRings(const Output& output) noexcept;

    const ZKRef<ZKSoundFile> _soundFile;
    const int32_t _start;
    const int32_t _end;
    std::atomic<int32_t> _position;

    ZKRef<ZKSoundFileClient> _client;
    std::vector<ZKAudioSampleRing> _rings; ///< of the file's channels
    int32_t _outputChannelCount = 0;
    double _outputSampleRate = 0;
    double _step = 1; ///< frames of the file for one of the output

    // The pass through the range counts the frames of the output, so that it sounds the same in buffers of any size.
    int32_t _passStart = 0;
    int64_t _passLength = 0;
    int64_t _renderedCount = 0;
};
