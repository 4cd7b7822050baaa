#pragma once

#include <algorithm>
#include <cmath>

struct SXPlaySegment;
class SXPlayedNote;

/// The periods with which a place of the recording sounds, in samples of the file.
struct SXPeriods {
    /// Of the recording's period to the others, and back: four octaves.
    static constexpr float greatestRatio = 16;

    float analysis;  ///< that of the recording
    float synthesis; ///< that of the pitch which is asked for
    float formant;   ///< that with which the recording's would be read for the formants which are asked for

    /// Periods that lie further apart than in the recording are fewer: this brings back their loudness.
    float getGain() const noexcept { return std::sqrt(std::max(synthesis / analysis, 1.0f)); }

    /// Half the window of a copy of a period whose neighbours lie further apart than its formants fill.
    float getWindowOfLowerPitch() const noexcept {
        const float exponent = std::min(synthesis / formant - 1, 1.0f);
        return synthesis * std::pow(formant / synthesis, exponent);
    }

    /// How many periods the sound comes nearer to its own place while so many go by. What was transposed or moved has
    /// left it by a part of a period. It comes back where the recording has its own pitch and speed again, and so adds
    /// up with other recordings of the same playing.
    float findReturn(float distance, float periodCount, double speed) const noexcept;

    static SXPeriods find(const SXPlaySegment& segment, double entry, const SXPlayedNote& note) noexcept;
};
