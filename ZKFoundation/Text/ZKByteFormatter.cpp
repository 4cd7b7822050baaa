/*
 * Writes a count of bytes with a unit, for plain integers and number objects alike. A unit is kept
 * until 2000 of it are reached, not 1024, so that small amounts stay exact.
 */
#include "ZKFoundation/Text/ZKByteFormatter.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

ZK_DESCRIBE(ZKByteFormatter);

namespace {

constexpr int64_t kilobyte = 1024;
constexpr int64_t megabyte = 1024 * kilobyte;

// Shows fewer decimals the greater the amount.
ZKString* formatBytes(int64_t bytes) {
    // 1999 gives "1999 Byte" and 2000 gives "1.95 KByte". Negative amounts end here too, whatever
    // their size.
    if (bytes < 2000)
        return ZKString::createWithFormat("%lld Byte", bytes);
    auto amount = static_cast<double>(bytes);
    if (bytes < 10 * kilobyte)
        return ZKString::createWithFormat("%0.2f KByte", amount / kilobyte);
    if (bytes < 100 * kilobyte)
        return ZKString::createWithFormat("%0.1f KByte", amount / kilobyte);
    // The integer division cuts the rest off: 2047999 bytes give "1999 KByte", and one byte more
    // gives "1.95 MByte".
    if (bytes < 2000 * kilobyte)
        return ZKString::createWithFormat("%lld KByte", bytes / kilobyte);
    if (bytes < 10 * megabyte)
        return ZKString::createWithFormat("%0.2f MByte", amount / megabyte);
    if (bytes < 100 * megabyte)
        return ZKString::createWithFormat("%0.1f MByte", amount / megabyte);
    return ZKString::createWithFormat("%lld MByte", bytes / megabyte);
}

} // namespace

ZKString* ZKByteFormatter::getStringForIntValue(int32_t value) { return formatBytes(value); }

int32_t ZKByteFormatter::getIntValueForString(ZKString* string) { return 0; }

ZKString* ZKByteFormatter::getStringForObjectValue(ZKObject* value) {
    auto* number = ZKCast<ZKNumber>(value);
    // An object that is no ZKNumber gives null, not an empty text.
    return number ? formatBytes(number->getInt64Value()) : nullptr;
}
