#pragma once

#include "Common/Model/Playing/SXPlayFactors.h"

struct SXPlayPassage;
struct SXPlaySegment;

/// The note of a segment that counts just now, and how far it is moved from its own pitch and formants.
class SXPlayedNote {
public:
    /// Finds the last note that has begun before the time, or the first one, and begins without a glide.
    void begin(const SXPlayPassage& passage, double songTime) noexcept;
    /// The same for another description of the segment that sounds: what glides goes on.
    void find(const SXPlaySegment& segment, double songTime) noexcept;

    enum class Change { None, Next, Previous };
    /// Goes one note on or, backwards, one note back, when the time has come; and lets the factors glide by the frames
    /// that have passed.
    Change follow(const SXPlayPassage& passage, double songTime, int32_t frameCount) noexcept;
    /// Below this fade gain a segment is nearly silent, and keeps its note.
    static constexpr float nearlySilent = 0.1f;
    void stayUntil(double songTime) noexcept;

    int32_t getIndex() const noexcept { return _index; }
    float getPitchFactor() const noexcept { return _pitchFactor.getValue(); }
    float getFormantFactor() const noexcept { return _formantFactor.getValue(); }

    /// How many frames after this one the note changes, at least 1; no more than the limit.
    int32_t countFramesToChange(const SXPlayPassage& passage, int32_t frame, int32_t limit) const noexcept;

private:
    void moveTo(const SXPlaySegment& segment, int32_t index) noexcept;
    Change moveWithTime(const SXPlaySegment& segment, double songTime, int32_t direction) noexcept;

    int32_t _index = 0;
    double _start = 0;
    double _end = 0;
    SXGlide _pitchFactor;
    SXGlide _formantFactor;
};
