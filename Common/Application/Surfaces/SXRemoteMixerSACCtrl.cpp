/*
 * Adds the MIDI channel to the set-up window: shows the surface's channel, and passes a new one to
 * the surface before storing the devices.
 */
#include "Common/Application/Surfaces/SXRemoteMixerSACCtrl.h"

#include "Common/Application/Surfaces/SXRemoteMixerCtrl.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

ZK_DESCRIBE(SXRemoteMixerSACCtrl)
    .toOne<&SXRemoteMixerSACCtrl::_systemChannelField>("_systemChannelField", "ZKTextField");

void SXRemoteMixerSACCtrl::openWindow() { openWindowFromUserInterface("SXRemoteMixerSACCtrl"_zk); }

void SXRemoteMixerSACCtrl::updateControls() {
    Inherited::updateControls();
    _systemChannelField->setIntValue(getSurface()->getMidiChannel() + 1);
}

void SXRemoteMixerSACCtrl::performAction(ZKAction* action) {
    if (!action->getName() || !action->getName()->isEqual("SXChooseMidiSystemChannelAction"_zk))
        return Inherited::performAction(action);
    // The window counts channels from 1 and the surface from 0, so 16 in the field becomes 15
    // here.
    getSurface()->setMidiChannel(action->getIntValue() - 1);
    ZKMidiDevice::storeDevices();
}
