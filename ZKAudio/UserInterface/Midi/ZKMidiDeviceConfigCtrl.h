#pragma once

#include "ZKAudio/Midi/ZKMidiDevice.h"
#include "ZKUserInterface/Controllers/ZKWindowController.h"

/// A window in which the user sets up one MIDI device. Each kind of device names its own.
class ZKMidiDeviceConfigCtrl : public ZKWindowController {
    ZK_OBJECT(ZKMidiDeviceConfigCtrl, ZKWindowController)
public:
    void setDevice(ZKMidiDevice* device) { _device = device; }
    /// Raises when there is none.
    ZKMidiDevice* getDevice() const;

    /// Keeps what the user has set up.
    void windowDidClose() override;
    void releaseObjects() override;

private:
    ZKRef<ZKMidiDevice> _device;
};
