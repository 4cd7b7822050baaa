#include "ZKUserInterface/UIDocuments/ZKUIDCustomView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

ZK_DESCRIBE(ZKUIDCustomView);

void ZKUIDCustomView::drawRect(ZKRect) {
    const ZKRef<ZKDictionary> userInfo = ZKNew<ZKDictionary>();
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKUIDWillShowTitleForObjectNotification"_zk, this,
                                                               userInfo, ZKPostNow);
    auto* title = userInfo->getObjectForKey<ZKString>("title"_zk);

    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    ZKAppearance* appearance = getAppearance();
    const ZKRect bounds = getBounds();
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
    context->drawStringInRect(title ? title : "Custom View"_zk, {4, 4, bounds.width - 8, bounds.height - 8},
                              ZKGraphicsContext::AlignCenter);
}
