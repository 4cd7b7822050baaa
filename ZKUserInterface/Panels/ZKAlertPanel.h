#pragma once

#include "ZKUserInterface/Windows/ZKViewController.h"

#include <initializer_list>

/// A small window with a message and up to three buttons, which waits for one of them to be pressed.
class ZKAlertPanel : public ZKViewController {
    ZK_OBJECT(ZKAlertPanel, ZKViewController)
public:
    /// Answers the number of the button, or -1 when there is no desktop to ask on. A button without a title is left
    /// out.
    int32_t run(ZKString* title, ZKString* message, std::initializer_list<ZKString*> buttonTitles);
    /// Sent by the buttons.
    void answer(ZKAction* action);
    /// Some desktops offer to close every window, but that is no answer.
    bool windowShouldClose() override { return false; }
};
