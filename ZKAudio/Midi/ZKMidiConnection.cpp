/*
 * Joins two MIDI components and parts them again, and registers both for undo. connect sets both
 * ends before it adds the connection to either component, since the source derives its
 * destinations from those ends. disconnect takes the connection out of a component first and
 * clears that end afterwards.
 */
#include "ZKAudio/Midi/ZKMidiConnection.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"

ZK_DESCRIBE(ZKMidiConnection)
    .method<&ZKMidiConnection::_setSource>("_setSource")
    .method<&ZKMidiConnection::_setDestination>("_setDestination");

ZKMidiConnection* ZKMidiConnection::connect(ZKMidiComponent* source, ZKMidiComponent* destination) {
    ZKAssert(source);
    ZKAssert(destination);
    // If A already sends to B, connecting B to A is refused, as A reaches B. Connecting a
    // component to itself is refused, too. In a circle sendPacket would call itself without end.
    if (destination->reachesComponent(source)) {
        ZKLog("Cannot connect midi components in a circle.");
        return nullptr;
    }
    ZKRef<ZKMidiConnection> connection = ZKNew<ZKMidiConnection>();
    connection->_setSource(source);
    connection->_setDestination(destination);
    source->_addConnection(connection);
    destination->_addConnection(connection);
    return connection.autorelease();
}

void ZKMidiConnection::disconnect() {
    // The components may hold the last references, and the caller may want to look at the connection afterwards.
    ZKRef<ZKMidiConnection>(this).autorelease();
    // The source goes first: undone in reverse order, the destination is then back before the
    // source derives its destinations again.
    if (_source) {
        _source->_removeConnection(this);
        _setSource(nullptr);
    }
    if (_destination) {
        _destination->_removeConnection(this);
        _setDestination(nullptr);
    }
}

template <auto Setter>
void ZKMidiConnection::setEnd(ZKRef<ZKMidiComponent>& end, ZKMidiComponent* component) {
    // The connection stands in no document: its component knows who records what it does.
    if (ZKMidiComponent* recorder = component ? component : end.get())
        recorder->registerUndoOn<Setter>(this, end);
    // The assignment comes last because the undo needs the old component, which is also the
    // recorder when the end is cleared.
    end = component;
}

void ZKMidiConnection::_setSource(ZKMidiComponent* source) { setEnd<&ZKMidiConnection::_setSource>(_source, source); }

void ZKMidiConnection::_setDestination(ZKMidiComponent* destination) {
    setEnd<&ZKMidiConnection::_setDestination>(_destination, destination);
}
