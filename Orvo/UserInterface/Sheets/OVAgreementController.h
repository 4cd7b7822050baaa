#pragma once

#include "Orvo/UserInterface/Sheets/OVSheetController.h"
#include "ZKFoundation/Collections/ZKListOf.h"

class OVSoundbank;

/// Shows the agreement of a soundbank, which is registered when the user accepts it. Then the next one that waits has
/// its turn.
class OVAgreementController : public OVSheetController {
    ZK_OBJECT(OVAgreementController, OVSheetController)
public:
    /// OVSoundbank. The first one is that whose text is shown.
    ZKList* getPendingSoundbanks() const { return _pendingSoundbanks; }

    void loadView() override;
    void viewWasInstalled() override;

    // -- Sent by its buttons

    void accept(ZKAction* action);
    void acceptNot(ZKAction* action);

protected:
    void confirm() override {} // nobody agrees by a key that was meant for something else
    void dismiss() override { answer(false); }

private:
    void answer(bool isAccepted);
    void registerSoundbank(OVSoundbank* soundbank);

    ZKRef<ZKTextView> _textView;
    ZKListOf<OVSoundbank> _pendingSoundbanks;
};
