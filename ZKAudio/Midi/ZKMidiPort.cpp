/*
 * Joins a device of the machine to the graph. The static functions hand their questions to the two
 * port lists, one for each direction. A port opens its device with the first connection and closes
 * it with the last, while packets go straight into the output's queue. The objects that do the
 * work are made at the first opening and stay as long as the port.
 */
#include "ZKAudio/Midi/ZKMidiPort.h"

#include "ZKAudio/Midi/ZKMidiPortInput.h"
#include "ZKAudio/Midi/ZKMidiPortOutput.h"
#include "ZKAudio/Midi/ZKMidiPorts.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKMidiPort);

// -- The ports of the machine

ZKList* ZKMidiPort::getInputPorts() { return ZKMidiPorts::getInputs()->getPorts(); }

ZKList* ZKMidiPort::getOutputPorts() { return ZKMidiPorts::getOutputs()->getPorts(); }

ZKMidiPort* ZKMidiPort::getInputPortWithName(ZKString* name) { return ZKMidiPorts::getInputs()->getPortWithName(name); }

ZKMidiPort* ZKMidiPort::getOutputPortWithName(ZKString* name) {
    return ZKMidiPorts::getOutputs()->getPortWithName(name);
}

void ZKMidiPort::setDefaultInputPorts(ZKList* ports) { ZKMidiPorts::getInputs()->setDefaultPorts(ports); }

void ZKMidiPort::setDefaultOutputPorts(ZKList* ports) { ZKMidiPorts::getOutputs()->setDefaultPorts(ports); }

ZKList* ZKMidiPort::getDefaultInputPorts() { return ZKMidiPorts::getInputs()->getDefaultPorts(); }

ZKList* ZKMidiPort::getDefaultOutputPorts() { return ZKMidiPorts::getOutputs()->getDefaultPorts(); }

// -- One port

ZKMidiPort::ZKMidiPort() = default;

// Deleting the output closes it first, which waits for its thread to end.
ZKMidiPort::~ZKMidiPort() { delete _output; }

void ZKMidiPort::initWithName(ZKString* name, bool isInput) {
    _name = name;
    _isInput = isInput;
}

ZKString* ZKMidiPort::getName() const { return _name && _name->getLength() > 0 ? _name.get() : "Midi Port"_zk; }

ZKString* ZKMidiPort::getObjectDescription() {
    return ZKString::createWithFormat("MidiPort \"%@\" (%s, %s)", getName(), _isInput ? "source" : "destination",
                                      _isOpen ? "active" : "inactive");
}

// Runs for the first connection and again from reconnect(), so the input or output may have been
// open before.
void ZKMidiPort::open() {
    _isOpen = true;
    const std::string deviceName = _name->getUTF8String();
    if (_isInput) {
        if (!_input)
            _input = std::make_unique<ZKMidiPortInput>(this);
        _input->open(deviceName);
    } else {
        if (!_output)
            _output = new ZKMidiPortOutput;
        _output.load()->open(deviceName);
    }
}

// Needs an open() before it, since the input or output is used unchecked. The object itself stays,
// so a packet that another thread is just handing over still finds it.
void ZKMidiPort::close() {
    _isOpen = false;
    if (_isInput)
        _input->close();
    else
        _output.load()->close();
}

void ZKMidiPort::reconnect() {
    if (_isOpen && !(_isInput ? _input->isConnected() : _output.load()->isConnected()))
        open();
}

// -- Connections

void ZKMidiPort::_addConnection(ZKMidiConnection* connection) {
    Inherited::_addConnection(connection);
    if (!_isOpen)
        open();
}

void ZKMidiPort::_removeConnection(ZKMidiConnection* connection) {
    Inherited::_removeConnection(connection);
    if (_isOpen && getConnectionCount() == 0)
        close();
}

// -- Packets

void ZKMidiPort::receivePacket(ZKMidiEventPacket* packet) {
    // Null on an input port and on an output port that was never open; the packet is then dropped.
    if (ZKMidiPortOutput* output = _output)
        output->put(packet);
}

void ZKMidiPort::flush() {
    if (ZKMidiPortOutput* output = _output)
        output->flush();
}
