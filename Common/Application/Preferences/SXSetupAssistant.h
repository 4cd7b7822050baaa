#pragma once

#include "ZKUserInterface/Documents/ZKWindowController.h"

/// Lets the user choose an audio device when he starts the application for the first time, and again until he has had
/// enough of it.
class SXSetupAssistant : public ZKWindowController {
    ZK_OBJECT(SXSetupAssistant, ZKWindowController)
public:
    /// Returns when the user has chosen, or closed the window. Without any device the process ends.
    void run();

    void openWindow() override;
    void windowWillClose() override;
    void performAction(ZKAction* action) override;

private:
    void chooseDevice();

    ZKRef<ZKPopUpButton> _devicePopUp;
    ZKRef<ZKSwitchButton> _askSwitch;
    ZKRef<ZKTextView> _questionTextView;
    ZKRef<ZKTextView> _infoTextView;
};
