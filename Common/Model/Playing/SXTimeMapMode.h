#pragma once

#include "Common/Model/Playing/SXResamplingMode.h"

/// The recording as the time map leads through it.
class SXTimeMapMode : public SXResamplingMode {
    double findLine(const SXPlayPassage& passage, double songTime) noexcept override;
    double followLine(const SXPlayPassage& passage, double songTime, double nextTime) noexcept override;
};
