/*
 * Hands key presses to the next responder instead of acting on them, and keeps the accelerator
 * table suspended from becoming first responder until resigning it.
 */
#include "ZKUserInterface/Tables/ZKShortCutTableView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAccelerators.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Views/ZKClipView.h"

ZK_DESCRIBE(ZKShortCutTableView);

void ZKShortCutTableView::handleEvent(ZKEvent* event) {
    if (ZKClipView* clipView = getEnclosingClipView(); clipView && event->getType() == ZKEvent::ScrollWheel)
        return clipView->handleEvent(event); // the next responder is there for the keys
    if (event->getType() != ZKEvent::KeyDown)
        return Inherited::handleEvent(event);
    // Without a next responder the key is dropped; the table's own key handling does not see it.
    if (const ZKRef<ZKResponder> next = getNextResponder())
        next->handleEvent(event);
}

void ZKShortCutTableView::becomeFirstResponder() {
    Inherited::becomeFirstResponder();
    ZKSuspendAcceleratorTable();
}

bool ZKShortCutTableView::resignFirstResponder() {
    ZKRestoreAcceleratorTable();
    return Inherited::resignFirstResponder();
}
