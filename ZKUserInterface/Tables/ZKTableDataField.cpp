/*
 * Shows the value of a table cell as text, with or without a formatter. With a formatter the value
 * becomes the title at once and is parsed back from it on reading. Without one a number is kept as
 * an object and shown only while there is no title, so setting a value has to clear what the
 * previous row left behind.
 */
#include "ZKUserInterface/Tables/ZKTableDataField.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Tables/ZKTableCellDrawing.h"

ZK_DESCRIBE(ZKTableDataField).toOne<&ZKTableDataField::_formatter>("_formatter", "ZKFormatter");

// The title may still be that of another row.
void ZKTableDataField::setObjectValue(ZKObject* object) {
    _number = _formatter ? nullptr : ZKCast<ZKNumber>(object);
    // The number was dropped above, so the formatted title is all that remains of the value.
    if (_formatter)
        return setTitle(_formatter->getStringForObjectValue(object));
    if (_number)
        setTitle(nullptr);
    Inherited::setObjectValue(object);
}

ZKObject* ZKTableDataField::getObjectValue() {
    if (_formatter)
        return _formatter->getObjectValueForString(getStringValue());
    // A title wins over the number, as in getStringValue; the plain integer value is the last
    // resort.
    if (ZKString* title = getTitle())
        return title;
    return _number ? _number.get() : ZKNumber::createWithInt(getIntValue());
}

ZKString* ZKTableDataField::getStringValue() {
    if (ZKString* title = getTitle())
        return title;
    return _number ? _number->getStringValue() : nullptr;
}

ZKFont* ZKTableDataField::getDrawingFont() { return ZKGetTableCellFont(this); }

// With the inset of 3 and an ascender of 11 the height is 2 * 3 + 11 = 17.
ZKSize ZKTableDataField::getMinimumSize() { return {10, 2 * getTextInset() + getDrawingFont()->getAscender()}; }

void ZKTableDataField::drawRect(ZKRect) {
    const ZKRect bounds = getBounds();
    ZKString* text = getStringValue();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // Set before cropping, which is handed this context.
    context->setFont(getDrawingFont());
    if (getTextCropping() != NoCropping)
        text = getCroppedString(text, context, {bounds.width - 2 * getTextInset(), bounds.height});
    const int32_t alignment = getTextAlignment();
    // Left and 255 share the path with the insets; other alignments are drawn within the full
    // bounds.
    if (alignment != ZKGraphicsContext::AlignLeft && alignment != 255)
        context->drawStringInRect(text, bounds, alignment);
    else
        ZKDrawTableCellTitle(this, text, getTextInset());
}
