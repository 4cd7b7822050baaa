/*
 * Finds, opens and publishes the default device. The first call of getDefaultDevice tries a client
 * device, then the one named in the preferences, then the registered devices in turn, and settles
 * for a null device. Devices have to be registered before that search to take part in it.
 * setDefaultDevice replaces the choice later and stores it, while makeDefaultDevice does so
 * without storing a name.
 */
#include "ZKAudio/Devices/Clients/ZKAudioClientChoice.h"
#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Devices/ZKAudioDeviceDialogs.h"
#include "ZKAudio/Devices/ZKAudioNullDevice.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/System/ZKPreferences.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"

// Which device the system works with.

namespace {

using DefaultDevice = ZKPublished<ZKRef<ZKAudioDevice>>;

// There until the process ends.
DefaultDevice& defaultDevice = *new DefaultDevice;

ZKString* getReason(ZKAudioDevice* device) {
    ZKString* message = device->getStatusMessage();
    return message ? message : ZKLocalizedString("No specific error.", "Audio");
}

void runAlert(ZKString* message) {
    ZKAudioDeviceDialogs::get()->runAlert(ZKLocalizedString("Audio Device", "Audio"), message);
}

// Answers whether it is open now. It may be closed and opened again to take the user's settings.
bool openWithPreferences(ZKAudioDevice* device) {
    // A device that is already open keeps its present settings. Preferences are loaded only right
    // after it has been opened here.
    if (device->isOpen())
        return true;
    // A message left from an earlier attempt would otherwise be shown as the reason for a failure
    // now.
    device->clearStatusMessage();
    device->open();
    if (device->isOpen())
        device->loadPreferences();
    return device->isOpen();
}

} // namespace

// The order of registration is also the order in which openPreferredDevice tries the devices.
void ZKAudioDevice::registerDevice(ZKAudioDevice* device) { getRegisteredDevices()->addObject(device); }

ZKList* ZKAudioDevice::getRegisteredDevices() {
    // Made at the first call, so it is there for whichever device registers first. Detached from
    // its reference, the list is not released when that goes.
    static ZKList* const devices = ZKNew<ZKList>().detach();
    return devices;
}

namespace {

// As the user knows it: settings keep the names that devices have always had.
ZKString* getShownName(ZKString* name) {
    ZKLocale* locale = ZKLocale::getCurrentLocale();
    return locale ? locale->getLocalizedString(name, "Audio"_zk) : name;
}

} // namespace

ZKList* ZKAudioDevice::getRegisteredDeviceNames() {
    // These are names for display, in the order of getRegisteredDevices. The preference holds the
    // plain getDeviceName, so find a device by its position here and not by this text.
    ZKList* names = ZKNew<ZKList>().autorelease();
    for (ZKAudioDevice* device : ZKEach<ZKAudioDevice>(getRegisteredDevices()))
        names->addObject(getShownName(device->getDeviceName()));
    return names;
}

// Null until a device has been chosen, and again after makeDefaultDevice has failed. Unlike
// getDefaultDevice it opens nothing.
ZKAudioDevice* ZKAudioDevice::getCurrentDefaultDevice() { return defaultDevice.get(); }

ZKPublished<ZKRef<ZKAudioDevice>>::Reader ZKAudioDevice::readDefaultDevice() noexcept { return defaultDevice.read(); }

ZKAudioDevice* ZKAudioDevice::getDefaultDevice() {
    if (ZKAudioDevice* device = getCurrentDefaultDevice())
        return device;
    if (const ZKRef<ZKAudioDevice> client = ZKAudioClientChoice::chooseDevice()) {
        // Published before it opens, so code that runs during open already finds it as the
        // default. If it stays closed, the result of openPreferredDevice takes its place.
        defaultDevice.set(client);
        client->open(); // the host knows the rest
        if (client->isOpen())
            return client;
    }
    defaultDevice.set(openPreferredDevice());
    if (ZKAudioDevice* device = getCurrentDefaultDevice())
        return device;
    // Goes in before the alert, so whoever asks for the default device while the text is shown
    // gets this one and starts no second search.
    defaultDevice.set(ZKNew<ZKAudioNullDevice>());
    runAlert(ZKLocalizedString("No device available.", "Audio"));
    ZKLog("No driver for registered audio devices loadable.");
    return getCurrentDefaultDevice();
}

ZKAudioDevice* ZKAudioDevice::openPreferredDevice() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKString* preferredName =
        preferences ? ZKCast<ZKString>(preferences->getObjectForKey("ZKDefaultAudioDeviceName"_zk)) : nullptr;
    // Set only if the preferred device is registered but does not open. A stored name that no
    // registered device has leads to another device without an alert.
    ZKRef<ZKString> reason;
    if (preferredName) {
        for (ZKAudioDevice* device : ZKEach<ZKAudioDevice>(getRegisteredDevices())) {
            if (!preferredName->isEqual(device->getDeviceName()))
                continue;
            if (openWithPreferences(device))
                return device;
            reason = getReason(device);
        }
    }
    for (ZKAudioDevice* device : ZKEach<ZKAudioDevice>(getRegisteredDevices())) {
        if (!openWithPreferences(device))
            continue;
        if (reason)
            runAlert(ZKString::createWithFormatString(
                ZKLocalizedString("Device %s cannot be used: %s Using %s instead.", "Audio"),
                getShownName(preferredName), reason, getShownName(device->getDeviceName())));
        return device;
    }
    return nullptr;
}

void ZKAudioDevice::tellFailure() {
    runAlert(ZKString::createWithFormatString(ZKLocalizedString("Cannot use %s: %s", "Audio"),
                                              getShownName(getDeviceName()), getReason(this)));
}

void ZKAudioDevice::setDefaultDevice(ZKAudioDevice* device) {
    ZKAssert(device);
    ZKAssert(device->isRunning() == 0);
    // Stored before the change is tried, so the next search starts with this name even if the old
    // device stays open or the new one does not open.
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->setObjectForKey(device->getDeviceName(), "ZKDefaultAudioDeviceName"_zk);
    if (ZKAudioDevice* oldDevice = getCurrentDefaultDevice()) {
        oldDevice->clearStatusMessage();
        if (oldDevice->isOpen())
            oldDevice->close();
        // An old device that stays open also stays the default, and no change is posted.
        if (oldDevice->isOpen())
            return runAlert(ZKString::createWithFormatString(
                ZKLocalizedString("Cannot unload the current driver: %s", "Audio"), getReason(oldDevice)));
    }
    device->adoptDriverSampleRate();
    defaultDevice.set(device);
    device->clearStatusMessage();
    device->open();
    if (device->isOpen())
        device->savePreferences();
    else
        device->tellFailure();
    // Posted even if the new device did not open, since it is the default all the same.
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKDefaultAudioDeviceDidChangeNotification"_zk, device,
                                                               nullptr, ZKPostNow);
}

bool ZKAudioDevice::makeDefaultDevice(ZKAudioDevice* device) {
    // Published while it opens and withdrawn if that fails, so that the next getDefaultDevice
    // searches afresh. The previous device is not closed here.
    defaultDevice.set(device);
    if (openWithPreferences(device))
        return true;
    defaultDevice.set(nullptr);
    return false;
}
