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
    if (_source) {
        _source->_removeConnection(this);
        _setSource(nullptr);
    }
    if (_destination) {
        _destination->_removeConnection(this);
        _setDestination(nullptr);
    }
}

void ZKMidiConnection::_setSource(ZKMidiComponent* source) { setEnd(_source, source, "_setSource"); }

void ZKMidiConnection::_setDestination(ZKMidiComponent* destination) {
    setEnd(_destination, destination, "_setDestination");
}

void ZKMidiConnection::setEnd(ZKRef<ZKMidiComponent>& end, ZKMidiComponent* component, const char* setterName) {
    // The connection stands in no document: its component knows who records what it does.
    if (ZKMidiComponent* recorder = component ? component : end.get())
        recorder->registerUndoWithTarget(this, setterName, "v@", end.get());
    end = component;
}
