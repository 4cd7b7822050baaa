#pragma once

#include "ZKUserInterface/Preferences/ZKPopUpPrefCtrl.h"

/// Lets the user choose a MIDI port for something: none, all or one of them. The preferences keep its name.
class ZKMidiPortPrefCtrl : public ZKPopUpPrefCtrl {
    ZK_OBJECT(ZKMidiPortPrefCtrl, ZKPopUpPrefCtrl)
public:
    // From then on the choice follows the devices that come and go.
    void showInputPorts();
    void showOutputPorts();

    void updateControls() override;
    void handleNotification(ZKNotification* notification) override;
    void releaseObjects() override;

protected:
    bool keepsUnknownValue() const override { return true; }

private:
    void showPorts(ZKList* ports);

    ZKRef<ZKList> _ports;
    bool _showsInputPorts = false;
    bool _showsOutputPorts = false;
};
