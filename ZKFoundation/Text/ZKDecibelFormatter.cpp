/*
 * Converts between linear gains, which callers hold, and decibels, which the text shows: a gain of
 * 0.5 is about -6.02. The limits of the base class are gains as well, so they are converted before
 * the base class formats or parses a number of decibels. Default texts take precedence in both
 * directions.
 */
#include "ZKFoundation/Text/ZKDecibelFormatter.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <cmath>

ZK_DESCRIBE(ZKDecibelFormatter);

namespace {

constexpr float silence = -144;

float getDecibels(float gain) { return 20 * std::log10(gain); }

float getGain(float decibels) { return std::pow(10.0f, decibels / 20); }

ZKString* getTextOfSilence() { return ZKLocalizedString("OFF", "DecibelFormatter"); }

} // namespace

void ZKDecibelFormatter::initObject() {
    Inherited::initObject();
    setPrecision(2);
    setUnit("db");
}

void ZKDecibelFormatter::setPrefix(ZKString* prefix) { _prefix = prefix; }

ZKString* ZKDecibelFormatter::getStringForFloatValue(float value) {
    ZKString* string = getDefaultStringValue(ZKNumber::createWithFloat(value));
    // Zero and negative gains have no usable logarithm and become the text of silence.
    if (!string)
        string = value > 0 ? getStringForValueInRange(getDecibels(value), getRangeInDecibels()) : getTextOfSilence();
    return _prefix ? ZKString::createWithFormat("%@%@", _prefix, string) : string;
}

float ZKDecibelFormatter::getFloatValueForString(ZKString* string) {
    // The prefix goes first, as neither the default texts nor the number include it.
    if (_prefix && string->hasPrefix(_prefix))
        string = string->getSubstringFromIndex(_prefix->getLength());
    if (ZKNumber* value = getValueForDefaultString(string))
        return value->getFloatValue();
    if (string->isCaseInsensitiveEqualTo(getTextOfSilence()))
        return 0;
    // Limited again as a gain, because the way through the logarithm and back may end slightly
    // beside a limit.
    return clampToRange(getGain(getValueInRangeForString(string, getRangeInDecibels())));
}

ZKString* ZKDecibelFormatter::getSteppedString(ZKString* string, int32_t steps) {
    float decibels = getDecibels(getFloatValueForString(string)) + _decibelStep * static_cast<float>(steps);
    // Below -144 the gain becomes 0 before it is limited. Gain 0 itself gives minus infinity and
    // takes the same way.
    return getStringForFloatValue(clampToRange(decibels < silence ? 0 : getGain(decibels)));
}

ZKNumberFormatter::Range ZKDecibelFormatter::getRangeInDecibels() {
    // A limit of 0 has no finite logarithm; this gain replaces it and gives -100 decibels.
    constexpr float leastGain = 0.00001f;
    auto toDecibels = [](float gain) { return getDecibels(gain > 0 ? gain : leastGain); };
    return {toDecibels(getMinValue()), toDecibels(getMaxValue())};
}
