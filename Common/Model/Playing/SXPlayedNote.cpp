/*
 * Keeps an index into a segment's notes together with the song times between which that note
 * counts, so that most looks need only two comparisons. begin() searches and sets both factors at
 * once; after that, advance() collects frames, and follow() moves by a note at most and lets the
 * factors glide over those frames. The glides aim at what the current note and the buffer ask for.
 */
#include "Common/Model/Playing/SXPlayedNote.h"

#include "Common/Model/Playing/SXPlayMode.h"
#include "Common/Model/Playing/SXSegmentCurves.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// Below this fade gain a segment keeps its note.
constexpr float nearlySilent = 0.1f;

} // namespace

void SXPlayedNote::begin(const SXPlayPassage& passage, double songTime) noexcept {
    find(passage.segment, songTime);
    const SXPlayFactors factors = findFactors(passage);
    _pitchFactor.set(factors.pitch);
    _formantFactor.set(factors.formant);
    _passedCount = 0;
}

void SXPlayedNote::find(const SXPlaySegment& segment, double songTime) noexcept {
    int32_t first = 1;
    int32_t end = segment.getNoteCount();
    // Halves the notes from 1 on and looks for the first that does not start before the time. With
    // starts at 0, 2 and 5, time 5 leaves first at 2, so note 1 is taken. Note 0 is left when none
    // has begun.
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
    // The first note has no beginning and the last one no end, so follow() can't step out of the
    // list.
    _start = index > 0 ? segment.getNote(index).noteStart : -never;
    _end = index + 1 < segment.getNoteCount() ? segment.getNote(index + 1).noteStart : never;
}

void SXPlayedNote::follow(const SXPlayPassage& passage, int32_t frame) noexcept {
    const double songTime = passage.getSongTime(frame);
    if (songTime >= _end)
        moveTo(passage.segment, _index + 1);
    else if (passage.buffer.direction < 0 && songTime < _start)
        moveTo(passage.segment, _index - 1);

    // Looked up after the move, so that the glides already aim at the new note. Both need the same
    // count, which is cleared only after them.
    const SXPlayFactors factors = findFactors(passage);
    _pitchFactor.glideFactor(factors.pitch, _passedCount, passage.buffer);
    _formantFactor.glideFactor(factors.formant, _passedCount, passage.buffer);
    _passedCount = 0;

    const double nextTime = passage.getNextTime(frame);
    if (passage.soundRange.getSegmentFadeGain(nextTime) < nearlySilent)
        _end = std::max(_end, nextTime);
}

SXPlayFactors SXPlayedNote::findFactors(const SXPlayPassage& passage) const noexcept {
    return SXPlayFactors::getPitchAndFormantFactors(passage.segment, passage.buffer,
                                                    passage.segment.getNote(_index).notePitch);
}

float SXPlayedNote::findPeriod(const SXPlayPassage& passage, double entry) const noexcept {
    const float pitch = SXReadPitch(passage.segment, entry);
    // At 44100 frames a second, a pitch of 220 moved by a factor of 2 gives 44100 / 440, about 100
    // frames.
    return static_cast<float>(passage.buffer.sampleRate) / (pitch * getPitchFactor());
}

int32_t SXPlayedNote::countFramesToChange(const SXPlayPassage& passage, int32_t frame, int32_t limit) const noexcept {
    if (passage.songTimeStep == 0)
        return limit;
    const double change = passage.songTimeStep > 0 ? _end : _start;
    // A change 2.5 steps away comes after 3 frames. Backwards both differences are negative, so
    // the count is positive again. An infinite one fails the comparison below and becomes the
    // limit without being cast.
    const double frameCount = std::ceil((change - passage.getSongTime(frame)) / passage.songTimeStep);
    return frameCount < limit ? std::max(static_cast<int32_t>(frameCount), 1) : limit;
}
