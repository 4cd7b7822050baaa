#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/Windows/ZKViewController.h"

class OVProcessorController;
class OVSoundbank;

/// Shows the agreement of a soundbank as a sheet over the panel. The soundbank is registered when the user accepts;
/// then the next one that waits has its turn.
class OVAgreementController : public ZKViewController {
    ZK_OBJECT(OVAgreementController, ZKViewController)
public:
    /// Retained: the panel takes itself away here when its view goes.
    void setProcessorController(OVProcessorController* controller);

    /// OVSoundbank. The first one is that whose text is shown.
    ZKList* getPendingSoundbanks() const { return _pendingSoundbanks; }

    void loadView() override;
    void viewWasInstalled() override;

    // -- Sent by its buttons

    void accept(ZKAction* action);
    void acceptNot(ZKAction* action);

private:
    ZKRef<ZKTextView> _textView;
    ZKListOf<OVSoundbank> _pendingSoundbanks;
    ZKRef<OVProcessorController> _processorController;
};
