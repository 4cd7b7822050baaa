#pragma once

#include "Common/Model/SourceWaves/SXSourceWave.h"

#include <unordered_map>

/// Which part of a melody was rendered, and how.
struct SXRenderedRange {
    double startTime; ///< of the melody, in play time, as is the end
    double endTime;
    double tempoFactor;
    float pitchFactor;

    /// Seconds in the rendered file.
    double getFileTime(double playTime) const { return (playTime - startTime) / tempoFactor; }
    double getDuration() const { return getFileTime(endTime); }
    float getPitchShift() const; ///< cents
};

/// Makes the analysis of a rendered sound from the melody: nobody knows better than the melody where its notes are.
class SXRenderedAnalysis {
public:
    /// The wave has its sound file and its frames already.
    SXRenderedAnalysis(SXSourceWave* sourceWave, SXMelody* melody, const SXRenderedRange& range);

    bool hasNotes() const { return !_sources.empty(); }
    /// The segment that plays most of the range.
    SXWaveSegment* findMainSegment() const;
    /// Copies of what the rendered notes have in their own sounds, by SXSourceWave::copyOnsetsInTimeRange or the like.
    void collectSeparations(ZKList* separations, ZKList* (SXSourceWave::*copyInTimeRange)(double, double)) const;
    void makeNotes(ZKList* notes);
    void makeTimeTrack(SXTimeTrack* timeTrack);
    void placeNotes(ZKList* notes);
    /// Notes that were cut off at the ends of the range get their score positions from the sound.
    void placeClippedNotes(ZKList* notes);
    void copyAssignments(ZKList* notes) const;

private:
    SXMelodyNote* addNote(ZKList* notes, SXMelodyNote* source, double start, double anchor, double end, float pitch);
    void joinSilences(ZKList* notes);
    SXMelodyNote* findSource(SXMelodyNote* note) const;
    int32_t getPositionOfSilence(SXMelodyNote* note, SXTimeTrack* timeTrack) const;

    SXSourceWave* _sourceWave;
    SXMelody* _melody;
    SXRenderedRange _range;
    std::vector<SXMelodyNote*> _sources; ///< the melody's notes in the range
    /// Of the rendered notes; null for a silence between two of them.
    std::unordered_map<SXMelodyNote*, SXMelodyNote*> _sourceOfNote;
    bool _isFirstClipped = false;
    bool _isLastClipped = false;
    int32_t _quantaOffset = 0;
};
