#pragma once

#include "ZKFoundation/Text/ZKFormatter.h"

/// Shows the Q of an equalizer, which its control has in octaves.
class ZKEQQFormatter : public ZKFormatter {
    ZK_OBJECT(ZKEQQFormatter, ZKFormatter)
public:
    ZKString* getStringForFloatValue(float octaves) override;
};
