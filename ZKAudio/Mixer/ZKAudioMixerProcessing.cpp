/*
 * Prepares and stops the mixer, and passes its state to the audio thread as pictures that stay
 * unchanged once published. Edit objects count nested changes; when the outermost one ends and the
 * mixer is prepared, publishPicture() builds a new picture from tracks, auxes and settings and
 * puts it in _picture. The audio thread's methods only read that picture and pass the call on.
 * tidyUpPictures() lets go of retired pictures and builds the picture again if a processor could
 * not run at first.
 */
#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerAux.h"
#include "ZKAudio/Mixer/ZKAudioMixerPicture.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/PlugIns/ZKAudioMissingPlugIn.h"
#include "ZKAudio/Processing/ZKAudioFilePlayer.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Collections/ZKStorage.h"
#include "ZKFoundation/Runtime/ZKException.h"

#include <unordered_map>

// How a mixer runs, and what it hands to the audio thread.

void ZKAudioMixer::prepare() {
    if (_device) {
        Inherited::setSampleRate(_device->getSampleRate());
        Inherited::setBufferSize(_device->getBufferSize());
    }
    Inherited::prepare();
    if (_outputMeters)
        for (ZKAudioMeter& meter : *_outputMeters)
            meter.resetMaximum();

    // The picture is published when this ends, or when an outer Edit does. By then _isPrepared
    // must be set and the tracks and auxes started.
    const Edit edit(this);
    _isPrepared = true;
    for (ZKAudioMixerTrack* track : _tracks) {
        track->resetEffects(); // which may still have an echo of what sounded when they were stopped
        track->startProcessing();
    }
    for (ZKAudioMixerAux* aux : _auxs)
        aux->startProcessing();
}

void ZKAudioMixer::unprepare() {
    // Cleared first, so that an Edit that ends from here on publishes nothing. If
    // _isProcessorWaiting stayed set, tidyUpPictures() could put a new picture in place of the
    // null one.
    _isPrepared = false;
    _isProcessorWaiting = false;
    _picture.set(nullptr);
    tidyUpPictures();
    for (ZKAudioMixerTrack* track : _tracks)
        track->stopProcessing();
    for (ZKAudioMixerAux* aux : _auxs)
        aux->stopProcessing();
    Inherited::unprepare();
}

void ZKAudioMixer::resetEffects() {
    const Edit edit(this);
    for (ZKAudioMixerTrack* track : _tracks)
        track->resetEffects();
    for (ZKAudioMixerAux* aux : _auxs)
        aux->resetEffect();
}

// -- Audio thread

void ZKAudioMixer::process(float** in, float** out, int32_t frames) {
    // Without a picture, out is left as it is.
    if (const auto picture = _picture.read(); *picture)
        (*picture)->process(out, frames);
}

void ZKAudioMixer::receiveDeviceInput(float** buffers, int32_t frames, double sampleRate, int32_t channelFormat,
                                      ZKAudioProcessor* device) {
    if (const Link::Reader destination = readDestinationProcessor();
        *destination && (*destination)->deliversInputDirectly())
        return;
    if (const auto picture = _picture.read(); *picture)
        (*picture)->receiveInput(buffers, ZKAudioGetChannelCount(channelFormat), frames);
}

void ZKAudioMixer::receiveRecordingInput(float** buffers, int32_t frames, int32_t inputIndex, int32_t reserved,
                                         ZKAudioTimeStamp* timeStamp) {
    if (const auto picture = _picture.read(); *picture)
        (*picture)->receiveRecordingInput(buffers, frames, inputIndex, timeStamp);
}

// -- Pictures

ZKAudioMixer::Edit::Edit(ZKAudioMixer* mixer) : _mixer(mixer) {
    if (_mixer)
        ++_mixer->_editDepth;
}

ZKAudioMixer::Edit::~Edit() {
    // The depth is lowered even when the mixer is not prepared. An exception must not leave a
    // destructor; if makePicture() raises, set() is not reached and the former picture stays.
    if (_mixer && --_mixer->_editDepth == 0 && _mixer->_isPrepared)
        ZKCallWithoutRaising([this] { _mixer->publishPicture(); }); // a plug-in may refuse to run
}

void ZKAudioMixer::publishPicture() {
    // Cleared before makePicture(), in which runProcessor() sets it again for a processor that
    // cannot run yet.
    _isProcessorWaiting = false;
    _picture.set(makePicture());
    tidyUpPictures();
}

// Lets go of what the audio thread no longer reads, at once if possible, and makes the picture complete.
void ZKAudioMixer::tidyUpPictures() {
    constexpr double interval = 0.05;
    _picture.collect();
    if (_isProcessorWaiting && !_picture.hasRetired()) {
        // What it had to wait for has just gone, unless another mixer holds it.
        _isProcessorWaiting = false;
        // A processor that still cannot run sets the flag anew while this picture is made, and so
        // keeps the timer going for another attempt.
        _picture.set(makePicture());
    }
    const bool isTidy = !_isProcessorWaiting && !_picture.hasRetired();
    if (isTidy)
        _pictureTimer.stop();
    else if (!_pictureTimer.isRunning())
        _pictureTimer.start(interval, [this] { tidyUpPictures(); });
}

ZKAudioRunningProcessor ZKAudioMixer::runProcessor(ZKAudioProcessor* processor, int32_t inputChannelFormat,
                                                   int32_t outputChannelFormat) {
    // Returns before the flag is touched: waiting for a missing plug-in would make
    // tidyUpPictures() build pictures again and again.
    if (ZKCast<ZKAudioMissingPlugIn>(processor))
        return nullptr; // its place sounds like a free one
    ZKAudioRunningProcessor running =
        ZKAudioRunProcessor(processor, {getSampleRate(), getBufferSize(), inputChannelFormat, outputChannelFormat});
    // Keeps an earlier true, so that a later processor that does run cannot hide one that has to
    // wait.
    _isProcessorWaiting = _isProcessorWaiting || !running;
    return running;
}

std::shared_ptr<const ZKAudioMixerPicture> ZKAudioMixer::makePicture() {
    auto picture = std::make_shared<ZKAudioMixerPicture>();
    picture->bufferSize = getBufferSize();
    picture->sampleRate = getSampleRate();
    picture->device = _device;
    addTracks(*picture);
    for (ZKAudioMixerAux* aux : _auxs)
        picture->auxes.push_back(aux->makeReturn());

    // The gains are copied, so later changes to _outputGains do not reach a published picture.
    // Heard gains, meters and the frame count are shared instead, and go on from one picture to
    // the next.
    const float* gains = static_cast<const float*>(_outputGains->getBytes());
    picture->outputGains.assign(gains, gains + _outputCount);
    picture->heardOutputGains = _heardOutputGains;
    picture->outputMeters = _outputMeters;
    picture->mainOutput = getMainOutChannel();
    picture->spareChannels = ZKAudioMakeChannels(getBufferSize(), ZKAudioStereo);
    if (_filePlayer)
        picture->filePlayer = runProcessor(_filePlayer, ZKAudioNoChannels, ZKAudioStereo);

    picture->followsTransport = _recordsOnlyWhilePlaying;
    picture->isPunchRecording = _recordingMode == PunchRecording;
    if (hasPunchRange() && _punchInTimeStamp)
        picture->punchRange.start = _punchInTimeStamp->getSongTime();
    if (hasPunchRange() && _punchOutTimeStamp)
        picture->punchRange.end = _punchOutTimeStamp->getSongTime();
    picture->mixdown = _mixdown;
    picture->recordedFrames = _recordedFrames;
    picture->recordingFrameLimit = _recordingFrameLimit;
    return picture;
}

void ZKAudioMixer::addTracks(ZKAudioMixerPicture& picture) {
    // Strips point to each other, and processingOrder points to them, so the vector must not grow
    // beyond this size and move them.
    picture.tracks.reserve(static_cast<size_t>(getNumberOfTracks())); // their addresses stay
    std::unordered_map<ZKAudioMixerTrack*, ZKAudioMixerStrip*> groups;
    for (ZKAudioMixerTrack* track : _tracks) {
        ZKAudioMixerStrip& strip = picture.tracks.emplace_back(track->makeStrip());
        if (strip.type == ZKAudioMixerGroupTrack)
            groups[track] = &strip;
    }
    auto strip = picture.tracks.begin();
    // This takes a second pass because a track may feed a group that comes after it. The iterator
    // keeps step with _tracks, so it also advances for tracks without a group.
    for (ZKAudioMixerTrack* track : _tracks) {
        // One that was routed to a group which is gone goes nowhere.
        if (const auto group = groups.find(track->getOutGroupTrack()); group != groups.end()) {
            strip->group = group->second;
            group->second->members.push_back(&*strip);
        }
        ++strip;
    }
    // Comes last, because it counts the members that were just linked.
    picture.orderTracks();
}
