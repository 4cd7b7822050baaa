/*
 * Holds one effect for a track, exchanges it with undo, and gives the mixer something to run when
 * the effect suits the track. The slot asks its track for the channel format each time, so
 * canProcess follows the track without any state of its own. runProcessor relies on that answer,
 * while checkProcessor explains a refusal in the log. The mixer is reached through the track, so a
 * slot without one has neither.
 */
#include "ZKAudio/Mixer/ZKAudioMixerInsert.h"

#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerMembers.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKAudioMixerInsert)
    .method<&ZKAudioMixerInsert::_setTrack>("_setTrack")
    .method<&ZKAudioMixerInsert::setProcessor>("setProcessor")
    .method<&ZKAudioMixerInsert::setIsBypassing>("setIsBypassing");

ZKModelObjectChangeKind* ZKAudioMixerInsert::getProcessorChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("processorChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* ZKAudioMixerInsert::getBypassChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("bypassChangeKind"_zk);
    return kind;
}

ZKModelObject* ZKAudioMixerInsert::getSuperobject() { return _track; }

ZKAudioMixer* ZKAudioMixerInsert::getMixer() const { return _track ? _track->getMixer() : nullptr; }

// Passes a change of the effect on as a change of the slot, with the same kind, so that observers
// of the slot needn't observe the effect as well.
void ZKAudioMixerInsert::observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) {
    if (sender == _processor)
        didChangeWithKind(kind);
    Inherited::observedObjectDidChange(sender, kind);
}

// -- Effect

void ZKAudioMixerInsert::setProcessor(ZKAudioProcessor* processor) { exchangeProcessor(processor); }

// Kept apart from the virtual setProcessor so that the equalizer slot can set superobjects first
// and then share this. The undo step names setProcessor, not this method, so that undoing goes
// through the override and sets the superobjects again.
void ZKAudioMixerInsert::exchangeProcessor(ZKAudioProcessor* processor) {
    ZKAudioMixer::edit(getMixer(), this, getProcessorChangeKind(), [&] {
        if (processor != _processor)
            registerUndo<&ZKAudioMixerInsert::setProcessor>(_processor);
        // Callers may go on using the old one for a while.
        ZKRef<ZKAudioProcessor>(_processor).autorelease();
        _processor = processor;
        // Only a warning: the effect stays in the slot even when it cannot work there.
        if (_track && _track->isProcessing())
            checkProcessor();
    });
}

void ZKAudioMixerInsert::setIsBypassing(bool isBypassing) {
    ZKAudioMixer::edit(getMixer(), this, getProcessorChangeKind(), [&] {
        registerUndo<&ZKAudioMixerInsert::setIsBypassing>(_isBypassing);
        _isBypassing = isBypassing;
    });
}

void ZKAudioMixerInsert::checkProcessor() const {
    if (!_processor || canProcess())
        return;
    // canProcess has failed for one of two reasons. If the effect can work in place, the channel
    // format must be the cause.
    if (_processor->canProcessInPlace())
        ZKLog("MixerInsert: %s does not support %s channel format.", _processor->getObjectDescription(),
              _track->getChannelFormat() == ZKAudioMono ? "mono" : "stereo");
    else
        ZKLog("%s", getInPlaceWarning());
}

// Needs both a processor and a track; callers test only the processor. Input and output share one
// buffer, so the effect must support the same format on both sides: mono to mono or stereo to
// stereo.
bool ZKAudioMixerInsert::canProcess() const {
    const int32_t channelFormat = _track->getChannelFormat();
    return _processor->canProcessInPlace() && _processor->supportsChannelFormats(channelFormat, channelFormat);
}

// Doesn't look at the bypass flag: a bypassed slot still gives a processor.
ZKAudioRunningProcessor ZKAudioMixerInsert::runProcessor() {
    if (!_processor || !canProcess())
        return nullptr;
    return getMixer()->runProcessor(_processor, _track->getChannelFormat(), _track->getChannelFormat());
}

// -- Archives

void ZKAudioMixerInsert::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->setVersionForClassname("ZKAudioMixerInsert"_zk, 4);
    coder->encodeObjectReference(_track);
    ZKAudioProcessor::encodePlugInProcessor(_processor, coder);
    coder->encodeBool(_isBypassing);
}

void ZKAudioMixerInsert::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    const int32_t version = coder->getVersionForClassname("ZKAudioMixerInsert"_zk);
    // Read and dropped, to bring the coder to the effect.
    coder->decodeObject(); // the track knows its slots, and tells them
    _processor = version == 0 ? ZKAudioDecodeEffect(coder) : ZKAudioProcessor::decodePlugInProcessor(coder);
    // Only version 2 has this number, so it must be skipped there and nowhere else. A version 3
    // archive has neither it nor the bypass flag, which then stays false.
    if (version == 2)
        coder->decodeInt(); // unused
    if (version >= 4)
        _isBypassing = coder->decodeBool();
}
