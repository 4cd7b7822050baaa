/*
 * Converts sample formats to names and back for integer, float and object values, where the float
 * and object methods rest on the two for integers.
 */
#pragma once

#include "ZKFoundation/Text/ZKFormatter.h"

/// Shows the formats of samples (see ZKAudioSampleFormat) by their names.
class ZKAudioSampleFormatFormatter : public ZKFormatter {
    ZK_OBJECT(ZKAudioSampleFormatFormatter, ZKFormatter)
public:
    ZKString* getStringForIntValue(int32_t value) override;
    int32_t getIntValueForString(ZKString* string) override;
    ZKString* getStringForFloatValue(float value) override;
    float getFloatValueForString(ZKString* string) override;
    ZKString* getStringForObjectValue(ZKObject* value) override;
    ZKObject* getObjectValueForString(ZKString* string) override;
};
