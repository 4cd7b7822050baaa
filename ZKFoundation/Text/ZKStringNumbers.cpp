#include "ZKFoundation/Text/ZKNumberFormatter.h"
#include "ZKFoundation/Text/ZKScanner.h"
#include "ZKFoundation/Text/ZKString.h"

namespace {

std::atomic<ZKNumberFormatter*> sharedNumberFormatter{nullptr};

} // namespace

ZKNumberFormatter* ZKString::getSharedNumberFormatter() {
    if (ZKNumberFormatter* formatter = sharedNumberFormatter.load(std::memory_order_acquire))
        return formatter;
    ZKRef<ZKNumberFormatter> formatter = ZKNew<ZKNumberFormatter>();
    ZKNumberFormatter* present = nullptr;
    if (sharedNumberFormatter.compare_exchange_strong(present, formatter, std::memory_order_acq_rel))
        return formatter.detach();
    return present;
}

// Once somebody has asked for the shared formatter, it reads the numbers, since it knows how users write them.

int32_t ZKString::getIntValue() {
    int32_t value = 0;
    ZKRef<ZKScanner> scanner = ZKNew<ZKScanner>();
    scanner->setString(this);
    const bool isNumber = scanner->scanInt(&value);
    // The formatter reads floats, which do not hold all digits of a large integer.
    const bool isPlainInteger = isNumber && scanner->isAtEnd();
    ZKNumberFormatter* formatter = sharedNumberFormatter.load(std::memory_order_acquire);
    if (formatter && !isPlainInteger)
        return formatter->getIntValueForString(this);
    return isNumber ? value : 0;
}

float ZKString::getFloatValue() {
    if (ZKNumberFormatter* formatter = sharedNumberFormatter.load(std::memory_order_acquire))
        return formatter->getFloatValueForString(this);
    double value = 0;
    ZKRef<ZKScanner> scanner = ZKNew<ZKScanner>();
    scanner->setString(this);
    return scanner->scanDouble(&value) ? static_cast<float>(value) : 0;
}
