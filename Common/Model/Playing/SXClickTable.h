#pragma once

#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <vector>

/// The beats of a time track, as it lists them for the click: all up to the end of the first bar of the last bar
/// position, with seven numbers before them.
///
///     start of the first bar position, its beat length and numerator
///     end of the list, number of beats
///     beat length and numerator of the last bar position
///     time and index in the bar of each beat
///
/// With these numbers beats go on before and after the list: their indices are below 0, or the count and more.
class SXClickTable {
public:
    /// What integers have added, so that they come out right when they are truncated.
    static constexpr double asInteger = 0.1;

    explicit SXClickTable(const std::vector<double>& table) noexcept : _table(table) {}
    /// Whether nothing is missing, and time goes on from beat to beat. All else may only be asked then.
    bool isWhole() const;

    int32_t getCount() const noexcept { return ZKTruncate(_table[4]); }
    double getStart() const noexcept { return _table[0]; }
    double getEnd() const noexcept { return _table[3]; }
    double getBeatLengthBeforeStart() const noexcept { return _table[1]; }
    double getBeatLengthAfterEnd() const noexcept { return _table[5]; }

    double getTime(int32_t index) const noexcept;
    /// 0 for the first beat of a bar.
    int32_t getBeatInBar(int32_t index) const noexcept;
    /// The last beat that is not after the time.
    int32_t findIndex(double time) const noexcept;

private:
    static constexpr size_t headLength = 7;
    static size_t getPlace(int32_t index) noexcept { return headLength + 2 * static_cast<size_t>(index); }

    const std::vector<double>& _table;
};
