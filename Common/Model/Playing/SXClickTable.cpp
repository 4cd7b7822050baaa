/*
 * Finds beats by index or by time, reading them from the list and counting on with the beat
 * lengths at either end outside it. isWhole must have been true before, since the rest divides by
 * these numbers and reads places without a check.
 */
#include "Common/Model/Playing/SXClickTable.h"

#include <algorithm>
#include <cmath>

bool SXClickTable::isWhole() const {
    if (_table.size() < headLength || !std::ranges::all_of(_table, [](double number) { return std::isfinite(number); }))
        return false;
    // The numerators serve as divisors of a remainder, so 0 may not pass. Three beats need 7 + 2 *
    // 3 = 13 numbers.
    return getBeatLengthBeforeStart() > 0 && _table[2] >= 1 && getBeatLengthAfterEnd() > 0 && _table[6] >= 1 &&
           _table[4] >= 0 && headLength + 2 * std::floor(_table[4]) <= static_cast<double>(_table.size());
}

double SXClickTable::getTime(int32_t index) const noexcept {
    if (index < 0)
        return getStart() + index * getBeatLengthBeforeStart();
    if (index >= getCount())
        return getEnd() + (index - getCount()) * getBeatLengthAfterEnd();
    return _table[getPlace(index)];
}

int32_t SXClickTable::getBeatInBar(int32_t index) const noexcept {
    if (index < 0)
        return static_cast<int32_t>(-int64_t{index} % ZKTruncate(_table[2]));
    if (index >= getCount())
        return (index - getCount()) % ZKTruncate(_table[6]);
    return ZKTruncate(_table[getPlace(index) + 1]);
}

int32_t SXClickTable::findIndex(double time) const noexcept {
    if (time < getStart())
        return ZKTruncate(std::floor((time - getStart()) / getBeatLengthBeforeStart()));
    if (time >= getEnd())
        return ZKSaturate<int32_t>(int64_t{getCount()} + ZKTruncate((time - getEnd()) / getBeatLengthAfterEnd()));
    int32_t first = 0;
    for (int32_t count = getCount(); count > 1;) {
        // The answer stays among the count beats from first on: five of them shrink to 3, 2 and 1.
        const int32_t half = count / 2;
        first += getTime(first + half) <= time ? half : 0;
        count -= half;
    }
    return first;
}
