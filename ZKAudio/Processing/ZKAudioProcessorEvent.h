#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

class ZKMidiEvent;

/// What a processor is told for one buffer: a MIDI message or a new value of a parameter, and at which frame of the
/// buffer.
///
/// A driver on the audio thread makes its events and their list beforehand, and fills them anew for each buffer.
class ZKAudioProcessorEvent : public ZKObject {
    ZK_OBJECT(ZKAudioProcessorEvent, ZKObject)
public:
    static ZKAudioProcessorEvent* createWithMidiEvent(ZKMidiEvent* event, int32_t sampleOffset);
    static ZKAudioProcessorEvent* createWithParameter(int32_t parameterIndex, float value, int32_t sampleOffset);

    void setMidiEvent(ZKMidiEvent* event, int32_t sampleOffset);
    void setParameter(int32_t parameterIndex, float value, int32_t sampleOffset);
    /// Forgets both, so that an event which is kept for later does not keep its last message. The audio thread does it
    /// while the message still has another owner.
    void clear();

    int32_t getSampleOffset() const { return _sampleOffset; }
    bool isMidiEvent() const { return _midiEvent != nullptr; }
    ZKMidiEvent* getMidiEvent() const;
    bool isParameterEvent() const { return _parameterIndex != noParameter; }
    int32_t getParameterIndex() const;
    float getParameterValue() const;

private:
    static constexpr int32_t noParameter = -1;

    int32_t _sampleOffset = 0;
    ZKRef<ZKMidiEvent> _midiEvent;
    int32_t _parameterIndex = noParameter;
    float _parameterValue = 0;
};
