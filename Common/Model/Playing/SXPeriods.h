#pragma once

struct SXPlaySegment;
class SXPlayedNote;

/// The periods with which a place of the recording sounds, in samples of the file.
struct SXPeriods {
    float analysis;  ///< T_a: that of the recording
    float synthesis; ///< T_s: that of the pitch which is asked for
    float formant;   ///< T_f: that with which the recording's would be read for the formants which are asked for

    static SXPeriods find(const SXPlaySegment& segment, double entry, const SXPlayedNote& note) noexcept;
};
