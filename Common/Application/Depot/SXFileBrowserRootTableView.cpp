/*
 * Draws the table as usual and then one dividing line on top of it, placed by the number of
 * volumes.
 */
#include "Common/Application/Depot/SXFileBrowserRootTableView.h"

#include "Common/Application/Depot/SXDepotPlaces.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

ZK_DESCRIBE(SXFileBrowserRootTableView);

void SXFileBrowserRootTableView::drawRect(ZKRect rect) {
    Inherited::drawRect(rect);
    if (!_places)
        return;
    // Rows count from 0, so with 3 volumes this is row 3, the first after them, and the line runs
    // 1 above its top.
    const ZKRect row = getRectOfRow(_places->getVolumeCount());
    ZKColor* gridColor = getAppearance()->getColorForKey("browserGidColor"_zk);
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(gridColor ? gridColor : getAppearance()->getDarkGrayColor());
    context->setLineWidth(1);
    context->drawLine(row.x, row.y - 1, row.x + row.width - 1, row.y - 1);
}
