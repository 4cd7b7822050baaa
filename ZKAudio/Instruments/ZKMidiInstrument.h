#pragma once

#include "ZKAudio/Processing/ZKAudioProcessor.h"

#include <array>

class ZKMidiEvent;

/// A processor that is played by MIDI. Once a buffer it hands each event to the operation that the event asks for;
/// subclasses do there what they do, and make the sound.
///
/// All of it is for the audio thread, except where the mode of notes is set.
class ZKMidiInstrument : public ZKAudioProcessor {
    ZK_OBJECT(ZKMidiInstrument, ZKAudioProcessor)
public:
    enum NoteOnMode : int32_t {
        AddsNote,      ///< to those that are held
        ReplacesNotes, ///< they are all released first
    };

    using Inherited::Inherited;
    void initObject() override;

    /// Any thread.
    void setNoteOnMode(int32_t mode) { _noteOnMode.store(mode, std::memory_order_relaxed); }

    /// Dispatches the events of the buffer. A subclass that sounds calls this first.
    void process(float** in, float** out, int32_t frames) override { dispatchEvents(frames); }
    virtual void dispatchEvents(int32_t frames);

    // -- What events ask for. The offset is the frame of the buffer at which it happens.

    virtual void noteOn(ZKMidiEvent* event, int32_t offset) {}
    virtual void noteOff(ZKMidiEvent* event, int32_t offset) {}
    /// The event is null when nobody but the caller asks for it.
    virtual void allNotesOff(ZKMidiEvent* event, int32_t offset) {}
    /// Any other message of a channel.
    virtual void handleChannelMessage(ZKMidiEvent* event, int32_t offset) {}
    virtual void handleSystemExclusive(ZKMidiEvent* event, int32_t offset) {}
    /// Any other message of the whole system, such as a clock.
    virtual void handleSystemMessage(ZKMidiEvent* event, int32_t offset) {}
    virtual void handleParameterEvent(ZKAudioProcessorEvent* event);

    // -- What can modulate a sound

    enum ModulationSource : int32_t {
        NoModulation,
        PitchBendModulation,  ///< -1 ... just under 1
        PressureModulation,   ///< 0 ... 127, of the channel or of any key
        ControllerModulation, ///< 0 ... 127; the index is the controller's number
        ParameterModulation,
    };

    /// The value that the source had last; 0 before that, and for a source that is not there.
    float getModulationValue(ModulationSource source, int32_t index = 0) const;
    /// Takes the values from a buffer's events. The signal is the buffer that they modulate.
    virtual void updateModulationSources(float** signal, ZKList* events);

private:
    void dispatchMidiEvent(ZKMidiEvent* event, int32_t offset);
    void dispatchNote(ZKMidiEvent* event, int32_t offset);
    void updateModulationSource(ZKMidiEvent* event);

    std::atomic<int32_t> _noteOnMode{AddsNote};
    float _pitchBend = 0;
    float _pressure = 0;
    std::array<float, 256> _controllerValues = {};
    std::vector<float> _parameterValues;
};
