#include "Common/Model/Playing/SXFormantFollower.h"

#include "Common/Model/Playing/SXPlayMode.h"

namespace {

// From which purity on a tone is pure, and below which it no longer is: breath makes it waver.
constexpr float purityOfTone = 0.85f;
constexpr float leastPurity = 0.5f;

} // namespace

void SXFormantFollower::listen(const SXPlayPassage& passage, double sample, const SXPeriods& periods) noexcept {
    if (periods.synthesis >= periods.formant)
        return; // nobody asks for it
    const float period = periods.analysis / static_cast<float>(passage.segment.periodMultiple);
    _isPure = passage.source->findPurity(sample, period) >= (_isPure ? leastPurity : purityOfTone);
}
