#pragma once

#include "ZKFoundation/Text/ZKFormatter.h"

/// Shows amounts of memory in Byte, KByte or MByte. It does not read them.
class ZKByteFormatter : public ZKFormatter {
    ZK_OBJECT(ZKByteFormatter, ZKFormatter)
public:
    ZKString* getStringForIntValue(int32_t value) override;
    int32_t getIntValueForString(ZKString* string) override;
    ZKString* getStringForObjectValue(ZKObject* value) override;
};
