/*
 * Connects the mixer to a device and keeps everything that depends on its channels in step. A new
 * device goes through detachFromDevice and attachToDevice, and the latter calls
 * updateOutputChannels, which fits gains, meters and names to the channel count; a changed count
 * on the same device takes that last step alone. Gains and main output are changed through edit
 * with undo. Channels count from 0 in the code and from 1 in the names.
 */
#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Mixer/ZKAudioHeardGain.h"
#include "ZKAudio/Mixer/ZKAudioMeter.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/Processing/ZKAudioFilePlayer.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Collections/ZKStorage.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

// Where a mixer's sound goes: the device, its channels, their names, gains and levels.

// -- Device

void ZKAudioMixer::setDevice(ZKAudioDevice* device) {
    if (device == _device)
        return;
    {
        ZKAudioDevice::beginChangeSection();
        // Ends the section when the block is left, by an exception too. Observers are told after
        // the block, when the section is over and the new device is in place.
        const ZKScopeExit leave([] { ZKAudioDevice::endChangeSection(); });
        // The files have the sample rate of the device that goes.
        finishRecordings();
        // Must run while _device is still the old one, which has to let go of this mixer as its
        // source.
        detachFromDevice();
        _device = device;
        if (device)
            attachToDevice();
    }
    didChangeWithKind(getAudioDeviceChangeKind());
}

void ZKAudioMixer::detachFromDevice() {
    if (_device)
        _device->setSourceProcessor(nullptr);
    setDestinationProcessor(nullptr);
    stop();
    disconnectOutProcessors();
}

void ZKAudioMixer::attachToDevice() {
    updateOutputChannels();
    disconnectOutProcessors();
    if (!_device)
        return;
    // A device that is already running gets a running mixer, started before it becomes the source.
    if (_device->isRunning())
        run();
    _device->setSourceProcessor(this);
    setDestinationProcessor(_device);
}

void ZKAudioMixer::disconnectOutProcessors() {
    for (ZKAudioMixerTrack* track : _tracks)
        track->disconnectOutProcessor();
}

bool ZKAudioMixer::isDeviceRunning() const { return _device && _device->isRunning(); }

// A mixer without a device stays without one.
void ZKAudioMixer::defaultDeviceDidChange() {
    if (_device)
        setDevice(ZKAudioDevice::getDefaultDevice());
}

// Other changes of the device are ignored. Channels are updated before observers hear of it, so
// that they find the new counts and names.
void ZKAudioMixer::audioDeviceDidChange(ZKAudioProcessor* device, ZKModelObjectChangeKind* kind) {
    const bool isInput = kind == ZKAudioDevice::getInputChannelCountChangeKind();
    if (!isInput && kind != ZKAudioDevice::getOutputChannelCountChangeKind())
        return;
    updateOutputChannels();
    didChangeWithKind(isInput ? getInputChannelCountChangeKind() : getOutputChannelCountChangeKind());
}

void ZKAudioMixer::setFilePlayer(ZKAudioFilePlayer* filePlayer) {
    const Edit edit(this);
    _filePlayer = filePlayer;
}

// -- Channels

void ZKAudioMixer::updateOutputChannels() {
    const Edit edit(this);
    _outputCount = _device ? _device->getDeviceOutputChannelCount() : getOutputChannelCount();
    // Gains are added but never removed here. Going from 8 outputs to 2 and back to 8 brings the
    // former gains of the last 6 back, so the list may be longer than _outputCount.
    while (_outputGains->getCount() < _outputCount)
        _outputGains->addElement(&_defaultOutputGain);
    // Both vectors are replaced instead of resized, so whoever shares the old ones can finish with
    // them. With an unchanged count they stay, and so do their levels.
    if (!_outputMeters || _outputMeters->size() != static_cast<size_t>(_outputCount)) {
        _outputMeters = std::make_shared<OutputMeters>(static_cast<size_t>(_outputCount));
        _heardOutputGains = std::make_shared<std::vector<ZKAudioHeardGain>>(static_cast<size_t>(_outputCount));
    }
    updateChannelStringValues();
}

void ZKAudioMixer::updateChannelStringValues() {
    const auto addChannels = [](ZKList* names, int32_t count) {
        for (int32_t channel = 0; channel < count; ++channel)
            names->addObject(getStringValueOfChannels(channel, 1));
    };
    // An odd number of channels has a pair beyond its end.
    const auto addPairs = [](ZKList* names, int32_t count) {
        // Three channels give the pairs 1-2 and 3-4.
        for (int32_t channel = 0; channel < count; channel += 2)
            names->addObject(getStringValueOfChannels(channel, 2));
    };
    const int32_t inputCount = _device ? _device->getDeviceInputChannelCount() : 0;
    // Counts 0 without a device, unlike _outputCount, so that only the main output and the groups
    // have names then.
    const int32_t outputCount = _device ? _device->getDeviceOutputChannelCount() : 0;

    // New lists instead of emptied ones: a list that a caller got earlier keeps its content.
    _inputNames = ZKNew<ZKList>();
    addChannels(_inputNames, inputCount);
    addPairs(_inputNames, inputCount);
    _outputPairNames = ZKNew<ZKList>();
    addPairs(_outputPairNames, outputCount);
    // For two outputs and a group titled Drums the list reads Main, 1, 2, 1-2, Drums.
    _outputNames = ZKList::createWithObjects("Main"_zk);
    addChannels(_outputNames, outputCount);
    addPairs(_outputNames, outputCount);
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(getGroupTracks()))
        if (track->getTitle())
            _outputNames->addObject(track->getTitle());
}

namespace {

// The lists are null until updateChannelStringValues has run for the first time; callers get an
// empty one instead.
ZKList* listOrEmpty(ZKList* list) { return list ? list : ZKNew<ZKList>().autorelease(); }

} // namespace

ZKList* ZKAudioMixer::getInChannelStringValues() const { return listOrEmpty(_inputNames); }
ZKList* ZKAudioMixer::getOutChannelPairStringValues() const { return listOrEmpty(_outputPairNames); }
ZKList* ZKAudioMixer::getOutChannelStringValues() const { return listOrEmpty(_outputNames); }

// Channel 2 alone gives 3, and with its neighbour 3-4. Other counts give an empty string.
ZKString* ZKAudioMixer::getStringValueOfChannels(int32_t first, int32_t count) {
    switch (count) {
    case 1: return ZKString::createWithFormat("%i", first + 1);
    case 2: return ZKString::createWithFormat("%i-%i", first + 1, first + 2);
    default: return ZKString::getEmptyString();
    }
}

// Undoes the above for the first channel: both 3 and 3-4 give 2.
int32_t ZKAudioMixer::getFirstChannelOfStringValue(ZKString* string) {
    ZKString* first = string->getComponentsSeparatedByString("-"_zk)->getFirstObject<ZKString>();
    return first ? first->getIntValue() - 1 : -1;
}

// Counts the parts between hyphens without asking whether they are numbers, so it is meant for
// channel names only.
int32_t ZKAudioMixer::getChannelCountOfStringValue(ZKString* string) {
    return string->getComponentsSeparatedByString("-"_zk)->getCount();
}

// -- Main output

// Before the mixer has outputs every pair is as good.
int32_t ZKAudioMixer::getMainOutChannel() const {
    // The remembered channel itself isn't changed. With 6 remembered, a device with 2 outputs
    // plays on 0, and one with 8 plays on 6 again.
    return _outputCount == 0 || _mainOutFirstChannel < _outputCount ? _mainOutFirstChannel : 0;
}

// Takes any number and turns an odd or negative one into 0, where setMainOutChannel asserts.
void ZKAudioMixer::rememberMainOut(int32_t firstChannel) {
    const bool isPair = firstChannel >= 0 && firstChannel % 2 == 0;
    _mainOutFirstChannel = isPair ? firstChannel : 0;
}

void ZKAudioMixer::setMainOutChannel(int32_t firstIndex, int32_t channelCount) {
    ZKAssertNamed(firstIndex >= 0 && firstIndex % 2 == 0, "(firstIndex % 2) == 0");
    ZKAssert(channelCount == 2);
    edit(this, this, getMainOutChangeKind(), [&] {
        // Registers the remembered channel, not the one that getMainOutChannel may have put in its
        // place, so that undo restores the actual choice.
        registerUndo<&ZKAudioMixer::setMainOutChannel>(_mainOutFirstChannel, mainOutChannelCount);
        _mainOutFirstChannel = firstIndex;
    });
}

bool ZKAudioMixer::isMainOutChannel(int32_t channel) const {
    return channel >= getMainOutChannel() && channel < getMainOutChannel() + mainOutChannelCount;
}

ZKString* ZKAudioMixer::getMainOutChannelStringValue() const {
    return getStringValueOfChannels(getMainOutChannel(), mainOutChannelCount);
}

// The name of a single channel is ignored, since the main output is always a pair.
void ZKAudioMixer::setMainOutChannelStringValue(ZKString* string) {
    ZKAssert(string);
    if (getChannelCountOfStringValue(string) == 2)
        setMainOutChannel(getFirstChannelOfStringValue(string), 2);
}

// -- Gains

int32_t ZKAudioMixer::getNumberOfOutputChannels() const { return _outputCount; }

// The default for missing channels also serves getMasterGainFloatValue, which may ask for a pair
// that has no gains yet.
float ZKAudioMixer::getGainForOutputChannelAtIndex(int32_t index) const {
    const bool isChannel = index >= 0 && index < _outputGains->getCount();
    return isChannel ? *_outputGains->getElementAtIndex<float>(index) : _defaultOutputGain;
}

void ZKAudioMixer::_setGainForOutputChannelAtIndex(float gain, int32_t index) {
    if (index < 0 || index >= _outputGains->getCount())
        return;
    edit(this, this, getGainChangeKind(), [&] { replaceOutputGain(gain, index); });
}

// The index must be in range; callers see to that, and they call this inside an edit.
void ZKAudioMixer::replaceOutputGain(float gain, int32_t index) {
    if (const float formerGain = getGainForOutputChannelAtIndex(index); gain != formerGain)
        registerUndo<&ZKAudioMixer::_setGainForOutputChannelAtIndex>(formerGain, index);
    _outputGains->replaceElementAtIndex(&gain, index);
}

float ZKAudioMixer::getMasterGainFloatValue() const {
    return (getGainForOutputChannelAtIndex(getMainOutChannel()) +
            getGainForOutputChannelAtIndex(getMainOutChannel() + 1)) /
           2;
}

void ZKAudioMixer::setMasterGainFloatValue(float gain) {
    edit(this, this, getGainChangeKind(), [&] {
        // Stops at the end of the pair or of the gains, whichever comes first.
        for (int32_t index = getMainOutChannel(); isMainOutChannel(index) && index < _outputGains->getCount(); ++index)
            replaceOutputGain(gain, index);
    });
}

// Keeps the balance, as each side is multiplied by itself: 0.4 and 0.8 times 0.5 become 0.2 and
// 0.4. The result isn't limited.
void ZKAudioMixer::multiplyMasterGain(float factor) {
    edit(this, this, getGainChangeKind(), [&] {
        for (int32_t index = getMainOutChannel(); isMainOutChannel(index) && index < _outputGains->getCount(); ++index)
            replaceOutputGain(getGainForOutputChannelAtIndex(index) * factor, index);
    });
}

// -- Levels

float ZKAudioMixer::takePeakLevelOfOutputChannel(int32_t channel) {
    // There are no meters before the first updateOutputChannels; then, as for a channel out of
    // range, the level is 0.
    const bool isChannel = _outputMeters && channel >= 0 && static_cast<size_t>(channel) < _outputMeters->size();
    return isChannel ? (*_outputMeters)[static_cast<size_t>(channel)].takePeak() : 0;
}

// Takes each output's peak and drops the value, then lets the tracks reset theirs.
void ZKAudioMixer::resetPeakLevels() {
    for (int32_t channel = 0; channel < getNumberOfOutputChannels(); ++channel)
        takePeakLevelOfOutputChannel(channel);
    for (ZKAudioMixerTrack* track : _tracks)
        track->resetPeakLevel();
}

// A peak of exactly 1 doesn't count as clipping. Only the outputs are asked here, not the tracks.
bool ZKAudioMixer::didClip() const { return getMaximumPeakLevel() > 1; }

bool ZKAudioMixer::didAnyTrackClip() const {
    const ZKEach<ZKAudioMixerTrack> tracks(_tracks);
    return std::ranges::any_of(tracks, [](ZKAudioMixerTrack* track) { return track->didClip(); });
}

// Reads the meters without taking their peaks, so didClip can ask repeatedly.
float ZKAudioMixer::getMaximumPeakLevel() const {
    float maximum = 0;
    if (_outputMeters)
        for (const ZKAudioMeter& meter : *_outputMeters)
            maximum = std::max(maximum, meter.getMaximum());
    return maximum;
}
