#pragma once

#include "ZKUserInterface/Windows/ZKViewController.h"

#include <initializer_list>
#include <optional>

/// A small window with a message and up to three buttons, which waits for one of them to be pressed.
class ZKAlertPanel : public ZKViewController {
    ZK_OBJECT(ZKAlertPanel, ZKViewController)
public:
    /// Answers the number of the button, or -1 when there is no desktop to ask on. A button without a title is left
    /// out.
    int32_t run(ZKString* title, ZKString* message, std::initializer_list<ZKString*> buttonTitles);
    /// Sent by the buttons.
    void answer(ZKAction* action);
    /// Presses the button "Cancel", if there is one. Devices send it; the Escape key is no answer.
    void performCancel(ZKAction* action);
    bool validateAction(ZKString* actionName) override;
    /// Some desktops offer to close every window, but that is no answer.
    bool windowShouldClose() override { return false; }

    /// Whether it came up in the middle of a step of undo, which goes on with the answer.
    void setInterruptsStep(bool interruptsStep) { _interruptsStep = interruptsStep; }
    bool interruptsStep() const { return _interruptsStep; }

private:
    bool _interruptsStep = true;
    std::optional<int32_t> _cancelAnswer;
};
