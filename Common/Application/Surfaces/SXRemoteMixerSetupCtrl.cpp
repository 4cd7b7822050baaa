/*
 * Lets the user choose a surface's MIDI ports and the actions of its function keys.
 * didLoadUserInterface gives the key buttons their menus and calls updateControls, which copies
 * the device's settings into the controls. performAction goes the other way: it changes the
 * device, stores the devices and updates the controls again. Actions it does not know go to the
 * inherited method.
 */
#include "Common/Application/Surfaces/SXRemoteMixerSetupCtrl.h"

#include "Common/Application/Surfaces/SXRemoteMixerCtrl.h"
#include "ZKAudio/Midi/ZKMidiPort.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiDeviceConfigCtrlPupUpButton.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Actions/ZKActionPool.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(SXRemoteMixerSetupCtrl)
    .toOne<&SXRemoteMixerSetupCtrl::_inputPortPopUp>("_inputPortPopUp", "ZKPopUpButton")
    .toOne<&SXRemoteMixerSetupCtrl::_outputPortPopUp>("_outputPortPopUp", "ZKPopUpButton")
    .toMany<&SXRemoteMixerSetupCtrl::_userActionButtons>("_userActionButtons", "ZKMidiDeviceConfigCtrlPupUpButton");

SXRemoteMixerCtrl* SXRemoteMixerSetupCtrl::getSurface() const {
    // The device has to be an SXRemoteMixerCtrl; callers use the result without a check of their
    // own.
    auto* surface = ZKCast<SXRemoteMixerCtrl>(getDevice());
    ZKAssert(surface);
    return surface;
}

void SXRemoteMixerSetupCtrl::didLoadUserInterface() {
    Inherited::didLoadUserInterface();
    getWindow()->setFrameOrigin({200, 200});
    for (ZKMidiDeviceConfigCtrlPupUpButton* button : _userActionButtons)
        button->setMenu(ZKActionPool::getSharedActionPool()->getActionMenuForGroup(nullptr));
    // This is virtual, so a subclass fills its own controls here too; they have to be connected by
    // now.
    updateControls();
}

void SXRemoteMixerSetupCtrl::updateControls() {
    showPorts(_inputPortPopUp, ZKMidiPort::getInputPorts(), getDevice()->getMidiSourceIdentifier());
    showPorts(_outputPortPopUp, ZKMidiPort::getOutputPorts(), getDevice()->getMidiDestinationIdentifier());
    for (ZKMidiDeviceConfigCtrlPupUpButton* button : _userActionButtons) {
        // A button's tag is the number of its user action, the same under which setUserAction
        // stores it. A key without an action, or an action without a title, gets a blank button.
        ZKString* name = getSurface()->getUserAction(button->getTag());
        ZKString* title = name ? ZKActionPool::getSharedActionPool()->getTitleForAction(name) : nullptr;
        button->setTitle(title ? title : ""_zk);
    }
}

// -- Actions

bool SXRemoteMixerSetupCtrl::validateAction(ZKString* actionName) {
    return actionName->isEqual("ZKActionPoolMenuAction"_zk) || Inherited::validateAction(actionName);
}

void SXRemoteMixerSetupCtrl::performAction(ZKAction* action) {
    const std::string name = action->getName() ? action->getName()->getUTF8String() : "";
    if (name == "SXChooseMidiSourcePortAction")
        getDevice()->setMidiSourceIdentifier(getChosenPortName(action, ZKMidiPort::getInputPorts()));
    else if (name == "SXChooseMidiDestinationPortAction")
        getDevice()->setMidiDestinationIdentifier(getChosenPortName(action, ZKMidiPort::getOutputPorts()));
    else if (name == "ZKActionPoolMenuAction")
        setUserAction(ZKCast<ZKString>(action->getMenuItem()->getTagObject()));
    else
        return Inherited::performAction(action);
    ZKMidiDevice::storeDevices();
    updateControls();
}

void SXRemoteMixerSetupCtrl::setUserAction(ZKString* name) {
    // The menu item tells the action but not the key, which comes from the tag of the current
    // pull-down button. Without such a button nothing is set.
    if (auto* button = ZKMidiDeviceConfigCtrlPupUpButton::getCurrentPullDownButton())
        getSurface()->setUserAction(name, button->getTag());
}
