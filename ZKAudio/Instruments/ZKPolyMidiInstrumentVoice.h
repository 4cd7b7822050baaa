#pragma once

#include "ZKAudio/Processing/ZKAudioProcessor.h"

#include <algorithm>

class ZKPolyMidiInstrument;

/// Plays one note at a time for its instrument. A note is held, then released, and the voice is free again when it is
/// killed: a subclass does that when the sound has died away.
///
/// Subclasses render in `process`, which is called only while the voice sounds:
///
///     const int32_t start = takeStartOffset();          // the frames before it are silent
///     const int32_t end = isReleased() ? takeNoteOffOffset() : frames;
class ZKPolyMidiInstrumentVoice : public ZKAudioProcessor {
    ZK_OBJECT(ZKPolyMidiInstrumentVoice, ZKAudioProcessor)
public:
    /// Not retained: the instrument owns its voices.
    void setInstrument(ZKPolyMidiInstrument* instrument) { _instrument = instrument; }
    ZKPolyMidiInstrument* getInstrument() const { return _instrument; }

    void prepare() override;
    void unprepare() override;

    // -- Audio thread. Offsets are frames of the present buffer.

    virtual void startNote(int32_t note, int32_t velocity, int32_t offset);
    virtual void stopNote(int32_t releaseVelocity, int32_t offset);
    /// Makes the voice free at once.
    virtual void kill();

    /// Renders nothing. When a new note takes the voice, its sound is rendered some frames ahead, into buffers that are
    /// silent before.
    void process(float** in, float** out, int32_t frames) override {}

    virtual bool isSounding() { return _isSounding; }
    bool isFree() const { return _note == noNote; }
    bool isReleased() const { return _isReleased; }
    /// Whether some of the note is to be heard before that frame.
    bool hasBegunBefore(int32_t offset) const { return _startOffset < offset; }
    int32_t getNote() const { return _note; }
    int32_t getVelocity() const { return _velocity; }
    int32_t getReleaseVelocity() const { return _releaseVelocity; }

    /// In hertz, equally tempered.
    virtual double getFrequency() { return getFrequencyAt(0); }
    /// The same, unless a subclass bends its notes.
    virtual double getFrequencyAt(int32_t offset);

    /// The voice's own buffers, if the instrument uses them.
    float** getVoiceBuffers() const { return _voiceBuffers.get(); }

protected:
    /// Where in the buffer the note begins. Asked again, it answers 0: in later buffers the note is there from the
    /// start.
    int32_t takeStartOffset() { return std::max(std::exchange(_startOffset, hasBegun), 0); }
    /// The same for the note's release.
    int32_t takeNoteOffOffset() { return std::exchange(_noteOffOffset, 0); }
    /// For voices that sound without a note.
    void setSounding(bool isSounding) { _isSounding = isSounding; }

private:
    static constexpr uint8_t noNote = 128;
    static constexpr int32_t hasBegun = -1; ///< in an earlier buffer

    ZKPolyMidiInstrument* _instrument = nullptr;
    uint8_t _note = noNote;
    uint8_t _velocity = 0;
    int32_t _startOffset = 0;
    int32_t _noteOffOffset = 0;
    uint8_t _releaseVelocity = 0;
    bool _isReleased = false;
    bool _isSounding = false;
    ZKAudioChannels _voiceBuffers;
};
