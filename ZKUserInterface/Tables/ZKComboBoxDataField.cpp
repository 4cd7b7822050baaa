/*
 * Draws a table cell's title and, where wanted, a pull-down arrow, through the drawing functions
 * for table cells.
 */
#include "ZKUserInterface/Tables/ZKComboBoxDataField.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Tables/ZKTableCellDrawing.h"

ZK_DESCRIBE(ZKComboBoxDataField);

ZKFont* ZKComboBoxDataField::getDrawingFont() { return ZKGetTableCellFont(this); }

void ZKComboBoxDataField::drawRect(ZKRect) {
    if (!isEditing()) // else the field editor shows it
        ZKDrawTableCellTitle(this, getTitle(), getTextInset());
    // Does not depend on editing: the arrow stays while the field editor shows the title.
    if (_showsArrow)
        ZKDrawTableCellMenuArrow(this, ZKAppearance::PullDownButton);
}
