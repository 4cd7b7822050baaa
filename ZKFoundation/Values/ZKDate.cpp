/*
 * Keeps a moment as a whole number of seconds since 1970 and works out everything else on request.
 * The factories set that number on a new object, and arithmetic returns another date instead of
 * changing the receiver. Calendar fields and titles go through the platform's local time at the
 * time of the call, so nothing is cached. Equality, hash and order use the stored seconds
 * directly. Archives hold the moment either as text under a key or as a double in sequence, and
 * each reader must match its writer.
 */
#include "ZKFoundation/Values/ZKDate.h"

#include "Platform/Clock.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"

#include <array>
#include <cmath>

ZK_DESCRIBE(ZKDate);

namespace {

// How archives hold a date as text.
constexpr char archiveFormat[] = "%d.%m.%Y %H:%M:%S";

// When the platform cannot convert the seconds, all fields are 0. Month 0 is no real month, so the
// month titles then come out empty.
platform::LocalTime toLocalTime(int64_t secondsSince1970) {
    constexpr platform::LocalTime unknown{0, 0, 0, 0, 0, 0, 0};
    return platform::toLocalTime(secondsSince1970).value_or(unknown);
}

template <size_t count>
ZKString* getTitle(const char* localeKey, const std::array<const char*, count>& englishTitles, int index) {
    if (index < 0 || index >= static_cast<int>(count))
        return ZKString::getEmptyString();
    ZKLocale* locale = ZKLocale::getCurrentLocale();
    // Falls back to the English title when there is no current locale, when the locale has no list
    // under the key, or when its list is too short for the index.
    auto* titles =
        locale ? ZKCast<ZKList>(locale->getObjectForKey(ZKString::createStaticWithConstCString(localeKey))) : nullptr;
    auto* title = titles && index < titles->getCount() ? titles->getObjectAtIndex<ZKString>(index) : nullptr;
    return title ? title : ZKString::createStaticWithConstCString(englishTitles[static_cast<size_t>(index)]);
}

} // namespace

ZKDate::ZKDate() : _secondsSince1970(platform::currentTime()) {}

// -- New dates

ZKDate* ZKDate::createWithTimeIntervalSince1970(double seconds) {
    ZKRef<ZKDate> date = ZKNew<ZKDate>();
    // Overwrites the current time set by the constructor. A fraction of a second is dropped: 12.9
    // is stored as 12.
    date->_secondsSince1970 = ZKTruncate<int64_t>(seconds);
    return date.autorelease();
}

ZKDate* ZKDate::createWithTimeIntervalSinceNow(double seconds) {
    // The temporary date stands for the current moment; addTimeInterval leaves it alone and
    // returns a second object.
    return ZKNew<ZKDate>().autorelease()->addTimeInterval(seconds);
}

ZKDate* ZKDate::createWithYearMonthDayHourMinuteSecond(int32_t year, int32_t month, int32_t day, int32_t hour,
                                                       int32_t minute, int32_t second) {
    ZKRef<ZKDate> date = ZKNew<ZKDate>();
    // Second 0 of 1970 stands in when the platform finds no moment for these fields.
    date->_secondsSince1970 = platform::fromLocalTime({year, month, day, hour, minute, second}).value_or(0);
    return date.autorelease();
}

ZKDate* ZKDate::addTimeInterval(double seconds) {
    // The interval is cut before the addition, so that parts of a second count for nothing in both
    // directions. Adding -0.5 to second 10 keeps 10; cutting the sum 9.5 instead would give 9.
    return createWithTimeIntervalSince1970(getTimeIntervalSince1970() + std::trunc(seconds));
}

// -- Intervals and fields

double ZKDate::getTimeIntervalSince1970() const { return static_cast<double>(_secondsSince1970); }

// Positive when this date is the later one: second 100 against second 40 gives 60.
double ZKDate::getTimeIntervalSinceDate(ZKDate* date) const {
    ZKAssert(date);
    return getTimeIntervalSince1970() - date->getTimeIntervalSince1970();
}

double ZKDate::getTimeIntervalSinceNow() const {
    // Reads the clock anew at each call, so the result shrinks as time passes and is negative for
    // a past date.
    return getTimeIntervalSince1970() - static_cast<double>(platform::currentTime());
}

int32_t ZKDate::getYear() const { return toLocalTime(_secondsSince1970).year; }

int32_t ZKDate::getMonth() const { return toLocalTime(_secondsSince1970).month; }

int32_t ZKDate::getDay() const { return toLocalTime(_secondsSince1970).day; }

int32_t ZKDate::getHour() const { return toLocalTime(_secondsSince1970).hour; }

int32_t ZKDate::getMinute() const { return toLocalTime(_secondsSince1970).minute; }

int32_t ZKDate::getSecond() const { return toLocalTime(_secondsSince1970).second; }

ZKString* ZKDate::getWeekdayTitle() const {
    constexpr std::array titles{"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};
    return getTitle("WeekdayTitles", titles, toLocalTime(_secondsSince1970).weekday);
}

ZKString* ZKDate::getAbbreviatedWeekdayTitle() const {
    constexpr std::array titles{"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
    return getTitle("AbbreviatedWeekdayTitles", titles, toLocalTime(_secondsSince1970).weekday);
}

ZKString* ZKDate::getMonthTitle() const {
    constexpr std::array titles{"January", "February", "March",     "April",   "May",      "June",
                                "July",    "August",   "September", "October", "November", "December"};
    // Months count from 1 and the titles from 0: March is month 3 and index 2.
    return getTitle("MonthTitles", titles, getMonth() - 1);
}

ZKString* ZKDate::getAbbreviatedMonthTitle() const {
    constexpr std::array titles{"Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
    return getTitle("AbbreviatedMonthTitles", titles, getMonth() - 1);
}

// -- Object

ZKString* ZKDate::getObjectDescription() { return getStringWithFormat("%m-%d-%Y %H:%M"_zk); }

bool ZKDate::isEqual(ZKObject* object) {
    auto* date = ZKCast<ZKDate>(object);
    return date && date->_secondsSince1970 == _secondsSince1970;
}

// Keeps the low 32 bits. Equal dates therefore share a hash, as isEqual requires, but dates 2^32
// seconds apart share one too.
uint32_t ZKDate::getHash() { return static_cast<uint32_t>(_secondsSince1970); }

int32_t ZKDate::compare(ZKObject* object) {
    auto* date = ZKCast<ZKDate>(object);
    if (!date)
        ZKRaiseExceptionWithName("ZKInvalidArgumentException");
    // Gives 1, 0 or -1 from two comparisons, because a difference of 64-bit seconds might not fit
    // the 32-bit result.
    return int32_t(_secondsSince1970 > date->_secondsSince1970) - int32_t(_secondsSince1970 < date->_secondsSince1970);
}

// -- Archiving: as text by key, as seconds in sequence

bool ZKDate::hasInstanceVariables() { return true; }

void ZKDate::encodeAttributesWithCoder(ZKCoder* coder) {
    Inherited::encodeAttributesWithCoder(coder);
    coder->encodeObjectForKey(getStringWithFormat(ZKString::createStaticWithConstCString(archiveFormat)),
                              "dateAsString"_zk);
}

void ZKDate::decodeAttributesWithCoder(ZKCoder* coder) {
    Inherited::decodeAttributesWithCoder(coder);
    auto* string = coder->decodeObjectOfKindForKey<ZKString>("dateAsString"_zk);
    ZKDate* date =
        string ? createWithStringAndFormat(string, ZKString::createStaticWithConstCString(archiveFormat)) : nullptr;
    // Without a readable text the date keeps the value it had before decoding.
    if (date)
        _secondsSince1970 = date->_secondsSince1970;
}

void ZKDate::encodeWithCoder(ZKCoder* coder) {
    // The version tells initWithCoder that a double follows the inherited part; the two methods
    // must keep the same order.
    coder->setVersionForClassname("ZKDate"_zk, 1);
    Inherited::encodeWithCoder(coder);
    coder->encodeDouble(getTimeIntervalSince1970());
}

void ZKDate::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    // Archives of version 0 hold nothing of a date.
    if (coder->getVersionForClassname("ZKDate"_zk) > 0)
        _secondsSince1970 = ZKTruncate<int64_t>(coder->decodeDouble());
}
