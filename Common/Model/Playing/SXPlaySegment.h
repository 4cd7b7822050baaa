#pragma once

#include "Common/Model/Playing/SXPlayParameters.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <cstdint>
#include <memory>
#include <vector>

class ZKSoundFile;

/// A table that is shared, and so never changed: who edits it makes another one.
template <class T>
using SXPlayTable = std::shared_ptr<const std::vector<T>>;

template <class T>
SXPlayTable<T> SXMakePlayTable(const T* values, size_t count) {
    return std::make_shared<const std::vector<T>>(values, values + count);
}

/// One note of a wave segment: seconds of the song, but for the two that are seconds of the sound file.
struct SXPlayNote {
    double songTime;     ///< when its time anchor plays
    double sourceTime;   ///< of the anchor, from the segment's first sample on
    double attackLength; ///< from the anchor to the start in the sound file: 0 or less
    double rateFactor;   ///< by which it is transposed
    double notePitch;    ///< in hertz
    double noteStart;    ///< from when on the note counts
};

/// What the audio thread reads of one wave segment, or of the click: it never changes, an edit makes the next one. Song
/// times and segment times are in seconds.
///
/// SXPlaySegStruct publishes it and checks all of it before, so that whoever plays it need not.
struct SXPlaySegment {
    int64_t number = 0; ///< each description has another one

    // -- The stretch of the sound file

    ZKRef<ZKSoundFile> soundFile; ///< none for the click
    // Both may lie between two samples: rounded, they would move the sound, and change its speed.
    double fileStartSample = 0;
    double sampleCount = 0;
    double sampleRate = 0;
    bool isStereo = false;
    /// Keeps what is played within -1 and 1. Files that clip already need no such care.
    bool limitsOutput = true;

    // -- When it sounds

    double activeStart = 0;
    double activeEnd = 0;
    double fadeInEnd = 0;
    double fadeOutStart = 0;
    double rate = 1; ///< seconds of the segment in one second of the song

    // -- Tables with timeMapCount + 1 entries each, one for each frame of the analysis

    /// In samples: what play modes cut a sound into. Low tones of high sample rates have longer ones.
    static constexpr float shortestPeriod = 2;
    static constexpr float longestPeriod = 4096;

    int32_t timeMapCount = 0;
    double timeMapRate = 0;           ///< entries a second of the segment
    SXPlayTable<double> timeMap;      ///< the position in the stretch, from 0 to 1, for each time of the segment
    SXPlayTable<float> segmentTableA; ///< gain
    SXPlayTable<float> segmentTableB; ///< pitch, in hertz
    SXPlayTable<float> segmentTableC; ///< the period that the formants are read with, in samples
    // These three are the source wave's, for its whole sound: the segment begins at the curve offset.
    int32_t curveOffset = 0;
    SXPlayTable<float> sourceCurveA; ///< period, in samples
    SXPlayTable<float> sourceCurveB; ///< level
    SXPlayTable<float> sourceCurveC; ///< how sure the pitch is: negative where there is none

    // -- Notes

    /// For a wave segment two numbers that are its note count + 0.5, then SXPlayNote for each note, and one that closes
    /// the list. For the click SXClickTable.
    SXPlayTable<double> timeList;
    static constexpr int32_t noteListHead = 2;
    static constexpr int32_t numbersPerNote = 6;
    int32_t getNoteCount() const noexcept { return static_cast<int32_t>(timeList->front()); }
    SXPlayNote getNote(int32_t index) const noexcept {
        const double* note = timeList->data() + noteListHead + numbersPerNote * index;
        return {note[0], note[1], note[2], note[3], note[4], note[5]};
    }
    /// For the vocoder 1024 bytes a note. The first one tells whether its attack is to stay sharp, the others which
    /// parts of the spectrum begin with it, which nobody asks for.
    SXPlayTable<uint8_t> segmentTableE;
    static constexpr int32_t onsetBinCount = 1024;
    bool hasSharpAttack(int32_t note) const noexcept {
        return (*segmentTableE)[size_t{onsetBinCount} * static_cast<size_t>(note)] != 0;
    }

    // -- How it is played

    /// SXSegmentPlayer has a class for each, which tells more. A number beyond them is silent.
    enum PlayMode : int32_t {
        Click,
        DetectedPitch, ///< a tone in place of the recording
        SourceSpeed,   ///< the recording as it is
        TimeMap,       ///< resampled: the pitch goes with the speed
        PhaseVocoder,
        PeriodSmooth,
        PeriodCrisp,
        PlayModeCount
    };
    int32_t playMode = SourceSpeed;
    float formantCorrection = 1; ///< 0: the formants move with the pitch, 1: they stay
    int32_t periodMultiple = 1;  ///< how many periods are treated as one
    bool isEnabled = false;

    /// None for a segment without a melody.
    std::shared_ptr<const SXMelodyPlayValues> melodyValues;
};
