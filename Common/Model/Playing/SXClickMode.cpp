#include "Common/Model/Playing/SXClickMode.h"

#include "Common/Model/Playing/SXClickTable.h"
#include "Common/Model/Playing/SXPlayTables.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr float firstBeatFrequency = 2000;
constexpr float beatFrequency = 1000;
constexpr float inaudible = 0.005f;
// By which a click becomes softer from frame to frame, at the rate it was tuned for.
constexpr double decay = 0.99;
constexpr double decayRate = 44100;
// A click that has begun so many seconds ago is still heard whole.
constexpr double longestLookBack = 0.04;

SXClickTable getBeats(const SXPlaySegment& segment) noexcept { return SXClickTable(*segment.timeList); }

} // namespace

SXClickMode::SXClickMode() : _tables(SXPlayTables::get()) {}

// The click that sounds goes on. The next one is that of the first beat after the last frame.
void SXClickMode::segmentDidChange(const SXPlayPassage& passage) noexcept {
    constexpr double nearlyOneFrame = 0.999;
    findNextBeat(passage.segment, passage.songTime - nearlyOneFrame * passage.songTimeStep, 0);
}

// Behind the end of a cycle there is a beat, but the one at its beginning sounds in its place.
void SXClickMode::willFade() noexcept { _nextTime = std::numeric_limits<double>::infinity(); }

bool SXClickMode::begin(const SXPlayPassage& passage, int32_t frame) noexcept {
    _amplitude = 0;
    findNextBeat(passage.segment, passage.getSongTime(frame), longestLookBack);
    return true;
}

int32_t SXClickMode::update(const SXPlayPassage& passage, int32_t frame) noexcept { return controlPeriod; }

int32_t SXClickMode::play(const SXPlayPassage& passage, int32_t firstFrame, int32_t count) noexcept {
    if (passage.songTimeStep <= 0)
        return 0;
    const auto frameDecay = static_cast<float>(std::pow(decay, decayRate / passage.buffer.sampleRate));
    for (int32_t frame = firstFrame; frame < firstFrame + count; ++frame) {
        if (passage.getSongTime(frame) >= _nextTime)
            beginClick(passage.segment);
        if (_amplitude < inaudible)
            continue;
        const float sample = _tables.getTone(_phase) * _amplitude;
        passage.left[frame] += sample;
        if (passage.right)
            passage.right[frame] += sample;
        _amplitude *= frameDecay;
        _phase += _frequency / static_cast<float>(passage.buffer.sampleRate);
        _phase -= std::floor(_phase);
    }
    return count;
}

void SXClickMode::findNextBeat(const SXPlaySegment& segment, double songTime, double lookBack) noexcept {
    const SXClickTable beats = getBeats(segment);
    if (songTime < beats.getStart()) {
        const double distance = std::floor((beats.getStart() - songTime) / beats.getBeatLengthBeforeStart());
        _nextBeat = -static_cast<int32_t>(distance);
        _nextTime = beats.getStart() - distance * beats.getBeatLengthBeforeStart();
        return;
    }
    for (_nextBeat = 0; _nextBeat < beats.getCount(); ++_nextBeat) {
        _nextTime = beats.getTime(_nextBeat);
        if (_nextTime >= songTime - lookBack)
            return;
    }
    const double distance = std::max(std::ceil((songTime - beats.getEnd()) / beats.getBeatLengthAfterEnd()), 0.0);
    _nextBeat += static_cast<int32_t>(distance);
    _nextTime = beats.getEnd() + distance * beats.getBeatLengthAfterEnd();
}

void SXClickMode::beginClick(const SXPlaySegment& segment) noexcept {
    const SXClickTable beats = getBeats(segment);
    _phase = 0;
    _amplitude = 1;
    _frequency = beats.getBeatInBar(_nextBeat) == 0 ? firstBeatFrequency : beatFrequency;
    ++_nextBeat;
    if (_nextBeat <= 0)
        _nextTime += beats.getBeatLengthBeforeStart();
    else if (_nextBeat < beats.getCount())
        _nextTime = beats.getTime(_nextBeat);
    else
        _nextTime = _nextBeat == beats.getCount() ? beats.getEnd() : _nextTime + beats.getBeatLengthAfterEnd();
}
