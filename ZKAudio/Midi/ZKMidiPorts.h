#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"

class ZKMidiPort;

/// The MIDI ports of the machine in one direction. Finds out which there are, and keeps each from then on, so that the
/// port of a device that comes back is still connected. Belongs to the main thread.
class ZKMidiPorts : public ZKObject {
    ZK_OBJECT(ZKMidiPorts, ZKObject)
public:
    static ZKMidiPorts* getInputs();
    static ZKMidiPorts* getOutputs();

    /// A new list each time that devices have come or gone.
    ZKList* getPorts();
    /// Null when it is not there.
    ZKMidiPort* getPortWithName(ZKString* name);

    void setDefaultPorts(ZKList* ports);
    ZKList* getDefaultPorts() const { return _defaultPorts; }

    void handleNotification(ZKNotification* notification) override;

private:
    static ZKMidiPorts* create(bool areInputs);
    static void devicesDidChange();

    void update();
    ZKMidiPort* getKnownPort(ZKString* name);

    bool _areInputs = false;
    uint32_t _deviceChangeCount = 0; ///< when the ports were looked for
    ZKRef<ZKList> _ports;
    ZKListOf<ZKMidiPort> _knownPorts;
    ZKRef<ZKList> _defaultPorts;
};
