/*
 * Declares the controller of the wave view window, which holds the view and its controls and turns
 * their action into options for the view.
 */
#pragma once

#include "ZKUserInterface/Documents/ZKWindowController.h"

class SXTestWaveView;

/// A window for experiments: the samples that the sound engine works on.
class SXTestWaveViewController : public ZKWindowController {
    ZK_OBJECT(SXTestWaveViewController, ZKWindowController)
public:
    static SXTestWaveViewController* getSharedController();

    void openWindow() override;
    void performAction(ZKAction* action) override;

    // Null until openWindow() has made the view.
    SXTestWaveView* getWaveView() const { return _waveView; }

private:
    // Defined in the .cpp file, so only code there can use it.
    template <class Control>
    ZKRef<Control> addControl(ZKRect frame);
    ZKRef<ZKSwitchButton> addSwitch(float x, const char* title);
    void updateWaveView();

    ZKRef<ZKView> _content;
    ZKRef<SXTestWaveView> _waveView;
    ZKRef<ZKTextField> _trackCountField;
    ZKRef<ZKSwitchButton> _syncPhaseSwitch;
    ZKRef<ZKSwitchButton> _separateSwitch; ///< for what comes next
    ZKRef<ZKSwitchButton> _stereoSwitch;
};
