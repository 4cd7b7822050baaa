/*
 * Finds or makes fonts and measures text with them. Requests by name, style and height go through
 * one cache and those for the default typeface through a second, which asks the current appearance
 * first; both end in makeFont where nothing is stored yet. Each font pairs a platform font, which
 * does the measuring, with a description, which answers for name, style and height. Archives hold
 * only those three values, and decoding looks the font up again.
 */
#include "ZKUserInterface/Graphics/ZKFont.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <cmath>
#include <map>
#include <tuple>

ZK_DESCRIBE(ZKFont);

ZK_DESCRIBE(ZKFontDescription)
    .field<&ZKFontDescription::_name>("_name")
    .field<&ZKFontDescription::_height>("_height")
    .field<&ZKFontDescription::_style>("_style");

namespace {

constexpr const char* plainFamily = "Sans";
constexpr float plainHeight = 11;

using FontKey = std::tuple<std::string, int32_t, float>;

std::map<FontKey, ZKRef<ZKFont>>& getFonts() {
    // The map itself is never deleted, so no destructor releases fonts at exit; releaseFontCaches
    // empties it instead.
    static auto& fonts = *new std::map<FontKey, ZKRef<ZKFont>>;
    return fonts;
}

// The first height asked for decides for all that have the same whole number.
std::map<int32_t, ZKRef<ZKFont>>& getDefaultFonts() {
    static auto& fonts = *new std::map<int32_t, ZKRef<ZKFont>>;
    return fonts;
}

} // namespace

// -- Making fonts

ZKFont* ZKFont::makeFont(ZKString* name, int32_t style, float height) {
    ZKRef<ZKFont> font = ZKNew<ZKFont>();
    font->_font = platform::Font::make(name->getUTF8String(), height, style & Bold, style & Italic);
    font->_description = ZKNew<ZKFontDescription>();
    font->_description->setName(name);
    // Other bits are dropped, so getStyle yields 0 to 3.
    font->_description->setStyle(style & (Bold | Italic));
    font->_description->setHeight(height);
    return font.autorelease();
}

ZKFont* ZKFont::fontWithNameStyleHeight(ZKString* fontNameString, int32_t style, float height) {
    ZKAssert(fontNameString != 0);
    // A first request inserts an empty entry, which is then filled in place. The reference stays
    // valid meanwhile because std::map does not move its entries.
    ZKRef<ZKFont>& font = getFonts()[{fontNameString->getUTF8String(), style, height}];
    if (!font)
        font = makeFont(fontNameString, style, height);
    return font;
}

ZKFont* ZKFont::defaultFontWithHeight(float height) {
    // The appearance is asked on each call and its answer is not stored here, so a change of
    // appearance takes effect at once.
    if (ZKFont* font = ZKAppearance::getCurrentAppearance()->getOwnFontWithHeight(height))
        return font;
    ZKRef<ZKFont>& font = getDefaultFonts()[ZKTruncate(height)];
    // Heights between 0 and 12 go to Arial through the shared cache, and from 12 on to the plain
    // family. A height of 0 gives the plain family at 11.
    if (!font)
        font = height > 0 && height < 12
                   ? fontWithNameStyleHeight("Arial"_zk, Plain, height)
                   : makeFont(ZKString::createWithUTF8String(plainFamily), Plain, height > 0 ? height : plainHeight);
    return font;
}

ZKFont* ZKFont::ansiVariableFontWithHeight(float height) { return defaultFontWithHeight(height); }

ZKFont* ZKFont::getUserFont() { return ZKAppearance::getCurrentAppearance()->getUserFont(); }

// Fonts retained elsewhere live on, but the next request makes a new object. A font must not be
// compared by pointer across this call, nor kept as a plain pointer.
void ZKFont::releaseFontCaches() {
    getFonts().clear();
    getDefaultFonts().clear();
}

ZKFont* ZKFont::fontWithHeight(float height) {
    ZKAssert(height > 0);
    return fontWithNameStyleHeight(getName(), getStyle(), height);
}

ZKFont* ZKFont::fontWithStyle(int32_t style) {
    // One common bit is enough to leave the style alone: a bold font asked for Bold | Italic stays
    // merely bold, while a plain one becomes both.
    const bool hasPart = getStyle() & style;
    return fontWithNameStyleHeight(getName(), hasPart ? getStyle() : getStyle() | style, getSize());
}

// -- What it is like

ZKString* ZKFont::getName() const { return _description->getName(); }
int32_t ZKFont::getStyle() const { return _description->getStyle(); }
float ZKFont::getSize() const { return _description->getHeight(); }
float ZKFont::getAscender() const { return static_cast<float>(_font->ascent()); }
float ZKFont::getLineHeight() const { return static_cast<float>(_font->ascent() + _font->descent()); }

float ZKFont::getTopInRect(ZKRect rect, int32_t alignment) const {
    // Works with the size and not the line height. In a rectangle 20 high, a font of size 11
    // leaves room 7: the text begins at 0 for the top, 7 for the bottom and 3 for the middle.
    const float room = rect.height - getSize() - 2;
    return rect.y + (alignment & ZKGraphicsContext::AlignTop      ? 0
                     : alignment & ZKGraphicsContext::AlignBottom ? std::floor(room)
                                                                  : std::floor((room - 1) / 2));
}

ZKSize ZKFont::getStringWidth(ZKString* string) const {
    // Empty text still has a height, but it is the size and not the line height that other text
    // gets.
    if (!string || string->getLength() == 0)
        return {0, getSize()};
    return {static_cast<float>(_font->widthOf(string->getUniCharsView())), getLineHeight()};
}

ZKSize ZKFont::getCharacterSize(char16_t character, char16_t nextCharacter) const {
    // Both characters are laid out together, and the distance between the first two edges is the
    // width of the first one beside its neighbour.
    const char16_t text[] = {character, nextCharacter ? nextCharacter : u' '};
    const std::vector<double> edges = _font->edgesOf({text, 2});
    return {static_cast<float>(edges[1] - edges[0]), getLineHeight()};
}

void ZKFont::set() {
    ZKAssert(ZKGraphicsContext::getCurrentContext());
    ZKGraphicsContext::getCurrentContext()->setFont(this);
}

// In archives without keys a font is stored by its description, and here stands a number that means nothing.
void ZKFont::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    if (!coder->isKeyValueArchiver())
        return coder->encodeInt(0);
    coder->encodeObjectForKey(getName(), "name"_zk);
    coder->encodeIntForKey(getStyle(), "style"_zk);
    coder->encodeFloatForKey(getSize(), "height"_zk);
}

void ZKFont::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    const bool hasKeys = coder->isKeyValueUnarchiver();
    // Read only to move past the number that encodeWithCoder wrote, so that the next value is
    // found in its place.
    if (!hasKeys)
        coder->decodeInt();
    auto* name = hasKeys ? coder->decodeObjectOfKindForKey<ZKString>("name"_zk) : nullptr;
    const float height = name ? coder->decodeFloatForKey("height"_zk) : 0;
    // Without a name or a positive height the plain font stands in, so a decoded font always has
    // both its parts. This object is not the cached one but shares that one's platform font and
    // description.
    const ZKRef<ZKFont> font = height > 0 ? fontWithNameStyleHeight(name, coder->decodeIntForKey("style"_zk), height)
                                          : makeFont(ZKString::createWithUTF8String(plainFamily), Plain, plainHeight);
    _font = font->_font;
    _description = font->_description;
}

// -- Descriptions

ZKFont* ZKFontDescription::getFont() {
    return _name && _height > 0 ? ZKFont::fontWithNameStyleHeight(_name, _style, _height) : nullptr;
}

void ZKFontDescription::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    // Without keys only the order tells the values apart, so initWithCoder must read name, height
    // and style in this same sequence.
    coder->encodeObject(_name);
    coder->encodeFloat(_height);
    coder->encodeInt(_style);
}

void ZKFontDescription::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _name = coder->decodeObjectOfKind<ZKString>();
    _height = coder->decodeFloat();
    _style = coder->decodeInt();
}
