#pragma once

#include <cmath>
#include <cstdint>

// Musical time is counted in two ways, and names tell which: `quanta` are whole numbers (int32_t), `quarterNotes` are
// fractions (double). Operations that take a time and a grid delete the form with the two in the wrong order.

constexpr int32_t SXQuantaPerWholeNote = 12288;
constexpr int32_t SXQuantaPerQuarterNote = SXQuantaPerWholeNote / 4;
constexpr int32_t SXQuantaPerSixteenth = SXQuantaPerWholeNote / 16;

constexpr double SXGetQuarterNotesOfQuanta(int32_t quanta) { return quanta / double(SXQuantaPerQuarterNote); }

/// In quarter notes per minute. Every edit keeps to it.
constexpr double SXLowestTempo = 15;
constexpr double SXHighestTempo = 960;

/// How far from 0 notes may be put, in seconds: there quanta end at the highest tempo.
constexpr double SXFarthestTime = 12 * 3600;

/// Recorders count hours from the start of the day; the hour itself says nothing about the phrase.
inline double SXGetTimeWithinHour(double seconds) {
    constexpr double hour = 3600;
    if (seconds <= hour)
        return seconds;
    const double rest = std::fmod(seconds, hour);
    return rest > 0 ? rest : hour;
}

/// A beat of the bar map, and its number; operations say what they count from.
struct SXBeat {
    double time = 0;
    int32_t index = 0;
};

/// A beat as the metronome sounds it.
struct SXClick {
    double time = 0;
    int32_t beatInBar = 0;
    int32_t index = 0; ///< from the first listed click on; negative before it
    int32_t quantaPerBeat = 0;
};

struct SXBar {
    double startTime = 0;
    int32_t number = 0; ///< from the first bar of the map on; negative before it
    bool isFirstOfBarPosition = false;
};

/// A position as displays show it. Bars, beats and sub-beats count from 1, ticks from 0. No bar is 0: the one before
/// the first is -1.
struct SXDisplayPosition {
    int32_t bar = 1;
    int32_t beat = 1;
    int32_t subBeat = 1;
    int32_t tick = 0;
};

struct SXSignatureAndTempo {
    int32_t signatureNum = 4;
    int32_t signatureDenom = 4;
    bool triplets = false;
    double tempo = 120;
};
