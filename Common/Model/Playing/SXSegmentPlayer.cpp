/*
 * Plays one segment buffer by buffer through one of several modes, and hides the seams where a
 * sound has to stop at once. render() cuts the buffer where the recording runs out, and
 * renderPart() handles each piece: it leaves the old sound if it can't go on, adds what is left of
 * it, and then starts or continues the chosen mode. Leaving renders 100 frames more into a side
 * buffer, faded to zero, which later calls mix under whatever follows. The song time and step
 * stored after each piece tell where that continuation begins.
 */
#include "Common/Model/Playing/SXSegmentPlayer.h"

#include "Common/Model/Playing/SXClickMode.h"
#include "Common/Model/Playing/SXDetectedPitchMode.h"
#include "Common/Model/Playing/SXPeriodCrispMode.h"
#include "Common/Model/Playing/SXPeriodSmoothMode.h"
#include "Common/Model/Playing/SXPhaseVocoderMode.h"
#include "Common/Model/Playing/SXSegmentCurves.h"
#include "Common/Model/Playing/SXSourceSpeedMode.h"
#include "Common/Model/Playing/SXTimeMapMode.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"

#include <algorithm>
#include <cmath>
#include <limits>

using enum SXPlaySegment::PlayMode;

namespace {

// Song times are sums of steps, which miss by that much.
constexpr double smallPartOfFrame = 1e-4;
// In seconds: nobody hears that a sound ends so much earlier than another one.
constexpr double smallTime = 0.001;

constexpr SXSoundRange always = {-std::numeric_limits<double>::infinity(), -std::numeric_limits<double>::infinity(),
                                 std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity()};

} // namespace

// Without a sound file there is only the click mode, and the other entries stay null. Such a
// segment must have Click as its play mode.
SXSegmentPlayer::SXSegmentPlayer(const SXPlaySegment& segment) {
    _modes[Click] = std::make_unique<SXClickMode>();
    if (!segment.soundFile)
        return;
    _source = std::make_unique<SXSegmentSource>(segment);
    _modes[DetectedPitch] = std::make_unique<SXDetectedPitchMode>();
    _modes[SourceSpeed] = std::make_unique<SXSourceSpeedMode>();
    _modes[TimeMap] = std::make_unique<SXTimeMapMode>();
    _modes[PhaseVocoder] = std::make_unique<SXPhaseVocoderMode>();
    _modes[PeriodSmooth] = std::make_unique<SXPeriodSmoothMode>();
    _modes[PeriodCrisp] = std::make_unique<SXPeriodCrispMode>();
}

// A rest whose next frame is its length is used up. The stored song time may stay, as it is read
// only while a mode runs.
void SXSegmentPlayer::reset() noexcept {
    _isRunning = _isSounding = false;
    _rest.nextFrame = Rest::length;
}

int32_t SXSegmentPlayer::chooseMode(const SXPlaySegment& segment, const SXPlayBuffer& buffer) noexcept {
    const int32_t playMode = segment.playMode;
    // Comes before the settings that apply to everything, because a click may have no other mode
    // to switch to.
    if (playMode == Click)
        return Click;
    if (buffer.playsOriginal)
        return SourceSpeed;
    if (buffer.playsDetectedPitch)
        return DetectedPitch;
    if (!buffer.isSlow || playMode == DetectedPitch || playMode == PhaseVocoder)
        return playMode;
    // The others run ahead of a position that moves slowly or back.
    return playMode == SourceSpeed || playMode == TimeMap ? TimeMap : PeriodCrisp;
}

ZKRange SXSegmentPlayer::render(const SXPlaySegment& segment, const SXPlayBuffer& buffer) noexcept {
    const int32_t count = countFramesToEnd(segment, buffer);
    ZKRange range;
    // With 512 frames and the end at 200, the first 200 are played as usual, and the other 312 get
    // the fading rest. The range then reaches from the first part's beginning to frame 300, if no
    // longer rest was there.
    if (0 < count && count < buffer.frameCount) {
        range = renderPart(segment, buffer.getPart(0, count), false);
        const ZKRange rest = renderPart(segment, buffer.getPart(count, buffer.frameCount - count), true);
        if (rest.length > 0)
            range = {range.location, count + rest.location + rest.length - range.location};
    } else {
        // A count of 0 means that the end has been reached already, so the whole buffer gets only
        // the rest.
        range = renderPart(segment, buffer, count == 0);
    }
    // Set after both parts, since a rest can go on sounding when no mode runs any more.
    _isSounding = _isRunning || _rest.nextFrame < Rest::length;
    return range;
}

ZKRange SXSegmentPlayer::renderPart(const SXPlaySegment& segment, const SXPlayBuffer& buffer, bool hasEnded) noexcept {
    const int32_t playMode = chooseMode(segment, buffer);
    // An edit may have taken away what sounds.
    const bool isOver = segment.number != _segmentNumber && playMode != Click &&
                        (buffer.songTime < segment.activeStart || buffer.songTime > segment.activeEnd);
    // What runs is left before anything else starts, while the mode in effect and the stored song
    // time still belong to it.
    if (_isRunning && (!segment.isEnabled || playMode != _playModeInEffect || buffer.hasJumped || isOver || hasEnded))
        leave(segment, buffer);
    // After leave(), so that a new rest begins in this very buffer, and before the return below,
    // so that a disabled segment fades out, too.
    const int32_t restCount = addRest(buffer);
    if (!segment.isEnabled || playMode >= PlayModeCount || hasEnded)
        return {0, restCount};

    SXPlayPassage passage = makePassage(segment, buffer);
    SXPlayMode& mode = *_modes[static_cast<size_t>(playMode)];
    int32_t start = 0;
    if (!_isRunning) {
        start = skipToSound(passage);
        // Rounding up may skip the whole passage: a sound that starts 3.5 frames into a buffer of
        // 4 has to wait for the next one.
        if (passage.frameCount <= 0)
            return {0, restCount};
        mode.restart();
        _playModeInEffect = playMode;
    } else if (segment.number != _segmentNumber) {
        // The same mode goes on with a new description, without a restart and without a fade.
        mode.segmentDidChange(passage);
    }
    _segmentNumber = segment.number;
    const int32_t count = mode.render(passage);
    // A mode that gives fewer frames than asked has come to its end, and the next buffer starts
    // afresh.
    _isRunning = count == passage.frameCount;
    _nextSongTime = passage.getSongTime(count);
    _songTimeStep = passage.songTimeStep;
    // The range covers rest and sound together. A rest of 100 frames and a sound from 200 to 512
    // give 0 to 512, with the silence between them.
    const int32_t end = std::max(restCount, count > 0 ? start + count : 0);
    start = restCount > 0 ? 0 : start;
    return {start, end - start};
}

// Whether the segment ends at once, since the recording has no more sound that could fade.
bool SXSegmentPlayer::endsWithRecording(const SXPlaySegment& segment, const SXPlayBuffer& buffer) noexcept {
    if (segment.playMode == Click || buffer.direction <= 0)
        return false;
    const double restOfFile =
        (segment.soundFile->getSampleCount() - segment.fileStartSample - segment.sampleCount) / segment.sampleRate;
    // A fade of a millisecond or more, by the segment itself or with sound left in the file, needs
    // no sudden end.
    if (restOfFile >= smallTime || segment.activeEnd - segment.fadeOutStart >= smallTime)
        return false;
    // At its own speed it may have ended before.
    const double duration = (segment.activeEnd - segment.activeStart) / buffer.playbackSpeed;
    // One second of samples in a segment that lasts two has long been over at its own speed, so
    // nothing is cut at the segment's end.
    return chooseMode(segment, buffer) != SourceSpeed ||
           segment.sampleCount / segment.sampleRate > duration - smallTime;
}

// Up to where the segment ends at once. A cycle that ends there jumps by itself.
int32_t SXSegmentPlayer::countFramesToEnd(const SXPlaySegment& segment, const SXPlayBuffer& buffer) noexcept {
    // Greater than the frame count of a buffer, so that render() does not split it.
    constexpr int32_t never = std::numeric_limits<int32_t>::max();
    const SXPlayRange& cycle = buffer.cycle;
    const bool endsWithCycle = cycle.start < cycle.end && std::abs(cycle.end - segment.activeEnd) < smallTime;
    if (endsWithCycle || !endsWithRecording(segment, buffer))
        return never;
    // The small part keeps 200.00003 from becoming 201 frames. Past the end the count is negative
    // and becomes 0, and it is limited before the cast.
    const double count = std::ceil((segment.activeEnd - buffer.songTime) / buffer.songTimeStep - smallPartOfFrame);
    return static_cast<int32_t>(std::clamp<double>(count, 0, never));
}

SXSoundRange SXSegmentPlayer::findSoundRange(const SXPlaySegment& segment, const SXPlayBuffer& buffer) noexcept {
    if (segment.playMode == Click)
        return always;
    SXSoundRange range = SXSoundRange::limitSegmentToPlayRange(segment, buffer.playRange);
    // It goes on for as long as it fades under what follows: beside the rest for the control period by which modes look
    // ahead, and for the little by which a cycle may end later.
    constexpr int32_t framesBeyondEnd = 3 * Rest::length;
    // Equal only if the play range doesn't end the sound elsewhere. Both times move 300 frames on,
    // so the mode adds no fade of its own before the one that leave() makes.
    if (range.soundEnd == segment.activeEnd && endsWithRecording(segment, buffer))
        range.soundEnd = range.soundFadeOutStart = segment.activeEnd + framesBeyondEnd * buffer.songTimeStep;
    return range;
}

SXPlayPassage SXSegmentPlayer::makePassage(const SXPlaySegment& segment, const SXPlayBuffer& buffer) noexcept {
    const SXSoundRange soundRange = findSoundRange(segment, buffer);
    if (_source) { // what sounds beyond the end has the last period
        const bool goesOn = soundRange.soundEnd > segment.activeEnd;
        // Told for every passage, and with 0 when nothing goes on, so that an earlier period does
        // not stay in the source. The entry at the count is the last one of the curve.
        _source->continueWithPeriod(goesOn ? SXReadSourcePeriod(segment, segment.timeMapCount) : 0);
    }
    return {.segment = segment,
            .buffer = buffer,
            .soundRange = soundRange,
            .source = _source.get(),
            .left = buffer.left,
            .right = buffer.right,
            .frameCount = buffer.frameCount,
            .songTime = buffer.songTime,
            .songTimeStep = buffer.songTimeStep,
            .recorder = buffer.recorder,
            .recordingTime = buffer.recordingTime};
}

// Shortens the passage to what sounds of it, and answers how many frames that is later.
int32_t SXSegmentPlayer::skipToSound(SXPlayPassage& passage) noexcept {
    const SXSoundRange& range = passage.soundRange;
    const double endTime = passage.getSongTime(passage.frameCount);
    // Song time may run backwards, so the two ends are put in order before they are compared with
    // the range.
    const auto [firstTime, lastTime] = std::minmax({passage.songTime, endTime});
    if (range.soundStart >= lastTime || range.soundEnd <= firstTime) {
        passage.frameCount = 0;
        return 0;
    }
    // Backwards the sound is entered from its end.
    const double start = passage.songTimeStep < 0 ? range.soundEnd : range.soundStart;
    const double distance = passage.songTimeStep != 0 ? (start - passage.songTime) / passage.songTimeStep : 0;
    if (distance <= 0)
        return 0;
    // With a step of 0.01 from 1.0, a start at 1.035 is 3.5 frames away: 4 are skipped, and the
    // sound begins at 1.04.
    const auto skipped = static_cast<int32_t>(std::ceil(distance - smallPartOfFrame));
    // The tolerance may leave the time a trace outside the range, and this brings it back in.
    passage.songTime = std::clamp(passage.getSongTime(skipped), range.soundStart, range.soundEnd);
    passage.recordingTime = passage.getRecordingTime(skipped);
    passage.frameCount -= skipped;
    passage.left += skipped;
    // A missing right channel has to stay null.
    passage.right += passage.right ? skipped : 0;
    return skipped;
}

// Lets the sound go on for a moment, aside, so that it can fade under what follows.
void SXSegmentPlayer::leave(const SXPlaySegment& segment, const SXPlayBuffer& buffer) noexcept {
    _isRunning = false;
    SXPlayMode& mode = *_modes[static_cast<size_t>(_playModeInEffect)];
    // Starts as zeros, because sound is added to it and the right channel may not be played at
    // all.
    Rest rest{};
    rest.nextFrame = 0;
    SXPlayPassage passage = makePassage(segment, buffer);
    passage.left = rest.channels[0].data();
    passage.right = buffer.right ? rest.channels[1].data() : nullptr;
    passage.frameCount = Rest::length;
    // The buffer may already be somewhere else, after a jump for example. The old sound goes on
    // from where it stopped, with its old step.
    passage.songTime = _nextSongTime;
    passage.songTimeStep = _songTimeStep;
    // A changed segment may no longer contain this time. Without limits the sound still has
    // something to fade.
    if (!passage.soundRange.contains(_nextSongTime))
        passage.soundRange = always;
    passage.recorder = nullptr;
    if (segment.number != _segmentNumber)
        mode.segmentDidChange(passage);
    mode.willFade();
    mode.render(passage);

    for (size_t channel = 0; channel < rest.channels.size(); ++channel) {
        auto& samples = rest.channels[channel];
        // The gain falls from 0.99 at the first frame to 0 at the last.
        for (size_t i = 0; i < samples.size(); ++i)
            samples[i] *= 1 - static_cast<float>(i + 1) / Rest::length;
        // An earlier rest may not have ended.
        for (auto i = static_cast<size_t>(_rest.nextFrame); i < samples.size(); ++i)
            samples[i - static_cast<size_t>(_rest.nextFrame)] += _rest.channels[channel][i];
    }
    // Replaced only now, since the loop above still reads the older rest. Of one that had reached
    // frame 40, the last 60 samples, which have been faded already, were added to the first 60
    // here.
    _rest = rest;
}

int32_t SXSegmentPlayer::addRest(const SXPlayBuffer& buffer) noexcept {
    // A buffer of 64 frames takes 64 of a full rest and leaves 36 for the next call. When the rest
    // is used up the count is 0 and nothing is added.
    const int32_t count = std::min(Rest::length - _rest.nextFrame, buffer.frameCount);
    const auto addChannel = [&](const auto& samples, float* out) {
        for (int32_t i = 0; i < count; ++i)
            out[i] += samples[static_cast<size_t>(_rest.nextFrame + i)];
    };
    addChannel(_rest.channels[0], buffer.left);
    if (buffer.right)
        addChannel(_rest.channels[1], buffer.right);
    _rest.nextFrame += count;
    // These frames start at the beginning of the buffer, which is why renderPart() can report them
    // as a range from 0.
    return count;
}
