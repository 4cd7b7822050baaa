#pragma once

#include "ZKAudio/UserInterface/Midi/ZKMidiDeviceConfigCtrl.h"
#include "ZKFoundation/Collections/ZKListOf.h"

class SXRemoteMixerCtrl;
class ZKMidiDeviceConfigCtrlPupUpButton;

/// Sets up a control surface: its ports, and what its function keys do. What stands in the window comes from the UI
/// document of the subclass. It does not follow changes that are made elsewhere.
class SXRemoteMixerSetupCtrl : public ZKMidiDeviceConfigCtrl {
    ZK_OBJECT(SXRemoteMixerSetupCtrl, ZKMidiDeviceConfigCtrl)
public:
    void didLoadUserInterface() override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;

protected:
    SXRemoteMixerCtrl* getSurface() const;
    virtual void updateControls();

private:
    void setUserAction(ZKString* name);

    ZKRef<ZKPopUpButton> _inputPortPopUp;
    ZKRef<ZKPopUpButton> _outputPortPopUp;
    ZKListOf<ZKMidiDeviceConfigCtrlPupUpButton> _userActionButtons; ///< in the order of the keys
};
