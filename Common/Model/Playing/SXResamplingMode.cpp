/*
 * Reads the recording along a straight line, a position and a step per frame, that subclasses
 * find. begin() sets the line and starts with a fresh level, update() bends both toward the next
 * control period, and play() reads the samples and moves line and level on by the same count.
 */
#include "Common/Model/Playing/SXResamplingMode.h"

#include "Common/Model/Playing/SXSegmentCurves.h"

bool SXResamplingMode::begin(const SXPlayPassage& passage, int32_t frame) noexcept {
    _level = {};
    const double entry = findLine(passage, passage.getSongTime(frame));
    passage.startRecording(frame, findPeriod(passage.segment, entry), entry);
    return true;
}

int32_t SXResamplingMode::update(const SXPlayPassage& passage, int32_t frame) noexcept {
    const double nextTime = passage.getNextTime(frame);
    // This has to come before findPeriod(), which reads the step of the line.
    const double nextEntry = followLine(passage, passage.getSongTime(frame), nextTime);
    _level.approach(passage.findLevel(nextEntry, nextTime));
    passage.record(frame + controlPeriod, findPeriod(passage.segment, nextEntry), nextEntry);
    return controlPeriod;
}

int32_t SXResamplingMode::play(const SXPlayPassage& passage, int32_t frame, int32_t count) noexcept {
    // Nothing has moved yet when the source can't deliver.
    if (!passage.require(_line, count))
        return 0;
    SXSound sound;
    for (int32_t channel = 0; channel < passage.getChannelCount(); ++channel)
        passage.read(channel, _line, sound[static_cast<size_t>(channel)], count);
    passage.add(sound, frame, count, _level);
    _line.position += count * _line.step;
    _level.advance(count);
    return count;
}

float SXResamplingMode::findPeriod(const SXPlaySegment& segment, double entry) const noexcept {
    // A sound that stands still has no pitch that could be told.
    const auto speed = static_cast<float>(std::max(std::abs(_line.step), 0.01));
    // A period of 200 samples read at step 2 lasts 100 frames, forwards or backwards.
    return SXReadSourcePeriod(segment, entry) / speed;
}
