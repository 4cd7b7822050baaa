/*
 * Computes the second-order transfer function of a high shelf, which ZKParametricEqualizer divides
 * by a0 and runs.
 */
#include "ZKAudio/Effects/ZKHiShelfEqualizer.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

#include <cmath>

ZK_DESCRIBE(ZKHiShelfEqualizer);

ZKString* ZKHiShelfEqualizer::getName() { return "High Shelving Equalizer"_zk; }

ZKParametricEqualizer::TransferFunction ZKHiShelfEqualizer::computeTransferFunction(const Design& design) {
    // Low frequencies keep a gain of 1, and half the sample rate gets amplitude squared: 20 dB
    // gives an amplitude of 3.16 and a gain of 10.
    const double amplitude = design.amplitude;
    const double sum = amplitude + 1;
    const double difference = amplitude - 1;
    const double beta = std::sqrt(amplitude) * design.sine / design.q;
    return {
        .b0 = amplitude * (sum + difference * design.cosine + beta),
        .b1 = -2 * amplitude * (difference + sum * design.cosine),
        .b2 = amplitude * (sum + difference * design.cosine - beta),
        .a0 = sum - difference * design.cosine + beta,
        .a1 = 2 * (difference - sum * design.cosine),
        .a2 = sum - difference * design.cosine - beta,
    };
}
