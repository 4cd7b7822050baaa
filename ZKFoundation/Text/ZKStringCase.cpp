// Upper and lower case, and the names that key-value coding makes from others. Only the letters A to Z have a case.

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Text/ZKStringForms.h"

#include <string>

namespace {

// Adding 32 turns 'A' (65) into 'a' (97). A unit outside A to Z comes back as it is.
template <class Unit>
Unit toLowercase(Unit unit) {
    return unit >= 'A' && unit <= 'Z' ? static_cast<Unit>(unit + 32) : unit;
}

// A copy in which `change` has been at work on the text.
template <class Change>
ZKString* createChanged(ZKString* string, Change&& change) {
    // The copy takes its unit type from the view it is given, so `change` has to work on narrow
    // and wide units alike.
    auto copy = [&](auto text) {
        std::basic_string changed(text);
        change(changed);
        return ZKStringWithText(changed);
    };
    return ZKWithTexts(copy, string);
}

} // namespace

ZKString* ZKString::getUppercaseString() {
    return createChanged(this, [](auto& text) {
        for (auto& unit : text)
            unit = ZKUppercaseCharacter(unit);
    });
}

ZKString* ZKString::getLowercaseString() {
    return createChanged(this, [](auto& text) {
        for (auto& unit : text)
            unit = toLowercase(unit);
    });
}

ZKString* ZKString::getCapitalizedFirstCharacterString() {
    return createChanged(this, [](auto& text) {
        if (!text.empty())
            text[0] = ZKUppercaseCharacter(text[0]);
    });
}

ZKString* ZKString::getUncapitalizedFirstCharacterString() {
    return createChanged(this, [](auto& text) {
        if (!text.empty())
            text[0] = toLowercase(text[0]);
    });
}

ZKString* ZKString::getCapitalizedWord() { return getLowercaseString()->getCapitalizedFirstCharacterString(); }

// The separators are dropped and the words joined: "hello_BIG world" becomes "HelloBigWorld". An
// empty word between two separators adds nothing.
ZKString* ZKString::getCapitalizedString() {
    ZKRef<ZKString> result = ZKNew<ZKString>();
    for (ZKString* word : ZKEach<ZKString>(getComponentsSeparatedByCharactersInString("_ \t\n\r"_zk)))
        result->appendString(word->getCapitalizedWord());
    result->makeImmutable();
    return result.autorelease();
}

ZKString* ZKString::getPluralizedString() {
    if (_length == 0)
        return getEmptyString();
    // "city" is cut to "cit" and becomes "cities". The capital form below keeps its ending in
    // capitals.
    if (hasSuffix("y"_zk))
        return createWithFormat("%@ies", getSubstringToIndex(_length - 1));
    if (hasSuffix("Y"_zk))
        return createWithFormat("%@IES", getSubstringToIndex(_length - 1));
    return createWithFormat("%@s", this);
}

ZKString* ZKString::getSingularizedString() {
    if (_length == 0)
        return getEmptyString();
    // "cities" loses three units and becomes "city". The minimum of 4 keeps "ies" itself from
    // shrinking to a bare "y"; it goes on to the last line and gives "ie".
    if (_length >= 4 && hasSuffix("ies"_zk))
        return createWithFormat("%@y", getSubstringToIndex(_length - 3));
    if (_length >= 4 && hasSuffix("IES"_zk))
        return createWithFormat("%@Y", getSubstringToIndex(_length - 3));
    // The last unit goes whatever it is, so the caller has to pass a plural.
    return getSubstringToIndex(_length - 1);
}
