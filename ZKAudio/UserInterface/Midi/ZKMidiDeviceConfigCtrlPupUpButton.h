#pragma once

#include "ZKUserInterface/Controls/ZKPullDownButton.h"

/// Lets the user choose an action for one of several keys of a device. When the action of its menu arrives, this class
/// knows for which key it was chosen.
class ZKMidiDeviceConfigCtrlPupUpButton : public ZKPullDownButton {
    ZK_OBJECT(ZKMidiDeviceConfigCtrlPupUpButton, ZKPullDownButton)
public:
    /// The one whose menu was opened last, or null.
    static ZKMidiDeviceConfigCtrlPupUpButton* getCurrentPullDownButton();

    ~ZKMidiDeviceConfigCtrlPupUpButton() override;
    void popUpMenu() override;
};
