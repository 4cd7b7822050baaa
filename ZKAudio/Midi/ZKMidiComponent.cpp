/*
 * Passes MIDI packets through a graph by calling the destinations one after the other. The editing
 * side keeps the connections in `_connections` and, after adding or removing one, derives from
 * them the list of destinations that it publishes. sendPacket and flush read that list alone, so a
 * change reaches them through updateDestinations.
 */
#include "ZKAudio/Midi/ZKMidiComponent.h"

#include "ZKAudio/Midi/ZKMidiConnection.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"

#include <algorithm>

ZK_DESCRIBE(ZKMidiComponent)
    .method<&ZKMidiComponent::_addConnection>("_addConnection")
    .method<&ZKMidiComponent::_removeConnection>("_removeConnection");

// -- Packets

void ZKMidiComponent::receivePacket(ZKMidiEventPacket* packet) { sendPacket(packet); }

void ZKMidiComponent::flush() {
    const auto destinations = _destinations.read();
    // This recursion ends because ZKMidiConnection::connect refuses circles.
    for (ZKMidiComponent* destination : *destinations)
        destination->flush();
}

void ZKMidiComponent::sendPacket(ZKMidiEventPacket* packet) {
    ZKAssert(packet);
    const auto destinations = _destinations.read();
    for (ZKMidiComponent* destination : *destinations)
        destination->receivePacket(packet);
}

// -- Connections

void ZKMidiComponent::_addConnection(ZKMidiConnection* connection) {
    ZKAssert(connection);
    // Adding and removing register each other, so that undoing one can itself be undone.
    registerUndo<&ZKMidiComponent::_removeConnection>(connection);
    _connections.add(connection);
    updateDestinations();
}

void ZKMidiComponent::_removeConnection(ZKMidiConnection* connection) {
    ZKAssert(connection);
    ZKAssert(_connections->containsObject(connection));
    registerUndo<&ZKMidiComponent::_addConnection>(connection);
    _connections->removeObject(connection);
    updateDestinations();
}

void ZKMidiComponent::updateDestinations() {
    Destinations destinations;
    // Both ends of a connection must be set before this runs: without a source it does not count
    // as outgoing, and without a destination it is left out.
    for (ZKMidiConnection* connection : ZKEach<ZKMidiConnection>(getOutgoingConnections()))
        if (connection->getDestination())
            destinations.push_back(connection->getDestination());
    _destinations.set(std::move(destinations));
}

ZKList* ZKMidiComponent::getOutgoingConnections() {
    ZKList* outgoing = ZKNew<ZKList>().autorelease();
    for (ZKMidiConnection* connection : _connections)
        if (ZKMidiComponent* source = connection->getSource(); source && source->isEqual(this))
            outgoing->addObject(connection);
    return outgoing;
}

int32_t ZKMidiComponent::getConnectionCount() const { return _connections.getCount(); }

void ZKMidiComponent::disconnectAll() {
    // disconnect takes the connection out of `_connections` by way of _removeConnection, and that
    // ends the loop.
    while (getConnectionCount() > 0)
        _connections.getLast()->disconnect();
}

bool ZKMidiComponent::reachesComponent(ZKMidiComponent* component) {
    std::vector<ZKMidiComponent*> reached{this};
    // `reached` is the queue and the record of visits in one. It grows during the walk, hence the
    // index instead of an iterator. With A connected to B and B to C, it goes from {A} to {A, B}
    // to {A, B, C}. A component reaches itself, being the first entry.
    for (size_t next = 0; next < reached.size(); ++next)
        for (ZKMidiComponent* destination : reached[next]->_destinations.get())
            if (std::ranges::find(reached, destination) == reached.end())
                reached.push_back(destination);
    return std::ranges::find(reached, component) != reached.end();
}
