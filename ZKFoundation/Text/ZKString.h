#pragma once

#include "ZKFoundation/Runtime/ZKObject.h"
#include "ZKFoundation/Text/ZKFormatArgument.h"
#include "ZKFoundation/Text/ZKStringEncoding.h"
#include "ZKFoundation/Values/ZKGeometry.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <string>
#include <string_view>

/// Text. It is kept in an 8-bit form (code page 1252), in a UTF-16 form, or in both; the form that is missing is made
/// when somebody asks for it. Lengths and indexes count UTF-16 units.
///
/// A string begins empty and mutable: `ZKNew<ZKString>()`. Factories answer immutable strings, which several threads
/// may read at once. A text that stands in the code becomes an object by `"text"_zk`.
class ZKString : public ZKObject {
    ZK_OBJECT(ZKString, ZKObject)
public:
    ZKString() = default;
    ~ZKString() override;

    // -- Texts of the program

    /// The one object for this literal; it belongs to nobody and lives for ever. Takes no lock once it is known.
    static ZKString* createStaticWithConstCString(const char* literal);
    /// A new string over the literal, which is not copied. It belongs to the caller.
    static ZKString* createWithConstCString(const char* literal);
    void setConstCString(const char* literal);

    static ZKString* getEmptyString();
    static ZKString* getWhitespaceCharacters();
    static ZKString* getUppercaseLetters();
    static ZKString* getLineEnding();
    static ZKNumberFormatter* getSharedNumberFormatter();

    // -- Making strings

    static ZKString* createWithCString(const char* chars);
    static ZKString* createWithCStringAndLength(const char* chars, int32_t length);
    static ZKString* createWithCStringAndEncoding(const char* bytes, int32_t encoding);
    static ZKString* createWithBytesAndEncoding(const void* bytes, int32_t length, int32_t encoding);
    static ZKString* createWithCharacters(const char16_t* characters, int32_t count);
    static ZKString* createWithString(ZKString* string);
    static ZKString* createWithDataAndEncoding(ZKData* data, int32_t encoding);
    /// Null when the file cannot be read.
    static ZKString* createWithContentsOfPath(ZKFilePath* path);
    static ZKString* createWithContentsOfPath(ZKString* path);
    /// What the file system speaks; empty when the bytes are ill-formed.
    static ZKString* createWithUTF8String(std::string_view bytes);
    ZKString* getImmutableString();

    ZKString* initWithDataAndEncoding(ZKData* data, int32_t encoding);
    ZKString* initWithContentsOfPathAndEncoding(ZKFilePath* path, int32_t encoding);

    // -- Formats: printf's, and "%@" for an object

    template <class... Arguments>
    static ZKString* createWithFormat(const char* format, const Arguments&... arguments) {
        return createWithFormatAndArguments(format, {ZKFormatArgument(arguments)...});
    }
    template <class... Arguments>
    static ZKString* createWithFormatString(ZKString* format, const Arguments&... arguments) {
        return createWithFormatAndArguments(format, {ZKFormatArgument(arguments)...});
    }
    /// The answer belongs to the caller.
    template <class... Arguments>
    static ZKString* createWithPrintfFormat(const char* format, const Arguments&... arguments) {
        return newWithFormatAndArguments(format, {ZKFormatArgument(arguments)...});
    }
    template <class... Arguments>
    void appendFormat(const char* format, const Arguments&... arguments) {
        appendFormatAndArguments(format, {ZKFormatArgument(arguments)...});
    }
    template <class... Arguments>
    void appendFormatWithString(ZKString* format, const Arguments&... arguments) {
        formatWithArguments(format, {ZKFormatArgument(arguments)...});
    }
    static ZKString* newWithFormatAndArguments(const char* format, ZKFormatArguments arguments);
    static ZKString* createWithFormatAndArguments(const char* format, ZKFormatArguments arguments);
    static ZKString* createWithFormatAndArguments(ZKString* format, ZKFormatArguments arguments);
    void appendFormatAndArguments(const char* format, ZKFormatArguments arguments);
    void formatWithArguments(ZKString* format, ZKFormatArguments arguments);
    /// Whether both formats take the same arguments in the same order, so that one may stand for the other.
    bool takesSameArgumentsAsFormat(ZKString* format);

    // -- Reading

    int32_t getLength() const { return _length; }
    /// The 8-bit form, never null. It stays until the string changes, like the UTF-16 form.
    const char* getCString() const {
        const char* chars = _chars.load(std::memory_order_acquire);
        return chars ? chars : convertUniCharsToChars();
    }
    const char16_t* getUniChars() const {
        const char16_t* uniChars = _uniChars.load(std::memory_order_acquire);
        return uniChars ? uniChars : convertCharsToUniChars();
    }
    bool hasUniChars() const { return _uniChars.load(std::memory_order_acquire) != nullptr; }
    std::string_view getCStringView() const { return {getCString(), static_cast<size_t>(_length)}; }
    std::u16string_view getUniCharsView() const { return {getUniChars(), static_cast<size_t>(_length)}; }
    std::string getUTF8String() const;

    char getCharAtIndex(int32_t index) const;
    char16_t getCharacterAtIndex(int32_t index) const;
    /// One byte for the length, the text and a NUL, cut to what the buffer holds.
    void getPascalString(void* buffer, int32_t bufferSize = 257) const;
    /// NUL-terminated. Encoding 1 answers the 8-bit form of a string that has it, else the caller frees the answer with
    /// ZKFree.
    char* getBytesInEncoding(int32_t encoding) const;
    ZKData* getDataInEncoding(int32_t encoding) const;
    ZKData* getNullTerminatedDataInEncoding(int32_t encoding) const;
    bool writeToFileWithEncoding(ZKFilePath* path, int32_t encoding) const;
    bool writeToFileWithEncoding(ZKString* path, int32_t encoding) const;
    template <class Path>
    bool writeToFile(Path* path) const {
        return writeToFileWithEncoding(path, ZKStringEncodingWindowsLatin1);
    }

    int32_t getIntValue();
    float getFloatValue();
    /// 32 lower-case hexadecimal digits.
    ZKString* getMD5String() const;

    ZKString* getSubstringWithRange(int32_t location, int32_t length);
    ZKString* getSubstringWithRange(ZKRange range) { return getSubstringWithRange(range.location, range.length); }
    ZKString* getSubstringFromIndex(int32_t index);
    ZKString* getSubstringToIndex(int32_t index);

    // -- Changing; a fatal error for an immutable string

    void makeImmutable() { _isMutable = false; }
    void appendString(ZKString* string);
    void appendCString(const char* chars);
    void appendCStringWithLength(const char* chars, int32_t length);
    void appendCharacters(const char16_t* characters, int32_t count);
    void appendBytesInEncoding(const void* bytes, int32_t length, int32_t encoding);
    void setString(ZKString* string);
    void setCString(const char* chars);
    void setCStringWithLength(const char* chars, int32_t length);
    void setCharacters(const char16_t* characters, int32_t count);
    void setCharacterAtIndex(char16_t character, int32_t index);
    void replaceCharacter(char from, char to);
    /// Cuts the string.
    void setLength(int32_t newLength);
    void replaceCharactersInRange(int32_t location, int32_t length, ZKString* string);
    void replaceCharactersInRange(ZKRange range, ZKString* string) {
        replaceCharactersInRange(range.location, range.length, string);
    }
    void replaceOccurrencesOfString(ZKString* target, ZKString* substitute);

    // -- Comparing

    enum CompareOptions : int32_t { IgnoresCase = 1 };
    /// -1, 0 or 1.
    int32_t compareWithOptions(ZKString* string, int32_t options);
    bool isEqualToCString(std::string_view chars) const;
    bool matchWildcardPattern(ZKString* pattern, bool ignoresCase);
    bool hasPrefix(ZKString* string);
    bool hasSuffix(ZKString* string);
    int32_t getCommonPrefixLength(ZKString* string);
    /// Null when the strings share no prefix.
    static ZKString* getCommonPrefixOfStrings(ZKList* strings);
    /// What `getHash` answers for this text in its 8-bit form.
    static constexpr uint32_t hashOfCString(std::string_view chars) {
        uint32_t hash = 0;
        for (char character : chars)
            hash = hash * 0x1003F + static_cast<uint8_t>(character);
        return hash;
    }

    // -- Searching; a location of -1 means "not found". A set of characters is written as a string.

    ZKRange rangeOfString(ZKString* substring);
    /// The first occurrence that begins in the window.
    ZKRange rangeOfStringFromIndex(ZKString* substring, int32_t startIndex, int32_t windowLength);
    bool containsString(ZKString* substring);
    int32_t indexOfCharacter(char character) const;
    bool containsCharacter(char character) const;
    int32_t indexOfUniChar(char16_t character) const;
    bool containsUniChar(char16_t character) const;
    bool consistsOfCharactersInString(ZKString* characters);

    // -- Splitting and joining

    ZKList* splitByString(ZKString* separator, bool skipsEmptyParts);
    ZKList* getComponentsSeparatedByString(ZKString* separator);
    ZKList* getComponentsSeparatedByCharactersInString(ZKString* separatorChars);
    ZKString* getStringByReplacingLineBreaks(ZKString* substitute);
    /// The lines that are not empty.
    ZKList* getLines();
    static ZKString* createByJoiningComponents(ZKList* components, ZKString* separator);

    // -- Trimming, removing, replacing

    enum TrimOptions : int32_t { TrimsLeading = 2, TrimsTrailing = 4 };
    ZKString* getTrimmedString(ZKString* characters, int32_t options);
    ZKString* getStringByTrimmingCharactersInString(ZKString* characters);
    ZKString* getStringByRemovingCharactersInString(ZKString* characters);
    ZKString* getStringWithoutLeadingZeros();
    ZKString* getStringByReplacingOccurrencesOfString(ZKString* target, ZKString* substitute);

    // -- Paths; "/" and "\" both part components

    ZKString* getLastPathComponent();
    ZKString* getPathExtension();
    ZKString* getStringByDeletingLastPathComponent();
    ZKString* getStringByDeletingPathExtension();

    // -- As an object

    ZKString* getObjectDescription() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    bool isMutable() override { return _isMutable; }
    bool isEqual(ZKObject* object) override;
    uint32_t getHash() override;
    int32_t compare(ZKObject* object) override;
    /// Whether the text as a whole matches a pattern with "*", "?" and "[a-z]".
    bool isLike(ZKObject* pattern) override;
    bool isCaseInsensitiveLike(ZKObject* pattern) override;
    bool isCaseInsensitiveEqualTo(ZKObject* object) override;

    // -- What subclasses may answer otherwise. Case operations know the letters A to Z.

    virtual ZKString* getStringByAppendingPathComponent(ZKString* component);
    virtual ZKString* getStringByAppendingPathExtension(ZKString* extension);
    virtual bool hasPathExtension(ZKString* extension);
    enum AbbreviationMode : int32_t { AbbreviatesStart = 1, AbbreviatesMiddle = 2, AbbreviatesEnd = 3 };
    /// Puts "..." where text is left out; the maximum is at least 3.
    virtual ZKString* getAbbreviatedString(int32_t mode, int32_t maximumLength);
    /// The same, but the extension stays.
    virtual ZKString* getAbbreviatedFileName(int32_t mode, int32_t maximumLength);
    virtual ZKString* getUppercaseString();
    virtual ZKString* getLowercaseString();
    virtual ZKString* getCapitalizedString();
    virtual ZKString* getCapitalizedFirstCharacterString();
    virtual ZKString* getUncapitalizedFirstCharacterString();
    virtual ZKString* getSingularizedString();
    virtual ZKString* getPluralizedString();
    virtual float getPercentageOfCharactersInString(ZKString* charSet);
    ZKString* getCapitalizedWord();

private:
    static constexpr uint32_t noHash = 0xFFFFFFFF;
    /// In every encoding the number of bytes still fits 32 bits.
    static constexpr int32_t maximumLength = std::numeric_limits<int32_t>::max() / 4 - 1;

    static int32_t checkedLength(size_t length);
    const char* convertUniCharsToChars() const;
    const char16_t* convertCharsToUniChars() const;

    /// False, after a fatal error, for an immutable string.
    bool canChange() const;
    template <class Unit>
    void appendToForm(std::atomic<const Unit*>& form, const Unit* text, int32_t length);
    template <class Unit>
    Unit* allocateText(int32_t length);
    template <class Unit>
    void removeForm(std::atomic<const Unit*>& form);
    void removeText();
    /// Once there is a UTF-16 form, changes are written there, and the 8-bit form is removed when they are done.
    void prepareUniChars();
    char* getWritableChars();
    char16_t* getWritableUniChars();
    /// The text in an encoding, without a NUL behind it.
    std::string convertToEncoding(int32_t encoding) const;
    void appendArchivedBytes(const void* bytes, int32_t length, int32_t encoding, bool isSwapped);

    // Both forms hold the same text in the same number of units. An immutable string gets the second one from whichever
    // thread asks first.
    mutable std::atomic<const char*> _chars{nullptr};
    mutable std::atomic<const char16_t*> _uniChars{nullptr};
    int32_t _length = 0;
    int32_t _capacity = 0; ///< units that fit the form which is written to; 0 for a literal
    mutable std::atomic<uint32_t> _hash{noHash};
    bool _isMutable = true;
    bool _isLiteral = false; ///< the 8-bit form belongs to the program
    /// A short text needs no memory of its own.
    union {
        char chars[26];
        char16_t uniChars[13];
    } _shortText;
};

/// A text of the program as an object: ZKString::createStaticWithConstCString.
inline ZKString* operator""_zk(const char* literal, size_t) { return ZKString::createStaticWithConstCString(literal); }

/// a to z become A to Z.
template <class Unit>
constexpr Unit ZKUppercaseCharacter(Unit character) {
    return character >= 'a' && character <= 'z' ? static_cast<Unit>(character - 32) : character;
}

// -- Geometry as numbers with commas between them. A text with another number of parts gives zeros.

ZKString* ZKStringFromRect(ZKRect rect);
ZKString* ZKStringFromPoint(ZKPoint point);
ZKString* ZKStringFromPoint(ZKSize size);
ZKString* ZKStringFromRange(ZKRange range);
ZKRect ZKRectFromString(ZKString* string);
ZKPoint ZKPointFromString(ZKString* string);
ZKSize ZKSizeFromString(ZKString* string);
ZKRange ZKRangeFromString(ZKString* string);
