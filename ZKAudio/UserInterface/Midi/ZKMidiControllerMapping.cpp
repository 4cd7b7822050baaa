/*
 * Turns an incoming MIDI event into the action bound to it, and keeps that binding in archives. An
 * event is reduced to a class, a channel and a number, which matchesEvent compares with the stored
 * three and learnEvent replaces. createAction then takes one of two paths: keys, and controllers
 * that act as keys, go through createKeyAction and carry "keyPressed", while knobs and wheels
 * carry a "value" scaled between _minValue and _maxValue. Both paths start from createPlainAction,
 * which adds the channel and index. After decoding, awakeFromCoder brings the class, channel and
 * number back into range.
 */
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerMapping.h"

#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"
#include "ZKUserInterface/Actions/ZKActionPool.h"
#include "ZKUserInterface/Application/ZKAction.h"

#include <tuple>

ZK_DESCRIBE(ZKMidiControllerMapping)
    .field<&ZKMidiControllerMapping::_title>("_title")
    .field<&ZKMidiControllerMapping::_midiEventClass>("_midiEventClass")
    .field<&ZKMidiControllerMapping::_midiChannel>("_midiChannel")
    .field<&ZKMidiControllerMapping::_noteOrControllerNumber>("_noteOrControllerNumber")
    .field<&ZKMidiControllerMapping::_actionName>("_actionName")
    .field<&ZKMidiControllerMapping::_channelIndex>("_channelIndex")
    .field<&ZKMidiControllerMapping::_index>("_index")
    .field<&ZKMidiControllerMapping::_minValue>("_minValue")
    .field<&ZKMidiControllerMapping::_maxValue>("_maxValue");

// -- Events

int32_t ZKMidiControllerMapping::getEventClassOfEvent(const ZKMidiEvent* event) {
    // Note-on and note-off share one class, so that a single row matches both the press and the
    // release of its key.
    switch (event->getStatus()) {
    case ZKMidiEvent::NoteOff:
    case ZKMidiEvent::NoteOn: return Note;
    case ZKMidiEvent::ControlChange: return Controller;
    case ZKMidiEvent::ProgramChange: return ProgramChange;
    case ZKMidiEvent::PitchBend: return PitchBend;
    default: return -1;
    }
}

int32_t ZKMidiControllerMapping::getNumberOfEvent(const ZKMidiEvent* event) {
    // The data bytes of a pitch bend hold its position, so a constant 0 lets one row match the
    // wheel wherever it stands. The mask keeps other numbers within 0 to 127, which fits the
    // int8_t field.
    return event->getStatus() == ZKMidiEvent::PitchBend ? 0 : event->getData1() & 127;
}

bool ZKMidiControllerMapping::matchesEvent(const ZKMidiEvent* event) const {
    return _midiEventClass == getEventClassOfEvent(event) && _midiChannel == event->getChannel() &&
           _noteOrControllerNumber == getNumberOfEvent(event);
}

bool ZKMidiControllerMapping::learnEvent(const ZKMidiEvent* event) {
    // Tested before anything is written, so that callers need to store and redraw only after a
    // real change.
    if (matchesEvent(event))
        return false;
    // The class is taken as it comes. Callers must have ruled out -1 before, as
    // midiControllerDeviceDidReceiveEvent does.
    setMidiEventClass(getEventClassOfEvent(event));
    setMidiChannel(event->getChannel());
    setNoteOrControllerNumber(getNumberOfEvent(event));
    return true;
}

namespace {

/// Many buttons and pedals send a controller. What has no value to set takes it as a key.
bool isKey(const ZKMidiEvent* event, ZKString* actionName) {
    if (event->getStatus() != ZKMidiEvent::ControlChange)
        return event->isNoteOn() || event->isNoteOff();
    // A controller bound to a name without registration does not count as a key, and goes on to
    // send its position.
    ZKActionPool* pool = ZKActionPool::getSharedActionPool();
    return pool->getRegistrationForAction(actionName) && !pool->actionHasInfoForKey(actionName, "value"_zk);
}

} // namespace

bool ZKMidiControllerMapping::isRelease(const ZKMidiEvent* event) {
    // Splits the range of 0 to 127 in the middle: 63 is still a release, 64 already a press.
    constexpr int32_t lowestPressedValue = 64;
    return event->getStatus() == ZKMidiEvent::ControlChange ? event->getControllerValue() < lowestPressedValue
                                                            : event->isNoteOff();
}

bool ZKMidiControllerMapping::hearsRelease() const {
    return _actionName && ZKActionPool::getSharedActionPool()->isKeyReleaseSensitive(_actionName);
}

ZKAction* ZKMidiControllerMapping::createPlainAction() const {
    ZKAction* action = ZKAction::actionWithName(_actionName);
    ZKDictionary* info = action->getUserInfo();
    info->setObjectForKey(ZKNumber::createWithInt(_channelIndex), "channel"_zk);
    info->setObjectForKey(ZKNumber::createWithInt(_index), "index"_zk);
    return action;
}

ZKAction* ZKMidiControllerMapping::createKeyAction(bool isPressed) const {
    // Without this, an action that is merely triggered would run twice for each stroke, on the
    // press and again on the release.
    if (!isPressed && !hearsRelease())
        return nullptr;
    ZKAction* action = createPlainAction();
    action->getUserInfo()->setObjectForKey(ZKNumber::createWithBool(isPressed), "keyPressed"_zk);
    return action;
}

ZKAction* ZKMidiControllerMapping::createAction(const ZKMidiEvent* event) const {
    if (!_actionName || _actionName->getLength() == 0)
        return nullptr;
    // Decided before any value is worked out: a note bound to an action with a "value" still sends
    // only "keyPressed".
    if (isKey(event, _actionName))
        return createKeyAction(!isRelease(event));
    ZKAction* action = createPlainAction();
    const auto setPosition = [&](float position) { // from 0 to 1
        // With a range from -20 to 10, position 0 gives -20, 0.5 gives -5 and 1 gives 10. A
        // minimum above the maximum turns the direction round.
        action->getUserInfo()->setObjectForKey(
            ZKNumber::createWithFloat(_minValue + position * (_maxValue - _minValue)), "value"_zk);
    };
    // Dividing by 127, not 128, lets the highest controller value reach the maximum exactly. A
    // bend is taken as -1 to 1, so a wheel at rest, 0, becomes position 0.5. A program change
    // matches neither case and goes out without a value.
    if (event->getStatus() == ZKMidiEvent::ControlChange)
        setPosition(static_cast<float>(event->getControllerValue()) / 127.0f);
    else if (event->getStatus() == ZKMidiEvent::PitchBend)
        setPosition((event->getPitchBend() + 1) * 0.5f);
    return action;
}

// A field added to the class must be added here and to both coder methods too, or copies and
// archives would lose it.
void ZKMidiControllerMapping::setFromMapping(const ZKMidiControllerMapping* mapping) {
    _title = mapping->_title;
    _midiEventClass = mapping->_midiEventClass;
    _midiChannel = mapping->_midiChannel;
    _noteOrControllerNumber = mapping->_noteOrControllerNumber;
    _actionName = mapping->_actionName;
    _channelIndex = mapping->_channelIndex;
    _index = mapping->_index;
    _minValue = mapping->_minValue;
    _maxValue = mapping->_maxValue;
}

// -- Archives

void ZKMidiControllerMapping::encodeWithCoder(ZKCoder* coder) {
    // Version 1 tells the reader that the index follows at the end. The order of the calls below
    // is the format, and initWithCoder must read in the same one.
    coder->setVersionForClassname("ZKMidiControllerMapping"_zk, 1);
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_title);
    coder->encodeObject(_actionName);
    coder->encodeInt(_midiEventClass);
    coder->encodeChar(_midiChannel);
    coder->encodeChar(_noteOrControllerNumber);
    coder->encodeInt(_channelIndex);
    coder->encodeFloat(_minValue);
    coder->encodeFloat(_maxValue);
    coder->encodeInt(_index);
}

void ZKMidiControllerMapping::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _title = coder->decodeObjectOfKind<ZKString>();
    _actionName = coder->decodeObjectOfKind<ZKString>();
    _midiEventClass = coder->decodeInt();
    _midiChannel = coder->decodeChar();
    _noteOrControllerNumber = coder->decodeChar();
    _channelIndex = coder->decodeInt();
    _minValue = coder->decodeFloat();
    _maxValue = coder->decodeFloat();
    // Version 0 has no index. Reading one would take data that belongs to whatever comes next, so
    // _index keeps its default of 0.
    if (coder->getVersionForClassname("ZKMidiControllerMapping"_zk) > 0)
        _index = coder->decodeInt();
}

// Files may hold anything.
void ZKMidiControllerMapping::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    // The configuration table uses the class as an index into its list of titles, so it must name
    // a real one.
    if (_midiEventClass < 0 || _midiEventClass >= EventClassCount)
        _midiEventClass = Controller;
    // Masking wraps instead of clamping: channel 17 becomes 1, and a number of -1 becomes 127.
    _midiChannel &= 15;
    _noteOrControllerNumber &= 127;
}
