/*
 * Lets the tester edit the shared environment record in a window and stores it when the window
 * closes. The display group carries the record from openWindow to windowWillClose.
 */
#include "Common/Application/Reports/ZKBetaChecklistEnvironmentController.h"

#include "Common/Application/Reports/ZKBetaChecklistEnvironment.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"

ZK_DESCRIBE(ZKBetaChecklistEnvironmentController)
    .toOne<&ZKBetaChecklistEnvironmentController::_displayGroup>("_displayGroup", "ZKDisplayGroup");

void ZKBetaChecklistEnvironmentController::openWindow() {
    openWindowFromUserInterface("ZKBetaChecklistEnvironmentController"_zk, ZKNew<ZKDictionary>());
    ZKAssert(_displayGroup);
    ZKBetaChecklistEnvironment* environment = ZKBetaChecklistEnvironment::getSharedEnvironment();
    // The user interface has to be loaded before this, since loading it is what connects the
    // display group.
    _displayGroup->setDelegate(this);
    _displayGroup->setObject(environment);
    _displayGroup->selectObject(environment);
}

void ZKBetaChecklistEnvironmentController::windowWillClose() {
    // With no display group or no selection the stored record stays as it is.
    if (ZKObject* environment = _displayGroup ? _displayGroup->getSelectedObject() : nullptr)
        ZKBetaChecklistEnvironment::storeEnvironment(environment);
    Inherited::windowWillClose();
}
