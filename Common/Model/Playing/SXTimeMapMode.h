#pragma once

#include "Common/Model/Playing/SXResamplingMode.h"

/// The recording as the time map leads through it.
class SXTimeMapMode : public SXResamplingMode {
    void begin(const SXPlayPassage& passage, const Period& period) noexcept override;
    double follow(const SXPlayPassage& passage, const Period& period) noexcept override;
};
