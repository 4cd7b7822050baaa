/*
 * Expands printf-like formats into strings, with its own rules for arguments that do not fit their
 * directive. A reader cuts the format into plain text and directives, each directive is parsed,
 * and an Expansion pairs it with the next argument in order and picks the way to write it.
 * Numbers, characters and C strings all end in appendField, which lays out sign, zeros and blanks.
 * The result gathers in an Output, which touches the target string after the whole format has been
 * read. The methods of ZKString at the end settle target, ownership and mutability, and the
 * comparison of two formats reuses the reader alone.
 */
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>
#include <string>
#include <typeinfo>

// -- Reading a format

namespace {

constexpr std::string_view integerConversions = "diuoxX";
constexpr std::string_view realConversions = "eEfgG";
// A directive runs to the first of these characters. No flag, digit, point or length letter may
// join them, since the parser in Directive counts on stopping at the conversion.
constexpr std::string_view allConversions = "%@cspdiuoxXeEfgG";

void convertToUppercase(char* begin, char* end) { std::transform(begin, end, begin, ZKUppercaseCharacter<char>); }

// Divides a format into plain text and directives. A directive ends at the first character that is a conversion.
class FormatReader {
public:
    explicit FormatReader(std::string_view format) : _rest(format) {}

    bool isAtEnd() const { return _rest.empty(); }

    // What stands before the next directive.
    std::string_view readText() { return take(std::min(_rest.find('%'), _rest.size())); }

    // From "%" to the conversion; empty when the format ends inside.
    std::string_view readDirective() {
        // The search starts behind the opening "%", which is itself among the conversions and
        // would end the directive at once. When nothing is found the reader does not move.
        const size_t conversion = _rest.find_first_of(allConversions, 1);
        return conversion == _rest.npos ? std::string_view() : take(conversion + 1);
    }

private:
    std::string_view take(size_t length) {
        const std::string_view taken = _rest.substr(0, length);
        _rest.remove_prefix(length);
        return taken;
    }

    std::string_view _rest;
};

// A directive taken apart.
class Directive {
public:
    // Reads flags, width, precision and length letters in this order without testing for the end:
    // the conversion is none of these, so every loop stops there at the latest. The directive must
    // not be empty. "%-8.3hd" gives left alignment, width 8, precision 3 and shortness 1.
    explicit Directive(std::string_view directive) : text(directive), conversion(directive.back()) {
        const char* next = text.data() + 1;
        while (readFlag(*next))
            ++next;
        next = readNumber(next, width);
        // A point without digits means precision 0, as in "%.f", while a directive without a point
        // keeps -1.
        if (*next == '.')
            next = readNumber(next + 1, precision = 0);
        for (; std::string_view("hlLjzt").find(*next) != std::string_view::npos; ++next)
            shortness += *next == 'h';
        // Whatever is left unread before the conversion, such as the "*" in "%*d", makes the
        // directive ill-formed.
        isWellFormed = next == &text.back();
    }

    // A view into the format, which must outlive the directive. It is written as it stands when
    // the directive cannot be expanded.
    std::string_view text;
    char conversion;
    bool isWellFormed = false;

    bool isLeftAligned = false;
    bool isPaddedWithZeros = false;
    bool hasAlternateForm = false;
    char positiveSign = 0;
    int32_t width = 0;
    int32_t precision = -1;
    int32_t shortness = 0; // the number of "h"

private:
    bool readFlag(char flag) {
        switch (flag) {
        case '-': isLeftAligned = true; break;
        case '0': isPaddedWithZeros = true; break;
        case '#': hasAlternateForm = true; break;
        case '+': positiveSign = '+'; break;
        // A plus wins over a blank in either order: "%+ d" and "% +d" both give '+'.
        case ' ': positiveSign = positiveSign ? positiveSign : ' '; break;
        default: return false;
        }
        return true;
    }

    static const char* readNumber(const char* next, int32_t& number) {
        // A width serves the layout. No format may fill the memory with blanks.
        constexpr int32_t maximum = 0x10000;
        // Cutting back after each digit also prevents overflow, since no value above 65536 * 10 +
        // 9 is ever formed. A width of 99999999 becomes 65536.
        for (; *next >= '0' && *next <= '9'; ++next)
            number = std::min(number * 10 + (*next - '0'), maximum);
        return next;
    }
};

// -- Writing what it stands for

// Collects the text and hands it over at the end: a format that fails changes nothing, and arguments may lie in the
// string that is extended. Short 8-bit text, the usual case, needs no memory meanwhile.
class Output {
public:
    void append(std::string_view text) {
        // Flushing first keeps the order of the text. It also makes sure that _collected exists
        // for text larger than the whole buffer, which bypasses the buffer below.
        if (text.size() > sizeof _buffer - _length)
            flush();
        if (text.size() > sizeof _buffer) {
            _collected->appendCStringWithLength(text.data(), static_cast<int32_t>(text.size()));
        } else {
            std::ranges::copy(text, _buffer + _length);
            _length += text.size();
        }
    }
    // A count of zero or less writes nothing, so callers may pass the plain difference between
    // width and length.
    void append(int64_t count, char character) {
        for (; count > 0; --count)
            append({&character, 1});
    }
    void append(std::u16string_view text) {
        // The buffer holds 8-bit text that comes before these characters, so it has to go first.
        flush();
        _collected->appendCharacters(text.data(), static_cast<int32_t>(text.size()));
    }
    void append(ZKString* string) {
        if (string && string->hasUniChars())
            append(string->getUniCharsView());
        else if (string)
            append(string->getCStringView());
    }

    void appendTo(ZKString* string) {
        // Once something was collected, the flush leaves the buffer empty and the collected string
        // carries everything. Otherwise the whole text is still in the buffer and is appended from
        // there.
        if (_collected)
            flush();
        string->appendString(_collected);
        string->appendCStringWithLength(_buffer, static_cast<int32_t>(_length));
    }

private:
    void flush() {
        if (!_collected)
            _collected = ZKNew<ZKString>();
        _collected->appendCStringWithLength(_buffer, static_cast<int32_t>(_length));
        _length = 0;
    }

    ZKRef<ZKString> _collected;
    size_t _length = 0;
    char _buffer[256];
};

// A real number in digits, without its sign. Locales have no say in it.
class RealDigits {
public:
    // Expects a value without a sign, since the caller writes the sign itself. The default
    // precision of 6 needs 326 bytes and stays in the buffer; from precision 193 on, 513 bytes and
    // more, the digits move to the heap.
    RealDigits(double value, const Directive& directive) : _value(value), _precision(directive.precision) {
        if (_precision < 0)
            _precision = 6;
        // Room for the largest number written out, its point and its exponent.
        const size_t size = 320 + static_cast<size_t>(_precision);
        if (size > sizeof _buffer)
            _memory.resize(size);
        _begin = _memory.empty() ? _buffer : _memory.data();
        // This is first the limit of the room, which the writing functions pass to std::to_chars,
        // and from the next line on the end of the digits.
        _end = _begin + std::max(sizeof _buffer, _memory.size());
        _end = write(directive.conversion, directive.hasAlternateForm);
        // This covers the exponent as well as the words for infinity and NaN.
        if (directive.conversion == 'E' || directive.conversion == 'G')
            convertToUppercase(_begin, _end);
    }
    // A copy would keep pointers into the buffer of the original.
    RealDigits(const RealDigits&) = delete;
    RealDigits& operator=(const RealDigits&) = delete;

    // The view points into this object and must not outlive it.
    operator std::string_view() const { return {_begin, _end}; }

private:
    char* write(char conversion, bool hasAlternateForm) const {
        switch (conversion) {
        case 'f': return withPoint(write(std::chars_format::fixed, _precision), hasAlternateForm);
        case 'e':
        case 'E': return withPoint(write(std::chars_format::scientific, _precision), hasAlternateForm);
        default: return hasAlternateForm ? writeWithTrailingZeros() : write(std::chars_format::general, _precision);
        }
    }

    char* write(std::chars_format format, int32_t precision) const {
        return std::to_chars(_begin, _end, _value, format, precision).ptr;
    }

    // What "%#g" means: the digits that "%g" chooses, with the zeros that it drops.
    char* writeWithTrailingZeros() const {
        // As in printf, precision 0 counts as one significant digit.
        const int32_t digitCount = std::max(_precision, 1);
        // The scientific form is written first to learn the exponent after rounding. With "%#g",
        // 100000 gives "1.00000e+05"; exponent 5 is below 6 digits, so it is rewritten with 6 - 1
        // - 5 = 0 decimals as "100000" and then receives its point: "100000.".
        char* end = write(std::chars_format::scientific, digitCount - 1);
        int32_t exponent = 0;
        const char* exponentText = std::find(_begin, end, 'e') + 1;
        // std::from_chars accepts a minus but no plus, so a plus is stepped over.
        std::from_chars(exponentText + (*exponentText == '+'), end, exponent);
        if (exponent >= -4 && exponent < digitCount)
            end = write(std::chars_format::fixed, digitCount - 1 - exponent);
        return withPoint(end, true);
    }

    // Puts a point behind the digits that have none.
    char* withPoint(char* end, bool isWanted) const {
        if (!isWanted || !std::isfinite(_value) || std::find(_begin, end, '.') != end)
            return end;
        // Without an exponent this is the end of the text. With one, the exponent moves up by a
        // byte to make room: "2e+05" becomes "2.e+05". The room computed in the constructor
        // includes this byte.
        char* endOfDigits = std::find(_begin, end, 'e');
        std::copy_backward(endOfDigits, end, end + 1);
        *endOfDigits = '.';
        return end + 1;
    }

    double _value;
    int32_t _precision;
    char _buffer[512];
    std::string _memory;
    char* _begin;
    char* _end;
};

// Expands a format into a string. An argument that is not there leaves its directive standing; one that a conversion
// cannot read is written in its own way.
class Expansion {
public:
    // Serves a single expansion, because neither the argument index nor the output is reset
    // afterwards.
    explicit Expansion(ZKFormatArguments arguments) : _arguments(arguments) {}

    // The format may have a UTF-16 form, which has the same length.
    void appendTo(ZKString* string, std::string_view format, const char16_t* uniChars = nullptr) {
        FormatReader reader(format);
        while (!reader.isAtEnd()) {
            const std::string_view text = reader.readText();
            // Directives are found in the 8-bit form, but plain text is copied from the same
            // offset of the UTF-16 form, so characters that the 8-bit form lacks are kept.
            if (uniChars && !text.empty())
                _output.append({uniChars + (text.data() - format.data()), text.size()});
            else
                _output.append(text);
            if (reader.isAtEnd())
                break;
            const std::string_view directive = reader.readDirective();
            if (directive.empty())
                failForUnfinishedFormat(format);
            expand(Directive(directive));
        }
        _output.appendTo(string);
    }

private:
    // Must not return: the caller would go on to parse an empty directive, which has no last
    // character.
    [[noreturn]] static void failForUnfinishedFormat(std::string_view format) {
        ZKError("Error while parsing %s.", std::string(format));
        // Where fatal errors return, reading on meets the end of the format.
        ZKRaiseFailedAssertion("i < _uniCharLength", __FILE__, __LINE__);
    }

    using Kind = ZKFormatArgument::Kind;

    void expand(const Directive& directive) {
        // "%%" uses up no argument, and any flags or width between the two signs are dropped.
        if (directive.conversion == '%')
            return _output.append("%");
        if (_argumentIndex == _arguments.size())
            return _output.append(directive.text);
        // The argument is used up even if the directive is ill-formed, so that later directives
        // keep their partners. An ill-formed "@" is still expanded, because objects ignore the
        // layout anyway.
        const ZKFormatArgument& argument = _arguments.begin()[_argumentIndex++];
        if (directive.isWellFormed || directive.conversion == '@')
            append(argument, directive);
        else
            _output.append(directive.text);
    }

    void append(const ZKFormatArgument& argument, Directive directive) {
        // Relies on the order of the kinds: the numbers come up to Real, and text, objects and
        // pointers after it.
        const bool isNumber = argument.kind <= Kind::Real;
        const bool isInteger = isNumber || argument.kind == Kind::Pointer;
        if (directive.conversion == 'c' && isNumber)
            return appendCharacter(static_cast<char>(getInteger(argument)), directive);
        // Text and objects are written as their address too. A number under "%p" falls through and
        // appears in decimal.
        if (directive.conversion == 'p' && !isNumber)
            return appendInteger(getInteger(argument), 64, directive);
        // Reals are accepted here and lose their fraction, so "%d" writes 3.7 as 3. In turn "%f"
        // below takes integers and writes 3 as 3.000000.
        if (integerConversions.find(directive.conversion) != integerConversions.npos && isInteger)
            return appendInteger(getInteger(argument), getBitCount(argument, directive), directive);
        if (realConversions.find(directive.conversion) != realConversions.npos && isNumber)
            return appendReal(getReal(argument), directive);
        appendInItsOwnWay(argument, directive);
    }

    // Replaces the conversion in its own copy of the directive and dispatches again. This ends
    // after one round, since each new conversion fits its kind. Width and flags stay in force:
    // "%5s" with the integer 42 writes three blanks and "42".
    void appendInItsOwnWay(const ZKFormatArgument& argument, Directive directive) {
        switch (argument.kind) {
        case Kind::Text: return appendText(argument.text ? argument.text : "(null)", directive);
        case Kind::Object: return appendObject(argument.object);
        case Kind::Integer:
            if (directive.conversion == '@' && argument.integer == 0)
                return; // NULL arrives as a number.
            directive.conversion = 'd';
            break;
        case Kind::UnsignedInteger: directive.conversion = 'u'; break;
        case Kind::Real: directive.conversion = 'f'; break;
        case Kind::Pointer: directive.conversion = 'p'; break;
        }
        append(argument, directive);
    }

    // -- Values

    static int64_t getInteger(const ZKFormatArgument& argument) {
        switch (argument.kind) {
        case Kind::Real: return ZKTruncate<int64_t>(argument.real);
        // The bit casts compile only where pointers have 64 bits.
        case Kind::Text: return std::bit_cast<int64_t>(argument.text);
        case Kind::Pointer: return std::bit_cast<int64_t>(argument.pointer);
        case Kind::Object: return std::bit_cast<int64_t>(argument.object);
        default: return argument.integer;
        }
    }

    static double getReal(const ZKFormatArgument& argument) {
        switch (argument.kind) {
        case Kind::Real: return argument.real;
        // Large unsigned values have the top bit set in the signed field and would turn negative
        // without this cast.
        case Kind::UnsignedInteger: return static_cast<double>(static_cast<uint64_t>(argument.integer));
        default: return static_cast<double>(argument.integer);
        }
    }

    // A value is never cut because its directive lacks an "ll".
    static int32_t getBitCount(const ZKFormatArgument& argument, const Directive& directive) {
        // Only "h" narrows a value; the other length letters are read and have no effect. "%hhx"
        // writes 0x1234 as "34".
        if (directive.shortness > 0)
            return directive.shortness == 1 ? 16 : 8;
        return argument.size > 4 ? 64 : 32;
    }

    // -- Text

    void appendObject(ZKObject* object) {
        if (!object)
            return;
        // Only an object that is exactly a ZKString is written as its own text; one of a derived
        // class supplies its description. The null test has to come first, since typeid throws on
        // a null pointer.
        const bool isString = typeid(*object) == typeid(ZKString);
        _output.append(isString ? static_cast<ZKString*>(object) : object->getObjectDescription());
    }

    void appendText(const char* text, const Directive& directive) {
        const bool hasLimit = directive.precision >= 0;
        // With a precision the text needs no NUL within that many bytes, because strnlen reads no
        // further.
        const size_t length = hasLimit ? strnlen(text, static_cast<size_t>(directive.precision)) : std::strlen(text);
        appendField({}, 0, {text, length}, directive);
    }

    void appendCharacter(char character, const Directive& directive) {
        // Character 0 gives empty text, yet the field keeps its width: "%3c" writes three blanks.
        appendField({}, 0, {&character, character ? size_t{1} : 0}, directive);
    }

    void appendInteger(int64_t value, int32_t bitCount, const Directive& directive) {
        const bool isSigned = directive.conversion == 'd' || directive.conversion == 'i';
        const int32_t unusedBitCount = 64 - bitCount;
        // Shifting up drops the bits that are not wanted and puts the sign bit at the top;
        // unsigned arithmetic lets even the smallest value be negated. "%hd" with 65535 shifts by
        // 48, reads as negative, is negated to 1 << 48 and shifted down to 1, so "-1" is written.
        auto magnitude = static_cast<uint64_t>(value) << unusedBitCount;
        const bool isNegative = isSigned && static_cast<int64_t>(magnitude) < 0;
        magnitude = (isNegative ? 0 - magnitude : magnitude) >> unusedBitCount;

        // The longest case is a 64-bit value in octal, with 22 digits.
        char digits[24];
        const int32_t base = getBase(directive.conversion);
        char* end = std::to_chars(std::begin(digits), std::end(digits), magnitude, base).ptr;
        if (directive.conversion == 'X')
            convertToUppercase(digits, end);
        // Without a minimum number of digits 0 is written; with the minimum 0 it is not.
        const bool isLeftOut = magnitude == 0 && directive.precision == 0;
        const std::string_view text(digits, isLeftOut ? digits : end);
        // The precision is a minimum number of digits: "%.5d" with 42 needs three zeros.
        int64_t zeroCount = std::max<int64_t>(directive.precision - static_cast<int64_t>(text.size()), 0);
        // The octal mark is a leading zero that counts as a digit, so one is added only where none
        // is there: 8 becomes "010", and 0 under "%#.0o" becomes "0".
        if (directive.conversion == 'o' && directive.hasAlternateForm && !text.starts_with('0'))
            zeroCount = std::max<int64_t>(zeroCount, 1);
        const std::string_view prefix = isSigned ? getSign(isNegative, directive) : getBasePrefix(magnitude, directive);
        // A precision overrides the flag "0". Otherwise zeros go between sign and digits: "%05d"
        // with -42 gives "-0042".
        if (directive.isPaddedWithZeros && directive.precision < 0)
            zeroCount = std::max(zeroCount, getPadding(prefix, text, directive));
        appendField(prefix, zeroCount, text, directive);
    }

    void appendReal(double value, const Directive& directive) {
        // The sign comes from the sign bit and not from a comparison, so negative zero keeps its
        // minus. "%08.2f" with -3.14159 combines "-", three zeros and "3.14". Infinity and NaN are
        // filled with blanks instead of zeros.
        const RealDigits digits(std::fabs(value), directive);
        const std::string_view sign = getSign(std::signbit(value), directive);
        const bool isPaddedWithZeros = directive.isPaddedWithZeros && std::isfinite(value);
        appendField(sign, isPaddedWithZeros ? getPadding(sign, digits, directive) : 0, digits, directive);
    }

    // -- The field of a value

    static int32_t getBase(char conversion) {
        switch (conversion) {
        case 'o': return 8;
        case 'x':
        case 'X':
        case 'p': return 16;
        default: return 10;
        }
    }

    static std::string_view getSign(bool isNegative, const Directive& directive) {
        if (isNegative)
            return "-";
        // The view points at the field of the directive, which has to live until the text is
        // written.
        return {&directive.positiveSign, directive.positiveSign ? size_t{1} : 0};
    }

    static std::string_view getBasePrefix(uint64_t value, const Directive& directive) {
        if (directive.conversion == 'p')
            return "0x";
        if (!directive.hasAlternateForm || value == 0)
            return {};
        // Octal has no prefix here because appendInteger adds its zero to the digits.
        return directive.conversion == 'x' ? "0x" : directive.conversion == 'X' ? "0X" : "";
    }

    // The zeros that fill the field; none where the value stands at its left.
    static int64_t getPadding(std::string_view prefix, std::string_view text, const Directive& directive) {
        const auto length = static_cast<int64_t>(prefix.size() + text.size());
        return directive.isLeftAligned ? 0 : std::max<int64_t>(directive.width - length, 0);
    }

    void appendField(std::string_view prefix, int64_t zeroCount, std::string_view text, const Directive& directive) {
        const int64_t length = static_cast<int64_t>(prefix.size() + text.size()) + zeroCount;
        // Negative when the value is wider than its field; then no blanks are written and nothing
        // is cut. "%8.5d" with -42 has a length of 1 + 3 + 2 = 6 and gets two blanks in front.
        const int64_t blankCount = directive.width - length;
        if (!directive.isLeftAligned)
            _output.append(blankCount, ' ');
        _output.append(prefix);
        _output.append(zeroCount, '0');
        _output.append(text);
        if (directive.isLeftAligned)
            _output.append(blankCount, ' ');
    }

    Output _output;
    ZKFormatArguments _arguments;
    size_t _argumentIndex = 0;
};

} // namespace

// -- Strings made and extended by formats

ZKString* ZKString::newWithFormatAndArguments(const char* format, ZKFormatArguments arguments) {
    // The caller owns the string that is returned, whereas the create functions below return it
    // autoreleased. It becomes immutable after the text is in, since it must still be changeable
    // while the expansion is appended.
    ZKAssert(format != 0);
    ZKRef<ZKString> string = ZKNew<ZKString>();
    Expansion(arguments).appendTo(string, format);
    string->makeImmutable();
    return string.detach();
}

ZKString* ZKString::createWithFormatAndArguments(const char* format, ZKFormatArguments arguments) {
    return ZKRef<ZKString>::adopt(newWithFormatAndArguments(format, arguments)).autorelease();
}

ZKString* ZKString::createWithFormatAndArguments(ZKString* format, ZKFormatArguments arguments) {
    ZKRef<ZKString> string = ZKNew<ZKString>();
    string->formatWithArguments(format, arguments);
    string->makeImmutable();
    return string.autorelease();
}

void ZKString::appendFormatAndArguments(const char* format, ZKFormatArguments arguments) {
    ZKAssert(format != 0);
    // On an immutable string the format is not even read; a message is logged and the text stays
    // as it is.
    if (_isMutable)
        Expansion(arguments).appendTo(this, format);
    else
        ZKLog("Cannot modify an immutable string %s", getCString());
}

void ZKString::formatWithArguments(ZKString* format, ZKFormatArguments arguments) {
    ZKAssert(format != 0);
    // Text already in the string stays in front of the expansion. The format may be this very
    // string, since its views are read to the end before anything is appended.
    if (canChange())
        Expansion(arguments).appendTo(this, format->getCStringView(),
                                      format->hasUniChars() ? format->getUniChars() : nullptr);
}

namespace {

// One character an argument, the same for conversions that may stand for each other.
std::string getArgumentKinds(std::string_view format) {
    std::string kinds;
    FormatReader reader(format);
    for (reader.readText(); !reader.isAtEnd(); reader.readText()) {
        const std::string_view directive = reader.readDirective();
        // No list of kinds can equal this word, as "u" and "n" never occur in one. An unfinished
        // format therefore matches only another unfinished one.
        if (directive.empty())
            return "unfinished";
        const char conversion = directive.back();
        const bool isInteger = integerConversions.find(conversion) != integerConversions.npos;
        const bool isReal = realConversions.find(conversion) != realConversions.npos;
        // Ill-formed directives count as well, because an expansion uses up an argument for them
        // too. "%u of %s, %.2f%%" gives "isf", the same as "%d %s %g".
        if (conversion != '%')
            kinds += isInteger ? 'i' : isReal ? 'f' : conversion;
    }
    return kinds;
}

} // namespace

bool ZKString::takesSameArgumentsAsFormat(ZKString* format) {
    // Number and order of the arguments must agree; plain text, widths and flags do not matter. A
    // null format never matches.
    return format && getArgumentKinds(getCStringView()) == getArgumentKinds(format->getCStringView());
}
