/*
 * Fills and reads the events that a processor gets for one buffer. A message and a parameter lie
 * in separate fields, and each setter writes only its own and the offset. An event that is used
 * again for the other kind therefore needs clear() in between, or it would count as both.
 */
#include "ZKAudio/Processing/ZKAudioProcessorEvent.h"

#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"

ZK_DESCRIBE(ZKAudioProcessorEvent);

ZKAudioProcessorEvent* ZKAudioProcessorEvent::createWithMidiEvent(ZKMidiEvent* midiEvent, int32_t sampleOffset) {
    ZKRef<ZKAudioProcessorEvent> event = ZKNew<ZKAudioProcessorEvent>();
    event->setMidiEvent(midiEvent, sampleOffset);
    return event.autorelease();
}

ZKAudioProcessorEvent* ZKAudioProcessorEvent::createWithParameter(int32_t parameterIndex, float value,
                                                                  int32_t sampleOffset) {
    ZKRef<ZKAudioProcessorEvent> event = ZKNew<ZKAudioProcessorEvent>();
    event->setParameter(parameterIndex, value, sampleOffset);
    return event.autorelease();
}

void ZKAudioProcessorEvent::setMidiEvent(ZKMidiEvent* event, int32_t sampleOffset) {
    ZKAssert(event);
    _midiEvent = event;
    _sampleOffset = sampleOffset;
}

void ZKAudioProcessorEvent::setParameter(int32_t parameterIndex, float value, int32_t sampleOffset) {
    // The index -1 marks an event without a parameter, so it cannot be stored as one.
    ZKAssertNamed(parameterIndex != noParameter, "parameterIndex != -1");
    _parameterIndex = parameterIndex;
    _parameterValue = value;
    _sampleOffset = sampleOffset;
}

// The offset and the value keep their old numbers until a setter replaces them.
void ZKAudioProcessorEvent::clear() {
    _midiEvent = nullptr;
    _parameterIndex = noParameter;
}

ZKMidiEvent* ZKAudioProcessorEvent::getMidiEvent() const {
    ZKAssert(_midiEvent);
    return _midiEvent;
}

int32_t ZKAudioProcessorEvent::getParameterIndex() const {
    ZKAssertNamed(isParameterEvent(), "_parameterIndex != -1");
    return _parameterIndex;
}

float ZKAudioProcessorEvent::getParameterValue() const {
    // Asks for the index, since any value, even 0, may be a real one.
    ZKAssertNamed(isParameterEvent(), "_parameterIndex != -1");
    return _parameterValue;
}
