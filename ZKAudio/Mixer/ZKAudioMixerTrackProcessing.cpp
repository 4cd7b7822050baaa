/*
 * Turns a track's settings into a ZKAudioMixerStrip, the form in which the audio thread sees it.
 * startProcessing makes the signal and stopProcessing drops it, so makeStrip may only be called
 * between the two, as it reads the signal's channels without a test. The source, the routes and
 * the effect slots are then filled in one after the other. While the track is processing, its
 * processors are not reset directly: a counter goes up and travels with the next strip.
 */
#include "ZKAudio/Mixer/ZKAudioMeter.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerEqualizer.h"
#include "ZKAudio/Mixer/ZKAudioMixerStrip.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/Mixer/ZKReWireSource.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Collections/ZKStorage.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

// What the audio thread gets of a track.

void ZKAudioMixerTrack::startProcessing() {
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    if (_isAudible)
        center->postNotification("ZKAudioMixerWillStartProcessingNotification"_zk, this, nullptr, ZKPostNow);
    // Made after the notification, so a listener that is called at once finds isProcessing() still
    // false. The signal begins with the current reset count, the same that the next strip carries,
    // so resets from before the start make no difference between them.
    _signal = std::make_shared<ZKAudioMixerSignal>(_mixer->getBufferSize(), _resetCount);
    _meter->resetMaximum();
    checkSlots();
}

void ZKAudioMixerTrack::stopProcessing() {
    _signal = nullptr;
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    if (_isAudible)
        center->postNotification("ZKAudioMixerDidStopProcessingNotification"_zk, this, nullptr, ZKPostNow);
}

void ZKAudioMixerTrack::resetEffects() {
    if (isProcessing()) {
        // The processors are the audio thread's.
        const ZKAudioMixer::Edit edit(_mixer);
        // makeStrip copies the count into the strip. Calling reset() here instead would change a
        // processor while it may be running.
        ++_resetCount;
        return;
    }
    if (_outProcessor)
        _outProcessor->reset();
    for (const ZKList* slots : {_inserts.get(), _equalizers.get()})
        for (int32_t index = slots->getCount() - 1; index >= 0; --index)
            if (ZKAudioProcessor* processor = slots->getObjectAtIndex<ZKAudioMixerInsert>(index)->getProcessor())
                processor->reset();
}

ZKAudioMixerStrip ZKAudioMixerTrack::makeStrip() {
    ZKAudioMixerStrip strip;
    strip.type = _type;
    strip.channelFormat = _channelFormat;
    strip.isAudible = _isAudible;
    strip.gain = _gain;
    // The middle leaves both sides at 1, and panning only lowers the far side: 0.5 gives left 0.5
    // and right 1, and -1 gives left 1 and right 0. Without the clamp a pan of 3 would give the
    // left side -2, which is loud and inverted.
    const float pan = std::clamp(_pan, -1.0f, 1.0f);
    strip.leftPan = std::min(1 - pan, 1.0f);
    strip.rightPan = std::min(1 + pan, 1.0f);
    strip.meter = _meter;
    strip.signal = _signal;
    strip.left = _signal->channels[0];
    // The format serves as the number of channels: in mono both pointers lead to channel 0, in
    // stereo the right one leads to channel 1.
    strip.right = _signal->channels[_channelFormat - 1];
    strip.resetCount = _resetCount;
    strip.staysAwake = _isSelectedForExport || _mixer->getPermanentlyProcessedTrack() == this;
    addSource(strip);
    addRoutes(strip);
    // The order of the strip's slots is set here: equalizers first, then inserts. Bypassed slots
    // are included and carry their flag.
    for (const ZKList* slots : {_equalizers.get(), _inserts.get()})
        for (ZKAudioMixerInsert* slot : ZKEach<ZKAudioMixerInsert>(slots))
            strip.slots.push_back({slot->runProcessor(), slot->isBypassing(), slot->getRingingFrames()});
    return strip;
}

// A group track gets no source even if it has a processor. A punch recording is handed over as the
// strip's input recording, one of any other mode as its output recording.
void ZKAudioMixerTrack::addSource(ZKAudioMixerStrip& strip) {
    if (_type == ZKAudioMixerReWireTrack) {
        addReWireSource(strip);
    } else if (_outProcessor && _type != ZKAudioMixerGroupTrack) {
        if (const std::optional<int32_t> inputChannelFormat = getSourceInputFormat())
            strip.source = _mixer->runProcessor(_outProcessor, *inputChannelFormat, _channelFormat);
    }
    strip.midiInput = _midiInput;
    strip.isArmed = recordsInput();
    strip.playsInputThrough = _mixer->isPlayingThrough();
    strip.firstInput = _inFirstChannel;
    strip.inputCount = _inChannelCount;
    (_currentRecordingMode == ZKAudioMixer::PunchRecording ? strip.inputRecording : strip.outputRecording) = _recording;
}

// Nothing for an instrument that cannot play in the track's channel format.
std::optional<int32_t> ZKAudioMixerTrack::getSourceInputFormat() const {
    // _outProcessor must not be null for an instrument; addSource tests it before. An instrument
    // is first asked to play without input, then with an input of the track's own format. Other
    // tracks get no input channels, without a question to the processor.
    if (_type != ZKAudioMixerInstrumentTrack ||
        _outProcessor->supportsChannelFormats(ZKAudioNoChannels, _channelFormat))
        return ZKAudioNoChannels;
    if (_outProcessor->supportsChannelFormats(_channelFormat, _channelFormat))
        return _channelFormat;
    return std::nullopt;
}

void ZKAudioMixerTrack::addReWireSource(ZKAudioMixerStrip& strip) {
    // Looked up when first needed and then kept. If it is not found, the strip stays without a
    // source and the next strip tries again.
    if (!_reWireSource)
        _reWireSource = ZKReWireSource::getSourceWithName(_reWireDeviceName);
    if (!_reWireSource)
        return;
    // Mono switches on one channel, stereo also the one after it.
    for (int32_t channel = 0; channel < _channelFormat; ++channel)
        _reWireSource->setChannelEnabled(_reWireFirstChannel + channel, true);
    if (auto* processor = dynamic_cast<ZKAudioProcessor*>(_reWireSource.get()))
        strip.source =
            _mixer->runProcessor(processor, processor->getInputChannelFormat(), processor->getOutputChannelFormat());
    strip.reWireSource = _reWireSource;
    strip.reWireChannel = _reWireFirstChannel;
}

// The mixer adds the group.
void ZKAudioMixerTrack::addRoutes(ZKAudioMixerStrip& strip) {
    const float* sends = static_cast<const float*>(_auxSends->getBytes());
    strip.sends.assign(sends, sends + _auxSends->getCount());
    // Kept from strip to strip as long as the number of auxes is the same. For another number a
    // new vector is made instead of resizing the old one, which an earlier strip may still be
    // using.
    if (!_heardSends || _heardSends->size() != strip.sends.size())
        _heardSends = std::make_shared<std::vector<ZKAudioHeardGain>>(strip.sends.size());
    strip.heardSends = _heardSends;
    if (_outGroupTrack)
        return;
    // Read from the mixer each time, so a change of the main output reaches the track only with a
    // new strip.
    strip.firstOutput = _isRoutedToMainOut ? _mixer->getMainOutChannel() : _outFirstChannel;
    strip.outputCount = _isRoutedToMainOut ? _mixer->getMainOutChannelCount() : _outChannelCount;
}
