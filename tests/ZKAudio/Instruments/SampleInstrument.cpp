/*
 * Gives tests an instrument whose output can be calculated by hand. render() hands over the
 * events, applies what is queued and processes one buffer, in which the voices add their levels to
 * the output.
 */
#include "SampleInstrument.h"

ZK_DESCRIBE(SampleVoice);
ZK_DESCRIBE(SampleInstrument);

void SampleVoice::startNote(int32_t note, int32_t velocity, int32_t offset) {
    _remainingFade = fadeLength;
    Inherited::startNote(note, velocity, offset);
}

void SampleVoice::process(float** in, float** out, int32_t frames) {
    const int32_t start = takeStartOffset();
    const int32_t end = isReleased() ? takeNoteOffOffset() : frames;
    for (int32_t i = start; i < frames && _remainingFade > 0; ++i) {
        // A velocity of 64 with 8 steps of the fade left gives 64 * 8 / 2048 = 0.25.
        const float level = static_cast<float>(getVelocity() * _remainingFade) / (128 * fadeLength);
        for (int32_t channel = 0; channel < getOutputChannelCount(); ++channel)
            out[channel][i] += level;
        // Counts down after writing, so the frame of the release still has the full level and the
        // last one a sixteenth. A fade cut off by the end of the buffer goes on in the next.
        if (i >= end)
            --_remainingFade;
    }
    if (_remainingFade == 0)
        kill();
}

ZKRef<SampleInstrument> SampleInstrument::newRunning(int32_t bufferSize, bool usesVoiceBuffers) {
    ZKRef<SampleInstrument> instrument = ZKNew<SampleInstrument>();
    instrument->setUsesVoiceBuffers(usesVoiceBuffers);
    instrument->setOutputChannelFormat(ZKAudioStereo);
    instrument->createVoices();
    instrument->setBufferSize(bufferSize);
    instrument->setSampleRate(48000);
    instrument->run();
    return instrument;
}

void SampleInstrument::render(ZKList* events, float** out, int32_t frames) {
    setCurrentEventList(events);
    applyQueuedEvents();
    process(nullptr, out, frames);
}
