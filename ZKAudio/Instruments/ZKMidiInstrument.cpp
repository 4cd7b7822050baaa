/*
 * Sorts the events of a buffer by kind and passes them, with their offsets where they are MIDI, to
 * virtual handlers. Independently of that, updateModulationSources goes through a list of events
 * and stores the latest bend, pressure, controller and parameter values, which getModulationValue
 * then reads. Dispatching does not refresh those values; whoever modulates a sound has to call
 * updateModulationSources first.
 */
#include "ZKAudio/Instruments/ZKMidiInstrument.h"

#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Processing/ZKAudioProcessorEvent.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"

ZK_DESCRIBE(ZKMidiInstrument);

namespace {

constexpr int32_t allNotesOffController = 123;

} // namespace

void ZKMidiInstrument::initObject() {
    Inherited::initObject();
    // One slot for each parameter; this size is also the bound against which indices are checked
    // later.
    _parameterValues.assign(static_cast<size_t>(getParameterCount()), 0);
}

// -- Events

void ZKMidiInstrument::dispatchEvents(int32_t frames) {
    // Runs until no event is left. One that is neither MIDI nor a parameter change is skipped.
    while (ZKAudioProcessorEvent* event = getNextEvent()) {
        if (event->isMidiEvent())
            dispatchMidiEvent(event->getMidiEvent(), event->getSampleOffset());
        else if (event->isParameterEvent())
            handleParameterEvent(event);
    }
}

void ZKMidiInstrument::dispatchMidiEvent(ZKMidiEvent* event, int32_t offset) {
    // The order matters: exclusive messages are picked out before the other system messages, and
    // notes and controller 123 before the rest of the channel's messages.
    if (event->isSystemExclusive())
        handleSystemExclusive(event, offset);
    else if (event->isSystemMessage())
        handleSystemMessage(event, offset);
    else if (event->isNoteOn() || event->isNoteOff())
        dispatchNote(event, offset);
    else if (event->getStatus() == ZKMidiEvent::ControlChange && event->getControllerNumber() == allNotesOffController)
        allNotesOff(event, offset);
    else
        handleChannelMessage(event, offset);
}

void ZKMidiInstrument::dispatchNote(ZKMidiEvent* event, int32_t offset) {
    // A damaged message can name a key that no keyboard has.
    if (event->getData1() >= 128)
        return;
    if (event->isNoteOff())
        return noteOff(event, offset);
    // The release comes before noteOn, at the same offset; the other way round it would release
    // the new note too. Relaxed order is enough, as the mode guards no other data.
    if (_noteOnMode.load(std::memory_order_relaxed) == ReplacesNotes)
        allNotesOff(event, offset);
    noteOn(event, offset);
}

void ZKMidiInstrument::handleParameterEvent(ZKAudioProcessorEvent* event) {
    setParameterValue(event->getParameterValue(), event->getParameterIndex());
}

// -- Modulation

float ZKMidiInstrument::getModulationValue(ModulationSource source, int32_t index) const {
    // The sign is tested before the cast. An index outside the values, such as 256 for a
    // controller, gives 0.
    const auto valueIn = [index](const auto& values) {
        return index >= 0 && static_cast<size_t>(index) < values.size() ? values[static_cast<size_t>(index)] : 0;
    };
    switch (source) {
    case PitchBendModulation: return _pitchBend;
    case PressureModulation: return _pressure;
    case ControllerModulation: return valueIn(_controllerValues);
    case ParameterModulation: return valueIn(_parameterValues);
    default: return 0;
    }
}

void ZKMidiInstrument::updateModulationSources(float** signal, ZKList* events) {
    ZKAssert(signal);
    ZKAssertNamed(events, "audioProcesorEvents");
    // Offsets are ignored: if a buffer bends the pitch twice, the later event in the list counts.
    for (ZKAudioProcessorEvent* event : ZKEach<ZKAudioProcessorEvent>(events)) {
        if (event->isMidiEvent()) {
            updateModulationSource(event->getMidiEvent());
        } else if (event->isParameterEvent()) {
            // A negative index becomes a huge number in the cast, so the one comparison below
            // catches it as well.
            const size_t index = static_cast<size_t>(event->getParameterIndex());
            ZKAssertNamed(index < _parameterValues.size(), "event->getParameterIndex() < getParameterCount()");
            _parameterValues[index] = event->getParameterValue();
        }
    }
}

void ZKMidiInstrument::updateModulationSource(ZKMidiEvent* event) {
    switch (event->getStatus()) {
    case ZKMidiEvent::KeyPressure:
    // Keys and channel share one value: a key's pressure of 40 followed by a channel's of 90
    // leaves 90.
    case ZKMidiEvent::ChannelPressure: _pressure = static_cast<float>(event->getPressure()); break;
    case ZKMidiEvent::ControlChange:
        _controllerValues[static_cast<size_t>(event->getControllerNumber())] =
            static_cast<float>(event->getControllerValue());
        break;
    case ZKMidiEvent::PitchBend: _pitchBend = event->getPitchBend(); break;
    }
}
