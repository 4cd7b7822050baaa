/*
 * Turns numbers into the text a user sees and reads typed text back leniently. Writing looks first
 * for a text of the value's own, then clamps to the range, formats the bare magnitude with a
 * point, and lets createText add sign, separator and unit. Reading goes the other way: a text of
 * its own, the words for infinity, then splitText cuts off the number and ZKScanner parses it.
 * Normalizing and stepping read a text and write it again. The greatest and the lowest float stand
 * for infinity in both directions.
 */
#include "ZKFoundation/Text/ZKNumberFormatter.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKScanner.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <charconv>
#include <cmath>

ZK_DESCRIBE(ZKNumberFormatter)
    .field<&ZKNumberFormatter::_precision>("_precision")
    .field<&ZKNumberFormatter::_minValue>("_minValue")
    .field<&ZKNumberFormatter::_maxValue>("_maxValue")
    .field<&ZKNumberFormatter::_unit>("_unit")
    .field<&ZKNumberFormatter::_shouldRemoveTrailingZeros>("_shouldRemoveTrailingZeros")
    .field<&ZKNumberFormatter::_precisionRelatesToAllDigits>("_precisionRelatesToAllDigits")
    .field<&ZKNumberFormatter::_positivePrefix>("_positivePrefix")
    .field<&ZKNumberFormatter::_negativePrefix>("_negativePrefix")
    .field<&ZKNumberFormatter::_defaultStringValues>("_defaultStringValues")
    .field<&ZKNumberFormatter::_decimalSeparator>("_decimalSeparator");

namespace {

// The two ends of the float range serve as infinity, and they are also the bounds of a formatter
// whose range was not set. The lower one needs lowest(), since min() of a float is the smallest
// positive value.
constexpr float greatestFloat = std::numeric_limits<float>::max();
constexpr float leastFloat = std::numeric_limits<float>::lowest();
// Caps the decimals when a number is formatted and so limits the buffer in formatMagnitude. A
// higher precision can be set but shows six.
constexpr int32_t mostDecimals = 6;

// The maximum wins where the bounds cross: 5 between 10 and 3 gives 3. The behaviour of std::clamp
// would be undefined there.
double clamp(double value, double minimum, double maximum) { return std::min(std::max(value, minimum), maximum); }

ZKString* getLocaleSetting(ZKString* key, ZKString* fallback) {
    ZKLocale* locale = ZKLocale::getCurrentLocale();
    auto* setting = locale ? ZKCast<ZKString>(locale->getObjectForKey(key)) : nullptr;
    return setting ? setting : fallback;
}

// Fewer decimals the more digits stand before the point.
int32_t reduceDecimals(int32_t decimals, float magnitude) {
    // The deductions add up. With 4 decimals, 5 keeps 3 and 12.5 keeps 1; 250 would get to -2 and
    // is held at 0. Zero keeps all 4.
    if (magnitude > 0)
        decimals -= 1;
    if (magnitude >= 10)
        decimals -= 2;
    if (magnitude >= 100)
        decimals -= 3;
    if (magnitude >= 1000)
        decimals -= 4;
    return std::max(decimals, 0);
}

// Expects a point, so it must run before createText puts in the separator of the locale. A number
// without a point is left alone, or 100 would turn into 1.
void removeTrailingZeros(std::string& number) {
    if (number.find('.') == std::string::npos)
        return;
    number.erase(number.find_last_not_of('0') + 1);
    if (number.ends_with('.'))
        number.pop_back();
}

constexpr const char* blanks = " \t\n\r";

// In small letters, and with a plain sign right before its number: a minus that was copied from a page is another
// character, and people put a blank after it.
std::string getPlainText(ZKString* string) {
    ZKString* text = string->getLowercaseString()->getStringByReplacingOccurrencesOfString(
        ZKString::createWithUTF8String("\u2212"), "-"_zk);
    std::string plain(text->getCStringView());
    plain.erase(0, plain.find_first_not_of(blanks));
    plain.erase(plain.find_last_not_of(blanks) + 1);
    // Makes "-5" of "- 5", because ZKScanner wants the digits directly behind the sign.
    if (plain.starts_with('-') || plain.starts_with('+'))
        plain.erase(1, plain.find_first_not_of(blanks, 1) - 1);
    return plain;
}

/// What a text begins with, and what follows it.
struct TypedNumber {
    std::string number;
    std::string rest;

    bool isWhole() const {
        // The scanner must read the number to its end. An empty one fails, and so does "1-2",
        // where the scan stops in front of the minus.
        ZKScanner* scanner = ZKScanner::createWithString(ZKString::createWithCString(number.c_str()));
        return scanner->scanDouble(nullptr) && scanner->isAtEnd();
    }
};

// The number gets a point for its decimal separator. Separators before that one part thousands.
TypedNumber splitText(const std::string& text) {
    ZKString* setting = getLocaleSetting("PossibleDecimalSeparator"_zk, ".,"_zk);
    const std::string separators(setting->getCStringView());
    // The number ends at the first character that is none of these. For "1.234,5 kg" that is the
    // "k", and the cut behind the last digit removes the blank. Without a digit the number is
    // empty and the whole text is the rest.
    std::string number = text.substr(0, text.find_first_not_of(" \t\n\r+-e0123456789" + separators));
    // An "e" at the end belongs to a unit.
    number.erase(number.find_last_of("0123456789") + 1);
    std::string rest = text.substr(number.size());
    rest.erase(0, rest.find_first_not_of(blanks));
    // The last separator is the decimal one: "1.234,5" becomes "1234.5". A lone one is decimal
    // too, so "1,234" reads as 1.234.
    if (const size_t point = number.find_last_of(separators); point != std::string::npos) {
        number[point] = '.';
        auto integerEnd = number.begin() + static_cast<std::ptrdiff_t>(point);
        auto isSeparator = [&](char character) { return separators.find(character) != std::string::npos; };
        number.erase(std::remove_if(number.begin(), integerEnd, isSeparator), integerEnd);
    }
    return {number, rest};
}

// Nothing, or the dashes that stand where there is no value.
bool isBlank(std::string_view text) { return text.find_first_not_of('-') == std::string_view::npos; }

bool isInfinite(std::string_view text) {
    for (const std::string_view sign : {"-", "+", "minus "})
        if (text.starts_with(sign))
            text.remove_prefix(sign.size());
    return text == "inf" || text == "infinite" || text == "infinity";
}

} // namespace

// A minus is the default sign, and positive numbers get none. The dictionary is made here because
// the methods for default texts use it without creating it.
void ZKNumberFormatter::initObject() {
    Inherited::initObject();
    _negativePrefix = "-"_zk;
    _defaultStringValues = ZKNew<ZKDictionary>();
}

// -- Settings

void ZKNumberFormatter::setMinValue(float value) { _minValue = value; }

float ZKNumberFormatter::getMinValue() { return _minValue; }

void ZKNumberFormatter::setMaxValue(float value) { _maxValue = value; }

float ZKNumberFormatter::getMaxValue() { return _maxValue; }

void ZKNumberFormatter::setPrecision(int32_t value) {
    ZKAssert(value >= 0);
    _precision = value;
}

void ZKNumberFormatter::setUnit(const char* unit) { _unit = unit ? ZKString::createWithCString(unit) : nullptr; }

void ZKNumberFormatter::setPositivePrefix(ZKString* prefix) { _positivePrefix = prefix; }

void ZKNumberFormatter::setNegativePrefix(ZKString* prefix) { _negativePrefix = prefix; }

void ZKNumberFormatter::setShouldRemoveTrailingZeros(bool shouldRemoveTrailingZeros) {
    _shouldRemoveTrailingZeros = shouldRemoveTrailingZeros;
}

void ZKNumberFormatter::setPrecisionRelatesToAllDigits(bool precisionRelatesToAllDigits) {
    _precisionRelatesToAllDigits = precisionRelatesToAllDigits;
}

// -- Values with a text of their own

void ZKNumberFormatter::setDefaultStringValue(ZKString* string, ZKNumber* value) {
    ZKAssert(_defaultStringValues);
    ZKAssert(value);
    // The value is the key and the text the object, so a value has at most one text. A null text
    // removes the entry.
    if (string)
        _defaultStringValues->setObjectForKey(string, value);
    else
        _defaultStringValues->removeObjectForKey(value);
}

ZKString* ZKNumberFormatter::getDefaultStringValue(ZKNumber* value) {
    ZKAssert(_defaultStringValues);
    ZKAssert(value);
    return _defaultStringValues->getObjectForKey<ZKString>(value);
}

void ZKNumberFormatter::removeAllDefaultStringValues() { _defaultStringValues->removeAllObjects(); }

// Searches from text to value, against the direction of the dictionary, and so relies on keys and
// objects standing in the same order. If two values share a text, the first one wins.
ZKNumber* ZKNumberFormatter::getValueForDefaultString(ZKString* string) {
    ZKAssert(_defaultStringValues);
    for (int32_t index = 0; index < _defaultStringValues->getCount(); ++index)
        if (auto* text = _defaultStringValues->getObjects()->getObjectAtIndex<ZKString>(index);
            text && text->isCaseInsensitiveEqualTo(string))
            return _defaultStringValues->getKeys()->getObjectAtIndex<ZKNumber>(index);
    return nullptr;
}

// -- Writing

ZKString* ZKNumberFormatter::getStringForIntValue(int32_t value) {
    // As a double, for which the text of 0.5 is no text of 0.
    if (ZKString* string = getDefaultStringValue(ZKNumber::createWithDouble(value)))
        return string;
    // Clamps before it cuts off the fraction: 7 with a maximum of 5.9 shows 5. The precision plays
    // no part here.
    auto shownValue = ZKTruncate(clamp(value, getMinValue(), getMaxValue()));
    // Widened first, because the lowest 32-bit integer has no positive counterpart in 32 bits.
    return createText(std::to_string(std::abs(int64_t(shownValue))), shownValue < 0);
}

ZKString* ZKNumberFormatter::getStringForFloatValue(float value) {
    if (ZKString* string = getDefaultStringValue(ZKNumber::createWithFloat(value)))
        return string;
    return getStringForValueInRange(value, {getMinValue(), getMaxValue()});
}

ZKString* ZKNumberFormatter::getStringForValueInRange(float value, Range range) {
    // Infinity is tested before clamping, which would turn it into a bound of the range.
    if (value <= leastFloat)
        return ZKLocalizedString("minus infinite", "NumberFormatter");
    if (value >= greatestFloat)
        return ZKLocalizedString("infinite", "NumberFormatter");
    auto shownValue = static_cast<float>(clamp(value, range.minimum, range.maximum));
    return createText(formatMagnitude(std::abs(shownValue)), shownValue < 0);
}

std::string ZKNumberFormatter::formatMagnitude(float magnitude) const {
    int32_t decimals = _precisionRelatesToAllDigits ? reduceDecimals(_precision, magnitude) : _precision;
    // Room for the greatest float: 39 digits, the point and 6 decimals make 46 characters.
    constexpr size_t longestNumber = std::numeric_limits<float>::max_exponent10 + 1 + 1 + mostDecimals;
    char text[longestNumber];
    // Ignores the locale and writes a point, which removeTrailingZeros and createText look for.
    char* end = std::to_chars(std::begin(text), std::end(text), magnitude, std::chars_format::fixed,
                              std::clamp(decimals, 0, mostDecimals))
                    .ptr;
    std::string number(text, end);
    if (_shouldRemoveTrailingZeros)
        removeTrailingZeros(number);
    return number;
}

// Adds sign, decimal separator and unit.
ZKString* ZKNumberFormatter::createText(const std::string& magnitude, bool isNegative) {
    ZKRef<ZKString> text = ZKNew<ZKString>();
    // Judges the rounded text and not the value: -0.001 with two decimals is "0.00" and gets no
    // minus.
    bool showsZero = magnitude.find_first_of("123456789") == std::string::npos;
    if (!showsZero)
        text->appendString(isNegative ? _negativePrefix : _positivePrefix);
    // With a comma as separator and "kg" as unit, a negative "1234.50" becomes "-1234,50 kg".
    size_t point = magnitude.find('.');
    text->appendCString(magnitude.substr(0, point).c_str());
    if (point != std::string::npos) {
        // The formatter's own separator goes before that of the locale, and a point is the last
        // resort.
        text->appendString(_decimalSeparator ? _decimalSeparator.get()
                                             : getLocaleSetting("DecimalSeparator"_zk, "."_zk));
        text->appendCString(magnitude.substr(point + 1).c_str());
    }
    if (_unit && _unit->getLength() > 0) {
        text->appendCString(" ");
        text->appendString(_unit);
    }
    text->makeImmutable();
    return text.autorelease();
}

ZKString* ZKNumberFormatter::getStringForObjectValue(ZKObject* value) {
    if (!value)
        return ZKString::getEmptyString();
    // Numbers of type 'i' take the integer path and show no decimals; the others are written as
    // floats. A string comes back as it is.
    if (auto* number = ZKCast<ZKNumber>(value))
        return number->getType() == 'i' ? getStringForIntValue(number->getIntValue())
                                        : getStringForFloatValue(number->getFloatValue());
    return ZKCast<ZKString>(value);
}

// -- Reading

int32_t ZKNumberFormatter::getIntValueForString(ZKString* string) { return ZKTruncate(getFloatValueForString(string)); }

float ZKNumberFormatter::getFloatValueForString(ZKString* string) {
    ZKAssertNamed(string, "s != 0");
    // A text of its own gives its value at once, without clamping.
    if (ZKNumber* value = getValueForDefaultString(string))
        return value->getFloatValue();
    return clampToRange(getValueInRangeForString(string, {getMinValue(), getMaxValue()})); // "infinite" knows no range
}

float ZKNumberFormatter::getValueInRangeForString(ZKString* string, Range range) {
    // The localized words are compared first, since they need not contain the "inf" that is looked
    // for below.
    if (string->isCaseInsensitiveEqualTo(ZKLocalizedString("infinite", "NumberFormatter")))
        return greatestFloat;
    if (string->isCaseInsensitiveEqualTo(ZKLocalizedString("minus infinite", "NumberFormatter")))
        return leastFloat;
    const std::string text = getPlainText(string);
    auto contains = [&](const char* part) { return text.find(part) != std::string::npos; };
    if (contains("inf"))
        return contains("minus") || contains("-") ? leastFloat : greatestFloat;
    // Stays 0 when no number can be read, so "abc" gives 0, or the nearest bound if the range
    // leaves 0 out. What follows the number is ignored.
    double value = 0;
    ZKScanner::createWithString(ZKString::createWithCString(splitText(text).number.c_str()))->scanDouble(&value);
    return static_cast<float>(clamp(value, range.minimum, range.maximum));
}

ZKObject* ZKNumberFormatter::getObjectValueForString(ZKString* string) {
    if (!string || string->getLength() == 0)
        return nullptr;
    ZKNumber* value = getValueForDefaultString(string);
    return value ? value : ZKNumber::createWithFloat(getFloatValueForString(string));
}

// -- Editing

ZKString* ZKNumberFormatter::getNormalizedString(ZKString* string) {
    // A text of its own counts even if it consists of dashes, which isBlank would rule out.
    // Without a value the answer is null and not the 0 that getFloatValueForString would give.
    const bool hasValue =
        getValueForDefaultString(string) || (!isBlank(getPlainText(string)) && isPartialStringValid(string));
    return hasValue ? getStringForFloatValue(getFloatValueForString(string)) : nullptr;
}

float ZKNumberFormatter::clampToRange(float value) {
    return static_cast<float>(clamp(value, getMinValue(), getMaxValue()));
}

ZKString* ZKNumberFormatter::getSteppedString(ZKString* string, int32_t steps) {
    // The range decides how fine a step is. With one decimal and a range from 0 to 10 the divisor
    // is 3, so 3 steps from "2.0" go from 20 to 21 and back to 2.1.
    float range = _maxValue - _minValue;
    float divisor = range < 100 ? 3 : range < 200 ? 2 : 1;
    int32_t decimals = std::clamp(_precision, 0, mostDecimals);
    float value = getFloatValueForString(string);
    for (int32_t i = 0; i < decimals; ++i)
        value *= 10;
    value += static_cast<float>(steps) / divisor;
    for (int32_t i = 0; i < decimals; ++i)
        value /= 10;
    return getStringForFloatValue(clampToRange(value));
}

// Also what the formatter itself shows in the place of a number, as "OFF".
bool ZKNumberFormatter::isPartialStringValid(ZKString* string, ZKDictionary** errorInfo) {
    const std::string text = getPlainText(string);
    if (isBlank(text) || isInfinite(text))
        return true;
    const TypedNumber typed = splitText(text);
    // Without a whole number, the text passes only if writing its value gives the same text again.
    // With "OFF" set for 0, "OFF" reads as 0 and is written as "OFF", while "abc" does not come
    // back.
    if (!typed.isWhole())
        return string->isCaseInsensitiveEqualTo(getStringForFloatValue(getFloatValueForString(string)));
    ZKString* unit = ZKString::createWithCString(typed.rest.c_str());
    // A per cent sign passes whatever the unit is, but "12 kg" needs the unit "kg".
    return typed.rest.empty() || typed.rest == "%" || (_unit && _unit->isCaseInsensitiveEqualTo(unit));
}

// -- Archiving. Keyed archives hold the stored fields.

void ZKNumberFormatter::initWithCoder(ZKCoder* coder) {
    // Reads in the order in which encodeWithCoder writes, so the two must be changed together.
    Inherited::initWithCoder(coder);
    _precision = coder->decodeInt();
    _minValue = coder->decodeFloat();
    _maxValue = coder->decodeFloat();
    _unit = coder->decodeObjectOfKind<ZKString>();
    _shouldRemoveTrailingZeros = coder->decodeBool();
    _precisionRelatesToAllDigits = coder->decodeBool();
    _positivePrefix = coder->decodeObjectOfKind<ZKString>();
    _negativePrefix = coder->decodeObjectOfKind<ZKString>();
    // Archives below version 2 end before the dictionary, so it must not be asked for. The field
    // then stays as it was.
    bool hasDefaultStringValues = coder->getVersionForClassname("ZKNumberFormatter"_zk) > 1;
    if (auto* values = hasDefaultStringValues ? coder->decodeObjectOfKind<ZKDictionary>() : nullptr)
        _defaultStringValues = values;
}

void ZKNumberFormatter::encodeWithCoder(ZKCoder* coder) {
    // Version 2 tells initWithCoder that the dictionary follows at the end.
    coder->setVersionForClassname("ZKNumberFormatter"_zk, 2);
    Inherited::encodeWithCoder(coder);
    coder->encodeInt(_precision);
    coder->encodeFloat(_minValue);
    coder->encodeFloat(_maxValue);
    coder->encodeObject(_unit);
    coder->encodeBool(_shouldRemoveTrailingZeros);
    coder->encodeBool(_precisionRelatesToAllDigits);
    coder->encodeObject(_positivePrefix);
    coder->encodeObject(_negativePrefix);
    coder->encodeObject(_defaultStringValues);
}
