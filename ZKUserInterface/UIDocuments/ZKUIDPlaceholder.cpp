#include "ZKUserInterface/UIDocuments/ZKUIDPlaceholder.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

void ZKUIDDrawPlaceholder(ZKAppearance* appearance, ZKRect bounds, ZKString* title) {
    constexpr float margin = 4;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->saveGraphicsState();
    const ZKScopeExit end([=] { context->restoreGraphicsState(); });
    context->clipToRect(bounds);
    context->setColor(
        ZKColor::colorByInterpolating(appearance->getDarkGrayColor(), appearance->getLightGrayColor(), 0.5f));
    context->fillRect(bounds);
    context->setColor(appearance->getDarkGrayColor());
    context->setLineWidth(1);
    context->strokeRect(bounds);
    context->setColor(appearance->getBlackColor());
    context->setFont(appearance->getSystemFont());
    context->drawStringInRect(title, ZKGrowRect(bounds, -margin), ZKGraphicsContext::AlignCenter);
}
