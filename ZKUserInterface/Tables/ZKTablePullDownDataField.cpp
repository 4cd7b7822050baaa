#include "ZKUserInterface/Tables/ZKTablePullDownDataField.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Tables/ZKTableCellDrawing.h"

ZK_DESCRIBE(ZKTablePullDownDataField);

ZKFont* ZKTablePullDownDataField::getDrawingFont() { return ZKGetTableCellFont(this); }

void ZKTablePullDownDataField::drawRect(ZKRect) {
    ZKDrawTableCellTitle(this, getTitle(), getTextInset());
    const ZKPoint center = ZKGetTableCellArrowPlace(this);
    getAppearance()->drawDirectionTriangle(ZKGraphicsContext::getCurrentContext(), ZKAppearance::Down, center.x,
                                           center.y - 1, 4);
}
