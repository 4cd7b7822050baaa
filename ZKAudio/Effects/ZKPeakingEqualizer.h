#pragma once

#include "ZKAudio/Effects/ZKParametricEqualizer.h"

/// Raises or lowers what lies around its frequency.
class ZKPeakingEqualizer : public ZKParametricEqualizer {
    ZK_OBJECT(ZKPeakingEqualizer, ZKParametricEqualizer)
public:
    ZKString* getName() override;

protected:
    TransferFunction computeTransferFunction(const Design& design) override;
};
