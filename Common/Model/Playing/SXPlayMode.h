#pragma once

#include "Common/Model/Playing/SXPlayBuffer.h"
#include "Common/Model/Playing/SXPlaySegment.h"
#include "Common/Model/Playing/SXSegmentCurves.h"
#include "Common/Model/Playing/SXSegmentSource.h"

class SXPitchRecorder;

/// When a segment sounds and how it fades, within the play range.
struct SXSoundRange {
    double soundStart;
    double soundFadeInEnd;
    double soundFadeOutStart;
    double soundEnd;

    static SXSoundRange limitSegmentToPlayRange(const SXPlaySegment& segment, SXPlayRange playRange) noexcept;
    bool contains(double songTime) const noexcept { return songTime >= soundStart && songTime <= soundEnd; }
    float getSegmentFadeGain(double songTime) const noexcept;
};

/// A value on its way to the next one, which it reaches after a control period.
struct SXRamp {
    static constexpr int32_t controlPeriod = 100;

    void approach(float target) noexcept { step = (target - value) / controlPeriod; }
    void advance(int32_t frameCount) noexcept { value += step * static_cast<float>(frameCount); }
    float at(int32_t frame) const noexcept { return value + step * static_cast<float>(frame); }

    float value = 0;
    float step = 0;
};

/// A sound of one channel or two.
using SXSound = std::array<SXSamples, 2>;

/// The next frames of one segment: where they go, and all that they are made of.
struct SXPlayPassage {
    const SXPlaySegment& segment;
    const SXPlayBuffer& buffer;
    SXSoundRange soundRange;
    SXSegmentSource* source; ///< null for a click
    float* left;
    float* right; ///< null for one channel
    int32_t frameCount;
    double songTime; ///< of the first frame
    double songTimeStep;
    SXPitchRecorder* recorder; ///< may be null
    double recordingTime;      ///< of the first frame

    double getSongTime(int32_t frame) const noexcept { return songTime + frame * songTimeStep; }
    /// A control period after the frame.
    double getNextTime(int32_t frame) const noexcept { return getSongTime(frame + SXRamp::controlPeriod); }
    /// What of the recording plays at a song time. Where it sounds sample for sample, each frame has a whole one:
    /// between two of them it would lose its treble.
    SXSegmentPlace findPlace(double time) const noexcept;
    /// How loud the segment is at a place of its curves, with its fades.
    float findLevel(double entry, double time) const noexcept;
    double getRecordingTime(int32_t frame) const noexcept { return recordingTime + frame / buffer.sampleRate; }
    /// The samples of the recording in a frame of the output, whose rate may change while the segment sounds.
    double getSourceRatio() const noexcept { return segment.sampleRate / buffer.sampleRate; }

    /// Of the sound on its way to the output: two where they stay apart. Other channels are mixed, or heard on both
    /// sides.
    int32_t getChannelCount() const noexcept { return right && source->getChannelCount() > 1 ? 2 : 1; }

    /// Lets the recording be read along a line. False when it is not in memory.
    bool require(SXSegmentSource::Line line, int32_t count) const noexcept;
    /// Reads one channel of the sound, at a line or at any positions.
    template <class Places>
    void read(int32_t channel, const Places& places, SXSamples& samples, int32_t count) const noexcept {
        source->read(getSourceChannel(channel), getInterpolation(), places, samples, count);
    }
    /// See SXSegmentSource.
    float findMean(int32_t channel, double position, float length) const noexcept {
        return source->findMean(getSourceChannel(channel), position, length);
    }
    /// Adds a sound to the output, from that frame on.
    void add(const SXSound& sound, int32_t frame, int32_t count, SXRamp level) const noexcept;

    // For the recorder, if there is one: the period in frames of the output, and the place in the curves.

    /// The segment begins to sound at that frame.
    void startRecording(int32_t frame, float period, double entry) const noexcept;
    void record(int32_t frame, float period, double entry) const noexcept;

private:
    SXSegmentSource::Channel getSourceChannel(int32_t channel) const noexcept;
    SXSegmentSource::Interpolation getInterpolation() const noexcept;
};

/// One way to make the sound of a segment, with what it must remember from buffer to buffer. It looks at curves and
/// parameters once in a control period and goes in straight lines from one look to the next, however long the buffers
/// are.
class SXPlayMode {
public:
    static constexpr int32_t controlPeriod = SXRamp::controlPeriod;

    virtual ~SXPlayMode() = default;

    /// Begins anew with the next passage.
    void restart() noexcept;
    /// The segment has another description than the last time, perhaps with other notes.
    virtual void segmentDidChange(const SXPlayPassage& passage) noexcept {}
    /// The next passage is the last one, in which the sound fades: only what sounds already goes on in it.
    virtual void willFade() noexcept {}
    /// Adds the passage's sound. Answers for how many frames: fewer where the segment ends, or where its sound is not
    /// in memory. It must be restarted then.
    int32_t render(const SXPlayPassage& passage) noexcept;

protected:
    /// The segment begins to sound at the frame. False when it is not in memory.
    virtual bool begin(const SXPlayPassage& passage, int32_t frame) noexcept = 0;
    /// Finds what the sound will be a control period after the frame. Answers after how many frames it looks again.
    virtual int32_t update(const SXPlayPassage& passage, int32_t frame) noexcept = 0;
    /// Adds the frames from there on, or some of them. Answers how many: none when they are not in memory.
    virtual int32_t play(const SXPlayPassage& passage, int32_t frame, int32_t count) noexcept = 0;

private:
    bool _isRunning = false;
    int32_t _countdown = 0; ///< frames to the next look
};
