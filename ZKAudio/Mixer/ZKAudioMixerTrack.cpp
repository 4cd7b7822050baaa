/*
 * Holds the settings of one mixer track and changes them so that the mixer, observers and undo
 * keep up. Most setters run inside ZKAudioMixer::edit(), which gets the kind of change and a
 * function that registers the old value for undo and then stores the new one. Undo goes through
 * the same setters. The track may be without a mixer. Its type decides whether it has a MIDI
 * input, and its channel format which sources and effects still fit.
 */
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"

#include "ZKAudio/Mixer/ZKAudioMeter.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerEqualizer.h"
#include "ZKAudio/Mixer/ZKAudioMixerMembers.h"
#include "ZKAudio/Mixer/ZKAudioMixerMidiInput.h"
#include "ZKAudio/Mixer/ZKReWireSource.h"
#include "ZKFoundation/Collections/ZKEquality.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>

// The setters that are given to registerUndo() here are in this table, each under its own name.
ZK_DESCRIBE(ZKAudioMixerTrack)
    .method<&ZKAudioMixerTrack::_setMixer>("_setMixer")
    .method<&ZKAudioMixerTrack::setGainFloatValue>("setGainFloatValue")
    .method<&ZKAudioMixerTrack::setChannelFormat>("setChannelFormat")
    .method<&ZKAudioMixerTrack::setPanFloatValue>("setPanFloatValue")
    .method<&ZKAudioMixerTrack::setIsMuted>("setIsMuted")
    .method<&ZKAudioMixerTrack::setIsSolo>("setIsSolo")
    .method<&ZKAudioMixerTrack::setIsRoutedToMainOut>("setIsRoutedToMainOut")
    .method<&ZKAudioMixerTrack::setIsRecording>("setIsRecording")
    .method<&ZKAudioMixerTrack::setIsInvisible>("setIsInvisible")
    .method<&ZKAudioMixerTrack::setIsApplicationMuted>("setIsApplicationMuted")
    .method<&ZKAudioMixerTrack::setInChannelStringValue>("setInChannelStringValue")
    .method<&ZKAudioMixerTrack::setOutChannelStringValue>("setOutChannelStringValue")
    .method<&ZKAudioMixerTrack::setTitle>("setTitle")
    .method<&ZKAudioMixerTrack::setOutGroupTrack>("setOutGroupTrack")
    .method<&ZKAudioMixerTrack::setAuxGainFloatValueAtIndex>("setAuxGainFloatValueAtIndex")
    .method<&ZKAudioMixerTrack::setIsAuxBypassingAtIndex>("setIsAuxBypassingAtIndex")
    .method<&ZKAudioMixerTrack::setOutProcessor>("setOutProcessor")
    .method<&ZKAudioMixerTrack::_insertInsertAtIndex>("_insertInsertAtIndex")
    .method<&ZKAudioMixerTrack::_removeInsert>("_removeInsert")
    .method<&ZKAudioMixerTrack::_insertEqualizerAtIndex>("_insertEqualizerAtIndex")
    .method<&ZKAudioMixerTrack::_removeEqualizer>("_removeEqualizer");

ZKAudioMixerTrack::ZKAudioMixerTrack() : _meter(std::make_shared<ZKAudioMeter>()) {}

void ZKAudioMixerTrack::initObject() {
    Inherited::initObject();
    _auxSends = ZKAudioMakeGains();
    // Without this preference the first input channel keeps its initial value.
    if (ZKNumber* defaultInput = ZKAudioMixer::getNumberPreference("ZKAudioMixerDefaultInput"_zk))
        _inFirstChannel = defaultInput->getIntValue();
}

void ZKAudioMixerTrack::releaseObjects() {
    // Others may hold them longer.
    for (const ZKList* slots : {_inserts.get(), _equalizers.get()})
        for (ZKAudioMixerInsert* slot : ZKEach<ZKAudioMixerInsert>(slots))
            slot->_setTrack(nullptr);
    // Comes last, since the slots above are reached through the lists that the track still holds.
    Inherited::releaseObjects();
}

ZKModelObject* ZKAudioMixerTrack::getSuperobject() { return _mixer; }

void ZKAudioMixerTrack::observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) {
    // A change in an insert or equalizer is passed on as a change of the track, so whoever
    // observes the track need not observe its slots.
    if (_inserts->containsObjectIdenticalTo(sender) || _equalizers->containsObjectIdenticalTo(sender))
        didChangeWithKind(kind);
    Inherited::observedObjectDidChange(sender, kind);
}

void ZKAudioMixerTrack::_setMixer(ZKAudioMixer* mixer) {
    // Registered before the field changes, while _mixer is still the old one.
    registerUndo<&ZKAudioMixerTrack::_setMixer>(_mixer);
    _mixer = mixer;
}

// -- What the user sets

// Among the outputs that a track can have, a group is known by its title alone.
bool ZKAudioMixerTrack::canBeGroupTitle(ZKString* title) const {
    const ZKAudioMixerTrack* sameTitle = _mixer ? _mixer->getGroupTrackWithTitle(title) : nullptr;
    // The track itself may have the title already, so setting the same one again is allowed.
    if (title->getLength() == 0 || title->isEqual("Main"_zk) || title->isEqual("-"_zk) ||
        (sameTitle && sameTitle != this))
        return false;
    // A title that reads like channels would be taken for them. It is parsed and written back as
    // text, and refused only if the same text comes out; one that is parsed but would be written
    // differently is allowed.
    const int32_t first = ZKAudioMixer::getFirstChannelOfStringValue(title);
    const int32_t count = ZKAudioMixer::getChannelCountOfStringValue(title);
    return first < 0 || !ZKAudioMixer::getStringValueOfChannels(first, count)->isEqual(title);
}

void ZKAudioMixerTrack::setTitle(ZKString* title) {
    // Null passes for a group as well and removes its title.
    if (_type == ZKAudioMixerGroupTrack && title && !canBeGroupTitle(title))
        return ZKLog("Cannot use %s as a group tracks title.", title);
    ZKAudioMixer::edit(_mixer, this, getTitleChangeKind(), [&] {
        // An equal title is stored without an undo step.
        if (!ZKObjectsAreEqual(_title, title))
            registerUndo<&ZKAudioMixerTrack::setTitle>(_title);
        _title = title;
    });
}

void ZKAudioMixerTrack::setGainFloatValue(float gain) {
    ZKAudioMixer::edit(_mixer, this, getGainChangeKind(), [&] {
        // Setting the same gain again leaves no step that would undo nothing.
        if (gain != _gain)
            registerUndo<&ZKAudioMixerTrack::setGainFloatValue>(_gain);
        _gain = gain;
    });
}

void ZKAudioMixerTrack::setPanFloatValue(float pan) {
    ZKAudioMixer::edit(_mixer, this, getPanoramaChangeKind(), [&] {
        if (pan != _pan)
            registerUndo<&ZKAudioMixerTrack::setPanFloatValue>(_pan);
        _pan = pan;
    });
}

void ZKAudioMixerTrack::setIsInvisible(bool isInvisible) {
    // Unlike gain and pan, an equal value returns before the edit, so no change is told.
    if (isInvisible == _isInvisible)
        return;
    ZKAudioMixer::edit(_mixer, this, getConfigurationChangeKind(), [&] {
        registerUndo<&ZKAudioMixerTrack::setIsInvisible>(_isInvisible);
        _isInvisible = isInvisible;
        updateIsAudible();
        if (_mixer)
            _mixer->updateVisibleTracks();
    });
}

// -- Source

void ZKAudioMixerTrack::setType(int32_t type) {
    const ZKAudioMixer::Edit edit(_mixer);
    _type = type;
    // The input has to match the type, since an instrument strip uses it without a check.
    updateMidiInput();
}

void ZKAudioMixerTrack::updateMidiInput() {
    if (_type != ZKAudioMixerInstrumentTrack)
        _midiInput = nullptr;
    else if (!_midiInput)
        _midiInput = std::make_shared<ZKAudioMixerMidiInput>();
}

ZKMidiQueue* ZKAudioMixerTrack::getMidiQueue() const { return _midiInput ? _midiInput->getQueue() : nullptr; }

void ZKAudioMixerTrack::setChannelFormat(int32_t channelFormat) {
    ZKAssertNamed(channelFormat == ZKAudioMono || channelFormat == ZKAudioStereo,
                  "format == ZKAudioMono || format == ZKAudioStereo");
    ZKAudioMixer::edit(_mixer, this, getChannelFormatChangeKind(), [&] {
        registerUndo<&ZKAudioMixerTrack::setChannelFormat>(_channelFormat);
        _channelFormat = channelFormat;
        // Asked after the new format is stored. An instrument that has no input format for it is
        // removed through its setter, which makes that undoable too.
        if (_type == ZKAudioMixerInstrumentTrack && _outProcessor && !getSourceInputFormat())
            setOutProcessor(nullptr);
        if (isProcessing())
            checkSlots();
    });
}

bool ZKAudioMixerTrack::canChangeChannelFormat() const {
    // A used insert fixes the format, and for ReWire tracks setReWireDevice() chooses it.
    return _type != ZKAudioMixerReWireTrack && countUsedInserts() == 0;
}

void ZKAudioMixerTrack::setOutProcessor(ZKAudioProcessor* processor) {
    ZKAudioMixer::edit(_mixer, this, getConfigurationChangeKind(), [&] {
        // Registered even if the processor stays the same. The old one is not disconnected here;
        // disconnectOutProcessor() does that on its own.
        registerUndo<&ZKAudioMixerTrack::setOutProcessor>(_outProcessor);
        _outProcessor = processor;
    });
}

void ZKAudioMixerTrack::disconnectOutProcessor() {
    if (_outProcessor)
        _outProcessor->setDestinationProcessor(nullptr);
}

bool ZKAudioMixerTrack::usesProcessor(ZKAudioProcessor* processor) const {
    const auto holdsIt = [processor](ZKAudioMixerInsert* slot) { return slot->getProcessor() == processor; };
    // Null has to be ruled out first, or an empty slot would match it.
    return processor && (processor == _outProcessor || std::ranges::any_of(_inserts, holdsIt) ||
                         std::ranges::any_of(ZKEach<ZKAudioMixerInsert>(_equalizers), holdsIt));
}

ZKAudioProcessor* ZKAudioMixerTrack::findFailedProcessor() const {
    if (_outProcessor && _outProcessor->hasFailed())
        return _outProcessor;
    // The source is looked at first, then the inserts in their order. A failed insert that is
    // bypassed does not count, and equalizers are not asked.
    for (const ZKAudioMixerInsert* slot : _inserts)
        if (slot->getProcessor() && slot->getProcessor()->hasFailed() && !slot->isBypassing())
            return slot->getProcessor();
    return nullptr;
}

void ZKAudioMixerTrack::setReWireDevice(ZKString* deviceName, int32_t channel) {
    // Holds one edit around the setters called below, which begin their own inside it.
    const ZKAudioMixer::Edit edit(_mixer);
    // Comes before the channel format: with the type no longer instrument, setChannelFormat() does
    // not remove the source.
    setType(ZKAudioMixerReWireTrack);
    _reWireFirstChannel = channel;
    _reWireDeviceName = deviceName;
    _reWireSource = ZKReWireSource::getSourceWithName(deviceName);
    // Without a source of that name the track becomes mono.
    const bool isStereo = _reWireSource && _reWireSource->isChannelInStereoPair(channel);
    setChannelFormat(isStereo ? ZKAudioStereo : ZKAudioMono);
}

// -- Levels

float ZKAudioMixerTrack::takePeakLevel() { return _meter->takePeak(); }
// Taking the peak and dropping it is the whole reset; the maximum is asked for separately.
void ZKAudioMixerTrack::resetPeakLevel() { _meter->takePeak(); }
float ZKAudioMixerTrack::getMaximumPeakLevel() const { return _meter->getMaximum(); }
