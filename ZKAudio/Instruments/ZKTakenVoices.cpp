/*
 * Renders the rest of a note ahead when its voice is taken, and plays it out over this buffer and
 * later ones. renderEnd lets the voice process into a scratch buffer, addFading mixes that into
 * `_sound` with a falling gain, and addTo puts out one buffer's worth and moves the remainder to
 * the front. Offsets count from the front of `_sound`, so renderEnd has to come before the addTo
 * of the same buffer.
 */
#include "ZKAudio/Instruments/ZKTakenVoices.h"

#include "ZKAudio/Instruments/ZKPolyMidiInstrumentVoice.h"

#include <algorithm>

void ZKTakenVoices::prepare(int32_t bufferSize, int32_t channelFormat) {
    _bufferSize = bufferSize;
    _channelFormat = channelFormat;
    // An offset is at most bufferSize - 1, so the longest end, offset + fadeLength, still fits.
    _sound = ZKAudioMakeChannels(bufferSize + fadeLength, channelFormat);
    _voiceSound = ZKAudioMakeChannels(bufferSize, channelFormat);
    _length = 0;
}

void ZKTakenVoices::unprepare() { *this = {}; }

void ZKTakenVoices::renderEnd(ZKPolyMidiInstrumentVoice* voice, int32_t offset) {
    if (offset < 0 || offset >= _bufferSize || !voice->hasBegunBefore(offset))
        return;
    const int32_t end = offset + fadeLength;
    // The voice gets at most `_bufferSize` frames at a time: with 512 and an offset of 500 the end
    // is 564, rendered as 512 and then 52 frames.
    for (int32_t start = 0; start < end && voice->isSounding(); start += _bufferSize) {
        const int32_t frames = std::min(_bufferSize, end - start);
        ZKAudioClearChannels(_voiceSound.get(), ZKAudioFloat32, frames, _channelFormat);
        voice->process(_voiceSound.get(), _voiceSound.get(), frames);
        addFading(start, frames, offset);
    }
    _length = std::max(_length, end);
}

// Adds frames of a voice that fades from the offset on. They begin at `start`.
void ZKTakenVoices::addFading(int32_t start, int32_t frames, int32_t offset) {
    for (int32_t channel = 0; channel < ZKAudioGetChannelCount(_channelFormat); ++channel) {
        float* sound = _sound[channel] + start;
        const float* addition = _voiceSound[channel];
        for (int32_t i = 0; i < frames; ++i) {
            const int32_t fadedFrames = std::max(0, start + i - offset);
            // The gain is 1 up to and including the offset, 63/64 one frame later and 1/64 at the
            // last frame, offset + 63.
            sound[i] += addition[i] * static_cast<float>(fadeLength - fadedFrames) / fadeLength;
        }
    }
}

bool ZKTakenVoices::addTo(float** out, int32_t frames) {
    const int32_t audible = std::min(_length, frames);
    if (audible == 0)
        return false;
    ZKAudioAddChannels(out, _sound.get(), ZKAudioFloat32, audible, _channelFormat);
    for (int32_t channel = 0; channel < ZKAudioGetChannelCount(_channelFormat); ++channel) {
        float* sound = _sound[channel];
        // The frames left behind must become silent, because addFading adds to what is there.
        std::fill(std::copy(sound + audible, sound + _length, sound), sound + _length, 0.0f);
    }
    _length -= audible;
    return true;
}
