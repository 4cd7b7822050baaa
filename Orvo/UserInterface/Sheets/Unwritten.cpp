// Bodies that are still to be written. Each leaves this file when it gets its own.
#include "Orvo/Engine/OVSoundbank.h"
#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "Orvo/UserInterface/Sheets/OVAgreementController.h"
#include "Orvo/UserInterface/Sheets/OVExportMidiSettings.h"
#include "Orvo/UserInterface/Sheets/OVExportMidiSheet.h"
#include "Orvo/UserInterface/Sheets/OVInfoPanelController.h"
#include "Orvo/UserInterface/Sheets/OVSetupController.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(OVAgreementController);
void OVAgreementController::setProcessorController(OVProcessorController*) {}
// The qualified name calls ZKViewController's version directly, without virtual dispatch, so the
// call can't come back here.
void OVAgreementController::loadView() { ZKViewController::loadView(); }
void OVAgreementController::viewWasInstalled() {}
void OVAgreementController::accept(ZKAction*) {}
void OVAgreementController::acceptNot(ZKAction*) {}

ZK_DESCRIBE(OVExportMidiSettings);
// The value is dropped, whatever its range: after setPitchBendRange(12) the settings are as they
// were before.
void OVExportMidiSettings::setPitchBendRange(int32_t) {}
void OVExportMidiSettings::readFromPreferences() {}
// Neither this nor readFromPreferences touches the preferences or the object, so the order in
// which they are called makes no difference.
void OVExportMidiSettings::writeToPreferences() {}

ZK_DESCRIBE(OVExportMidiSheet);
// The new sheet is handed over autoreleased: a caller that needs it for longer than the current
// pool lives has to retain it.
OVExportMidiSheet* OVExportMidiSheet::createSheet() { return ZKNew<OVExportMidiSheet>().autorelease(); }
void OVExportMidiSheet::setProcessorController(OVProcessorController*) {}
// The pointer isn't stored, so the settings stay wholly with the caller.
void OVExportMidiSheet::setSettings(OVExportMidiSettings*) {}
void OVExportMidiSheet::performCancel(ZKAction*) {}
void OVExportMidiSheet::performExport(ZKAction*) {}

ZK_DESCRIBE(OVInfoPanelController);
void OVInfoPanelController::setProcessorController(OVProcessorController*) {}
// As in OVAgreementController, the view comes from ZKViewController's own loading, with nothing
// added to it.
void OVInfoPanelController::loadView() { ZKViewController::loadView(); }
void OVInfoPanelController::closeSheet(ZKAction*) {}
void OVInfoPanelController::openKestrelhornWebSite(ZKAction*) {}
void OVInfoPanelController::openTarvinoxWebSite(ZKAction*) {}

ZK_DESCRIBE(OVSetupController);
void OVSetupController::setProcessorController(OVProcessorController*) {}
void OVSetupController::loadView() { ZKViewController::loadView(); }
// Superview and rectangle go on unchanged to ZKViewController, which does all the work.
void OVSetupController::installViewInView(ZKView* superview, ZKRect rect) {
    ZKViewController::installViewInView(superview, rect);
}
// The empty braces make a false bool. The string isn't read, so the answer is the same for every
// action, and null does no harm.
bool OVSetupController::validateAction(ZKString*) { return {}; }
void OVSetupController::refresh() {}
void OVSetupController::showParameterValue(int32_t) {}
void OVSetupController::learnKeyZone() {}
// The list is neither kept nor changed, and stays the caller's.
void OVSetupController::addSoundbankFiles(ZKList*) {}
void OVSetupController::performAddSoundbanks(ZKAction*) {}
void OVSetupController::performDeleteSoundbanks(ZKAction*) {}
void OVSetupController::performReassignSoundbanks(ZKAction*) {}
void OVSetupController::performSortSoundbanks(ZKAction*) {}
void OVSetupController::takeAutosyncTempo(ZKAction*) {}
void OVSetupController::takeColor(ZKAction*) {}
void OVSetupController::takeDisplayMode(ZKAction*) {}
void OVSetupController::closeSheet(ZKAction*) {}
// False for every group and list, without a look at either.
bool OVSetupController::displayGroupShouldRemoveObjects(ZKDisplayGroup*, ZKList*) { return {}; }
void OVSetupController::displayGroupDidRemoveObjects(ZKDisplayGroup*, ZKList*) {}
void OVSetupController::displayGroupDidMoveObjects(ZKDisplayGroup*, ZKList*, int32_t) {}
// The empty braces give 0 here, whatever the pasteboard holds and whichever index or table is
// passed.
int32_t OVSetupController::displayGroupValidateDrop(ZKDisplayGroup*, ZKPasteboard*, int32_t, ZKTableView*) {
    return {};
}
// Answers false and leaves the pasteboard unread, in line with the 0 from
// displayGroupValidateDrop.
bool OVSetupController::displayGroupAcceptDrop(ZKDisplayGroup*, ZKPasteboard*, int32_t, ZKTableView*) { return {}; }
