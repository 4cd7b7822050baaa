#include "Common/Model/Playing/SXPlayedNote.h"

#include "Common/Model/Playing/SXPlayMode.h"

#include <algorithm>
#include <cmath>
#include <limits>

void SXPlayedNote::begin(const SXPlayPassage& passage, double songTime) noexcept {
    find(passage.segment, songTime);
    const SXPlayFactors factors = SXPlayFactors::getPitchAndFormantFactors(passage.segment, passage.buffer,
                                                                           passage.segment.getNote(_index).notePitch);
    _pitchFactor.set(factors.pitch);
    _formantFactor.set(factors.formant);
}

void SXPlayedNote::find(const SXPlaySegment& segment, double songTime) noexcept {
    int32_t first = 1;
    int32_t end = segment.getNoteCount();
    while (first < end) {
        const int32_t middle = (first + end) / 2;
        if (segment.getNote(middle).noteStart < songTime)
            first = middle + 1;
        else
            end = middle;
    }
    moveTo(segment, first - 1);
}

void SXPlayedNote::moveTo(const SXPlaySegment& segment, int32_t index) noexcept {
    constexpr double never = std::numeric_limits<double>::infinity();
    _index = index;
    _start = index > 0 ? segment.getNote(index).noteStart : -never;
    _end = index + 1 < segment.getNoteCount() ? segment.getNote(index + 1).noteStart : never;
}

SXPlayedNote::Change SXPlayedNote::moveWithTime(const SXPlaySegment& segment, double songTime,
                                                int32_t direction) noexcept {
    if (songTime >= _end) {
        moveTo(segment, _index + 1);
        return Change::Next;
    }
    if (direction < 0 && songTime < _start) {
        moveTo(segment, _index - 1);
        return Change::Previous;
    }
    return Change::None;
}

SXPlayedNote::Change SXPlayedNote::follow(const SXPlayPassage& passage, double songTime, int32_t frameCount) noexcept {
    const Change change = moveWithTime(passage.segment, songTime, passage.buffer.direction);
    const SXPlayFactors factors = SXPlayFactors::getPitchAndFormantFactors(passage.segment, passage.buffer,
                                                                           passage.segment.getNote(_index).notePitch);
    _pitchFactor.glideFactor(factors.pitch, frameCount, passage.buffer);
    _formantFactor.glideFactor(factors.formant, frameCount, passage.buffer);
    return change;
}

void SXPlayedNote::stayUntil(double songTime) noexcept { _end = std::max(_end, songTime); }

int32_t SXPlayedNote::countFramesToChange(const SXPlayPassage& passage, int32_t frame, int32_t limit) const noexcept {
    if (passage.songTimeStep == 0)
        return limit;
    const double change = passage.songTimeStep > 0 ? _end : _start;
    const double frameCount = std::ceil((change - passage.getSongTime(frame)) / passage.songTimeStep);
    return frameCount < limit ? std::max(static_cast<int32_t>(frameCount), 1) : limit;
}
