#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// A moment, to the second, shown in local time. A new date is the current moment; dates do not change.
///
/// Formats consist of text and tokens:
///
///     %d %e %j %D      day of the month (01, 1), day of the year, days from now (+2)
///     %a %A %w         weekday: short title, title, number from Sunday = 0
///     %m %b %B         month: number, short title, title
///     %y %Y            year: two digits, four digits
///     %H %I %p %M %S   hour, hour up to 12, AM or PM, minute, second
///     %%               a "%"
class ZKDate : public ZKObject {
    ZK_OBJECT(ZKDate, ZKObject)
public:
    ZKDate();

    static ZKDate* createWithTimeIntervalSince1970(double seconds);
    static ZKDate* createWithTimeIntervalSinceNow(double seconds);
    /// Local time. Fields out of range are carried over: the 32nd of January is the 1st of February.
    static ZKDate* createWithYearMonthDayHourMinuteSecond(int32_t year, int32_t month, int32_t day, int32_t hour,
                                                          int32_t minute, int32_t second);
    /// Null for a text that does not have the format, or names no real date. Without a date in the format the day is
    /// the 1st of January 1970; without a time it is midnight.
    static ZKDate* createWithStringAndFormat(ZKString* dateString, ZKString* formatString);

    ZKDate* addTimeInterval(double seconds);
    double getTimeIntervalSince1970() const;
    double getTimeIntervalSinceDate(ZKDate* date) const;
    double getTimeIntervalSinceNow() const;

    int32_t getYear() const;
    int32_t getMonth() const;
    int32_t getDay() const;
    int32_t getHour() const;
    int32_t getMinute() const;
    int32_t getSecond() const;
    ZKString* getWeekdayTitle() const;
    ZKString* getAbbreviatedWeekdayTitle() const;
    ZKString* getMonthTitle() const;
    ZKString* getAbbreviatedMonthTitle() const;
    ZKString* getStringWithFormat(ZKString* format);

    ZKString* getObjectDescription() override;
    bool isEqual(ZKObject* object) override;
    uint32_t getHash() override;
    int32_t compare(ZKObject* object) override;
    bool hasInstanceVariables() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void decodeAttributesWithCoder(ZKCoder* coder) override;
    void encodeAttributesWithCoder(ZKCoder* coder) override;

private:
    int64_t _secondsSince1970;
};
