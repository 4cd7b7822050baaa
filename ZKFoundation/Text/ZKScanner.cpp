/*
 * Moves a location through a string and reads texts and numbers from it. A scan looks at getRest,
 * works out how many characters it wants and usually ends in take, which hands out the text and
 * moves on. Scans for texts skip nothing and leave the location alone when they fail. Scans for
 * numbers first pass over the characters to be skipped, so they remember the start and return to
 * it with goBackTo.
 */
#include "ZKFoundation/Text/ZKScanner.h"

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKStringForms.h"

#include <algorithm>
#include <cmath>
#include <limits>

ZK_DESCRIBE(ZKScanner);

namespace {

// A null set holds nothing, so setting one turns the skipping off.
bool contains(ZKString* characters, char16_t character) {
    return characters && characters->getUniCharsView().find(character) != std::u16string_view::npos;
}

// Reads as many digits as there are. `count` says how many, `value` leaves out those that no longer fit.
struct Digits {
    Digits(std::u16string_view text, uint32_t base) {
        for (; count < text.size() && ZKGetDigitValue(text[count]) < base; ++count) {
            // Computed in 64 bits, so that a number too large for 32 is noticed and does not wrap.
            // Counting goes on after that, because the scan must take the whole number.
            uint64_t next = uint64_t(value) * base + ZKGetDigitValue(text[count]);
            isComplete = isComplete && next <= std::numeric_limits<uint32_t>::max();
            if (isComplete)
                value = static_cast<uint32_t>(next);
        }
    }

    uint32_t value = 0;
    size_t count = 0;
    bool isComplete = true;
};

// Reads digits and at most one point between them.
struct Decimal {
    explicit Decimal(std::u16string_view text) {
        // More digits than a double can tell apart. Those behind them count only for the exponent.
        constexpr uint64_t limit = 1'000'000'000'000'000'000;
        bool hasPoint = false;
        for (; length < text.size(); ++length) {
            uint32_t digit = ZKGetDigitValue(text[length]);
            if (text[length] == u'.' && !hasPoint) {
                hasPoint = true;
            } else if (digit < 10) {
                hasDigits = true;
                bool fits = mantissa < limit;
                if (fits)
                    mantissa = mantissa * 10 + digit;
                // A digit behind the point lowers the exponent and a dropped digit raises it, so
                // one that is both leaves it alone. "12.34" gives the mantissa 1234 and the
                // exponent -2.
                exponent += int32_t(!fits) - int32_t(hasPoint);
            } else {
                break;
            }
        }
    }

    uint64_t mantissa = 0;
    int64_t exponent = 0;
    size_t length = 0;
    bool hasDigits = false;
};

double scaleByPowerOfTen(double mantissa, int64_t exponent) {
    // A tenth has no exact double, but ten has.
    double power = std::pow(10.0, static_cast<double>(std::abs(exponent)));
    return exponent < 0 ? mantissa / power : mantissa * power;
}

} // namespace

ZKScanner* ZKScanner::createWithString(ZKString* string) {
    ZKRef<ZKScanner> scanner = ZKNew<ZKScanner>();
    scanner->setString(string);
    return scanner.autorelease();
}

void ZKScanner::initObject() {
    Inherited::initObject();
    _charactersToBeSkipped = ZKString::getWhitespaceCharacters();
}

// -- Text and location

void ZKScanner::setString(ZKString* string) {
    _string = string;
    _scanLocation = 0;
}

ZKString* ZKScanner::getString() { return _string; }

// Not checked here: getRest treats a location behind the end as the end.
void ZKScanner::setScanLocation(uint32_t location) { _scanLocation = location; }

uint32_t ZKScanner::getScanLocation() { return _scanLocation; }

// Blanks count as text, so behind the number in "5 " the scanner is not at its end.
bool ZKScanner::isAtEnd() { return getRest().empty(); }

int32_t ZKScanner::getStringLength() {
    ZKAssertNamed(_string, "this != 0");
    return _string->getLength();
}

void ZKScanner::setCharactersToBeSkipped(ZKString* characters) { _charactersToBeSkipped = characters; }

ZKString* ZKScanner::getCharactersToBeSkipped() { return _charactersToBeSkipped; }

void ZKScanner::skipCharacters() {
    // The view is taken once before the loop, so moving the location does not disturb it.
    for (char16_t character : getRest()) {
        if (!contains(_charactersToBeSkipped, character))
            return;
        ++_scanLocation;
    }
}

std::u16string_view ZKScanner::getRest() {
    auto length = static_cast<uint32_t>(getStringLength());
    return _string->getUniCharsView().substr(std::min(_scanLocation, length));
}

// Ends a scan that took this many characters.
bool ZKScanner::take(size_t count, ZKString** scannedString) {
    // The text must be made before the location moves, as getRest starts there. The callers see to
    // it that the count fits the rest.
    if (scannedString)
        *scannedString = ZKString::createWithCharacters(getRest().data(), static_cast<int32_t>(count));
    _scanLocation += static_cast<uint32_t>(count);
    return true;
}

// Ends a scan that failed.
bool ZKScanner::goBackTo(uint32_t location) {
    _scanLocation = location;
    return false;
}

// -- Texts

bool ZKScanner::scanUpToString(ZKString* string, ZKString** scannedString) {
    std::u16string_view rest = getRest();
    if (!string || string->getLength() == 0 || string->getUniCharsView().size() >= rest.size())
        return false;
    // Stops in front of the string: "=" in "key=value" yields "key" and leaves "=value" to be
    // read.
    size_t position = rest.find(string->getUniCharsView());
    return position != std::u16string_view::npos && take(position, scannedString);
}

bool ZKScanner::scanUpToStrings(ZKList* strings, ZKString** scannedString) {
    return scanUpToStringsReturningString(strings, scannedString, nullptr);
}

bool ZKScanner::scanUpToStringsReturningString(ZKList* strings, ZKString** scannedString, ZKString** foundString) {
    std::u16string_view rest = getRest();
    ZKString* firstString = nullptr;
    size_t firstPosition = rest.size();
    for (ZKString* string : ZKEach<ZKString>(strings)) {
        size_t position = rest.find(string->getUniCharsView());
        // The earliest match wins, and of two at the same place the first in the list. A string
        // that is not found has npos as its position, which is never smaller.
        if (position < firstPosition) {
            firstPosition = position;
            firstString = string;
        }
    }
    if (!firstString)
        return false;
    if (foundString)
        *foundString = ZKString::createWithString(firstString);
    return take(firstPosition, scannedString);
}

bool ZKScanner::scanUpToCharactersInString(ZKString* characters, ZKString** scannedString) {
    std::u16string_view rest = getRest();
    // Without a match the scan takes all of the rest, unlike scanUpToString, which then fails.
    auto end = std::ranges::find_if(rest, [&](char16_t character) { return contains(characters, character); });
    return !rest.empty() && take(static_cast<size_t>(end - rest.begin()), scannedString);
}

bool ZKScanner::scanCharacterCount(int32_t count, ZKString** scannedString) {
    std::u16string_view rest = getRest();
    // All or nothing: a count beyond the rest fails. A negative one is refused before the cast
    // would make it huge.
    return !rest.empty() && count >= 0 && static_cast<size_t>(count) <= rest.size() &&
           take(static_cast<size_t>(count), scannedString);
}

bool ZKScanner::scanUpToEnd(ZKString** scannedString) { return !isAtEnd() && take(getRest().size(), scannedString); }

bool ZKScanner::scanCharactersInString(ZKString* characters, ZKString** scannedString) {
    std::u16string_view rest = getRest();
    auto end = std::ranges::find_if(rest, [&](char16_t character) { return !contains(characters, character); });
    // At least one character must match, or the scan fails.
    return end != rest.begin() && take(static_cast<size_t>(end - rest.begin()), scannedString);
}

bool ZKScanner::scanString(ZKString* string, ZKString** scannedString) {
    return string && string->getLength() > 0 && getRest().starts_with(string->getUniCharsView()) &&
           take(string->getUniCharsView().size(), scannedString);
}

// -- Numbers

// Answers whether a minus was taken.
bool ZKScanner::takeSign() {
    std::u16string_view rest = getRest();
    bool isNegative = rest.starts_with(u'-');
    if (isNegative || rest.starts_with(u'+'))
        ++_scanLocation;
    return isNegative;
}

bool ZKScanner::scanInt(int32_t* value) {
    uint32_t start = _scanLocation;
    skipCharacters();
    bool isNegative = takeSign();
    Digits digits(getRest(), 10);
    if (!digits.count)
        return goBackTo(start);

    // Negative numbers reach one further, to -2147483648. A number that is too large is held at
    // the limit and still taken in full.
    int64_t limit = int64_t(std::numeric_limits<int32_t>::max()) + int64_t(isNegative);
    int64_t magnitude = digits.isComplete ? std::min<int64_t>(digits.value, limit) : limit;
    if (value)
        *value = static_cast<int32_t>(isNegative ? -magnitude : magnitude);
    return take(digits.count, nullptr);
}

bool ZKScanner::scanHexInt(uint32_t* value, int32_t maximumDigitCount) {
    return scanDigits(16, maximumDigitCount, value);
}

bool ZKScanner::scanOctalInt(uint32_t* value, int32_t maximumDigitCount) {
    return scanDigits(8, maximumDigitCount, value);
}

bool ZKScanner::scanDigits(uint32_t base, int32_t maximumDigitCount, uint32_t* value) {
    uint32_t start = _scanLocation;
    skipCharacters();
    // Digits beyond the maximum are not seen: "FF80" with 2 gives 255 and leaves "80". A negative
    // maximum counts as 0, and the scan fails.
    Digits digits(getRest().substr(0, static_cast<size_t>(std::max(maximumDigitCount, 0))), base);
    if (!digits.count)
        return goBackTo(start);
    if (value)
        *value = digits.value;
    return take(digits.count, nullptr);
}

bool ZKScanner::scanDouble(double* value) {
    uint32_t start = _scanLocation;
    skipCharacters();
    bool isNegative = takeSign();
    Decimal decimal(getRest());
    // Has to happen before takeExponent, which reads at the location.
    _scanLocation += static_cast<uint32_t>(decimal.length);
    int32_t exponent = 0;
    if (!decimal.hasDigits || !takeExponent(&exponent))
        return goBackTo(start);

    auto magnitude = static_cast<double>(decimal.mantissa);
    // Zero is not scaled, since 0 times an infinite power, as in "0e999", is not a number.
    // "-1.5e3" has the mantissa 15 and the exponents -1 and 3, so 15 times 100 gives -1500.
    if (magnitude != 0)
        magnitude = scaleByPowerOfTen(magnitude, decimal.exponent + exponent);
    if (value)
        *value = isNegative ? -magnitude : magnitude;
    return true;
}

// Fails for an "e" without a number behind it.
bool ZKScanner::takeExponent(int32_t* exponent) {
    std::u16string_view rest = getRest();
    // A missing exponent is a success and leaves the caller's value as it was.
    if (!rest.starts_with(u'e') && !rest.starts_with(u'E'))
        return true;
    ++_scanLocation;
    // Takes the sign of the exponent too, and holds a huge one at the 32-bit limit.
    return scanInt(exponent);
}

bool ZKScanner::scanDoubleValue(double* value) { return scanDouble(value); }
