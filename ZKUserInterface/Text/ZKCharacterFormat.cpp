/*
 * Keeps a font and its description in step. setFont derives the description from the font, and
 * getFont goes the other way when only the description is there, as after decoding. New formats
 * begin black and with the rendering style shared by the whole program.
 */
#include "ZKUserInterface/Text/ZKCharacterFormat.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"

ZK_DESCRIBE(ZKCharacterFormat)
    .toOne<&ZKCharacterFormat::_textColor>("_textColor", "ZKColor")
    .field<&ZKCharacterFormat::_renderingStyle>("_renderingStyle")
    .toOne<&ZKCharacterFormat::_fontDescription>("_fontDescription", "ZKFontDescription")
    .method<&ZKCharacterFormat::setFont>("setFont")
    .method<&ZKCharacterFormat::getFont>("getFont");

namespace {

int32_t textRenderingMode = 0;

// Two nulls are equal, and one null is equal to nothing else, so isEqual is not called on null.
bool areEqual(ZKObject* a, ZKObject* b) { return a == b || (a && b && a->isEqual(b)); }

} // namespace

int32_t ZKCharacterFormat::getTextRenderingMode() { return textRenderingMode; }
void ZKCharacterFormat::setTextRenderingMode(int32_t mode) { textRenderingMode = mode; }

void ZKCharacterFormat::initObject() {
    Inherited::initObject();
    _textColor = ZKColor::blackColor();
    _renderingStyle = textRenderingMode;
}

void ZKCharacterFormat::initWithFont(ZKFont* font) {
    ZKAssert(font);
    initObject();
    setFont(font);
}

void ZKCharacterFormat::setFont(ZKFont* font) {
    _font = font;
    _fontDescription = font ? font->getFontDescription() : nullptr;
    fontDidChange();
}

ZKFont* ZKCharacterFormat::getFont() {
    // Goes through setFont, so fontDidChange is called here too. If the description yields no
    // font, the result is null and the next call tries again.
    if (!_font && _fontDescription)
        if (ZKFont* font = _fontDescription->getFont())
            setFont(font);
    return _font;
}

bool ZKCharacterFormat::isEqual(ZKObject* object) {
    auto* other = ZKCast<ZKCharacterFormat>(object);
    return other == this || (other && isMemberOfClassOfObject(other) && areEqual(getFont(), other->getFont()) &&
                             areEqual(_textColor, other->_textColor));
}

// Equal formats have equal colours and therefore equal hashes; formats that differ only in font
// share one.
uint32_t ZKCharacterFormat::getHash() { return _textColor ? _textColor->getHash() : 0; }

void ZKCharacterFormat::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    ZKAssert(_fontDescription);
    getFont();
}
