#pragma once

#include "ZKUserInterface/Documents/ZKWindowController.h"

#include <array>

class SXDetectSoundfileParameters;
class ZKDisplayGroup;

/// The window in which the user edits one set of parameters for the detection of notes.
class SXDetectParametersController : public ZKWindowController {
    ZK_OBJECT(SXDetectParametersController, ZKWindowController)
public:
    static SXDetectParametersController* getSharedController();

    /// Returns when the user is done. Every change is in the set at once.
    void runModalForParameterSet(SXDetectSoundfileParameters* set);

    void openWindow() override;
    void windowDidClose() override;
    void performAction(ZKAction* action) override;

private:
    void showChoices();
    void takeChoices();

    ZKRef<ZKDisplayGroup> _displayGroup;
    std::array<ZKRef<ZKControl>, 3> _choices; ///< no, yes, or left to the detection
    bool _isRunning = false;
};
