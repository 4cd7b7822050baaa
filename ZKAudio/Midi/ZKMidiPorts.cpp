/*
 * Keeps one list of ports for each direction and brings it up to date when it is asked for. A
 * device change raises a shared counter and posts a notification; each list compares the counter
 * with the value it last saw and looks again only if they differ. Ports are found again by name,
 * so their connections outlast an unplugged device.
 */
#include "ZKAudio/Midi/ZKMidiPorts.h"

#include "Platform/MidiSystem.h"
#include "ZKAudio/Midi/ZKMidiPort.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKEntry.h"
#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKMidiPorts).madeBy(nullptr);

namespace {

// Counts how often devices have come or gone. It begins with 1, so that the first question looks for them.
std::atomic<uint32_t> deviceChangeCount{1};

ZKString* getDevicesDidChangeName() { return "ZKMidiPortsDevicesDidChangeNotification"_zk; }

} // namespace

ZKMidiPorts* ZKMidiPorts::getInputs() {
    static ZKMidiPorts* const inputs = create(true);
    return inputs;
}

ZKMidiPorts* ZKMidiPorts::getOutputs() {
    static ZKMidiPorts* const outputs = create(false);
    return outputs;
}

ZKMidiPorts* ZKMidiPorts::create(bool areInputs) {
    ZKMidiPorts* ports = ZKNew<ZKMidiPorts>().detach();
    ports->_areInputs = areInputs;
    ZKNotificationCenter::getDefaultCenter()->addObserver(ports, getDevicesDidChangeName());
    platform::MidiSystem::setDeviceWatcher(devicesDidChange);
    return ports;
}

// -- Devices that come and go

void ZKMidiPorts::devicesDidChange() {
    // Raised at once, so that getPorts() sees the change even before the notification, which is
    // posted for later, arrives.
    ++deviceChangeCount;
    ZKEnter([] {
        ZKNotificationCenter::getDistributedCenter()->postNotification(getDevicesDidChangeName(), getInputs(), nullptr,
                                                                       ZKPostWhenIdle, ZKNotificationCoalescingOnName);
    });
}

void ZKMidiPorts::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqual(getDevicesDidChangeName()))
        getPorts();
    else
        Inherited::handleNotification(notification);
}

ZKList* ZKMidiPorts::getPorts() {
    if (_deviceChangeCount != deviceChangeCount)
        update();
    return _ports;
}

void ZKMidiPorts::update() {
    // Noted before the names are read: a change during the reading raises the counter again and so
    // leads to another update.
    _deviceChangeCount = deviceChangeCount;
    platform::MidiSystem& system = platform::MidiSystem::current();
    const ZKRef<ZKList> ports = ZKNew<ZKList>();
    for (const std::string& name : _areInputs ? system.inputNames() : system.outputNames())
        ports->addObject(getKnownPort(ZKString::createWithUTF8String(name)));
    // Must come before the return below: a device pulled out and put back between two looks gives
    // an equal list, yet its port has to be opened anew.
    for (ZKMidiPort* port : _knownPorts)
        port->reconnect();

    const bool isFirstTime = !_ports;
    if (!isFirstTime && ports->isEqual(_ports))
        return;
    _ports = ports;
    if (!isFirstTime)
        ZKNotificationCenter::getDefaultCenter()->postNotification("ZKMidiPortConfigurationDidChangeNotification"_zk,
                                                                   this);
}

// The known ports keep a new one alive after the local reference has gone, so a plain pointer can
// be answered. Devices of the same name share one port.
ZKMidiPort* ZKMidiPorts::getKnownPort(ZKString* name) {
    for (ZKMidiPort* port : _knownPorts)
        if (port->getName()->isEqual(name))
            return port;
    const ZKRef<ZKMidiPort> port = ZKNew<ZKMidiPort>();
    port->initWithName(name, _areInputs);
    _knownPorts.add(port);
    return port;
}

// Searches only what is there now: a port that is known from an earlier look but whose device is
// away gives null.
ZKMidiPort* ZKMidiPorts::getPortWithName(ZKString* name) {
    for (ZKMidiPort* port : ZKEach<ZKMidiPort>(getPorts()))
        if (port->getName()->isEqual(name))
            return port;
    return nullptr;
}

// -- Defaults

void ZKMidiPorts::setDefaultPorts(ZKList* ports) {
    _defaultPorts = ports;
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKMidiPortDefaultConfigurationChangedNotification"_zk,
                                                               this);
}
