/*
 * Keeps the state of one note while a voice plays it: startNote marks the voice as taken and
 * sounding, stopNote records the release, and kill frees it. The offsets stored here wait until a
 * subclass takes them while it renders.
 */
#include "ZKAudio/Instruments/ZKPolyMidiInstrumentVoice.h"

#include "ZKAudio/Instruments/ZKPolyMidiInstrument.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"

#include <cmath>

ZK_DESCRIBE(ZKPolyMidiInstrumentVoice);

void ZKPolyMidiInstrumentVoice::prepare() {
    Inherited::prepare();
    // The instrument's flag is read here, so a change to it takes effect with the next prepare.
    if (!_instrument || !_instrument->usesVoiceBuffers())
        return;
    ZKAssertNamed(!_voiceBuffers, "_voiceBuffers == 0");
    _voiceBuffers = ZKAudioMakeChannels(getBufferSize(), getOutputChannelFormat());
}

void ZKPolyMidiInstrumentVoice::unprepare() {
    Inherited::unprepare();
    _voiceBuffers.reset();
}

void ZKPolyMidiInstrumentVoice::startNote(int32_t note, int32_t velocity, int32_t offset) {
    _note = static_cast<uint8_t>(note);
    _velocity = static_cast<uint8_t>(velocity);
    _startOffset = offset;
    _noteOffOffset = 0;
    _isReleased = false;
    _isSounding = true;
}

void ZKPolyMidiInstrumentVoice::stopNote(int32_t releaseVelocity, int32_t offset) {
    _releaseVelocity = static_cast<uint8_t>(releaseVelocity);
    _noteOffOffset = offset;
    // The voice keeps its note and still counts as sounding, so that the release can be rendered.
    _isReleased = true;
}

void ZKPolyMidiInstrumentVoice::kill() {
    _isReleased = false;
    _isSounding = false;
    _note = noNote;
}

double ZKPolyMidiInstrumentVoice::getFrequencyAt(int32_t offset) {
    constexpr double lowestFrequency = 8.1757989; // of note 0
    // Twelve notes double the frequency: note 69 gives 8.1757989 * 2^(6900 / 1200), about 440 Hz.
    // A free voice has no note to compute from and answers 100.
    return isFree() ? 100 : lowestFrequency * std::exp2(_note * 100 / 1200.0);
}
