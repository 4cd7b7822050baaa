#pragma once

#include "Common/Model/Playing/SXPeriods.h"

struct SXPlayPassage;

/// A pure tone has nothing that would sound at a higher pitch while its formants stay, so they follow the pitch: all
/// the way, as copies of a period that follow a part of it cancel each other.
class SXFormantFollower {
public:
    void restart() noexcept { _isPure = false; }
    /// Hears whether there is a pure tone at the sample.
    void listen(const SXPlayPassage& passage, double sample, const SXPeriods& periods) noexcept;
    /// The period of the formants, as it is to sound.
    float findFormant(const SXPeriods& periods) const noexcept {
        return _isPure ? std::min(periods.formant, periods.synthesis) : periods.formant;
    }

private:
    bool _isPure = false;
};
