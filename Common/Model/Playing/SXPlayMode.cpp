/*
 * Finds how loud a segment is and which sample of its recording belongs to a song time, and runs
 * the play modes frame by frame. A mode's begin is called once when the sound starts, update
 * whenever the countdown has run out, and play for the frames between. The running state and the
 * countdown outlast a passage, so control periods do not depend on buffer lengths. After render
 * has answered fewer frames than the passage has, the mode must be restarted.
 */
#include "Common/Model/Playing/SXPlayMode.h"

#include "Common/Model/Playing/SXPitchRecorder.h"
#include "Common/Model/Playing/SXSegmentCurves.h"

#include <algorithm>

SXSoundRange SXSoundRange::limitSegmentToPlayRange(const SXPlaySegment& segment, SXPlayRange playRange) noexcept {
    SXSoundRange range{segment.activeStart, segment.fadeInEnd, segment.fadeOutStart, segment.activeEnd};
    // A limit inside the segment cuts hard, without a fade. A segment from 2 to 8 that fades in
    // until 3, with a play range from 5, gets 5 for both its start and the end of its fade, and so
    // has full gain there at once.
    if (playRange.start >= segment.activeStart)
        range.soundStart = range.soundFadeInEnd = playRange.start;
    if (playRange.end <= segment.activeEnd)
        range.soundEnd = range.soundFadeOutStart = playRange.end;
    return range;
}

float SXSoundRange::getSegmentFadeGain(double songTime) const noexcept {
    const auto fade = [](double passed, double duration) {
        return duration > 0 ? static_cast<float>(std::max(passed / duration, 0.0)) : 0;
    };
    // The fade-out is asked first and wins where the two fades overlap. Fades without length
    // answer 0 here instead of dividing by 0.
    if (songTime > soundFadeOutStart)
        return fade(soundEnd - songTime, soundEnd - soundFadeOutStart);
    if (songTime < soundFadeInEnd)
        return fade(songTime - soundStart, soundFadeInEnd - soundStart);
    return 1;
}

SXSegmentPlace SXPlayPassage::findPlace(double time) const noexcept {
    constexpr double stepTolerance = 1e-5;
    constexpr double roundingError = 1e-6; // of steps
    SXSegmentPlace place = SXSegmentPlace::find(segment, time);
    const double step = SXSegmentPlace::find(segment, time + songTimeStep).sample - place.sample;
    const double difference = std::abs(step - 1);
    if (difference > stepTolerance)
        return place;
    const double frame = (time - songTime) / songTimeStep; // which may lie between two
    // The offset is made whole, not the sample itself. At a step of exactly 1, sample 1000.3 in
    // frame 10 and sample 1001.3 in frame 11 share the offset 990.3, so neighbouring frames get
    // neighbouring samples.
    const double position = place.sample - frame;
    place.sample = frame + (difference > roundingError ? SXGlideToWholeSample(position) : SXFindWholeSample(position));
    return place;
}

float SXPlayPassage::findLevel(double entry, double time) const noexcept {
    return SXReadGain(segment, entry) * soundRange.getSegmentFadeGain(time);
}

bool SXPlayPassage::require(SXSegmentSource::Line line, int32_t count) const noexcept {
    // One sample before a position and two after it.
    const double end = line.position + count * line.step;
    // A line may run backwards, hence the smaller and the larger end. From 10.5, 100 samples at a
    // step of 1 ask for 9 to 113.
    return source->require(static_cast<int64_t>(std::min(line.position, end)) - 1,
                           static_cast<int64_t>(std::max(line.position, end)) + 3);
}

SXSegmentSource::Channel SXPlayPassage::getSourceChannel(int32_t channel) const noexcept {
    if (channel == 1)
        return SXSegmentSource::Right;
    return right || source->getChannelCount() == 1 ? SXSegmentSource::Left : SXSegmentSource::Mixed;
}

SXSegmentSource::Interpolation SXPlayPassage::getInterpolation() const noexcept {
    using Interpolation = SXSegmentSource::Interpolation;
    if (!buffer.usesBestQuality)
        return Interpolation::Linear;
    // Cubic curves can overshoot the samples they pass through, which linear ones cannot.
    return segment.limitsOutput ? Interpolation::LimitedCubic : Interpolation::Cubic;
}

void SXPlayPassage::add(const SXSound& sound, int32_t frame, int32_t count, SXRamp level) const noexcept {
    const auto addChannel = [&](const SXSamples& samples, float* out) {
        for (int32_t i = 0; i < count; ++i)
            out[i] += samples[i] * level.at(i);
    };
    addChannel(sound[0], left + frame);
    // The comparison serves as the index: a sound of one channel is added to both sides from
    // sound[0].
    if (right)
        addChannel(sound[getChannelCount() > 1], right + frame);
}

void SXPlayPassage::startRecording(int32_t frame, float period, double entry) const noexcept {
    if (recorder)
        recorder->start(getRecordingTime(frame), period, SXReadPitchWeight(segment, entry));
}

void SXPlayPassage::record(int32_t frame, float period, double entry) const noexcept {
    if (recorder)
        recorder->follow(getRecordingTime(frame), period, SXReadPitchWeight(segment, entry));
}

// -- Play modes

void SXPlayMode::restart() noexcept {
    _isRunning = false;
    _countdown = 0;
}

int32_t SXPlayMode::render(const SXPlayPassage& passage) noexcept {
    for (int32_t frame = 0; frame < passage.frameCount;) {
        if (_countdown == 0) {
            // The range is tested only when a look is due, so a stretch that has begun is played
            // on even if the segment ends within it.
            if (!passage.soundRange.contains(passage.getSongTime(frame)) || (!_isRunning && !begin(passage, frame)))
                return frame;
            _isRunning = true;
            _countdown = update(passage, frame);
        }
        // If update answers 100, a passage of 256 frames is played as 100, 100 and 56, and the
        // remaining 44 open the next passage without another look.
        const int32_t count = play(passage, frame, std::min(_countdown, passage.frameCount - frame));
        if (count == 0)
            return frame;
        _countdown -= count;
        frame += count;
    }
    return passage.frameCount;
}
