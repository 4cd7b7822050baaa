/*
 * Draws a placeholder with a title that listeners may supply, and asks for it anew at each
 * drawing.
 */
#include "ZKUserInterface/UIDocuments/ZKUIDCustomView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/UIDocuments/ZKUIDPlaceholder.h"

ZK_DESCRIBE(ZKUIDCustomView);

void ZKUIDCustomView::drawRect(ZKRect) {
    const ZKRef<ZKDictionary> userInfo = ZKNew<ZKDictionary>();
    // Has to be posted at once: the title is read right afterwards, and a later answer would miss
    // this drawing.
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKUIDWillShowTitleForObjectNotification"_zk, this,
                                                               userInfo, ZKPostNow);
    auto* title = userInfo->getObjectForKey<ZKString>("title"_zk);
    ZKUIDDrawPlaceholder(getAppearance(), getBounds(), title ? title : "Custom View"_zk);
}
