#include "ZKUserInterface/Tables/ZKTablePopUpDataField.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Tables/ZKTableCellDrawing.h"

ZK_DESCRIBE(ZKTablePopUpDataField);

ZKFont* ZKTablePopUpDataField::getDrawingFont() { return ZKGetTableCellFont(this); }

void ZKTablePopUpDataField::drawRect(ZKRect) {
    ZKDrawTableCellTitle(this, getTitle(), getTextInset());
    if (!_showsArrows)
        return;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKPoint center = ZKGetTableCellArrowPlace(this);
    getAppearance()->drawDirectionTriangle(context, ZKAppearance::Down, center.x, center.y, 3);
    getAppearance()->drawDirectionTriangle(context, ZKAppearance::Up, center.x, center.y - 2, 3);
}
