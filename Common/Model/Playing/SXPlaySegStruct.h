#pragma once

#include "Common/Model/Playing/SXPlaySegment.h"
#include "ZKFoundation/Runtime/ZKObject.h"

class SXSegmentPlayer;
class SXSonopticProcessor;
class ZKAudioTimeManager;
class ZKAudioTimeStamp;

/// How a wave segment, or the time track's click, is played. The editing side describes it here, and it sounds while it
/// is in a track's SXSonopticProcessor:
///
///     _playSegment->change([&](SXPlaySegment& segment) {
///         segment.playMode = playMode;
///         segment.segmentTableA = SXMakePlayTable(gains, frameCount + 1);
///     });
///
/// What sounds already takes the change over with its next buffer. Set together what belongs together: a description
/// that is not whole, or whose tables are too short, is silent until the next change.
class SXPlaySegStruct : public ZKObject {
    ZK_OBJECT(SXPlaySegStruct, ZKObject)
public:
    SXPlaySegStruct();
    void releaseObjects() override;

    const SXPlaySegment& get() const { return *_segment; }
    template <class Change>
    void change(Change&& change) {
        SXPlaySegment next = *_segment;
        change(next);
        set(std::move(next));
    }

    // -- Streaming: a segment has its sound in memory from some time before it is heard.

    /// Starts or stops the segment, as its distance from the position demands. Null stops it.
    void follow(const ZKAudioTimeStamp* timeStamp);
    void start(double songTime);
    void stop();
    bool isStarted() const { return _isStarted; }
    /// Keeps the sound under the transport's cycle in memory. Call it when the cycle has changed.
    void refreshLoopCache();

    /// How many seconds before and after it is heard a segment streams.
    static double getPreStartMargin();
    static void setPreStartMargin(double seconds);

private:
    friend class SXSonopticProcessor;

    void set(SXPlaySegment next);
    /// Sounds as the other one does, which may sound itself.
    void playLike(const SXPlaySegStruct& original);
    void preparePlayer();
    void publish();
    bool isNear(const ZKAudioTimeStamp* timeStamp) const;
    bool isCycleNear(double songTime) const;
    ZKAudioTimeManager* getTimeManager() const;
    int64_t sampleForSongTime(double songTime) const;

    std::shared_ptr<const SXPlaySegment> _segment;
    bool _isWhole = false; ///< nothing is missing that its play mode reads
    bool _isStarted = false;
    double _startTime = 0;
    std::shared_ptr<SXSegmentPlayer> _player;  ///< while it is started and whole
    SXSonopticProcessor* _processor = nullptr; ///< not retained: it retains its segments
    ZKRef<SXPlaySegStruct> _twin;              ///< that follows it, in the twin of its processor
};
