#include "ZKAudio/UserInterface/Midi/ZKMidiDeviceConfigCtrl.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"

ZK_DESCRIBE(ZKMidiDeviceConfigCtrl);

ZKMidiDevice* ZKMidiDeviceConfigCtrl::getDevice() const {
    ZKAssert(_device);
    return _device;
}

void ZKMidiDeviceConfigCtrl::windowDidClose() {
    Inherited::windowDidClose();
    ZKMidiDevice::storeDevices();
}

void ZKMidiDeviceConfigCtrl::releaseObjects() {
    _device = nullptr;
    Inherited::releaseObjects();
}
