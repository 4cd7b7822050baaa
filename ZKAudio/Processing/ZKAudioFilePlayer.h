#pragma once

#include "ZKAudio/Processing/ZKAudioProcessor.h"
#include "ZKFoundation/System/ZKTimerService.h"

class ZKAudioFilePlayback;
class ZKSoundFile;

/// Plays a range of a sound file, whatever the file's sample rate, and then other files without a gap between them. It
/// ignores its input.
///
/// Observers hear of it within a moment:
/// - "ZKAudioFilePlayerDidPlayRangeNotification" says that it has come to the end. It is posted again and again until
///   the player is stopped or given something else to play.
/// - "ZKAudioFilePlayerDidChooseNextSoundOfSequenceNotification" says that it has gone on to the next file.
class ZKAudioFilePlayer : public ZKAudioProcessor {
    ZK_OBJECT(ZKAudioFilePlayer, ZKAudioProcessor)
public:
    // -- What it plays. All of this may change while buffers are rendered. Positions are those of the file's frames.

    /// The whole file; null for silence.
    virtual void setSoundFile(ZKSoundFile* soundFile);
    virtual void setSoundFileRange(ZKSoundFile* soundFile, int32_t rangeStart, int32_t rangeLength, int32_t position);
    /// Whether it runs and stands within the range.
    virtual bool isPlaying();

    /// The file that sounds now, or null.
    ZKSoundFile* getSoundFile() const;
    /// Where it stands in that file, or -1.
    int32_t getPosition() const;

    void setGain(float gain) { _gain.store(gain, std::memory_order_relaxed); }
    /// Repeats the range.
    void setLoops(bool loops);
    /// Paths of sound files. Wherever one of them ends, the player goes on with the path that follows there.
    void setSequence(ZKList* paths);

    void prepare() override;
    void unprepare() override;
    bool needsWorkBuffers() override { return false; }
    void process(float** in, float** out, int32_t frames) override;

private:
    /// The audio thread goes on from the first to the next when the first has ended.
    struct Queue {
        bool hasGoneOn() const;
        ZKAudioFilePlayback* getCurrent() const { return hasGoneOn() ? next.get() : first.get(); }

        std::shared_ptr<ZKAudioFilePlayback> first;
        std::shared_ptr<ZKAudioFilePlayback> next;
    };

    std::shared_ptr<ZKAudioFilePlayback> makePlayback(ZKSoundFile* soundFile, ZKRange range, int32_t position);
    void open(ZKAudioFilePlayback& playback);
    void play(std::shared_ptr<ZKAudioFilePlayback> playback);
    void followAudioThread();
    void prepareNextSoundFile();
    ZKFilePath* findNextPath() const;
    void updateTimer();

    ZKPublished<Queue> _queue;
    std::atomic<float> _gain{1};
    std::atomic<bool> _loops{false};
    bool _isPrepared = false;

    ZKRef<ZKList> _sequence;
    /// The path from which the next playback was made, or could not be made.
    ZKRef<ZKFilePath> _nextPath;
    ZKRepeatingCall _timer;
};
