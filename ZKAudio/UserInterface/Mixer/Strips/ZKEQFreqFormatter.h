#pragma once

#include "ZKFoundation/Text/ZKFormatter.h"

class ZKParametricEqualizer;

/// Shows the frequency that an equalizer has, whatever the control says.
class ZKEQFreqFormatter : public ZKFormatter {
    ZK_OBJECT(ZKEQFreqFormatter, ZKFormatter)
public:
    /// Not retained; may be null.
    void setProcessor(ZKParametricEqualizer* processor) { _processor = processor; }
    ZKString* getStringForFloatValue(float value) override;

private:
    ZKParametricEqualizer* _processor = nullptr;
};
