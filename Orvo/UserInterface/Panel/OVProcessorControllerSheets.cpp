// The panel's colour, and what stands in front of it: sheets and alerts.

#include "Orvo/Engine/OVSoundbank.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorView.h"
#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "Orvo/UserInterface/Sheets/OVAgreementController.h"
#include "Orvo/UserInterface/Sheets/OVInfoPanelController.h"
#include "Orvo/UserInterface/Sheets/OVSetupController.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Views/ZKRootView.h"

// Changes the appearance and runs whatever stands in front of the panel. Sheets are created on
// first use, kept for later and given this controller before they are shown. All of them go
// through showSheet, which lets only one stand at a time. When a sheet has ended, sheetDidEnd
// brings the editor tab back to work.
void OVProcessorController::setColor(ZKString* name) {
    ZKAppearance* appearance = ZKAppearance::getAppearanceWithIdentifier(
        ZKString::createWithFormat("com.kestrelhorn.vaspen.%@", name ? name : "green"_zk));
    // A name that leads to no appearance is ignored, and the current one isn't set again.
    if (appearance && appearance != ZKAppearance::getCurrentAppearance())
        ZKAppearance::setCurrentAppearance(appearance);
}

void OVProcessorController::showSheet(ZKViewController* controller) {
    // A request that comes while another sheet is up is dropped, not queued.
    if (ZKRootView* rootView = getView()->getRootView(); rootView && !rootView->getSheetController())
        rootView->beginSheet(controller);
}

void OVProcessorController::endSheet(ZKViewController* controller) {
    ZKRootView* rootView = getView()->getRootView();
    // Only the sheet that is really shown is ended, so a late call can't close another
    // controller's sheet.
    if (rootView && rootView->getSheetController() == controller)
        rootView->endSheet(controller);
}

void OVProcessorController::tellUser(ZKString* message) {
    if (ZKApplication* application = ZKApplication::getApplication())
        application->runAlertPanel(nullptr, message);
    else
        ZKLog("%@", message);
}

void OVProcessorController::runSetupSheet() {
    if (!_setupController)
        _setupController = ZKNew<OVSetupController>();
    _setupController->setProcessorController(this);
    _setupController->refresh();
    // sheetDidEnd makes up for this by treating the editor tab as newly selected.
    if (_zoroView)
        _zoroView->stopPlayPositionTimer();
    showSheet(_setupController);
}

void OVProcessorController::runInfoSheet() {
    if (!_infoPanelController)
        _infoPanelController = ZKNew<OVInfoPanelController>();
    _infoPanelController->setProcessorController(this);
    if (_zoroView)
        _zoroView->stopPlayPositionTimer();
    showSheet(_infoPanelController);
}

OVAgreementController* OVProcessorController::getAgreementController() {
    if (!_agreementController) {
        _agreementController = ZKNew<OVAgreementController>();
        _agreementController->setProcessorController(this);
    }
    return _agreementController;
}

void OVProcessorController::showAgreementForSoundbank(OVSoundbank* soundbank) {
    // Noted before the sheet is requested, so the soundbank stays on the list even if showSheet
    // refuses because a sheet is already up. Null just shows what is pending.
    if (soundbank)
        getAgreementController()->getPendingSoundbanks()->addObject(soundbank);
    showSheet(getAgreementController());
}

void OVProcessorController::sheetDidEnd() {
    if (_tabView && _tabView->getSelectedItemIndex() == EditorTab)
        tabViewDidSelectItem(_tabView, _tabView->getSelectedItem());
}
