/*
 * Prepares the transform and the windows for frames that overlap four times.
 */
#include "Common/Model/Playing/SXVocoderWork.h"

#include "Common/Model/Signal/SXWindows.h"

SXVocoderWork::SXVocoderWork() : transformer(ZKFastFourierTransformer::createWithSize(frameSize)) {
    fillHannWindow(analysisWindow, false);
    // The squares of four Hann windows a quarter frame apart add up to 1.5, and 2/3 brings that
    // back to 1.
    for (size_t i = 0; i < frameSize; ++i)
        synthesisWindow[i] = analysisWindow[i] * (2 / 3.0f);
    // Entry i sums the window products at i, i + 512 and so on below 2048: four of them at 0, a
    // single one from 1536 on.
    for (size_t i = 0; i < frameSize; ++i) {
        overlapNorm[i] = 0;
        for (size_t k = i; k < frameSize; k += hop)
            overlapNorm[i] += analysisWindow[k] * synthesisWindow[k];
    }
}
