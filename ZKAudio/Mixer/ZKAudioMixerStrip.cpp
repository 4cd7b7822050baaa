/*
 * Plays one mixer track for the audio thread, a buffer at a time. Input from the device is taken
 * first, then process() lets the source fill the signal's channels and the effects change them in
 * place, and at last the sound is added to groups, auxes and outputs. The strip stays constant;
 * what lasts from buffer to buffer is in the signal. Its soundingFrames says how much of the
 * channels counts for mixing, and 0 means a silent track. Members have to be processed before
 * their group, which reads their channels and gains.
 */
#include "ZKAudio/Mixer/ZKAudioMixerStrip.h"

#include "ZKAudio/Mixer/ZKAudioMeter.h"
#include "ZKAudio/Mixer/ZKAudioMixerMidiInput.h"
#include "ZKAudio/Mixer/ZKAudioMixerRecording.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/Mixer/ZKReWireSource.h"
#include "ZKAudio/Processing/ZKAudioProcessor.h"

#include <algorithm>
#include <ranges>

namespace {

/// For so many frames the effects of an audio track are awake after they were last heard: an echo may come bars later.
int32_t getRingingLength(const ZKAudioMixerBuffer& buffer) {
    constexpr double seconds = 10;
    return static_cast<int32_t>(seconds * buffer.sampleRate);
}

} // namespace

// -- Input

void ZKAudioMixerStrip::receiveInput(float* const* inputs, int32_t frames) const {
    // The meter gets the peak even if the input is not played through.
    meter->raisePeak(std::max(ZKAudioGetPeakLevel(inputs[0], frames), ZKAudioGetPeakLevel(inputs[1], frames)));
    if (!playsInputThrough)
        return;
    // A mono track takes just the first channel of the pair.
    for (int32_t channel = 0; channel < channelFormat; ++channel)
        std::copy_n(inputs[channel], frames, signal->channels[channel]);
    // Holds for one buffer: process() takes it back at its end, and without it playInput() plays
    // silence instead of old samples.
    signal->hasInput = true;
}

void ZKAudioMixerStrip::recordInput(float* const* inputs, int32_t frames, double sampleRate,
                                    bool isSongTimeKnown) const {
    if (!inputRecording)
        return;
    if (!isSongTimeKnown)
        inputRecording->missSongTime();
    // The buffer's length in seconds: 480 frames at 48000 Hz are 0.01.
    inputRecording->beginNow(frames / sampleRate);
    inputRecording->noteBeat(frames / sampleRate);
    inputRecording->write(inputs, frames);
}

// -- What the track plays

void ZKAudioMixerStrip::process(const ZKAudioMixerBuffer& buffer) const {
    // The picture brings a count and the signal remembers the last one seen, so a new count resets
    // source and effects once, and not in every buffer.
    if (std::exchange(signal->resetCount, resetCount) != resetCount) {
        if (source)
            source->reset();
        resetEffects();
    }
    // Read before play() sets soundingFrames anew, so it still tells of the last buffer. A track
    // that was silent then, or a buffer that is written into files, gets its new gains at once.
    signal->glides = signal->soundingFrames != 0 && buffer.isOnlyHeard;
    if (!signal->glides)
        signal->joints = {};
    followFader(buffer.frames);
    signal->soundingFrames = isAudible ? play(buffer) : 0;
    if (buffer.isOnlyHeard)
        softenMuting(buffer.frames);
    signal->wasAudible = isAudible;
    if (midiInput && !isAudible)
        midiInput->dropEvents(); // or they would all sound at once later
    signal->hasInput = false;
}

// Who mutes a track in the middle of a note, or another one by a solo, hears no click, and none when it comes back.
void ZKAudioMixerStrip::softenMuting(int32_t frames) const {
    // While muted the track is not played and has 0 sounding frames. As long as the cut is being
    // joined it gets a cleared buffer that counts as sounding, so that the joints have frames to
    // work on. Once they are done, it stays at 0.
    const bool isCut = signal->wasAudible != isAudible;
    if (!isAudible && (isCut || signal->joints[0].isJoining())) {
        clear(frames);
        signal->soundingFrames = frames;
    }
    for (int32_t channel = 0; channel < channelFormat; ++channel)
        signal->joints[static_cast<size_t>(channel)].join(
            {signal->channels[channel], static_cast<size_t>(signal->soundingFrames)}, isCut);
}

void ZKAudioMixerStrip::followFader(int32_t frames) const {
    signal->gain = signal->heardGain.goTo(gain, frames, signal->glides);
    signal->pan = {signal->heardLeftPan.goTo(leftPan, frames, signal->glides),
                   signal->heardRightPan.goTo(rightPan, frames, signal->glides)};
}

// Answers how many frames sound, like those that it calls: 0 when nobody would hear the track.
int32_t ZKAudioMixerStrip::play(const ZKAudioMixerBuffer& buffer) const {
    // Done before the early return below, so that the effects of a silent track get their queued
    // events as well.
    for (const Slot& slot : slots)
        if (slot.processor)
            slot.processor->applyQueuedEvents();
    const int32_t soundingFrames = playSource(buffer);
    // Returning here skips the effects and saves their time. A track that stays awake runs them
    // even on silence.
    if (soundingFrames == 0 && !staysAwake)
        return 0;
    applyEffects(buffer);
    followRinging(buffer, soundingFrames);
    // Has to come after applyEffects(), which clears and overwrites recordedChannels for bypassed
    // effects.
    if (outputRecording && buffer.framesToRecord > 0)
        recordOutput(buffer.framesToRecord);
    return soundingFrames;
}

int32_t ZKAudioMixerStrip::playSource(const ZKAudioMixerBuffer& buffer) const {
    if (source) {
        source->setTimeStamp(buffer.timeStamp);
        source->setTimeEnvironment(buffer.timeEnvironment);
    }
    switch (type) {
    case ZKAudioMixerGroupTrack: return playMembers(buffer.frames);
    case ZKAudioMixerInstrumentTrack: return playInstrument(buffer);
    case ZKAudioMixerReWireTrack: return playReWire(buffer.frames);
    // An armed audio track plays its input in place of its audio.
    default: return isArmed ? playInput(buffer) : playAudio(buffer);
    }
}

int32_t ZKAudioMixerStrip::playInput(const ZKAudioMixerBuffer& buffer) const {
    if (!signal->hasInput)
        clear(buffer.frames);
    // The source works in place on the input here, and does not render sound of its own.
    if (hasRunningSource() && buffer.armedTracksPlay)
        source->process(signal->channels.get(), signal->channels.get(), buffer.frames);
    // Live input may sound at any moment, so the ringing time starts afresh with each buffer.
    signal->ringingFrames = getRingingLength(buffer);
    return buffer.frames;
}

int32_t ZKAudioMixerStrip::playAudio(const ZKAudioMixerBuffer& buffer) const {
    if (!hasRunningSource() || !buffer.canPlay) {
        // The whole buffer is silent, but as many frames count as sounding as the effects still
        // ring. With 300 left and a buffer of 512 the answer is 300, and 0 in the next buffer,
        // which puts the track to sleep.
        clear(buffer.frames);
        return takeRingingFrames(buffer.frames);
    }
    source->renderOutput(signal->channels.get(), buffer.frames);
    const ZKRange sound = source->getRenderedRange();
    if (sound.length == 0 && !staysAwake)
        return takeRingingFrames(buffer.frames);
    // Ringing is counted from the end of the sound. At 48000 Hz, with a buffer of 512 frames and
    // sound from 100 to 300, 480000 - 212 = 479788 frames are left after this buffer. Silence in a
    // track that stays awake counts as sound up to the buffer's end.
    const int32_t end = sound.length == 0 ? buffer.frames : std::min(sound.location + sound.length, buffer.frames);
    signal->ringingFrames = getRingingLength(buffer) - (buffer.frames - end);
    return buffer.frames;
}

int32_t ZKAudioMixerStrip::takeRingingFrames(int32_t mostFrames) const {
    const int32_t frames = std::min(signal->ringingFrames, mostFrames);
    signal->ringingFrames -= frames;
    return frames;
}

int32_t ZKAudioMixerStrip::playMembers(int32_t frames) const {
    // Members add to these channels, so they have to start from silence.
    clear(frames);
    for (const ZKAudioMixerStrip* member : members)
        member->addToGroupTrack(*this);
    return frames;
}

int32_t ZKAudioMixerStrip::playInstrument(const ZKAudioMixerBuffer& buffer) const {
    // An instrument track needs its midiInput, which is not checked here. Events are taken even if
    // the source does not run, and released on both paths, after the source has rendered with
    // them.
    ZKList* events = midiInput->takeEvents(buffer.timeStamp, buffer.sampleRate, buffer.frames);
    if (!hasRunningSource()) {
        clear(buffer.frames);
        midiInput->releaseEvents();
        return buffer.frames;
    }
    source->setCurrentEventList(events);
    source->applyQueuedEvents();
    source->renderOutput(signal->channels.get(), buffer.frames);
    midiInput->releaseEvents();
    return buffer.frames;
}

int32_t ZKAudioMixerStrip::playReWire(int32_t frames) const {
    // The source only tells whether to play; the sound itself comes from the ReWire source.
    if (hasRunningSource())
        reWireSource->readChannels(signal->channels.get(), reWireChannel, channelFormat, frames);
    else
        clear(frames);
    return frames;
}

bool ZKAudioMixerStrip::hasRunningSource() const { return source && source->isRunning(); }

void ZKAudioMixerStrip::clear(int32_t frames) const {
    ZKAudioClearChannels(signal->channels.get(), ZKAudioFloat32, frames, ZKAudioStereo);
}

// -- Effects

void ZKAudioMixerStrip::applyEffects(const ZKAudioMixerBuffer& buffer) const {
    // Each effect gets what the one before it has left in the channels, so the order of the slots
    // is heard.
    for (const Slot& slot : slots) {
        if (!slot.processor || !slot.processor->isRunning())
            continue;
        if (slot.isBypassed) {
            letRingOut(slot, buffer.frames);
            continue;
        }
        slot.processor->process(signal->channels.get(), signal->channels.get(), buffer.frames);
        *slot.ringingFrames = getRingingLength(buffer);
    }
}

// Where nobody hears it: or an effect that is switched on again would begin with an echo of long ago.
void ZKAudioMixerStrip::letRingOut(const Slot& slot, int32_t frames) const {
    // Counts down from the value that applyEffects() set when the effect last ran. At 48000 Hz and
    // 512 frames a buffer, 480000 frames last for 938 buffers; then the bypassed effect is no
    // longer called.
    if (*slot.ringingFrames <= 0)
        return;
    *slot.ringingFrames -= frames;
    float** const unheard = signal->recordedChannels.get(); // which are filled after the effects
    ZKAudioClearChannels(unheard, ZKAudioFloat32, frames, ZKAudioStereo);
    slot.processor->process(unheard, unheard, frames);
}

void ZKAudioMixerStrip::followRinging(const ZKAudioMixerBuffer& buffer, int32_t soundingFrames) const {
    constexpr float silence = 1.0F / (1 << 16); // half a step of 16 bits
    for (int32_t channel = 0; channel < channelFormat; ++channel) {
        const std::span samples(signal->channels[channel], static_cast<size_t>(soundingFrames));
        const auto isHeard = [](float sample) { return std::abs(sample) > silence; };
        // Searching backwards, base() is the position just after the last heard sample, or the
        // beginning if there is none. If sample 99 of 512 is the last one heard at 48000 Hz,
        // 480000 - 512 + 100 = 479588 frames remain. The maximum below keeps a longer time that is
        // already known.
        const auto end = std::ranges::find_if(std::views::reverse(samples), isHeard).base();
        if (end != samples.begin())
            signal->ringingFrames = std::max(signal->ringingFrames, getRingingLength(buffer) - buffer.frames +
                                                                        static_cast<int32_t>(end - samples.begin()));
    }
}

void ZKAudioMixerStrip::resetEffects() const {
    for (const Slot& slot : std::views::reverse(slots))
        if (slot.processor) {
            // After a reset nothing is left to ring out, so the count goes to 0 too.
            slot.processor->reset();
            *slot.ringingFrames = 0;
        }
}

// The file may still have the channels that the track had when the recording began: there are always two for it.
void ZKAudioMixerStrip::recordOutput(int32_t frames) const {
    // A mono track has the same samples as left and right, and so the file gets them twice. The
    // factor is the fader's set value and not the gliding one.
    for (int32_t channel = 0; channel < 2; ++channel) {
        const float* const samples = channel == 0 ? left : right;
        const float factor = getGainOfChannel(channel);
        std::transform(samples, samples + frames, signal->recordedChannels[channel],
                       [factor](float sample) { return sample * factor; });
    }
    outputRecording->write(signal->recordedChannels.get(), frames);
}

// -- Where the sound goes

// Where the track stays by itself: a single channel has no pan.
float ZKAudioMixerStrip::getGainOfChannel(int32_t channel) const {
    if (!isStereo())
        return gain;
    return gain * (channel == 0 ? leftPan : rightPan);
}

// Answers the greatest level.
float ZKAudioMixerStrip::addToStereo(float* const* channels, ZKAudioGain level) const {
    return ZKAudioAddStereo(channels[0], channels[1], left, right, getStereoGain(level), signal->soundingFrames);
}

// Pan decides how much of each channel there is in the sum, but not how loud it is.
float ZKAudioMixerStrip::addToMono(float* channel, ZKAudioGain level) const {
    if (!isStereo())
        return ZKAudioAddMono(channel, left, level, signal->soundingFrames);
    // Dividing by the sum of both pans makes the shares add up to the level: pans of 1 and 0.5
    // give 2/3 and 1/3 of it.
    return ZKAudioAddStereoToMono(channel, left, right, getStereoGain(level / (signal->pan.left + signal->pan.right)),
                                  signal->soundingFrames);
}

void ZKAudioMixerStrip::addToGroupTrack(const ZKAudioMixerStrip& groupTrack) const {
    float* const* channels = groupTrack.getChannels();
    raiseMeter(groupTrack.isStereo() ? addToStereo(channels, signal->gain) : addToMono(channels[0], signal->gain));
}

void ZKAudioMixerStrip::addToAuxBuffers(float* const* channels, int32_t channelCount, int32_t auxIndex,
                                        bool isPreFader) const {
    const size_t index = static_cast<size_t>(auxIndex);
    // The list of sends may be shorter than the number of auxes; an aux beyond its end gets
    // nothing.
    if (index >= sends.size())
        return;
    // The heard send moves on even when the new value is 0, so a send that is closed can glide to
    // silence before it is skipped.
    const ZKAudioGain send =
        (*heardSends)[index].goTo(std::max(sends[index], 0.0f), signal->soundingFrames, signal->glides);
    if (send.isSilent())
        return;
    // A send before the fader leaves out the track's gain, but a stereo track's pan still applies
    // to it.
    const ZKAudioGain level = isPreFader ? send : send * signal->gain;
    if (channelCount == 2)
        addToStereo(channels, level);
    else
        addToMono(channels[0], level);
}

void ZKAudioMixerStrip::addToOutputChannels(float* const* outputs, int32_t count) const {
    // Outputs that the device does not have are skipped. A pair that starts at the last one, such
    // as 3 of 4, goes on to the branch that plays its left side alone.
    if (outputCount == 0 || firstOutput < 0 || firstOutput >= count)
        return;
    if (outputCount == 2 && firstOutput + 1 < count)
        raiseMeter(addToStereo(outputs + firstOutput, signal->gain));
    else if (outputCount == 2) // the right one is not there
        raiseMeter(ZKAudioAddMono(outputs[firstOutput], left, signal->gain * signal->pan.left, signal->soundingFrames));
    else if (isStereo())
        raiseMeter(ZKAudioAddStereoToMono(outputs[firstOutput], left, right, {signal->gain / 2, signal->gain / 2},
                                          signal->soundingFrames));
    else
        raiseMeter(ZKAudioAddMono(outputs[firstOutput], left, signal->gain, signal->soundingFrames));
}

// An armed track shows the level of its input.
void ZKAudioMixerStrip::raiseMeter(float level) const {
    if (!isArmed)
        meter->raise(level);
}

void ZKAudioMixerStrip::applyGainAndPan(int32_t firstFrame, int32_t frameCount) const {
    // No more than the frames that sound: with 300 of them, 256 frames from frame 256 on become
    // 44. The channels are changed in place, so whoever adds them to outputs afterwards applies
    // gain and pan twice.
    const int32_t count = std::min(frameCount, signal->soundingFrames - firstFrame);
    if (!source || firstFrame < 0 || count <= 0)
        return;
    const ZKAudioStereoGain gain = isStereo() ? getStereoGain(signal->gain) : ZKAudioStereoGain{signal->gain, 0};
    for (int32_t channel = 0; channel < channelFormat; ++channel)
        ZKAudioApplyGain(signal->channels[channel] + firstFrame, channel == 0 ? gain.left : gain.right, count);
}
