#pragma once

#include "ZKAudio/Midi/ZKMidiComponent.h"

#include <memory>

class ZKMidiPortInput;
class ZKMidiPortOutput;

/// A MIDI device of the machine, as a part of the graph: an input port sends on what the device plays, an output port
/// plays on the device what it receives, each packet when its time has come.
///
/// The device is open while the port has connections. Ports and lists belong to the main thread; packets may come on
/// any thread.
class ZKMidiPort : public ZKMidiComponent {
    ZK_OBJECT(ZKMidiPort, ZKMidiComponent)
public:
    // -- The ports of the machine. When devices come or go, there are new lists, and
    // "ZKMidiPortConfigurationDidChangeNotification" tells of them. The port of a device that comes back is the same
    // one as before, and still connected.

    static ZKList* getInputPorts();
    static ZKList* getOutputPorts();
    /// Both answer null when there is no port of that name.
    static ZKMidiPort* getInputPortWithName(ZKString* name);
    static ZKMidiPort* getOutputPortWithName(ZKString* name);

    /// The ports that the application uses where the user chooses none; null for none. A change posts
    /// "ZKMidiPortDefaultConfigurationChangedNotification".
    static void setDefaultInputPorts(ZKList* ports);
    static void setDefaultOutputPorts(ZKList* ports);
    static ZKList* getDefaultInputPorts();
    static ZKList* getDefaultOutputPorts();

    // -- One port

    ZKMidiPort();
    ~ZKMidiPort() override;
    void initWithName(ZKString* name, bool isInput);

    /// Identifies the port, also in what is stored.
    ZKString* getName() const;
    ZKString* getObjectDescription() override;
    bool isInput() const { return _isInput; }
    bool isOpen() const { return _isOpen; }

    /// An output port queues the packet, on any thread; an input port ignores it.
    void receivePacket(ZKMidiEventPacket* packet) override;
    /// Sends at once what still waits for its time.
    void flush() override;

    /// Opens the device anew if it was away.
    void reconnect();

    void _addConnection(ZKMidiConnection* connection) override;
    void _removeConnection(ZKMidiConnection* connection) override;

private:
    void open();
    void close();

    ZKRef<ZKString> _name;
    bool _isInput = false;
    bool _isOpen = false;
    // Made when the port is first opened, and kept; the one of the other direction is null.
    std::unique_ptr<ZKMidiPortInput> _input;
    std::atomic<ZKMidiPortOutput*> _output{nullptr};
};
