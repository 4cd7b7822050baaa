#include "ZKAudio/Mixer/ZKAudioMixerEqualizer.h"

#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerMembers.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKAudioMixerEqualizer);

void ZKAudioMixerEqualizer::releaseObjects() {
    // A damaged archive may have given it to somebody who has gone already.
    if (_processor && _processor->getSuperobject() == this)
        _processor->setSuperobject(nullptr);
    Inherited::releaseObjects();
}

void ZKAudioMixerEqualizer::setProcessor(ZKAudioProcessor* processor) {
    if (_processor)
        _processor->setSuperobject(nullptr);
    if (processor)
        processor->setSuperobject(this);
    exchangeProcessor(processor);
}

// The record is not that of an insert: equalizers are archived as what they are, not as plug-ins.

void ZKAudioMixerEqualizer::encodeWithCoder(ZKCoder* coder) {
    ZKModelObject::encodeWithCoder(coder);
    coder->setVersionForClassname("ZKAudioMixerEqualizer"_zk, 2);
    coder->encodeObjectReference(_track);
    coder->encodeObject(_processor);
    coder->encodeBool(_isBypassing);
}

void ZKAudioMixerEqualizer::initWithCoder(ZKCoder* coder) {
    ZKModelObject::initWithCoder(coder);
    const int32_t version = coder->getVersionForClassname("ZKAudioMixerEqualizer"_zk);
    if (version >= 1) {
        coder->decodeObject(); // the track knows its slots, and tells them
        _processor = ZKAudioDecodeEffect(coder);
    }
    if (version >= 2)
        _isBypassing = coder->decodeBool();
}

// Old processors, or damaged ones, do not know whom they belong to.
void ZKAudioMixerEqualizer::finishDecodingWithCoder(ZKCoder* coder) {
    Inherited::finishDecodingWithCoder(coder);
    if (_processor)
        _processor->setSuperobject(this);
}
