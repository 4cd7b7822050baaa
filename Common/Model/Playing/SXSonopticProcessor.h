#pragma once

#include "Common/Model/Playing/SXPlayBuffer.h"
#include "Common/Model/Playing/SXPlayChain.h"
#include "ZKAudio/Processing/ZKAudioProcessor.h"

class SXPlaySegStruct;

/// Makes one track's sound of its segments, at the pitch and the tempo that are asked for. It adds to its output, and
/// so the buffers must hold silence or the sound to which it is added.
///
/// Song time, direction and tempo are those of the time manager: its time stamp says where the buffer begins, its
/// reference time how much of the song it plays.
class SXSonopticProcessor : public ZKAudioProcessor {
    ZK_OBJECT(SXSonopticProcessor, ZKAudioProcessor)
public:
    SXSonopticProcessor();
    void releaseObjects() override;
    /// One channel or two, made of nothing or added to what is there.
    bool supportsChannelFormats(int32_t input, int32_t output) override;
    bool canProcessInPlace() override { return true; }
    void unprepare() override;

    // -- Editing side. All of it may change while buffers are rendered, which take it over from the next one on.

    /// Retained. False when it is there already.
    bool addSegment(SXPlaySegStruct* segment);
    /// False when it is not there.
    bool removeSegment(SXPlaySegStruct* segment);
    const std::vector<ZKRef<SXPlaySegStruct>>& getSegments() const { return _segments; }

    /// Another one that sounds the same segments at a time of its own, and follows all their changes; null for none.
    void setTwin(SXSonopticProcessor* twin);

    /// The phrase's, or none for neutral ones.
    void setPlayParameters(std::shared_ptr<const SXPlayParameters> parameters);
    /// Retained. Null for the shared one.
    void setTimeManagerForSegments(ZKAudioTimeManager* timeManager);
    ZKAudioTimeManager* getTimeManager() const;
    /// Takes down what is rendered from the next `reset` on; null for none.
    void setPitchRecorder(std::shared_ptr<SXPitchRecorder> recorder);
    /// Lets all processors sound as they did, whatever happens to their segments on this thread. They take it over when
    /// the last of these ends.
    class Hold {
    public:
        Hold();
        ~Hold();
        Hold(const Hold&) = delete;
        Hold& operator=(const Hold&) = delete;
    };

    // -- Any thread

    /// Forgets what has sounded, and takes the time manager's play range as the limits of what sounds. It acts with the
    /// next buffer.
    void reset() override;

    // -- Audio thread

    /// A voice's own, in place of the phrase's; null brings those back. The voice keeps them while they are here.
    void setVoiceParameters(const SXPlayParameters* parameters) { _voiceParameters = parameters; }
    void process(float** in, float** out, int32_t frames) override;

private:
    friend class SXPlaySegStruct;

    void publish();
    void addTwinOf(SXPlaySegStruct* segment);
    void removeTwinOf(SXPlaySegStruct* segment);

    void resetNow(const SXPlayChain& chain, const ZKAudioTimeManager& timeManager) noexcept;
    SXPlayBuffer makeBuffer(const SXPlayChain& chain, const ZKAudioTimeManager& timeManager, double songTime,
                            int32_t frames) noexcept;

    std::vector<ZKRef<SXPlaySegStruct>> _segments;
    ZKRef<SXSonopticProcessor> _twin;
    std::vector<SXPlayChain::Link> _fadingLinks; ///< of segments that were taken out while they sounded
    ZKPublished<SXPlayChain> _chain;

    std::atomic<bool> _needsReset{true};

    // The audio thread's own.
    const SXPlayParameters* _voiceParameters = nullptr;
    SXPlayRange _playRange{};
    double _lastSongTime = 0;
    int64_t _recordedFrames = 0;
};
