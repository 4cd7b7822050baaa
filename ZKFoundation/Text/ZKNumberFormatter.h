#pragma once

#include "ZKFoundation/Text/ZKFormatter.h"

#include <limits>
#include <string>

/// Writes numbers with a fixed number of decimals, a unit and the decimal separator of the locale, within a range, and
/// reads them back tolerantly. Chosen values may have texts of their own, such as "OFF" for 0.
class ZKNumberFormatter : public ZKFormatter {
    ZK_OBJECT(ZKNumberFormatter, ZKFormatter)
public:
    ZKString* getStringForIntValue(int32_t value) override;
    int32_t getIntValueForString(ZKString* string) override;
    ZKString* getStringForFloatValue(float value) override;
    float getFloatValueForString(ZKString* string) override;
    ZKString* getNormalizedString(ZKString* string) override;
    ZKString* getStringForObjectValue(ZKObject* value) override;
    ZKObject* getObjectValueForString(ZKString* string) override;
    /// A step is the last decimal that is shown, or half or a third of it where the range is small.
    ZKString* getSteppedString(ZKString* string, int32_t steps) override;
    bool isPartialStringValid(ZKString* string, ZKDictionary** errorInfo = nullptr) override;

    virtual void setMinValue(float value);
    virtual float getMinValue();
    virtual void setMaxValue(float value);
    virtual float getMaxValue();

    /// The number of decimals.
    void setPrecision(int32_t value);
    /// Null for none.
    void setUnit(const char* unit);
    void setPositivePrefix(ZKString* prefix);
    void setNegativePrefix(ZKString* prefix);
    void setShouldRemoveTrailingZeros(bool shouldRemoveTrailingZeros);
    /// Shows fewer decimals the more digits stand before the point.
    void setPrecisionRelatesToAllDigits(bool precisionRelatesToAllDigits);

    /// Shows the text for that value; null shows the value again.
    void setDefaultStringValue(ZKString* string, ZKNumber* value);
    ZKString* getDefaultStringValue(ZKNumber* value);
    void removeAllDefaultStringValues();

    void initObject() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

protected:
    struct Range {
        float minimum;
        float maximum;
    };

    // What subclasses with a scale of their own write and read with: these know no texts of chosen values.
    ZKString* getStringForValueInRange(float value, Range range);
    float getValueInRangeForString(ZKString* string, Range range);

    /// The value that has this text of its own, or null.
    ZKNumber* getValueForDefaultString(ZKString* string);
    float clampToRange(float value);

private:
    std::string formatMagnitude(float magnitude) const;
    ZKString* createText(const std::string& magnitude, bool isNegative);

    int32_t _precision = 0;
    float _minValue = std::numeric_limits<float>::lowest();
    float _maxValue = std::numeric_limits<float>::max();
    ZKRef<ZKString> _unit;
    bool _shouldRemoveTrailingZeros = false;
    bool _precisionRelatesToAllDigits = false;
    ZKRef<ZKString> _positivePrefix;
    ZKRef<ZKString> _negativePrefix;
    ZKRef<ZKDictionary> _defaultStringValues;
    ZKRef<ZKString> _decimalSeparator;
};
