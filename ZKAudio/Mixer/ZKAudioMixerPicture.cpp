#include "ZKAudio/Mixer/ZKAudioMixerPicture.h"

#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Mixer/ZKAudioMixerRecording.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/Mixer/ZKAudioRunningProcessor.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"

#include <algorithm>
#include <unordered_map>

void ZKAudioMixerPicture::orderTracks() {
    const auto isGroup = [](const ZKAudioMixerStrip* track) { return track->type == ZKAudioMixerGroupTrack; };
    std::unordered_map<const ZKAudioMixerStrip*, std::ptrdiff_t> missingGroups;
    for (const ZKAudioMixerStrip& track : tracks)
        if (!isGroup(&track))
            processingOrder.push_back(&track);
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

bool ZKAudioMixerPicture::canPlay() const {
    return !followsTransport || ZKAudioTimeManager::getDefaultTimeManager()->isPlaying();
}

// -- Input

void ZKAudioMixerPicture::receiveInput(float* const* inputs, int32_t channelCount, int32_t frames) const {
    frames = std::min(frames, bufferSize);
    const std::optional<double> songTime = getSongTime();
    const bool isRecorded =
        canPlay() && (!songTime || punchRange.contains(*songTime, ZKAudioPunchRange::recordedMargin));
    for (const ZKAudioMixerStrip& track : tracks) {
        const int32_t first = track.firstInput;
        if (!track.isArmed || first < 0 || first >= channelCount)
            continue;
        float* pair[] = {inputs[first], inputs[first]};
        if (track.inputCount == 2)
            pair[1] = first + 1 < channelCount ? inputs[first + 1] : getSilentChannel(frames);
        track.receiveInput(pair, frames);
        if (isRecorded)
            track.recordInput(pair, frames, songTime.has_value());
    }
}

void ZKAudioMixerPicture::receiveRecordingInput(float* const* inputs, int32_t frames, int32_t channel,
                                                const ZKAudioTimeStamp* timeStamp) const {
    for (const ZKAudioMixerStrip& track : tracks)
        if (track.isArmed && track.firstInput == channel && track.inputRecording) {
            track.inputRecording->begin(timeStamp);
            track.inputRecording->write(inputs, frames);
        }
}

float* ZKAudioMixerPicture::getSilentChannel(int32_t frames) const {
    std::fill_n(spareChannel[0], frames, 0.0f);
    return spareChannel[0];
}

// -- Output

void ZKAudioMixerPicture::process(float* const* outputs, int32_t frames) const {
    if (device && !device->isRunning())
        return;
    const ZKAudioMixerBuffer buffer = makeBuffer(std::min(frames, bufferSize));
    for (const ZKAudioMixerStrip* track : processingOrder)
        track->process(buffer);
    for (size_t index = 0; index < auxes.size(); ++index)
        auxes[index].process(tracks, static_cast<int32_t>(index), buffer.frames);
    mixOutputs(outputs, buffer.frames);
    recordMixdown(outputs, buffer.framesToRecord);
    if (recordedFrames && buffer.canPlay)
        *recordedFrames += buffer.frames;
}

std::optional<double> ZKAudioMixerPicture::getSongTime() const {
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
    buffer.armedTracksPlay =
        timeManager->isPlaying() && songTime && !(isPunchRecording && punchRange.contains(*songTime));
    if (recordedFrames && buffer.canPlay)
        buffer.framesToRecord = countFramesToRecord(frames);
    return buffer;
}

int32_t ZKAudioMixerPicture::countFramesToRecord(int32_t frames) const {
    if (recordingFrameLimit == -1)
        return frames;
    return static_cast<int32_t>(std::clamp<int64_t>(recordingFrameLimit - *recordedFrames, 0, frames));
}

void ZKAudioMixerPicture::mixOutputs(float* const* outputs, int32_t frames) const {
    const int32_t outputCount = static_cast<int32_t>(outputGains.size());
    if (outputCount == 0)
        return;
    for (int32_t channel = 0; channel < outputCount; ++channel)
        std::fill_n(outputs[channel], frames, 0.0f);

    float* mainPair[] = {outputs[mainOutput], outputCount > 1 ? outputs[mainOutput + 1] : spareChannel[0]};
    if (filePlayer)
        (*filePlayer)->process(mainPair, mainPair, frames);
    for (const ZKAudioMixerStrip& track : tracks)
        track.addToOutputs(outputs, outputCount);
    for (const ZKAudioMixerReturn& aux : auxes)
        aux.addToOutputs(mainPair, frames);

    for (size_t channel = 0; channel < outputGains.size(); ++channel)
        (*outputMeters)[channel].raise(ZKAudioApplyGain(outputs[channel], outputGains[channel], frames));
}

void ZKAudioMixerPicture::recordMixdown(float* const* outputs, int32_t frames) const {
    if (!mixdown || frames == 0 || outputGains.empty())
        return;
    // The file is stereo, whatever the device is.
    float* const channels[] = {outputs[0], outputs[outputGains.size() > 1 ? 1 : 0]};
    mixdown->write(channels, frames);
}
