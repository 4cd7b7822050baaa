/*
 * Takes a queue of soundbanks through their agreements, one at a time. When the view is installed,
 * the text of the first in the queue is shown. Both buttons and a dismissal lead to answer, which
 * takes that soundbank off the queue, registers it if it was accepted, and has the panel show the
 * next one or go on.
 */
#include "Orvo/UserInterface/Sheets/OVAgreementController.h"

#include "Orvo/Engine/OVSoundbank.h"
#include "Orvo/Engine/OVSoundbankRegistry.h"
#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Text/ZKTextView.h"

ZK_DESCRIBE(OVAgreementController)
    .toOne<&OVAgreementController::_textView>("_textView", "ZKTextView")
    .method<&OVAgreementController::accept>("accept")
    .method<&OVAgreementController::acceptNot>("acceptNot");

void OVAgreementController::loadView() {
    loadViewFromUserInterface("OVAgreement"_zk);
    ZKAssert(_textView);
    _textView->setEditable(false);
}

// In the look that the panel has now.
void OVAgreementController::viewWasInstalled() {
    ZKAppearance* appearance = ZKAppearance::getCurrentAppearance();
    _textView->setFont(appearance->getUserFont());
    _textView->setForegroundColor(appearance->getBlackColor());
    ZKString* text = _pendingSoundbanks.isEmpty() ? nullptr : _pendingSoundbanks.getFirst()->getAgreementText();
    // An empty queue or a soundbank without a text clears the view, so that no earlier agreement
    // stays in it.
    _textView->setString(text ? text : ""_zk);
}

void OVAgreementController::accept(ZKAction*) { answer(true); }
void OVAgreementController::acceptNot(ZKAction*) { answer(false); }

void OVAgreementController::answer(bool isAccepted) {
    // Keeps this controller alive to the end of the method, since its fields are still read after
    // the sheet has ended.
    const ZKRef<OVAgreementController> self = this;
    endSheet();
    if (!_pendingSoundbanks.isEmpty()) {
        const ZKRef<OVSoundbank> soundbank = _pendingSoundbanks.getFirst();
        // It must leave the queue before the panel shows the sheet again, or the same text would
        // come back. The local reference keeps it alive for the registration.
        _pendingSoundbanks.removeAtIndex(0);
        if (isAccepted)
            registerSoundbank(soundbank);
    }
    OVProcessorController* panel = getProcessorController();
    if (!panel)
        return;
    // The last answer decides what follows. Declining the first of two and accepting the second
    // opens the setup sheet; the other way round, the panel is merely told that the sheet has
    // ended.
    if (!_pendingSoundbanks.isEmpty())
        panel->showAgreementForSoundbank(nullptr);
    else if (isAccepted)
        panel->runSetupSheet();
    else
        panel->sheetDidEnd();
}

// Another panel may have registered it meanwhile.
void OVAgreementController::registerSoundbank(OVSoundbank* soundbank) {
    OVSoundbankRegistry* registry = OVSoundbankRegistry::getSharedRegistry();
    registry->readStoredSoundbanks();
    if (registry->isRegistered(soundbank->getIdentifier()))
        return;
    registry->addSoundbank(soundbank);
    registry->soundbanksDidChange(this);
}
