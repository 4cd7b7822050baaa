/*
 * Keeps the lists of loaded and enabled MIDI devices, stores them in the preferences, and starts
 * or stops devices as they are enabled, removed or given other ports. The static methods share one
 * Devices object, which reads both lists when it is first used. The first call of getLoadedDevices
 * also starts the enabled devices, so setDevicesActive has to come before it. openPorts and
 * closePorts do the connecting for the start and stop of a subclass.
 */
#include "ZKAudio/Midi/ZKMidiDevice.h"

#include "ZKAudio/Midi/ZKMidiConnection.h"
#include "ZKAudio/Midi/ZKMidiPort.h"
#include "ZKAudio/Midi/ZKMidiQueue.h"
#include "ZKFoundation/Archives/ZKArchiver.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKEntry.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/System/ZKStoredList.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

ZK_DESCRIBE(ZKMidiDevice)
    .field<&ZKMidiDevice::_midiSourceIdentifier>("_midiSourceIdentifier")
    .field<&ZKMidiDevice::_midiDestinationIdentifier>("_midiDestinationIdentifier")
    .field<&ZKMidiDevice::_title>("_title");

// -- All devices

namespace {

// While this is false, enabling a device changes the lists and posts the notification, but starts
// nothing.
bool areDevicesActive = false;

void post(const char* notificationName, ZKObject* sender) {
    ZKNotificationCenter::getDefaultCenter()->postNotification(ZKString::createStaticWithConstCString(notificationName),
                                                               sender);
}

// What the preferences keep. They store the two lists apart, and so an enabled device is read twice.
class Devices {
public:
    static Devices& get() {
        // Never deleted, so the devices are not released while static objects are destroyed at
        // exit.
        static Devices& devices = *new Devices;
        return devices;
    }

    void store() {
        _storedLoaded.write(loaded);
        _storedEnabled.write(enabled);
    }

    ZKListOf<ZKMidiDevice> loaded;
    ZKListOf<ZKMidiDevice> enabled;

private:
    Devices() {
        for (ZKMidiDevice* device : ZKEach<ZKMidiDevice>(_storedLoaded.read()))
            loaded.add(device);
        // The second list is read as separate objects. They are exchanged for their equals in
        // `loaded`, so that both lists hold the same object and a change to it shows in both. An
        // enabled device without an equal is dropped.
        for (ZKMidiDevice* device : ZKEach<ZKMidiDevice>(_storedEnabled.read()))
            if (ZKMidiDevice* same = findSameDevice(device))
                enabled.add(same);
        _storedEnabled.setStoredObjects(enabled);
    }

    // The archive stands for the device in comparisons, and so it covers whatever a subclass
    // encodes in addition.
    static std::string getContent(ZKMidiDevice* device) {
        const ZKLockedBytes bytes(ZKNew<ZKArchiver>()->getDataForRootObject(device));
        return {bytes.begin(), bytes.end()};
    }

    ZKMidiDevice* findSameDevice(ZKMidiDevice* device) {
        // A candidate that is already enabled is passed over, so that two devices with the same
        // content are not both matched to one object.
        for (ZKMidiDevice* candidate : loaded)
            if (!enabled.contains(candidate) && getContent(candidate) == getContent(device))
                return candidate;
        return nullptr;
    }

    ZKStoredList _storedLoaded{"ZKLoadedMidiDevices"_zk};
    ZKStoredList _storedEnabled{"ZKEnabledMidiDevices"_zk};
};

} // namespace

void ZKMidiDevice::setDevicesActive(bool areActive) { areDevicesActive = areActive; }

ZKList* ZKMidiDevice::getLoadedDevices() {
    static bool areStarted = false;
    // The flag is set before any device starts, so a start that asks for the list gets it and does
    // not start them all again. It is set on the first call even when devices are inactive.
    if (!std::exchange(areStarted, true) && areDevicesActive)
        for (ZKMidiDevice* device : Devices::get().enabled)
            ZKEnter([device] { device->start(); }); // one that cannot start keeps nobody else from it
    return Devices::get().loaded;
}

void ZKMidiDevice::storeDevices() { Devices::get().store(); }

void ZKMidiDevice::addLoadedDevice(ZKMidiDevice* device) {
    ZKAssert(device);
    getLoadedDevices()->addObject(device);
    storeDevices();
    post("ZKMidiDeviceListChangedNotification", getLoadedDevices());
}

void ZKMidiDevice::removeLoadedDevice(ZKMidiDevice* device) {
    // The lists may hold the last references. This one keeps the device until the lists are stored
    // and the observers have been told.
    const ZKRef<ZKMidiDevice> keptAlive = device;
    setDeviceEnabled(device, false); // nobody could stop it later
    getLoadedDevices()->removeObjectIfPresent(device);
    storeDevices();
    post("ZKMidiDeviceListChangedNotification", getLoadedDevices());
}

void ZKMidiDevice::setDeviceEnabled(ZKMidiDevice* device, bool isEnabled) {
    // The question also loads and starts the devices if nobody has asked for them before.
    // Returning early keeps a device from being started or listed twice.
    if (isDeviceEnabled(device) == isEnabled)
        return;
    // The device comes before the lists: if start or stop throws, the lists and the preferences
    // stay as they were.
    if (areDevicesActive)
        isEnabled ? device->start() : device->stop();
    ZKListOf<ZKMidiDevice>& enabled = Devices::get().enabled;
    if (isEnabled)
        enabled.add(device);
    else
        enabled.remove(device);
    storeDevices();
    post(isEnabled ? "ZKMidiDeviceEnabledNotification" : "ZKMidiDeviceDisabledNotification", device);
}

bool ZKMidiDevice::isDeviceEnabled(ZKMidiDevice* device) {
    // Called for its effect: Devices::get() alone would load the devices without starting those
    // that are enabled.
    getLoadedDevices();
    return Devices::get().enabled.contains(device);
}

bool ZKMidiDevice::dispatchEvent(ZKMidiEvent* event, ZKMidiPort* port) {
    if (!port)
        return false;
    // The first device that handles the event ends the search, so the order of the list decides
    // between two at the same port.
    for (ZKMidiDevice* device : ZKEach<ZKMidiDevice>(getLoadedDevices()))
        if (device->isRunning() && port->getName()->isEqual(device->getMidiSourceIdentifier()) &&
            device->handleMidiEvent(event))
            return true;
    return false;
}

// -- One device

void ZKMidiDevice::start() { ZKNotImplemented(); }

void ZKMidiDevice::stop() { ZKNotImplemented(); }

ZKString* ZKMidiDevice::getConfigurationControllerClassName() { return "ZKMidiDeviceConfigCtrl"_zk; }

void ZKMidiDevice::setTitle(ZKString* title) {
    _title = title;
    // The new title is announced here but reaches the preferences with the next storeDevices.
    post("ZKMidiDeviceListChangedNotification", getLoadedDevices());
}

void ZKMidiDevice::setMidiSourceIdentifier(ZKString* identifier) { setIdentifier(_midiSourceIdentifier, identifier); }

void ZKMidiDevice::setMidiDestinationIdentifier(ZKString* identifier) {
    setIdentifier(_midiDestinationIdentifier, identifier);
}

void ZKMidiDevice::setIdentifier(ZKRef<ZKString>& identifier, ZKString* newIdentifier) {
    // The device stops while the old identifier is still in place, and start then opens ports by
    // the new one. An enabled device that was not running is started as well, unless the new
    // identifier is null.
    if (_isRunning)
        stop();
    identifier = newIdentifier;
    if (identifier && areDevicesActive && isDeviceEnabled(this))
        start();
}

void ZKMidiDevice::releaseObjects() {
    // A connection and its two components hold each other, so letting go of the queue and the port
    // would not part them. closePorts disconnects them first.
    if (_sourceQueue || _destinationPort)
        closePorts();
    Inherited::releaseObjects();
}

// -- Ports

void ZKMidiDevice::openPorts() {
    ZKAssert(!_sourceQueue);
    ZKAssert(!_destinationPort);
    if (_midiSourceIdentifier) {
        // The queue is made even when no port has that name, so a subclass finds one whenever a
        // source is named.
        _sourceQueue = ZKNew<ZKMidiQueue>();
        if (ZKMidiPort* port = ZKMidiPort::getInputPortWithName(_midiSourceIdentifier))
            ZKMidiConnection::connect(port, _sourceQueue);
    }
    if (_midiDestinationIdentifier)
        _destinationPort = ZKMidiPort::getOutputPortWithName(_midiDestinationIdentifier);
    if (_destinationPort) {
        // No field keeps the connection: its two components hold it, and closePorts finds it
        // through the holder.
        _destinationHolder = ZKNew<ZKMidiComponent>();
        ZKMidiConnection::connect(_destinationHolder, _destinationPort);
    }
}

void ZKMidiDevice::closePorts() {
    // The holder is disconnected and not the port, which may have connections from elsewhere that
    // have to stay.
    if (_destinationHolder)
        _destinationHolder->disconnectAll();
    _destinationHolder = nullptr;
    _destinationPort = nullptr;
    if (_sourceQueue)
        _sourceQueue->disconnectAll();
    _sourceQueue = nullptr;
}

// -- Archives

void ZKMidiDevice::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    // The values carry no keys, so their order alone tells them apart: destination, source, title,
    // as in initWithCoder. Another order would misread the devices that the preferences already
    // hold.
    coder->encodeObject(_midiDestinationIdentifier);
    coder->encodeObject(_midiSourceIdentifier);
    coder->encodeObject(_title);
}

void ZKMidiDevice::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _midiDestinationIdentifier = coder->decodeObjectOfKind<ZKString>();
    _midiSourceIdentifier = coder->decodeObjectOfKind<ZKString>();
    _title = coder->decodeObjectOfKind<ZKString>();
}
