#pragma once

#include "ZKAudio/Effects/ZKParametricEqualizer.h"

/// Raises or lowers what lies below its frequency.
class ZKLoShelfEqualizer : public ZKParametricEqualizer {
    ZK_OBJECT(ZKLoShelfEqualizer, ZKParametricEqualizer)
public:
    ZKLoShelfEqualizer() : ZKParametricEqualizer(0.8f) {}

    ZKString* getName() override;

protected:
    TransferFunction computeTransferFunction(const Design& design) override;
};
