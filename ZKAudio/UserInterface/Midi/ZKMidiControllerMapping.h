#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

class ZKMidiEvent;

/// What a knob, fader, key or pad does: the message that it sends, and the action that this performs.
class ZKMidiControllerMapping : public ZKObject {
    ZK_OBJECT(ZKMidiControllerMapping, ZKObject)
public:
    enum EventClass : int32_t { Controller, Note, ProgramChange, PitchBend, EventClassCount };

    /// What the event tells of; -1 for events that perform nothing.
    static int32_t getEventClassOfEvent(const ZKMidiEvent* event);
    /// The note, controller or program. Pitch bends have 0.
    static int32_t getNumberOfEvent(const ZKMidiEvent* event);
    bool matchesEvent(const ZKMidiEvent* event) const;
    /// Takes over which events it matches from now on. Answers whether that is a change.
    bool learnEvent(const ZKMidiEvent* event);

    /// Null when the event means nothing to the action. What the action gets to know is in its user information:
    /// "value", between the smallest and the greatest one, or "keyPressed", and always "channel" and "index".
    ZKAction* createAction(const ZKMidiEvent* event) const;
    /// Of a key or button. Null for a release that means nothing to the action.
    ZKAction* createKeyAction(bool isPressed) const;
    /// Whether the action goes on while its key is held.
    bool hearsRelease() const;
    /// Of a key or button.
    static bool isRelease(const ZKMidiEvent* event);

    void setFromMapping(const ZKMidiControllerMapping* mapping);

    void setTitle(ZKString* title) { _title = title; }
    ZKString* getTitle() const { return _title; }
    void setMidiEventClass(int32_t eventClass) { _midiEventClass = eventClass; }
    int32_t getMidiEventClass() const { return _midiEventClass; }
    void setMidiChannel(int32_t channel) { _midiChannel = static_cast<int8_t>(channel); }
    int32_t getMidiChannel() const { return _midiChannel; }
    void setNoteOrControllerNumber(int32_t number) { _noteOrControllerNumber = static_cast<int8_t>(number); }
    int32_t getNoteOrControllerNumber() const { return _noteOrControllerNumber; }
    /// Null or empty for none.
    void setActionName(ZKString* actionName) { _actionName = actionName; }
    ZKString* getActionName() const { return _actionName; }
    /// What the action is for: a track of the mixer, say ...
    void setChannelIndex(int32_t index) { _channelIndex = index; }
    int32_t getChannelIndex() const { return _channelIndex; }
    /// ... and one of its effects, or a bank.
    void setIndex(int32_t index) { _index = index; }
    int32_t getIndex() const { return _index; }
    void setMinValue(float value) { _minValue = value; }
    float getMinValue() const { return _minValue; }
    void setMaxValue(float value) { _maxValue = value; }
    float getMaxValue() const { return _maxValue; }

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void awakeFromCoder(ZKCoder* coder) override;

private:
    ZKAction* createPlainAction() const;

    ZKRef<ZKString> _title;
    int32_t _midiEventClass = Controller;
    int8_t _midiChannel = 0;
    int8_t _noteOrControllerNumber = 0;
    ZKRef<ZKString> _actionName;
    int32_t _channelIndex = 0;
    int32_t _index = 0;
    float _minValue = 0;
    float _maxValue = 1;
};
