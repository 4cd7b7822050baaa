/*
 * Paints a ruler's background and outline into the current graphics context. The fill comes first,
 * or it would cover the line, and the two rectangles may differ in size.
 */
#include "Common/Application/ToolWindows/SXBezierRuler.h"

#include "Common/UserInterface/Appearances/SXSkinColor.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

void SXDrawBezierRuler(ZKRect bounds, ZKRect frame) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(SXGetSkinColor("ground"_zk, ZKColor::colorWithRGB(0.9F, 0.9F, 0.9F)));
    context->fillRect(bounds);
    context->setColor(SXGetSkinColor("line"_zk, ZKColor::colorWithRGB(0.2F, 0.2F, 0.2F)));
    context->strokeRect(frame);
}
