#pragma once

#include "ZKAudio/Processing/ZKHandOver.h"
#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Model/ZKModelObject.h"

#include <vector>

class ZKMidiConnection;
class ZKMidiEventPacket;

/// A node in the graph through which MIDI flows: it receives packets, and sends packets on to the components that are
/// connected after it.
///
/// Packets flow on any thread, also on the audio thread, while the editing side changes the connections.
class ZKMidiComponent : public ZKModelObject {
    ZK_OBJECT(ZKMidiComponent, ZKModelObject)
public:
    /// Passes the packet on, unless a subclass does something else with it.
    virtual void receivePacket(ZKMidiEventPacket* packet);
    /// Delivers what is held back, here and after.
    virtual void flush();
    /// Each destination receives the same packet, on this thread, before the call returns.
    virtual void sendPacket(ZKMidiEventPacket* packet);

    // The connection calls these for both of its ends. Subclasses extend them to know whether they are connected.
    virtual void _addConnection(ZKMidiConnection* connection);
    virtual void _removeConnection(ZKMidiConnection* connection);

    /// Those at whose other end somebody receives what this component sends.
    ZKList* getOutgoingConnections();
    void disconnectAll();

    /// Whether a packet that this component sends may reach the other one, or is there already.
    bool reachesComponent(ZKMidiComponent* component);

protected:
    int32_t getConnectionCount() const;

private:
    using Destinations = std::vector<ZKRef<ZKMidiComponent>>;

    void updateDestinations();

    ZKListOf<ZKMidiConnection> _connections; ///< incoming ones, too
    ZKPublished<Destinations> _destinations;
};
