/*
 * Turns each event of a packet into a line of text: the packet's time stamp, a colon and the
 * event's bytes in hexadecimal.
 */
#include "SampleMidiDevices.h"

#include <cstdio>

ZK_DESCRIBE(SampleListener);

void SampleListener::receivePacket(ZKMidiEventPacket* packet) {
    _lastSource = packet->getSource();
    for (ZKMidiEvent* event : ZKEach<ZKMidiEvent>(packet->getEvents())) {
        char text[32];
        std::snprintf(text, sizeof text, "%.9g:", packet->getTimeStamp());
        _heard += text;
        for (int32_t index = 0; index < event->getLength(); ++index) {
            std::snprintf(text, sizeof text, " %02x", event->getBytes()[index]);
            _heard += text;
        }
        _heard += '\n';
    }
}
