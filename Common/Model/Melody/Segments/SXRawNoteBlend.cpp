#include "Common/Model/Melody/Segments/SXRawNoteBlend.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Signal/SXSmoothing.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>

namespace {

// Widths are in frames of an analysis with 441 frames a second.
constexpr double standardFrameRate = 441;
constexpr float levelWidth = 30;
constexpr float flankWidth = 10;

// A pitch needs a moment to settle.
constexpr double settlingTime = 0.023;
constexpr double shortNote = 0.07;
constexpr double settlingPartOfShortNote = 0.3;

constexpr float lowestValue = 0.00001f;
constexpr float lowestSpan = 0.000001f;

} // namespace

SXNoteInFrames SXNoteInFrames::of(SXWaveSegment* waveSegment, SXMelodyNote* note) {
    const int32_t start = waveSegment->getFrameIndex(note->getStartInSourceWave());
    const int32_t end = waveSegment->getFrameIndex(note->getEndInSourceWave());
    return {note, start, end, note->getPreviousNoteInSegment() ? start : 0,
            note->getNextNoteInSegment() ? end : waveSegment->getFrameCount() + 1};
}

bool SXRawNoteBlend::compute(SXWaveSegment* waveSegment, std::span<const SXNoteInFrames> notes) {
    _waveSegment = waveSegment;
    _framesPerStandardFrame = static_cast<float>(waveSegment->getFrameRate() / standardFrameRate);
    _firstFrame = std::ranges::min(notes, {}, &SXNoteInFrames::firstFrame).firstFrame;
    _lastFrame =
        std::min(std::ranges::max(notes, {}, &SXNoteInFrames::behindFrame).behindFrame, waveSegment->getFrameCount());
    _values.assign(static_cast<size_t>(_lastFrame - _firstFrame) + 1, 0);
    if (!takeLevels())
        return false;

    smooth(levelWidth);
    clearNoteStarts(notes);
    smooth(flankWidth);
    for (const SXNoteInFrames& note : notes)
        levelNote(note);
    smooth(flankWidth);
    return normalizeFlanks();
}

void SXRawNoteBlend::smooth(float frameCount) {
    smoothExponentialWidth(_values, frameCount * _framesPerStandardFrame, SXEdgeMode::Zero);
}

// Loud frames with a sure pitch.
bool SXRawNoteBlend::takeLevels() {
    const SXWaveSegment::SourceTable weights = _waveSegment->lockSourcePitchWeights();
    const SXWaveSegment::SourceTable levels = _waveSegment->lockSourcePeriodChecks();
    if (!weights || !levels)
        return false;
    for (int32_t frame = _firstFrame; frame <= _lastFrame; ++frame) {
        const float weight = weights[frame];
        if (weight >= 0.000001f)
            at(frame) = weight * weight * weight * std::sqrt(std::sqrt(std::max(levels[frame], 0.0f)));
        at(frame) = std::max(at(frame), lowestValue);
    }
    return true;
}

// -- Borders between notes

void SXRawNoteBlend::clear(int32_t firstFrame, int32_t behindFrame) {
    for (int32_t frame = std::max(firstFrame, _firstFrame); frame < std::min(behindFrame, _lastFrame + 1); ++frame)
        at(frame) = 0;
}

void SXRawNoteBlend::clearNoteStarts(std::span<const SXNoteInFrames> notes) {
    const double frameRate = _waveSegment->getFrameRate();
    const auto getSettlingFrames = [&](SXMelodyNote* note) {
        const double duration = note ? note->getDurationInSourceWave() : shortNote;
        return ZKTruncate(frameRate * (duration < shortNote ? settlingPartOfShortNote * duration : settlingTime));
    };
    for (const SXNoteInFrames& note : notes)
        clear(note.start - getSettlingFrames(note.note->getPreviousNoteInSegment()),
              note.start + getSettlingFrames(note.note));
    clear(_firstFrame, notes.front().start);
    clear(notes.back().end - getSettlingFrames(notes.back().note), _lastFrame + 1);
}

// -- Cores of notes

// What lies between the first and the last peak of a note is as stable as the higher one.
void SXRawNoteBlend::levelNote(const SXNoteInFrames& note) {
    int32_t left = note.start;
    while (left < note.end && at(left) > at(left + 1))
        ++left;
    while (left < note.end && at(left + 1) >= at(left))
        ++left;

    int32_t right = note.end;
    while (right > note.start && at(right) > at(right - 1))
        --right;
    while (right > _firstFrame && at(right - 1) >= at(right))
        --right;
    if (right == _firstFrame)
        right = note.start;

    const float level = std::max(at(left), at(right));
    for (int32_t frame = left; frame < right; ++frame)
        at(frame) = level;
}

// Lets every flank lead from 0 to 1. What lies before the first bottom stays as it is.
bool SXRawNoteBlend::normalizeFlanks() {
    int32_t bottom = _firstFrame;
    while (bottom < _lastFrame && at(bottom) > at(bottom + 1))
        ++bottom;
    if (bottom >= _lastFrame) {
        ZKLog("Wave Segment: rawNoteBlendTable: Hier stimmt was nicht!");
        return false;
    }
    while (bottom < _lastFrame) {
        int32_t top = bottom;
        while (top < _lastFrame && !(at(top) > at(top + 1)))
            ++top;
        normalizeFlank(bottom, top, bottom, top);
        if (top >= _lastFrame)
            break;

        bottom = top;
        while (bottom < _lastFrame && !(at(bottom) < at(bottom + 1)))
            ++bottom;
        normalizeFlank(top, bottom, bottom, top);
    }
    return true;
}

void SXRawNoteBlend::normalizeFlank(int32_t firstFrame, int32_t behindFrame, int32_t bottomFrame, int32_t topFrame) {
    const float base = at(bottomFrame);
    const float span = std::max(at(topFrame) - base, lowestSpan);
    for (int32_t frame = firstFrame; frame < behindFrame; ++frame)
        at(frame) = (at(frame) - base) / span;
}

int32_t SXRawNoteBlend::findPitchFrame(const SXNoteInFrames& note) {
    const int32_t behind = std::min(note.behindFrame, _lastFrame + 1);
    if (note.firstFrame >= behind)
        return note.firstFrame;
    const auto begin = _values.begin() + (note.firstFrame - _firstFrame);
    const auto end = _values.begin() + (behind - _firstFrame);
    if (note.note->isNonTonal()) {
        std::fill(begin, end, 1.0f);
        return note.firstFrame;
    }

    const auto core = std::max_element(begin, end);
    const auto isJoined = [](SXMelodyNote* first, SXMelodyNote* second) {
        return first && second && !first->isNonTonal() && !second->isNonTonal() && first->wantsPitchTransition();
    };
    const auto coreFrame = static_cast<int32_t>(core - _values.begin()) + _firstFrame;
    if (!isJoined(note.note, note.note->getNextNoteInSegment()))
        std::fill(core, end, 1.0f);
    if (isJoined(note.note->getPreviousNoteInSegment(), note.note))
        return coreFrame;
    std::fill(begin, core, 1.0f);
    return note.firstFrame;
}
