#pragma once

#include "ZKAudio/Processing/ZKAudioSampleFormat.h"

class ZKPolyMidiInstrumentVoice;

/// What is still to be heard of voices that new notes have taken: their sound up to that frame, and a short fade after
/// it, which may reach into the next buffers. It is rendered when a voice is taken, since the voice then plays another
/// note.
class ZKTakenVoices {
public:
    void prepare(int32_t bufferSize, int32_t channelFormat);
    void unprepare();

    // -- Audio thread

    /// Renders the end of the voice's note, which is taken at that frame of the present buffer. The caller kills it.
    void renderEnd(ZKPolyMidiInstrumentVoice* voice, int32_t offset);
    /// Adds what sounds in the present buffer. False when nothing does.
    bool addTo(float** out, int32_t frames);

private:
    /// As long as notes fade that are released. Each frame is one more to render in a buffer that has much to do
    /// already.
    static constexpr int32_t fadeLength = 64;

    void addFading(int32_t start, int32_t frames, int32_t offset);

    ZKAudioChannels _sound; ///< from the present buffer's start; silent from `_length` on
    int32_t _length = 0;
    ZKAudioChannels _voiceSound;
    int32_t _bufferSize = 0;
    int32_t _channelFormat = ZKAudioNoChannels;
};
