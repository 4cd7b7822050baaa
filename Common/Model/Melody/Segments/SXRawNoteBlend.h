#pragma once

#include <cstdint>
#include <span>
#include <vector>

class SXMelodyNote;
class SXWaveSegment;

/// A note of a wave segment, in frames.
struct SXNoteInFrames {
    SXMelodyNote* note;
    int32_t start;
    int32_t end;
    int32_t firstFrame;  ///< the first note of the segment also fills the margin before it
    int32_t behindFrame; ///< and the last one all frames behind it

    static SXNoteInFrames of(SXWaveSegment* waveSegment, SXMelodyNote* note);
};

/// Finds out how stable the pitch of a sound is in each frame: 1 in the core of a note, towards 0 where one note passes
/// into the next.
///
/// It looks at some notes of a wave segment that follow each other, and at the frames that they fill.
class SXRawNoteBlend {
public:
    /// False when the sound gives nothing to go by.
    bool compute(SXWaveSegment* waveSegment, std::span<const SXNoteInFrames> notes);

    /// The stability of a frame that the notes fill.
    float operator[](int32_t frame) const { return _values[static_cast<size_t>(frame - _firstFrame)]; }
    /// The most stable frame of a note. A pitch that is not joined to the neighbour's counts as stable up to the
    /// border.
    int32_t findPitchFrame(const SXNoteInFrames& note);

private:
    float& at(int32_t frame) { return _values[static_cast<size_t>(frame - _firstFrame)]; }
    void clear(int32_t firstFrame, int32_t behindFrame);
    void smooth(float frameCount);
    bool takeLevels();
    void clearNoteStarts(std::span<const SXNoteInFrames> notes);
    void levelNote(const SXNoteInFrames& note);
    bool normalizeFlanks();
    void normalizeFlank(int32_t firstFrame, int32_t behindFrame, int32_t bottomFrame, int32_t topFrame);

    SXWaveSegment* _waveSegment = nullptr;
    std::vector<float> _values;
    int32_t _firstFrame = 0;
    int32_t _lastFrame = 0;
    float _framesPerStandardFrame = 1;
};
