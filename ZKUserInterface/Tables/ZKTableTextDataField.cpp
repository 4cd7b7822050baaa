#include "ZKUserInterface/Tables/ZKTableTextDataField.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Tables/ZKTableCellDrawing.h"

ZK_DESCRIBE(ZKTableTextDataField);

ZKFont* ZKTableTextDataField::getDrawingFont() { return ZKGetTableCellFont(this); }

// While it is edited the text stands in the field editor.
void ZKTableTextDataField::drawRect(ZKRect) {
    if (!isEditing())
        ZKDrawTableCellTitle(this, getStringValue(), getTextInset());
}
