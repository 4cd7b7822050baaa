#pragma once

#include "ZKAudio/Midi/ZKMidiDevice.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"

/// A window in which the user sets up one MIDI device. Each kind of device names its own.
class ZKMidiDeviceConfigCtrl : public ZKWindowController {
    ZK_OBJECT(ZKMidiDeviceConfigCtrl, ZKWindowController)
public:
    void setDevice(ZKMidiDevice* device) { _device = device; }
    /// Raises when there is none.
    ZKMidiDevice* getDevice() const;

    /// The controller goes with its window.
    void openWindowFromUserInterface(ZKString* name, ZKDictionary* nameTable = nullptr) override;
    /// Keeps what the user has set up.
    void windowDidClose() override;
    void releaseObjects() override;

protected:
    /// "None" and the names of the ports. One that is not there is shown as none.
    static void showPorts(ZKPopUpButton* popUpButton, ZKList* ports, ZKString* chosenName);
    /// Null for none.
    static ZKString* getChosenPortName(ZKAction* action, ZKList* ports);

private:
    ZKRef<ZKMidiDevice> _device;
};
