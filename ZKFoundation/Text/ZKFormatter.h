#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// Turns values into the text that a control shows, and edited text back into values. A formatter overrides the
/// conversions that it knows.
class ZKFormatter : public ZKObject {
    ZK_OBJECT(ZKFormatter, ZKObject)
public:
    virtual ZKString* getStringForIntValue(int32_t value);
    virtual int32_t getIntValueForString(ZKString* string);
    virtual ZKString* getStringForFloatValue(float value);
    virtual float getFloatValueForString(ZKString* string);
    /// The text as the formatter itself would have written it; null when it stands for no value.
    virtual ZKString* getNormalizedString(ZKString* string);
    virtual ZKString* getStringForObjectValue(ZKObject* value);
    virtual ZKObject* getObjectValueForString(ZKString* string);
    /// The text after so many clicks on the arrow that leads up; a negative count leads down.
    virtual ZKString* getSteppedString(ZKString* string, int32_t steps);
    /// What text fields ask: while the user types, to mark what is wrong, and before they let the keyboard go. A
    /// formatter that refuses a text may say why in errorInfo, under "description".
    virtual bool isValidString(ZKString* string, ZKDictionary** errorInfo = nullptr);
    /// Whether the text may become a valid one while the user types on. Also the answer of `isValidString` where a
    /// formatter has no other.
    virtual bool isPartialStringValid(ZKString* string, ZKDictionary** errorInfo = nullptr);
};
