/*
 * Keeps a title made from the value it is given and draws a cropped form of it, while
 * getContentSize measures the uncropped string.
 */
#include "ZKUserInterface/Controls/ZKLabel.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"

ZK_DESCRIBE(ZKLabel).toOne<&ZKLabel::_formatter>("_formatter", "ZKFormatter");

ZKLabel::ZKLabel() { setTextAlignment(ZKGraphicsContext::AlignRight); }

// A formatter takes precedence, even for strings. Without one, a value that is not a ZKString is
// logged and the old title stays.
void ZKLabel::setObjectValue(ZKObject* object) {
    if (!object)
        setTitle(""_zk);
    else if (_formatter)
        setTitle(_formatter->getStringForObjectValue(object));
    else if (object->isMemberOfClassWithName("ZKString"_zk))
        setStringValue(static_cast<ZKString*>(object));
    else
        ZKLog("Label: Cannot set value '%s'", object->getObjectDescription());
}

ZKSize ZKLabel::getContentSize() { return getDrawingFont()->getStringWidth(getStringValue()); }

void ZKLabel::drawRect(ZKRect) {
    ZKAppearance* appearance = getAppearance();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // The last two arguments stand for pressed and focused, which a label does not show.
    appearance->drawTitle(context, ZKAppearance::Label, getBounds(), getCroppedTitle(ZKAppearance::Label), getFont(),
                          getTextAlignment(), getIsEnabled(), false, 0);
}

void ZKLabel::concludeDrop(ZKDraggingInfo* info) {
    // Goes straight to the title, past the formatter.
    setTitle(ZKCast<ZKString>(info->getPasteboard()->getObjectForType("ZKStringPboardType"_zk)));
}
