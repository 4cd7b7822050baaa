/*
 * Picks the audio device at the start, with a modal window only if there is something to decide.
 * run leaves early when the user has opted out, when there is no device, or when a single device
 * works. Otherwise it shows the window and blocks until that closes. OK tries the selected device
 * and closes the window only on success, and closing ends the modal loop so that run returns. The
 * device name in the preferences links one start with the next.
 */
#include "Common/Application/Preferences/SXSetupAssistant.h"

#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

// Loading the window fills the controls by these names, so they must match the user interface
// description.
ZK_DESCRIBE(SXSetupAssistant)
    .toOne<&SXSetupAssistant::_devicePopUp>("_devicePopUp", "ZKPopUpButton")
    .toOne<&SXSetupAssistant::_askSwitch>("_askSwitch", "ZKSwitchButton")
    .toOne<&SXSetupAssistant::_questionTextView>("_questionTextView", "ZKTextView")
    .toOne<&SXSetupAssistant::_infoTextView>("_infoTextView", "ZKTextView");

namespace {

ZKString* getSkipKey() { return "SXSetupAssistantShouldBeSkipped"_zk; }

void tell(const char* message, ZKString* button = nullptr) {
    ZKApplication::getApplication()->runAlertPanel(nullptr, ZKLocalizedString(message, "SetupAssistant"), button);
}

bool useDevice(ZKAudioDevice* device) {
    // The name is stored only once the device has become the default, so a device that fails is
    // not remembered.
    if (!ZKAudioDevice::makeDefaultDevice(device))
        return false;
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->setObjectForKey(device->getDeviceName(), "ZKDefaultAudioDeviceName"_zk);
    return true;
}

/// The device that was chosen before, or the first. Settings know it by its own name, not by the one that is shown.
int32_t findChosenDevice() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKObject* chosen = preferences ? preferences->getObjectForKey("ZKDefaultAudioDeviceName"_zk) : nullptr;
    // The index is also the row in the pop-up, so device names and devices have to be registered
    // in the same order. A remembered device that is no longer there leads to row 0.
    int32_t index = 0;
    for (ZKAudioDevice* device : ZKEach<ZKAudioDevice>(ZKAudioDevice::getRegisteredDevices())) {
        if (chosen && chosen->isEqual(device->getDeviceName()))
            return index;
        ++index;
    }
    return 0;
}

} // namespace

void SXSetupAssistant::run() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (preferences && preferences->getBoolForKey(getSkipKey()))
        return;
    ZKList* names = ZKAudioDevice::getRegisteredDeviceNames();
    if (names->getCount() == 0) {
        tell("No proper audio device found. Please quit all other applications before running Sonoptic or update your "
             "audio card drivers.",
             ZKLocalizedString("Quit", "SetupAssistant"));
        ZKHandleFatalError();
        // Keeps the code below from running without a device, should the error handler return.
        return;
    }
    // A single device that cannot be made the default does not end here: the window opens and the
    // user can try again after closing other applications.
    if (names->getCount() == 1 && useDevice(ZKAudioDevice::getRegisteredDevices()->getFirstObject<ZKAudioDevice>()))
        return; // there is nothing to choose
    // Has to come first, because loading the window creates the controls that are set next.
    openWindow();
    _devicePopUp->setItemTitles(names);
    _devicePopUp->setIntValue(findChosenDevice());
    // Starts switched on, so the assistant comes back next time unless the user switches it off.
    _askSwitch->setIntValue(1);
    getWindow()->center();
    ZKApplication::getApplication()->runModalForWindow(getWindow());
}

void SXSetupAssistant::openWindow() {
    openWindowFromUserInterface("SXSetupAssistant"_zk);
    ZKAssert(_devicePopUp);
    ZKAssert(_questionTextView);
    ZKAssert(_infoTextView);
    ZKAppearance* appearance = ZKAppearance::getCurrentAppearance();
    const auto show = [&](ZKTextView* view, ZKString* text, ZKColor* color) {
        view->setEditable(false);
        view->setFont(appearance->getUserFont());
        view->setForegroundColor(color);
        view->setString(text);
    };
    show(_questionTextView, ZKLocalizedString("Which audio device do you want to work with?", "SetupAssistant"),
         appearance->getBlackColor());
    show(_infoTextView, ZKLocalizedString("Use ASIO drivers if applicable.", "SetupAssistant"),
         appearance->getTextColor(ZKAppearance::Label, true, false));
}

void SXSetupAssistant::windowWillClose() {
    // Without this, runModalForWindow in run would go on waiting for a window that is gone.
    if (ZKApplication::getApplication()->getModalWindow())
        ZKApplication::getApplication()->abortModal();
    Inherited::windowWillClose();
}

void SXSetupAssistant::performAction(ZKAction* action) {
    if (action->getName() && action->getName()->isEqualToCString("performOK"))
        chooseDevice();
    else
        Inherited::performAction(action);
}

void SXSetupAssistant::chooseDevice() {
    // On failure the window stays open for another choice, and nothing is stored.
    if (!useDevice(ZKAudioDevice::getRegisteredDevices()->getObjectAtIndex<ZKAudioDevice>(_devicePopUp->getIntValue())))
        return tell("This audio device does not work properly. Please quit all other applications before running "
                    "Sonoptic or choose a different device.");
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    // Written only when the switch is off, and only after a device worked, so a failed attempt
    // cannot silence the assistant.
    if (_askSwitch->getIntValue() == 0)
        preferences->setObjectForKey(ZKNumber::createWithBool(true), getSkipKey());
    closeWindow();
}
