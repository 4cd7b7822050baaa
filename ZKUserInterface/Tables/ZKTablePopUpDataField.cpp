/*
 * Draws a pop-up button as a table cell: its title, inset by getTextInset(), in the font for table
 * cells, then an arrow unless setShowsArrows(false) was called.
 */
#include "ZKUserInterface/Tables/ZKTablePopUpDataField.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Tables/ZKTableCellDrawing.h"

ZK_DESCRIBE(ZKTablePopUpDataField);

ZKFont* ZKTablePopUpDataField::getDrawingFont() { return ZKGetTableCellFont(this); }

void ZKTablePopUpDataField::drawRect(ZKRect) {
    ZKDrawTableCellTitle(this, getTitle(), getTextInset());
    if (_showsArrows)
        ZKDrawTableCellMenuArrow(this, ZKAppearance::PopUpButton);
}
