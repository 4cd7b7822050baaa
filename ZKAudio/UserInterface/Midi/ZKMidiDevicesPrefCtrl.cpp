/*
 * Lists the loaded MIDI devices and lets the user add, remove, edit and enable them. The devices
 * and their enabled state belong to ZKMidiDevice; this class keeps only the kinds that can be
 * added. Changes are handed to ZKMidiDevice, and the controls are brought up to date when one of
 * its notifications arrives. Editing opens a window for the device, which is later found again by
 * looking through the open windows.
 */
#include "ZKAudio/UserInterface/Midi/ZKMidiDevicesPrefCtrl.h"

#include "ZKAudio/UserInterface/Midi/ZKMidiDeviceConfigCtrl.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(ZKMidiDevicesPrefCtrl);

namespace {

// Creates an object from a class name that is known only at run time. The result is null when the
// name has no class description or the object is not a T, and init is called only once the type is
// known to fit. Callers have to check for null.
template <class T>
ZKRef<T> createObjectOfClass(ZKString* classname) {
    ZKClassDescription* description = ZKClassDescription::getClassDescriptionForClassname(classname);
    const ZKRef<ZKObject> object = description ? ZKRef<ZKObject>::adopt(description->createNewObject()) : nullptr;
    ZKRef<T> created = ZKCast<T>(object);
    if (created)
        created->init();
    return created;
}

// No list of configuration windows is kept; the open windows are asked instead. Windows with
// another kind of controller fail the cast and are passed over. As getDevice raises without a
// device, a configuration controller must have its device before its window opens.
ZKWindow* findWindowOfDevice(ZKMidiDevice* device) {
    for (ZKWindow* window : ZKEach<ZKWindow>(ZKWindow::getOpenWindows()))
        if (auto* controller = ZKCast<ZKMidiDeviceConfigCtrl>(window->getWindowController());
            controller && controller->getDevice() == device)
            return window;
    return nullptr;
}

} // namespace

void ZKMidiDevicesPrefCtrl::initObject() {
    Inherited::initObject();
    // Both lists have to exist before addDeviceClass is called, which appends to them unchecked.
    _deviceClasses = ZKNew<ZKList>();
    _kindTitles = ZKNew<ZKList>();
}

void ZKMidiDevicesPrefCtrl::addDeviceClass(ZKString* classname, ZKString* title) {
    // The two lists run in parallel: entry n of one belongs to entry n of the other, so they may
    // only grow or shrink together.
    _deviceClasses->addObject(classname);
    _kindTitles->addObject(title);
}

void ZKMidiDevicesPrefCtrl::createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) {
    Inherited::createControls(panel, x, y, width, height);
    // Observed only while the controls exist; removeControls ends it.
    for (ZKString* name : {"ZKMidiDeviceListChangedNotification"_zk, "ZKMidiDeviceEnabledNotification"_zk,
                           "ZKMidiDeviceDisabledNotification"_zk})
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, name);
}

void ZKMidiDevicesPrefCtrl::removeControls() {
    // Done before the controls go, so that no notification asks for an update of controls that are
    // being removed.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::removeControls();
}

// The three notifications are treated alike: the controls are updated as a whole, whatever has
// changed.
void ZKMidiDevicesPrefCtrl::handleNotification(ZKNotification*) { updateControls(); }

// -- The devices

ZKObjectListPrefCtrl::Wording ZKMidiDevicesPrefCtrl::getWording() const {
    return {"MidiDevice", "The file does not contain a midi device.", "Cannot export midi device: %@"};
}

ZKList* ZKMidiDevicesPrefCtrl::getObjects() { return ZKMidiDevice::getLoadedDevices(); }

ZKString* ZKMidiDevicesPrefCtrl::getTitleOfObject(ZKObject* object) {
    // The cast is unchecked, here and in the methods below, so the objects passed in have to be
    // devices, as those from getObjects are.
    return static_cast<ZKMidiDevice*>(object)->getTitle();
}

bool ZKMidiDevicesPrefCtrl::isObjectMarked(ZKObject* object) {
    return ZKMidiDevice::isDeviceEnabled(static_cast<ZKMidiDevice*>(object));
}

ZKRef<ZKButton> ZKMidiDevicesPrefCtrl::createMark() { return ZKNew<ZKSwitchButton>(); }

ZKString* ZKMidiDevicesPrefCtrl::getMarkActionName() { return "ZKToggleMidiDeviceActiveAction"_zk; }

ZKList* ZKMidiDevicesPrefCtrl::getFileClassnames() {
    return ZKList::createWithObjects("ZKMidiDevice"_zk, "ZKMidiControllerBank"_zk, "ZKMidiControllerMapping"_zk);
}

// -- What the user does with them

void ZKMidiDevicesPrefCtrl::createObject(int32_t kind) {
    // The kind is an index into both lists. With two kinds added, 0 and 1 are accepted, and -1 or
    // 2 does nothing.
    if (kind < 0 || kind >= _deviceClasses->getCount())
        return;
    const auto device = createObjectOfClass<ZKMidiDevice>(_deviceClasses->getObjectAtIndex<ZKString>(kind));
    if (!device)
        return;
    device->setTitle(ZKString::createWithFormat("%@ %i", _kindTitles->getObjectAtIndex<ZKString>(kind), kind + 1));
    ZKMidiDevice::addLoadedDevice(device);
}

void ZKMidiDevicesPrefCtrl::addObject(ZKObject* object) {
    ZKMidiDevice::addLoadedDevice(static_cast<ZKMidiDevice*>(object));
}

void ZKMidiDevicesPrefCtrl::removeObject(ZKObject* object) {
    auto* device = static_cast<ZKMidiDevice*>(object);
    // The window is closed first, since its controller still holds the device and would go on
    // editing one that is no longer in the list.
    if (ZKWindow* window = findWindowOfDevice(device))
        window->getWindowController()->closeAndDetach();
    ZKMidiDevice::removeLoadedDevice(device);
}

void ZKMidiDevicesPrefCtrl::editObject(ZKObject* object) {
    auto* device = static_cast<ZKMidiDevice*>(object);
    // A device has at most one window opened from here: if there is one, it comes to the front, so
    // that two windows do not edit the same device.
    if (ZKWindow* window = findWindowOfDevice(device))
        return window->makeKeyAndOrderFront();
    // The device names the class of its own window, so a new kind of device needs no change here.
    // If that class cannot be created, nothing opens.
    const auto controller = createObjectOfClass<ZKMidiDeviceConfigCtrl>(device->getConfigurationControllerClassName());
    if (!controller)
        return;
    // Has to come before showWindow, because getDevice raises while there is no device.
    controller->setDevice(device);
    controller->showWindow();
}

void ZKMidiDevicesPrefCtrl::markObject(ZKObject* object) {
    auto* device = static_cast<ZKMidiDevice*>(object);
    ZKMidiDevice::setDeviceEnabled(device, !ZKMidiDevice::isDeviceEnabled(device));
}
