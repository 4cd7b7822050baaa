/*
 * Writes dates as text and reads them back, both under the same kind of format. The format is
 * first split into tokens and the text between them. Writing turns the pieces into strings one
 * after another. Reading lets DateReader move a scanner through the text piece by piece,
 * collecting optional fields, and then fills the gaps and builds a date. That date is finally
 * written with the same format and compared with the input, which catches whatever the field
 * checks let through.
 */
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Text/ZKScanner.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKDate.h"

#include <chrono>
#include <optional>
#include <string>
#include <vector>

namespace {

constexpr int32_t secondsOfDay = 24 * 60 * 60;

// One token of a format, such as "%d", or the text between two of them.
struct Piece {
    // 0 marks a piece of plain text; otherwise the text stays empty.
    char16_t token = 0;
    std::u16string text;
};

// Splits "%d.%m" into the token d, the text "." and the token m. "%%" becomes a plain "%", and a
// lone "%" at the very end stays as text.
std::vector<Piece> splitFormat(ZKString* format) {
    std::vector<Piece> pieces;
    std::u16string_view characters = format->getUniCharsView();
    for (size_t i = 0; i < characters.size(); ++i) {
        bool isEscape = characters[i] == u'%' && i + 1 < characters.size();
        // The increment steps onto the character after the "%". For "%%" the condition then fails
        // and the second "%" is added as text below.
        if (isEscape && characters[++i] != u'%') {
            pieces.push_back({.token = characters[i]});
            continue;
        }
        // Starts a text piece only after a token, so two text pieces never stand side by side.
        // DateReader relies on this when it takes the one piece after a token as the whole
        // delimiter.
        if (pieces.empty() || pieces.back().token)
            pieces.emplace_back();
        pieces.back().text += characters[i];
    }
    return pieces;
}

ZKString* createString(const std::u16string& text) {
    return ZKString::createWithCharacters(text.data(), static_cast<int32_t>(text.size()));
}

int32_t getDayOfYear(ZKDate* date) {
    using namespace std::chrono;
    sys_days day = year(date->getYear()) / date->getMonth() / date->getDay();
    // Counting from the last day of the year before makes the 1st of January day 1 and the 1st of
    // February day 32.
    sys_days lastDayOfYearBefore = year(date->getYear() - 1) / December / 31;
    return static_cast<int32_t>((day - lastDayOfYearBefore).count());
}

int32_t getWeekday(ZKDate* date) {
    using namespace std::chrono;
    // Worked out from the calendar date; c_encoding counts from Sunday = 0.
    return static_cast<int32_t>(weekday(year(date->getYear()) / date->getMonth() / date->getDay()).c_encoding());
}

ZKString* createTokenText(ZKDate* date, char16_t token) {
    auto format = [](const char* text, int32_t value) { return ZKString::createWithFormat(text, value); };
    int32_t hour = date->getHour();
    bool isAfternoon = hour > 12;
    switch (token) {
    case u'd': return format("%02d", date->getDay());
    case u'e': return format("%d", date->getDay());
    // Whole days, cut towards zero: 36 hours ahead are 1.5 days and give "+1". The sign is always
    // written, because readDaysFromNow accepts no number without one.
    case u'D': return format("%+d", ZKTruncate(date->getTimeIntervalSinceNow() / secondsOfDay));
    case u'j': return format("%03d", getDayOfYear(date));
    case u'w': return format("%d", getWeekday(date));
    case u'a': return date->getAbbreviatedWeekdayTitle();
    case u'A': return date->getWeekdayTitle();
    case u'm': return format("%02d", date->getMonth());
    case u'b': return date->getAbbreviatedMonthTitle();
    case u'B': return date->getMonthTitle();
    case u'Y': return format("%04d", date->getYear());
    case u'y': return format("%02d", date->getYear() % 100);
    case u'H': return format("%02d", hour);
    case u'I': return format("%02d", isAfternoon ? hour - 12 : hour);
    case u'p': return isAfternoon ? "PM"_zk : "AM"_zk;
    case u'M': return format("%02d", date->getMinute());
    case u'S': return format("%02d", date->getSecond());
    // An unknown token is logged and adds nothing, while the rest of the format is still written.
    default: ZKLog("%@", createString({u'%', token})); return ZKString::getEmptyString();
    }
}

} // namespace

ZKString* ZKDate::getStringWithFormat(ZKString* format) {
    ZKAssert(format);
    // Built up as a mutable string and marked immutable only when complete.
    ZKRef<ZKString> string = ZKNew<ZKString>();
    for (const Piece& piece : splitFormat(format))
        string->appendString(piece.token ? createTokenText(this, piece.token) : createString(piece.text));
    string->makeImmutable();
    return string.autorelease();
}

// -- Reading

namespace {

// Reads the fields of a date from a text; those that the format leaves out keep no value.
class DateReader {
public:
    DateReader(ZKString* text, ZKString* format) : _scanner(ZKScanner::createWithString(text)) {
        std::vector<Piece> pieces = splitFormat(format);
        for (size_t i = 0; i < pieces.size(); ++i) {
            // Text right after a token tells where its value ends. With "%d.%m" and "1.12" the day
            // is read up to the ".", so one digit is enough although the width is 2.
            bool hasDelimiter = i + 1 < pieces.size() && !pieces[i + 1].token;
            if (pieces[i].token)
                readToken(pieces[i].token, hasDelimiter ? createString(pieces[i + 1].text) : nullptr);
            else
                _scanner->scanString(createString(pieces[i].text), nullptr);
        }
    }

    // Null when the fields make no date.
    ZKDate* createDate() {
        // Days from now win over all other fields, which are then neither checked nor used. "+2"
        // is the current moment plus 172800 seconds.
        if (_daysFromNow)
            return ZKDate::createWithTimeIntervalSinceNow(double(*_daysFromNow) * secondsOfDay);
        // The order matters: takeHourFromTwelve stores the hour that isInRange then checks.
        if (_isUnreadable || !takeHourFromTwelve() || !isInRange())
            return nullptr;
        // The current moment fills fields missing beside others of their kind. "%d.%m" takes the
        // current year and, having no time token, means midnight; "%H:%M" falls on the 1st of
        // January 1970.
        ZKRef<ZKDate> now = ZKNew<ZKDate>();
        return ZKDate::createWithYearMonthDayHourMinuteSecond(
            _year.value_or(_hasDate ? now->getYear() : 1970), _month.value_or(_hasDate ? now->getMonth() : 1),
            _day.value_or(_hasDate ? now->getDay() : 1), _hour.value_or(_hasTime ? now->getHour() : 0),
            _minute.value_or(0), _second.value_or(0));
    }

    // Whether the text counts days from now, which tell the date alone.
    bool isRelative() const { return _daysFromNow.has_value(); }

private:
    using Field = std::optional<int32_t>;

    void readToken(char16_t token, ZKString* delimiter) {
        // A token that is not one of the time takes part as a date token, even when it is a title
        // or unknown.
        bool isTime = std::u16string_view(u"HIMpS").find(token) != std::u16string_view::npos;
        (isTime ? _hasTime : _hasDate) = true;
        switch (token) {
        case u'd':
        case u'e': _day = readNumber(2, delimiter); break;
        case u'm': _month = readNumber(2, delimiter); break;
        case u'y': _year = completeYear(readNumber(2, delimiter)); break;
        case u'Y': _year = readNumber(4, delimiter); break;
        case u'H': _hour = readNumber(2, delimiter); break;
        case u'I': _hourOfTwelve = readNumber(2, delimiter); break;
        case u'M': _minute = readNumber(2, delimiter); break;
        case u'S': _second = readNumber(2, delimiter); break;
        case u'p': _scanner->scanCharacterCount(2, &_halfOfDay); break;
        case u'D': readDaysFromNow(); break;
        // The value is skipped here, but a wrong weekday title still fails when the date is
        // written back.
        default: readText(2, delimiter); // Titles say nothing that the other fields do not.
        }
    }

    // Up to the delimiter, else so many characters.
    ZKString* readText(int32_t width, ZKString* delimiter) {
        ZKString* text = nullptr;
        // Without a delimiter, or when it cannot be found, takes the given width, and failing that
        // whatever is left. So "%H%M" splits "0930" into "09" and "30".
        if (!delimiter || !_scanner->scanUpToString(delimiter, &text))
            _scanner->scanCharacterCount(width, &text) || _scanner->scanUpToEnd(&text);
        return text;
    }

    Field readNumber(int32_t width, ZKString* delimiter) {
        ZKString* text = readText(width, delimiter);
        int32_t number = 0;
        if (text && ZKScanner::createWithString(text)->scanInt(&number))
            return number;
        // An empty field alone would look like one the format leaves out and would get a default.
        // The flag makes createDate answer null instead.
        _isUnreadable = true;
        return {};
    }

    // 20 is 2020, 21 is 1921.
    static Field completeYear(Field year) {
        // A delimiter can let through more than two digits; such a year is kept as it is. 85
        // becomes 1985.
        if (!year || *year >= 100)
            return year;
        return *year + (*year <= 20 ? 2000 : 1900);
    }

    void readDaysFromNow() {
        ZKString* text = nullptr;
        _scanner->scanUpToCharactersInString(ZKString::getWhitespaceCharacters(), &text);
        bool hasSign = text && (text->containsCharacter('+') || text->containsCharacter('-'));
        int32_t days = 0;
        // Without a signed number the field stays empty, and createDate goes on with the ordinary
        // fields.
        if (hasSign && ZKScanner::createWithString(text)->scanInt(&days))
            _daysFromNow = days;
    }

    // False for an hour beyond 12 or a half of the day that is neither AM nor PM.
    bool takeHourFromTwelve() {
        if (!_hourOfTwelve)
            return true;
        if (*_hourOfTwelve < 0 || *_hourOfTwelve > 12)
            return false;
        // A missing half of the day counts as AM, and the case of the letters does not matter.
        ZKString* half = _halfOfDay ? _halfOfDay->getUppercaseString() : "AM"_zk;
        bool isAfternoon = half->isEqualToCString("PM");
        // Replaces an hour read by %H: 3 with PM becomes 15, with AM it stays 3.
        _hour = *_hourOfTwelve + (isAfternoon ? 12 : 0);
        return isAfternoon || half->isEqualToCString("AM");
    }

    bool isInRange() const {
        auto lies = [](Field field, int32_t minimum, int32_t maximum) {
            return !field || (*field >= minimum && *field <= maximum);
        };
        // Fields without a value pass. The upper ends are loose: 24:00 is let through, is carried
        // over to 00:00 of the next day, and then fails the comparison in
        // createWithStringAndFormat.
        return lies(_year, 0, 9999) && lies(_month, 1, 12) && lies(_day, 1, 31) && lies(_hour, 0, 24) &&
               lies(_minute, 0, 60) && lies(_second, 0, 60);
    }

    // Neither this nor _halfOfDay is held through a ZKRef; the reader lives only within one call
    // of createWithStringAndFormat.
    ZKScanner* _scanner;
    Field _year, _month, _day, _hour, _minute, _second;
    Field _hourOfTwelve;
    ZKString* _halfOfDay = nullptr;
    Field _daysFromNow;
    // These two record which kinds of token the format contains, whether or not a value was read.
    bool _hasDate = false;
    bool _hasTime = false;
    bool _isUnreadable = false;
};

// Leaves out white space that the format does not ask for, and zeros before other digits.
std::u16string getComparableText(ZKString* text, ZKString* format) {
    auto isDigit = [](char16_t character) { return character >= u'0' && character <= u'9'; };
    std::u16string_view characters = text->getUniCharsView();
    std::u16string result;
    for (size_t i = 0; i < characters.size(); ++i) {
        bool isSpace = ZKString::getWhitespaceCharacters()->indexOfUniChar(characters[i]) != -1;
        // Only zeros at the start of a run of digits go: "05" becomes "5" and "00" becomes "0",
        // while "2005" keeps its zeros.
        bool beginsNumber = result.empty() || !isDigit(result.back());
        bool isLeadingZero =
            characters[i] == u'0' && beginsNumber && i + 1 < characters.size() && isDigit(characters[i + 1]);
        // White space counts only if the same character occurs in the format.
        if (!isLeadingZero && (!isSpace || format->indexOfUniChar(characters[i]) != -1))
            result += characters[i];
    }
    return result;
}

} // namespace

ZKDate* ZKDate::createWithStringAndFormat(ZKString* dateString, ZKString* formatString) {
    ZKAssert(dateString);
    ZKAssert(formatString);
    DateReader reader(dateString, formatString);
    ZKDate* date = reader.createDate();
    // A relative date must skip the comparison: once the clock has moved on by a second, "+2"
    // would be written back as "+1".
    if (!date || reader.isRelative())
        return date;
    // The 31st of February has become the 3rd of March, which is not what the text says.
    ZKString* readBack = date->getStringWithFormat(formatString);
    bool isSameDate = getComparableText(readBack, formatString) == getComparableText(dateString, formatString);
    return isSameDate ? date : nullptr;
}
