/*
 * Shapes a bell: at its frequency the gain is amplitude squared, while at 0 Hz and at half the
 * sample rate numerator and denominator are equal, so the sound there stays as it is.
 */
#include "ZKAudio/Effects/ZKPeakingEqualizer.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKPeakingEqualizer);

ZKString* ZKPeakingEqualizer::getName() { return "Peaking Equalizer"_zk; }

ZKParametricEqualizer::TransferFunction ZKPeakingEqualizer::computeTransferFunction(const Design& design) {
    const double amplitude = design.amplitude;
    // A larger q gives a smaller alpha and so a narrower bell.
    const double alpha = design.sine / (2 * design.q);
    return {
        .b0 = 1 + alpha * amplitude,
        .b1 = -2 * design.cosine,
        .b2 = 1 - alpha * amplitude,
        .a0 = 1 + alpha / amplitude,
        .a1 = -2 * design.cosine,
        .a2 = 1 - alpha / amplitude,
    };
}
