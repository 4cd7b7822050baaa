/*
 * Takes path texts apart, joins them and shortens long ones, working on the text alone without
 * asking the file system. Helpers look for the last separator or the extension dot and answer with
 * an index or notFound, which the methods turn into a substring. Slash and backslash both end a
 * component, but joining writes a slash. Where there is nothing to cut off, the receiver itself
 * may come back instead of a copy.
 */
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKStringForms.h"

#include <algorithm>

namespace {

constexpr int32_t notFound = -1;

bool isPathSeparator(char16_t unit) { return unit == '/' || unit == '\\'; }

int32_t findLastPathSeparator(const ZKString* path) {
    auto find = [](auto text) {
        for (size_t i = text.size(); i > 0; --i)
            if (isPathSeparator(text[i - 1]))
                return static_cast<int32_t>(i - 1);
        return notFound;
    };
    return ZKWithTexts(find, path);
}

// The dot before the extension of the last component. A dot that begins or ends the text is part of the name.
int32_t findExtensionDot(const ZKString* path) {
    auto find = [](auto text) {
        // Starting at the last unit but one and stopping before index 0 leaves out a dot at either
        // end. The index is signed because a text of one unit or none starts below zero.
        for (auto i = static_cast<int32_t>(text.size()) - 2; i > 0; --i) {
            const auto unit = text[static_cast<size_t>(i)];
            if (unit == '.')
                return i;
            // A dot in a folder name is no extension: in "a.b/c" the slash ends the search first.
            if (isPathSeparator(unit))
                return notFound;
        }
        return notFound;
    };
    return ZKWithTexts(find, path);
}

bool beginsWithPathSeparator(const ZKString* path) {
    return ZKWithTexts([](auto text) { return !text.empty() && isPathSeparator(text.front()); }, path);
}

bool endsWithPathSeparator(const ZKString* path) {
    return ZKWithTexts([](auto text) { return !text.empty() && isPathSeparator(text.back()); }, path);
}

} // namespace

// -- Components

ZKString* ZKString::getLastPathComponent() {
    const int32_t separator = findLastPathSeparator(this);
    return separator == notFound ? this : getSubstringFromIndex(separator + 1);
}

ZKString* ZKString::getStringByDeletingLastPathComponent() {
    const int32_t separator = findLastPathSeparator(this);
    if (separator == notFound)
        return this;
    // The root keeps its separator, unless it is all there is.
    const bool isBelowRoot = separator == 0 && _length > 1;
    // "a/b" gives "a", "/a" gives "/", and "/" alone gives an empty text.
    return getSubstringToIndex(isBelowRoot ? 1 : separator);
}

ZKString* ZKString::getStringByAppendingPathComponent(ZKString* component) {
    ZKRef<ZKString> path = ZKNew<ZKString>();
    path->appendString(this);
    // A slash is added only if neither side brings one: "a" and "b" give "a/b".
    if (!endsWithPathSeparator(this) && !(component && beginsWithPathSeparator(component)))
        path->appendCString("/");
    path->appendString(component);
    path->makeImmutable();
    return path.autorelease();
}

// -- Extensions

ZKString* ZKString::getPathExtension() {
    const int32_t dot = findExtensionDot(this);
    return dot == notFound ? getEmptyString() : getSubstringFromIndex(dot + 1);
}

ZKString* ZKString::getStringByDeletingPathExtension() {
    const int32_t dot = findExtensionDot(this);
    return dot == notFound ? this : getSubstringToIndex(dot);
}

ZKString* ZKString::getStringByAppendingPathExtension(ZKString* extension) {
    return extension ? createWithFormat("%@.%@", this, extension) : createWithString(this);
}

bool ZKString::hasPathExtension(ZKString* extension) {
    if (!extension)
        return true;
    auto endsWithExtension = [](auto text, auto extensionText) {
        // At least one unit must stand before the dot, as in findExtensionDot: ".txt" has 4 units,
        // fewer than 3 + 2, and fails. The test also keeps the index below from wrapping.
        if (text.size() < extensionText.size() + 2 || !text.ends_with(extensionText))
            return false;
        return text[text.size() - extensionText.size() - 1] == '.';
    };
    return ZKWithTexts(endsWithExtension, this, extension);
}

// -- Abbreviations

ZKString* ZKString::getAbbreviatedString(int32_t mode, int32_t maximumLength) {
    const bool isKnownMode = mode >= AbbreviatesStart && mode <= AbbreviatesEnd;
    if (_length < 1 || !isKnownMode || _length <= maximumLength)
        return this;

    constexpr int32_t lengthOfDots = 3;
    ZKAssert(maximumLength >= lengthOfDots);
    const int32_t keptLength = maximumLength - lengthOfDots;
    int32_t lengthBeforeDots = mode == AbbreviatesEnd ? keptLength : 0;
    if (mode == AbbreviatesMiddle) {
        // The dots take the place of the middle unit; then both sides give way in turn, the right one first.
        const int32_t surplus = _length - 1 + lengthOfDots - maximumLength;
        // For 10 units and a maximum of 8, the surplus is 4 and 5 units may stay: 3 before the
        // dots, 2 behind. The cap keeps the right side from going negative, as with 4 units and a
        // maximum of 3.
        lengthBeforeDots = std::min(_length / 2 - surplus / 2, keptLength);
    }
    const int32_t lengthAfterDots = keptLength - lengthBeforeDots;
    return createWithFormat("%@...%@", getSubstringToIndex(lengthBeforeDots),
                            getSubstringFromIndex(_length - lengthAfterDots));
}

ZKString* ZKString::getAbbreviatedFileName(int32_t mode, int32_t maximumLength) {
    ZKString* name = getStringByDeletingPathExtension();
    ZKString* extension = getPathExtension();
    if (extension->getLength() == 0)
        return name->getAbbreviatedString(mode, maximumLength);
    // The extension and its dot stay whole: "picture.png" with a maximum of 9 leaves 5 for the
    // name, so cutting its end gives "pi....png". A name that must be cut needs at least 3.
    const int32_t maximumNameLength = maximumLength - extension->getLength() - 1;
    return createWithFormat("%@.%@", name->getAbbreviatedString(mode, maximumNameLength), extension);
}
