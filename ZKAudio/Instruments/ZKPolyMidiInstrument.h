#pragma once

#include "ZKAudio/Instruments/ZKMidiInstrument.h"
#include "ZKAudio/Instruments/ZKTakenVoices.h"

class ZKPolyMidiInstrumentVoice;

/// Plays each note on a voice of its own, as long as there are any: then a new note takes the voice of the oldest one
/// that is released, or else of the oldest one.
///
///     instrument->createVoices();   // once, before it runs
///     instrument->run();
///
/// Subclasses make the voices, and the voices make the sound.
class ZKPolyMidiInstrument : public ZKMidiInstrument {
    ZK_OBJECT(ZKPolyMidiInstrument, ZKMidiInstrument)
public:
    using Inherited::Inherited;

    /// Makes as many as there are to be.
    virtual void createVoices();
    virtual int32_t getVoiceCount() { return 32; }
    /// How many of them new notes may take.
    virtual int32_t getVoiceLimit() { return getVoiceCount(); }
    virtual ZKPolyMidiInstrumentVoice* createVoice() { return nullptr; }

    /// Whether each voice fills buffers of its own, which are added to the output then. Otherwise it adds its sound to
    /// the output itself.
    bool usesVoiceBuffers() const { return _useVoiceBuffers; }

    void prepare() override;
    void unprepare() override;

    // -- Audio thread

    /// Releases all notes.
    void reset() override;
    void process(float** in, float** out, int32_t frames) override;

    void noteOn(ZKMidiEvent* event, int32_t offset) override;
    void noteOff(ZKMidiEvent* event, int32_t offset) override;
    void allNotesOff(ZKMidiEvent* event, int32_t offset) override;

    // These answer null when there is no such voice.

    virtual ZKPolyMidiInstrumentVoice* getFreeVoice();
    virtual ZKPolyMidiInstrumentVoice* getVoiceToSteal();
    /// The voice of the last note that is still held; the first voice when none is.
    virtual ZKPolyMidiInstrumentVoice* getLastHeldVoice();
    /// The last one that was started with the note, held or released.
    virtual ZKPolyMidiInstrumentVoice* getVoiceWithNote(int32_t note);
    /// The last one that still holds the note: the one that a note off releases.
    ZKPolyMidiInstrumentVoice* getVoiceHoldingNote(int32_t note);

protected:
    using Voices = std::vector<ZKRef<ZKPolyMidiInstrumentVoice>>;

    /// Only while the instrument stands still.
    void setUsesVoiceBuffers(bool usesVoiceBuffers) { _useVoiceBuffers = usesVoiceBuffers; }

    // -- Audio thread

    /// In the order in which they were started, the last one last.
    const Voices& getVoices() const { return _voices; }
    /// Makes a voice free for a note that begins at that frame of the present buffer. Its own note sounds up to there
    /// and fades quickly.
    void takeVoice(ZKPolyMidiInstrumentVoice* voice, int32_t offset);
    /// Whether there was any sound in the buffer that was rendered last.
    bool hasSound() const { return _hasSound; }
    /// Adds the sound of a voice that has buffers of its own. It need not be one of those that play notes.
    void renderInVoiceBuffers(ZKPolyMidiInstrumentVoice* voice, float** out, int32_t frames);

private:
    ZKPolyMidiInstrumentVoice* getFirstVoice() const { return _voices.empty() ? nullptr : _voices.front().get(); }
    /// The voices that new notes may take are the first ones.
    Voices::iterator getEndOfPlayableVoices();
    void moveToEndOfPlayableVoices(ZKPolyMidiInstrumentVoice* voice);

    Voices _voices;
    ZKTakenVoices _takenVoices;
    bool _useVoiceBuffers = false;
    bool _hasSound = false;
};
