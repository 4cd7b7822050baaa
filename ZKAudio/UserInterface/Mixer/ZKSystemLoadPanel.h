#pragma once

#include "ZKUserInterface/Documents/ZKWindowController.h"

/// A small window that tells how much of the time there is the audio device needs for its processing.
class ZKSystemLoadPanel : public ZKWindowController {
    ZK_OBJECT(ZKSystemLoadPanel, ZKWindowController)
public:
    static ZKSystemLoadPanel* getSharedPanel();
    void showPanel() { showWindow(); }

    void openWindow() override;
    void performAction(ZKAction* action) override;
    void releaseObjects() override;

private:
    void update();

    ZKRef<ZKProgressBar> _deviceBar;
    ZKRef<ZKTimer> _updateTimer;
};
