/*
 * Ends a sheet and tells the panel's controller: Return and Escape reach closeSheet through
 * confirm and dismiss, and closeSheet takes the sheet off the root view before it calls
 * sheetDidEnd.
 */
#include "Orvo/UserInterface/Sheets/OVSheetController.h"

#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Views/ZKRootView.h"

ZK_DESCRIBE(OVSheetController).method<&OVSheetController::closeSheet>("closeSheet");

void OVSheetController::setProcessorController(OVProcessorController* controller) { _processorController = controller; }

void OVSheetController::closeSheet(ZKAction*) {
    // Ending the sheet may drop the last other reference to it, and _processorController is still
    // read afterwards.
    const ZKRef<OVSheetController> self = this;
    endSheet();
    if (_processorController)
        _processorController->sheetDidEnd();
}

void OVSheetController::handleEvent(ZKEvent* event) {
    // Null for all but key presses, which then go on to the inherited handler.
    ZKString* keys = event->getType() == ZKEvent::KeyDown ? event->getKeySequence() : nullptr;
    if (keys && keys->isEqual("\r"_zk))
        confirm();
    else if (keys && keys->isEqual("\x1b"_zk))
        dismiss();
    else
        Inherited::handleEvent(event);
}

void OVSheetController::endSheet() {
    // Without a root view there is nothing to end, but closeSheet still calls sheetDidEnd.
    if (ZKRootView* rootView = getView()->getRootView())
        rootView->endSheet(this);
}
