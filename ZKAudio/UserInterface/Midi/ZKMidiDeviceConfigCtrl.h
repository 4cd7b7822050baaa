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

    void releaseObjects() override;

protected:
    ZKRef<ZKMidiDevice> _device;
};
