#pragma once

#include "ZKAudio/Midi/ZKMidiComponent.h"

/// Lets packets flow from one MIDI component to another. The three hold each other until `disconnect`.
class ZKMidiConnection : public ZKModelObject {
    ZK_OBJECT(ZKMidiConnection, ZKModelObject)
public:
    /// Two connections between the same components deliver each packet twice. Null, and a line in the log, where
    /// packets would flow in a circle.
    static ZKMidiConnection* connect(ZKMidiComponent* source, ZKMidiComponent* destination);
    void disconnect();

    ZKMidiComponent* getSource() const { return _source; }
    ZKMidiComponent* getDestination() const { return _destination; }
    void _setSource(ZKMidiComponent* source);
    void _setDestination(ZKMidiComponent* destination);

private:
    template <auto Setter>
    void setEnd(ZKRef<ZKMidiComponent>& end, ZKMidiComponent* component);

    ZKRef<ZKMidiComponent> _source;
    ZKRef<ZKMidiComponent> _destination;
};
