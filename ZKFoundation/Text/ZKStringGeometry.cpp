// Rectangles, points, sizes and ranges as numbers with commas between them.

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Text/ZKString.h"

#include <array>

ZKString* ZKStringFromRect(ZKRect rect) {
    ZKRef<ZKString> string = ZKNew<ZKString>();
    // "%f" writes six decimals, so finer fractions are rounded away and do not come back when the
    // text is read.
    string->appendFormat("%f,%f,%f,%f", rect.x, rect.y, rect.width, rect.height);
    return string.autorelease();
}

ZKString* ZKStringFromPoint(ZKPoint point) { return ZKString::createWithFormat("%f,%f", point.x, point.y); }

// An overload for sizes under the same name; the type of the argument selects it.
ZKString* ZKStringFromPoint(ZKSize size) { return ZKString::createWithFormat("%f,%f", size.width, size.height); }

ZKString* ZKStringFromRange(ZKRange range) { return ZKString::createWithFormat("%i,%i", range.location, range.length); }

namespace {

// Zeros unless the text has exactly so many parts.
template <size_t count, class Number>
std::array<Number, count> readNumbers(ZKString* string, Number (ZKString::*getNumber)()) {
    // The braces set all numbers to zero, which is the answer for a null string and for a wrong
    // number of parts: "1,2,3" read as a point gives 0 and 0, not 1 and 2.
    std::array<Number, count> numbers{};
    ZKList* parts = string ? string->getComponentsSeparatedByString(","_zk) : nullptr;
    if (!parts || parts->getCount() != int32_t{count})
        return numbers;
    for (size_t i = 0; i < count; ++i)
        numbers[i] = (parts->getObjectAtIndex<ZKString>(static_cast<int32_t>(i))->*getNumber)();
    return numbers;
}

} // namespace

ZKRect ZKRectFromString(ZKString* string) {
    // The order of the parts must match the order in which ZKStringFromRect writes them.
    const auto [x, y, width, height] = readNumbers<4>(string, &ZKString::getFloatValue);
    return {x, y, width, height};
}

ZKPoint ZKPointFromString(ZKString* string) {
    const auto [x, y] = readNumbers<2>(string, &ZKString::getFloatValue);
    return {x, y};
}

ZKSize ZKSizeFromString(ZKString* string) {
    const auto [width, height] = readNumbers<2>(string, &ZKString::getFloatValue);
    return {width, height};
}

ZKRange ZKRangeFromString(ZKString* string) {
    const auto [location, length] = readNumbers<2>(string, &ZKString::getIntValue);
    return {location, length};
}
