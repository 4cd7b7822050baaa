/*
 * Draws a pull-down button as a table cell through the shared cell functions: first its title,
 * inset by getTextInset(), then the arrow, which no setting here turns off.
 */
#include "ZKUserInterface/Tables/ZKTablePullDownDataField.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Tables/ZKTableCellDrawing.h"

ZK_DESCRIBE(ZKTablePullDownDataField);

ZKFont* ZKTablePullDownDataField::getDrawingFont() { return ZKGetTableCellFont(this); }

void ZKTablePullDownDataField::drawRect(ZKRect) {
    ZKDrawTableCellTitle(this, getTitle(), getTextInset());
    ZKDrawTableCellMenuArrow(this, ZKAppearance::PullDownButton);
}
