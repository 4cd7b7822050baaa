#pragma once

#include "Common/Model/Signal/ZKFastFourierTransformer.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <array>

/// What the vocoders of one track share, since they work one after the other: the transform with its windows, and room
/// for the frame of each channel that is being made. The audio thread has it; the editing side makes it.
struct SXVocoderWork {
    static constexpr int32_t frameSize = 2048;
    /// From frame to frame.
    static constexpr int32_t hop = frameSize / 4;
    static constexpr int32_t binCount = frameSize / 2;

    SXVocoderWork();

    ZKRef<ZKFastFourierTransformer> transformer;
    std::array<float, frameSize> analysisWindow;
    std::array<float, frameSize> synthesisWindow; ///< so that frames add up to the sound that went in
    /// What is left of four frames, of which the first one begins here: a sound that begins with them is whole at once.
    std::array<float, frameSize> overlapNorm;

    std::array<std::array<float, frameSize>, 2> frames;
    std::array<std::array<float, frameSize>, 2> spectra;
};
