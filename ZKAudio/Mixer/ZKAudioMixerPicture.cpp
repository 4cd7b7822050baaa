/*
 * Mixes one audio buffer at a time from a fixed set of tracks, groups and auxes, and hands input
 * to the tracks that record. orderTracks() runs while the picture is built, and the audio thread
 * then uses the result unchanged. process() gathers the state of the moment in a
 * ZKAudioMixerBuffer, clears the outputs, lets the file player, tracks and auxes sound into them,
 * applies the output gains and writes the mixdown. Although these methods are const, they write
 * through shared pointers to the frame count, the gains reached and the meters.
 */
#include "ZKAudio/Mixer/ZKAudioMixerPicture.h"

#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Mixer/ZKAudioMixerRecording.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"

#include <algorithm>
#include <unordered_map>

// Puts a group behind everything that feeds it. If A feeds group G and G feeds group H, the order
// is A, G, H, even when H stands first in tracks. It appends to processingOrder, which must be
// empty, and needs the group and members links to be set.
void ZKAudioMixerPicture::orderTracks() {
    const auto isGroup = [](const ZKAudioMixerStrip* track) { return track->type == ZKAudioMixerGroupTrack; };
    std::unordered_map<const ZKAudioMixerStrip*, std::ptrdiff_t> missingGroups;
    for (const ZKAudioMixerStrip& track : tracks)
        if (!isGroup(&track))
            processingOrder.push_back(&track);
    // The last loop begins here because missingGroups does not count plain tracks. If they were
    // walked too, they would lower the count of their group, which could then enter too early.
    const size_t firstGroup = processingOrder.size();
    for (const ZKAudioMixerStrip& track : tracks) {
        missingGroups[&track] = std::ranges::count_if(track.members, isGroup);
        if (isGroup(&track) && missingGroups[&track] == 0)
            processingOrder.push_back(&track);
    }
    // Each group makes the one that it feeds wait for one less.
    for (size_t index = firstGroup; index < processingOrder.size(); ++index)
        if (const ZKAudioMixerStrip* next = processingOrder[index]->group; next && --missingGroups[next] == 0)
            processingOrder.push_back(next);
}

namespace {

/// A song that follows a clock stands still until the first one comes: it neither sounds nor is recorded to.
bool isSongPlaying() {
    const ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    return transport->isPlaying() && !transport->awaitsClock();
}

} // namespace

bool ZKAudioMixerPicture::canPlay() const { return !followsTransport || isSongPlaying(); }

// -- Input

void ZKAudioMixerPicture::receiveInput(float* const* inputs, int32_t channelCount, int32_t frames) const {
    frames = std::min(frames, bufferSize);
    const std::optional<double> songTime = getSongTime();
    // Without a song time the punch range cannot be checked, and the input is recorded anyway. A
    // range from 10 to 20 records from 9.5 to 20.5.
    const bool isRecorded =
        canPlay() && (!songTime || punchRange.contains(*songTime, ZKAudioPunchRange::recordedMargin));
    for (int32_t channel = 0; channel < channelCount; ++channel)
        for (const ZKAudioMixerStrip& track : tracks) {
            if (!track.isRecordingFromInputChannel(channel))
                continue;
            float* pair[] = {inputs[channel], inputs[channel]};
            if (track.inputCount == 2)
                pair[1] = channel + 1 < channelCount ? inputs[channel + 1] : getSilentChannel(frames);
            track.receiveInput(pair, frames);
            if (isRecorded)
                track.recordInput(pair, frames, sampleRate, songTime.has_value());
        }
}

void ZKAudioMixerPicture::receiveRecordingInput(float* const* inputs, int32_t frames, int32_t channel,
                                                const ZKAudioTimeStamp* timeStamp) const {
    for (const ZKAudioMixerStrip& track : tracks)
        if (track.isRecordingFromInputChannel(channel) && track.inputRecording) {
            track.inputRecording->begin(timeStamp);
            track.inputRecording->write(inputs, frames);
        }
}

float* ZKAudioMixerPicture::getSilentChannel(int32_t frames) const {
    // Cleared at each call, since getPair() lends out the same channel as a place for output that
    // has no channel.
    std::fill_n(spareChannels[0], frames, 0.0f);
    return spareChannels[0];
}

// -- Output

void ZKAudioMixerPicture::process(float* const* outputs, int32_t frames) const {
    if (device && !device->isRunning())
        return;
    const ZKAudioMixerBuffer buffer = makeBuffer(std::min(frames, bufferSize));
    playFile(outputs, buffer.frames);
    playTracks(outputs, buffer);
    playAuxes(outputs, buffer);
    applyOutputGains(outputs, buffer);
    recordMixdown(outputs, buffer.framesToRecord);
    if (recordedFrames && buffer.canPlay)
        *recordedFrames += buffer.frames;
}

std::optional<double> ZKAudioMixerPicture::getSongTime() const {
    // The callers treat an unknown time differently: receiveInput() records all the same, while
    // makeBuffer() leaves armedTracksPlay false.
    const ZKAudioTimeStamp* timeStamp = ZKAudioTimeManager::getDefaultTimeManager()->getTimeStamp();
    return timeStamp && timeStamp->isSongTimeValid() ? std::optional(timeStamp->getSongTime()) : std::nullopt;
}

ZKAudioMixerBuffer ZKAudioMixerPicture::makeBuffer(int32_t frames) const {
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    const std::optional<double> songTime = getSongTime();
    ZKAudioMixerBuffer buffer;
    buffer.frames = frames;
    buffer.sampleRate = sampleRate;
    buffer.timeStamp = timeManager->getTimeStamp();
    buffer.timeEnvironment = timeManager->getTimeEnvironment();
    buffer.canPlay = canPlay();
    // There is no margin here, unlike for the input: with a punch range from 10 to 20, armed
    // tracks may still play at 9.7 though their input is already recorded.
    buffer.armedTracksPlay = isSongPlaying() && songTime && !(isPunchRecording && punchRange.contains(*songTime));
    if (recordedFrames && buffer.canPlay)
        buffer.framesToRecord = countFramesToRecord(frames);
    buffer.isOnlyHeard = device && !device->isOffline() && buffer.framesToRecord == 0;
    return buffer;
}

int32_t ZKAudioMixerPicture::countFramesToRecord(int32_t frames) const {
    if (recordingFrameLimit == -1)
        return frames;
    // With a limit of 1000 and buffers of 512 frames this gives 512, 488 and then 0. process()
    // counts whole buffers, so the difference becomes negative after the second one.
    return static_cast<int32_t>(std::clamp<int64_t>(recordingFrameLimit - *recordedFrames, 0, frames));
}

std::array<float*, 2> ZKAudioMixerPicture::getPair(float* const* outputs, int32_t first) const {
    // With three outputs and first at 2, the pair is the last output and spareChannels[1], whose
    // samples go nowhere.
    const int32_t count = static_cast<int32_t>(outputGains.size());
    return {first < count ? outputs[first] : spareChannels[0],
            first + 1 < count ? outputs[first + 1] : spareChannels[1]};
}

void ZKAudioMixerPicture::playFile(float* const* outputs, int32_t frames) const {
    for (size_t channel = 0; channel < outputGains.size(); ++channel)
        std::fill_n(outputs[channel], frames, 0.0f);
    if (!filePlayer)
        return;
    // It is for listening to files, and so it needs two channels that are there.
    const bool isMainPairThere = mainOutput + 2 <= static_cast<int32_t>(outputGains.size());
    std::array<float*, 2> pair = getPair(outputs, isMainPairThere ? mainOutput : 0);
    filePlayer->process(pair.data(), pair.data(), frames);
}

// Adds each track to the outputs while its samples are still at hand, but never before those that stand before it:
// sums depend on the order.
void ZKAudioMixerPicture::playTracks(float* const* outputs, const ZKAudioMixerBuffer& buffer) const {
    const int32_t outputCount = static_cast<int32_t>(outputGains.size());
    auto next = tracks.begin();
    for (const ZKAudioMixerStrip* track : processingOrder) {
        track->process(buffer);
        // If tracks holds group G and then A, which feeds it, A is processed first but has to
        // wait: G is added here in its turn, and A by the loop below. As a track stands in the
        // order at most once, next cannot reach the end before the last entry is done.
        if (track == &*next)
            next++->addToOutputChannels(outputs, outputCount);
    }
    for (; next != tracks.end(); ++next)
        next->addToOutputChannels(outputs, outputCount);
}

void ZKAudioMixerPicture::playAuxes(float* const* outputs, const ZKAudioMixerBuffer& buffer) const {
    const std::array<float*, 2> mainPair = getPair(outputs, mainOutput);
    for (size_t index = 0; index < auxes.size(); ++index) {
        auxes[index].process(tracks, static_cast<int32_t>(index), buffer.frames);
        auxes[index].addToOutputChannels(mainPair.data(), buffer);
    }
}

void ZKAudioMixerPicture::applyOutputGains(float* const* outputs, const ZKAudioMixerBuffer& buffer) const {
    for (size_t channel = 0; channel < outputGains.size(); ++channel) {
        // The heard gains are shared by pictures, so a new gain starts from the one reached under
        // the former picture. They and the meters need an entry for each output.
        const ZKAudioGain gain =
            (*heardOutputGains)[channel].goTo(outputGains[channel], buffer.frames, buffer.isOnlyHeard);
        (*outputMeters)[channel].raise(ZKAudioApplyGain(outputs[channel], gain, buffer.frames));
    }
}

void ZKAudioMixerPicture::recordMixdown(float* const* outputs, int32_t frames) const {
    // At the recording limit, frames may be less than the buffer that was played.
    if (!mixdown || frames == 0 || outputGains.empty())
        return;
    // The file is stereo, whatever the device is.
    float* const channels[] = {outputs[0], outputs[outputGains.size() > 1 ? 1 : 0]};
    mixdown->write(channels, frames);
}
