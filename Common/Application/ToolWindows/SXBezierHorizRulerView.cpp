#include "Common/Application/ToolWindows/SXBezierHorizRulerView.h"

#include "Common/UserInterface/Appearances/SXSkinColor.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

ZK_DESCRIBE(SXBezierHorizRulerView);

void SXBezierHorizRulerView::drawRect(ZKRect rect) {
    ZKRect bounds = getBounds();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(SXGetSkinColor("ground"_zk, ZKColor::colorWithRGB(0.9F, 0.9F, 0.9F)));
    context->fillRect(bounds);
    bounds.height -= 1;
    context->setColor(SXGetSkinColor("line"_zk, ZKColor::colorWithRGB(0.2F, 0.2F, 0.2F)));
    context->strokeRect(bounds);
}
