/*
 * Checks dates in local time: their parts, arithmetic, formatting, parsing and archiving. The
 * fixture fixes the time zone before each test, so the expected hours do not depend on the
 * machine. Most tests start from one Monday in March 2007, and parsed turns a text into a date and
 * writes it out again in one full format. The time zone and the current locale belong to the whole
 * process.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Text/Texts.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>

namespace {

class ZKDateTest : public testing::Test {
protected:
    // Local time is one hour ahead of UTC, and two from the last Sunday in March to the last
    // Sunday in October.
    void SetUp() override { setTimeZone("CET-1CEST,M3.5.0,M10.5.0/3"); }
    void TearDown() override { setTimeZone(""); }

    static void setTimeZone(const char* name) {
        setenv("TZ", name, 1);
        // A changed TZ only reliably reaches the C library's local time functions after tzset.
        tzset();
    }
    // Each call makes a new object, so comparing two results tests their value and not their
    // identity.
    static ZKDate* march() { return ZKDate::createWithYearMonthDayHourMinuteSecond(2007, 3, 5, 14, 7, 9); }
    static std::string formatted(ZKDate* date, const char* format) {
        return textOf(date->getStringWithFormat(stringOf(format)));
    }
    // The date that a text tells, in full, or nothing.
    static std::string parsed(const char* text, const char* format) {
        ZKDate* date = ZKDate::createWithStringAndFormat(stringOf(text), stringOf(format));
        return date ? formatted(date, "%Y-%m-%d %H:%M:%S") : "";
    }
};

TEST_F(ZKDateTest, KnowsLocalTime) {
    ZKPoolScope pool;
    EXPECT_EQ(march()->getTimeIntervalSince1970(), 1173100029);
    // This is 14:07:09 UTC, shown as 16:07:09 because of summer time. The fraction of a second is
    // dropped.
    ZKDate* summer = ZKDate::createWithTimeIntervalSince1970(1183644429.9);
    EXPECT_EQ(formatted(summer, "%d.%m.%Y %H:%M:%S"), "05.07.2007 16:07:09");
    // Parts outside their range carry over: January 32 is February 1, hour 25 makes it 01:00 on
    // February 2, and second -1 goes back to 00:59:59.
    EXPECT_EQ(formatted(ZKDate::createWithYearMonthDayHourMinuteSecond(2007, 1, 32, 25, 0, -1), "%d.%m.%Y %H:%M:%S"),
              "02.02.2007 00:59:59");
    EXPECT_EQ(textOf(march()->getObjectDescription()), "03-05-2007 14:07");

    // The year of such a time is too large for the int in the C library's tm, so the parts answer
    // 0 and the month title is empty.
    ZKDate* unknown = ZKDate::createWithTimeIntervalSince1970(9e18);
    EXPECT_EQ(unknown->getYear() + unknown->getMonth() + unknown->getDay() + unknown->getHour(), 0);
    EXPECT_EQ(textOf(unknown->getMonthTitle()), "");
}

TEST_F(ZKDateTest, ComparesAndAdds) {
    ZKPoolScope pool;
    // Only whole seconds count, so adding 60.9 moves the date by 60.
    ZKDate* later = march()->addTimeInterval(60.9);
    EXPECT_EQ(later->getTimeIntervalSinceDate(march()), 60);
    EXPECT_EQ(later->compare(march()), 1);
    EXPECT_EQ(march()->compare(later), -1);
    EXPECT_TRUE(march()->isEqual(march()));
    EXPECT_EQ(march()->getHash(), march()->getHash());
    EXPECT_FALSE(march()->isEqual(later));
    EXPECT_THROW(march()->compare("2007"_zk), ZKException*);
    // The tolerance of two seconds covers the time that passes between the two readings of the
    // clock.
    EXPECT_NEAR(ZKDate::createWithTimeIntervalSinceNow(-100)->getTimeIntervalSinceNow(), -100, 2);
}

TEST_F(ZKDateTest, FormatsEveryToken) {
    ZKPoolScope pool;
    // The day of the year has three digits: 31 + 28 + 5 gives 064. Of %d and %e only the first
    // pads with a zero.
    EXPECT_EQ(formatted(march(), "%a %A %w|%d %e %j|%m %b %B|%y %Y|%H %I %p|%M %S|100%%x"),
              "Mon Monday 1|05 5 064|03 Mar March|07 2007|14 02 PM|07 09|100%x");
    EXPECT_EQ(formatted(ZKDate::createWithYearMonthDayHourMinuteSecond(2008, 12, 31, 12, 30, 0), "%j %I %p"),
              "366 12 AM");
    // %D counts whole days from now, cut towards zero: 73 hours are 3 days and -49 hours are -2.
    // The extra hour keeps the few moments until formatting from turning 3 into 2.
    for (auto [hours, expected] : {std::pair{1, "+0"}, {73, "+3"}, {-49, "-2"}})
        EXPECT_EQ(formatted(ZKDate::createWithTimeIntervalSinceNow(hours * 3600.0), "%D"), expected);
    // An unknown token is left out of the result and reported on standard output, so the capture
    // has to begin before formatting. A lone % at the end stays.
    testing::internal::CaptureStdout();
    EXPECT_EQ(formatted(march(), "a%Qb%"), "ab%");
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "%Q\n");
}

TEST_F(ZKDateTest, TakesTitlesFromTheLocale) {
    ZKPoolScope pool;
    // The list is indexed by weekday with Sunday as 0, so Monday finds "Mo". Tuesday would need a
    // third entry, and %A a list of full titles; both fall back to English.
    ZKList* titles = ZKList::createWithObjects("So"_zk, "Mo"_zk);
    ZKRef<ZKLocale> german = ZKNew<ZKLocale>();
    german->initWithNameAndDictionary("Test"_zk,
                                      ZKDictionary::createWithObjectsAndKeys(titles, "AbbreviatedWeekdayTitles"_zk));
    ZKLocale* before = ZKLocale::getCurrentLocale();
    ZKLocale::setCurrentLocale(german);
    EXPECT_EQ(formatted(march(), "%a %A"), "Mo Monday");
    EXPECT_EQ(formatted(march()->addTimeInterval(86400), "%a"), "Tue") << "the locale has no third title";
    // The current locale is shared, so later tests would see the German titles if the old one were
    // not put back.
    ZKLocale::setCurrentLocale(before);
}

TEST_F(ZKDateTest, ReadsWhatHasTheFormat) {
    ZKPoolScope pool;
    const char* full = "%d.%m.%Y %H:%M:%S";
    // The whole text must match: missing seconds or a trailing " h" refuse it, as do days that the
    // calendar lacks. A weekday has to agree with the date, and PM is case-sensitive. Parts that
    // the format does not name come from 1970-01-01 00:00:00. Two-digit years up to 20 fall into
    // the 2000s here, while 21 becomes 1921. Without separators %d and %m take two digits each, so
    // "05032007" can be split.
    for (auto [text, format, expected] : {
             std::tuple{"05.03.2007 14:07:09", full, "2007-03-05 14:07:09"},
             {"5.3.2007 0:07:09", full, "2007-03-05 00:07:09"},
             {"31.02.2007 10:00:00", full, ""},
             {"05.13.2007 10:00:00", full, ""},
             {"05.03.2007 10:00", full, ""},
             {"05.03.2007 10:00:00 h", full, ""},
             {"ab.03.2007 10:00:00", full, ""},
             {"", full, ""},
             {"05032007", "%d%m%Y", "2007-03-05 00:00:00"},
             {"14:07", "%H:%M", "1970-01-01 14:07:00"},
             {"5.3.07", "%d.%m.%y", "2007-03-05 00:00:00"},
             {"5.3.20", "%d.%m.%y", "2020-03-05 00:00:00"},
             {"5.3.21", "%d.%m.%y", "1921-03-05 00:00:00"},
             {"Monday, 5 March 2007 (03)", "%A, %d %B %Y (%m)", "2007-03-05 00:00:00"},
             {"Sunday, 5 March 2007 (03)", "%A, %d %B %Y (%m)", ""},
             {"on 05.03.2007 at 01:30 pM", "on %d.%m.%Y at %I:%M %p", ""},
             {"on 05.03.2007 at 01:30 PM", "on %d.%m.%Y at %I:%M %p", "2007-03-05 13:30:00"},
             {"13:30 PM", "%I:%M %p", ""},
             {"01:30 XM", "%I:%M %p", ""},
         })
        EXPECT_EQ(parsed(text, format), expected) << text;

    ZKDate* tomorrow = ZKDate::createWithStringAndFormat("+1 day"_zk, "%D day"_zk);
    EXPECT_NEAR(tomorrow->getTimeIntervalSinceNow(), 86400, 2);
    EXPECT_THROW(ZKDate::createWithStringAndFormat(nullptr, "%d"_zk), ZKException*);
    // The length is given explicitly because a C string would end at the zero byte and leave an
    // empty text. A null text throws, whereas this one just gives no date.
    EXPECT_FALSE(ZKDate::createWithStringAndFormat(ZKString::createWithUTF8String(std::string(1, '\0')), "%d"_zk));
}

TEST_F(ZKDateTest, ComesBackFromArchives) {
    ZKPoolScope pool;
    ZKRef<ZKCoder> coders[] = {ZKNew<ZKArchiver>(), ZKNew<ZKKeyValueArchiver>()};
    for (const ZKRef<ZKCoder>& coder : coders) {
        // The same coder writes and reads, and the copy must equal a newly made date.
        ZKObject* copy = coder->getRootObjectForData(coder->getDataForRootObject(march()));
        EXPECT_TRUE(march()->isEqual(copy));
    }
}

} // namespace
