/*
 * Keeps the effect, gain and pre-fader flag of an aux, and packs them into a ZKAudioMixerReturn
 * for the audio thread. Changes of effect and gain go through ZKAudioMixer::edit with their change
 * kind and register their own undo. startProcessing makes the signal that makeReturn hands out, so
 * it has to come first for a return with a signal; stopProcessing lets it go. Archives hold the
 * fields in a fixed order, with the version choosing how the effect is read.
 */
#include "ZKAudio/Mixer/ZKAudioMixerAux.h"

#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerMembers.h"
#include "ZKAudio/Mixer/ZKAudioMixerReturn.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKAudioMixerAux)
    .method<&ZKAudioMixerAux::_setMixer>("_setMixer")
    .method<&ZKAudioMixerAux::setProcessor>("setProcessor")
    .method<&ZKAudioMixerAux::setGainFloatValue>("setGainFloatValue");

ZKModelObjectChangeKind* ZKAudioMixerAux::getProcessorChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("processorChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioMixerAux::getGainChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("gainChangeKind"_zk);
    return kind;
}

ZKModelObject* ZKAudioMixerAux::getSuperobject() { return _mixer; }

void ZKAudioMixerAux::_setMixer(ZKAudioMixer* mixer) {
    // Registered before the assignment, so that undo gets the former mixer and not the new one.
    registerUndo<&ZKAudioMixerAux::_setMixer>(_mixer);
    _mixer = mixer;
}

void ZKAudioMixerAux::setGainFloatValue(float gain) {
    ZKAudioMixer::edit(_mixer, this, getGainChangeKind(), [&] {
        // An equal gain leaves no undo step, though it still passes through edit.
        if (gain != _gain)
            registerUndo<&ZKAudioMixerAux::setGainFloatValue>(_gain);
        _gain = gain;
    });
}

// -- Effect

void ZKAudioMixerAux::setProcessor(ZKAudioProcessor* processor) {
    ZKAudioMixer::edit(_mixer, this, getProcessorChangeKind(), [&] {
        if (processor != _processor)
            registerUndo<&ZKAudioMixerAux::setProcessor>(_processor);
        // Callers may go on using the old one for a while.
        ZKRef<ZKAudioProcessor>(_processor).autorelease();
        // Comes last because the undo step and the autorelease above both need the former
        // processor.
        _processor = processor;
        if (_signal)
            checkProcessor();
    });
}

// Stereo if the effect can, else mono; none when it gives no stereo for either.
int32_t ZKAudioMixerAux::getInputChannelFormat() const {
    // The order is the preference: an effect that takes both stereo and mono gets stereo. The
    // processor must not be null here; both callers test it first.
    for (const int32_t channelFormat : {ZKAudioStereo, ZKAudioMono})
        if (_processor->supportsChannelFormats(channelFormat, ZKAudioStereo))
            return channelFormat;
    return ZKAudioNoChannels;
}

void ZKAudioMixerAux::checkProcessor() const {
    if (_processor && getInputChannelFormat() == ZKAudioNoChannels)
        ZKLog("MixerAux: %s does not support mono->stereo or stereo->stereo channel format.",
              _processor->getObjectDescription());
}

void ZKAudioMixerAux::startProcessing() {
    // A new signal for each start; a return made before keeps its share of the former one.
    _signal = std::make_shared<ZKAudioMixerReturnSignal>();
    _signal->channels = ZKAudioMakeChannels(_mixer->getBufferSize(), ZKAudioBus | 4);
    // Starts level with the aux, so that only a resetEffect after this moment makes the two counts
    // differ.
    _signal->resetCount = _resetCount;
    if (_processor)
        _processor->reset(); // which may still have an echo, as on the tracks
    checkProcessor();
}

// Also ends the check in setProcessor, which takes a signal as the sign that the mixer is
// processing.
void ZKAudioMixerAux::stopProcessing() { _signal = nullptr; }

// The return gets no running processor when the aux is empty or when its effect gives no stereo.
// The latter works because ZKAudioNoChannels counts as false in the inner condition.
ZKAudioMixerReturn ZKAudioMixerAux::makeReturn() {
    ZKAudioMixerReturn auxReturn;
    auxReturn.signal = _signal;
    auxReturn.resetCount = _resetCount;
    auxReturn.gain = _gain;
    auxReturn.isPreFader = _isPreFader;
    if (_processor)
        if (const int32_t inputChannelFormat = getInputChannelFormat())
            auxReturn.processor = _mixer->runProcessor(_processor, inputChannelFormat, ZKAudioStereo);
    return auxReturn;
}

// -- Archives

void ZKAudioMixerAux::encodeWithCoder(ZKCoder* coder) {
    // initWithCoder reads in this same order; a field added here needs a higher version and a
    // matching branch there.
    Inherited::encodeWithCoder(coder);
    coder->setVersionForClassname("ZKAudioMixerAux"_zk, 1);
    coder->encodeObject(_mixer);
    coder->encodeFloat(_gain);
    ZKAudioProcessor::encodePlugInProcessor(_processor, coder);
    coder->encodeBool(_isPreFader);
}

void ZKAudioMixerAux::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    // Read only to move the coder past the mixer that was written here; without it the gain would
    // be read from the wrong place.
    coder->decodeObject(); // the mixer knows its auxes, and tells them
    _gain = coder->decodeFloat();
    // Version 0 holds the effect as a plain object, later versions hold it as a plug-in record.
    _processor = coder->getVersionForClassname("ZKAudioMixerAux"_zk) == 0
                     ? ZKAudioDecodeEffect(coder)
                     : ZKAudioProcessor::decodePlugInProcessor(coder);
    _isPreFader = coder->decodeBool();
}
