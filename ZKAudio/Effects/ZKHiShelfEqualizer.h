#pragma once

#include "ZKAudio/Effects/ZKParametricEqualizer.h"

/// Raises or lowers what lies above its frequency.
class ZKHiShelfEqualizer : public ZKParametricEqualizer {
    ZK_OBJECT(ZKHiShelfEqualizer, ZKParametricEqualizer)
public:
    ZKHiShelfEqualizer() : ZKParametricEqualizer(0.8f) {}

    ZKString* getName() override;

protected:
    TransferFunction computeTransferFunction(const Design& design) override;
};
