/*
 * Holds what the windows for setting up a device share: the device, the storing of all devices on
 * closing, and the pop-up menu of ports. showPorts fills the menu and getChosenPortName reads the
 * choice back, so both need the same ports in the same order.
 */
#include "ZKAudio/UserInterface/Midi/ZKMidiDeviceConfigCtrl.h"

#include "ZKAudio/Midi/ZKMidiPort.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(ZKMidiDeviceConfigCtrl);

ZKMidiDevice* ZKMidiDeviceConfigCtrl::getDevice() const {
    ZKAssert(_device);
    return _device;
}

void ZKMidiDeviceConfigCtrl::openWindowFromUserInterface(ZKString* name, ZKDictionary* nameTable) {
    Inherited::openWindowFromUserInterface(name, nameTable);
    getWindow()->setClosesWindowControllerWhenPerformingClose(true);
}

void ZKMidiDeviceConfigCtrl::windowDidClose() {
    Inherited::windowDidClose();
    ZKMidiDevice::storeDevices();
}

void ZKMidiDeviceConfigCtrl::releaseObjects() {
    // From here on getDevice raises.
    _device = nullptr;
    Inherited::releaseObjects();
}

// -- Ports

void ZKMidiDeviceConfigCtrl::showPorts(ZKPopUpButton* popUpButton, ZKList* ports, ZKString* chosenName) {
    const ZKRef<ZKList> names = ZKNew<ZKList>();
    names->addObject(ZKLocalizedString("None", "MidiDevice"));
    // Stays at "None" when no port has the chosen name. With ports A and B and B chosen, the list
    // already has two titles when B is met, so B gets index 2. Of ports with equal names the last
    // one is selected.
    int32_t chosenIndex = 0;
    for (const ZKMidiPort* port : ZKEach<ZKMidiPort>(ports)) {
        if (port->getName()->isEqual(chosenName))
            chosenIndex = names->getCount();
        names->addObject(port->getName());
    }
    popUpButton->setItemTitles(names);
    popUpButton->selectItemAtIndex(chosenIndex);
}

ZKString* ZKMidiDeviceConfigCtrl::getChosenPortName(ZKAction* action, ZKList* ports) {
    // Undoes the shift that "None" causes: item 2 is port 1, and item 0 becomes -1, which the
    // range check turns into null.
    const int32_t index = action->getIntValue() - 1;
    const bool isPort = index >= 0 && index < ports->getCount();
    return isPort ? ports->getObjectAtIndex<ZKMidiPort>(index)->getName() : nullptr;
}
