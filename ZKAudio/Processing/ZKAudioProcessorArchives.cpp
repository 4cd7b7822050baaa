#include "ZKAudio/Processing/ZKAudioProcessor.h"

#include "ZKAudio/PlugIns/ZKAudioMissingPlugIn.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

namespace {

constexpr int32_t archiveVersion = 3;

void encodeParameterValues(ZKAudioProcessor* processor, ZKCoder* coder) {
    const int32_t count = processor->getParameterCount();
    coder->encodeInt(count);
    for (int32_t index = 0; index < count; ++index)
        coder->encodeFloat(processor->getParameterValue(index));
}

void decodeParameterValues(ZKAudioProcessor* processor, ZKCoder* coder) {
    const int32_t count = coder->decodeInt();
    for (int32_t index = 0; index < count && !coder->hasFailed(); ++index) {
        const float value = coder->decodeFloat();
        if (!coder->hasFailed())
            processor->setParameterValue(value, index);
    }
}

// What other processors of the same archive have left there, so that one which is archived twice has one state.
ZKDictionary* getParameterStates(ZKCoder* coder) {
    ZKDictionary* userInfo = coder->getUserInfo();
    ZKDictionary* states = userInfo->getObjectForKey<ZKDictionary>("parameterStates"_zk);
    if (!states) {
        states = ZKNew<ZKDictionary>().autorelease();
        userInfo->setObjectForKey(states, "parameterStates"_zk);
    }
    return states;
}

} // namespace

void ZKAudioProcessor::encodeWithCoder(ZKCoder* coder) {
    if (_plugInDescription)
        ZKRaiseException("ZKCodingException", "Audio PlugIns cannot be encoded directly.");
    Inherited::encodeWithCoder(coder);
    coder->setVersionForClassname("ZKAudioProcessor"_zk, archiveVersion);
    coder->encodeObject(encodesDestinationLink() ? getDestinationProcessor() : nullptr);
    coder->encodeObject(encodesSourceLink() ? getSourceProcessor() : nullptr);
    const bool hasParameterValues = encodesParameterValues();
    coder->encodeBool(hasParameterValues);
    if (hasParameterValues)
        encodeParameterValues(this, coder);
    coder->encodeObjectReference(_superobject);
}

void ZKAudioProcessor::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    int32_t version = coder->getVersionForClassname("ZKAudioProcessor"_zk);
    // Mixers used to archive their processor part without its version.
    if (version == 0 && coder->getVersionForClassname("ZKAudioMixer"_zk) == 3)
        version = archiveVersion;
    _destinationProcessor.set(ZKCast<ZKAudioProcessor>(coder->decodeObject()));
    _sourceProcessor.set(ZKCast<ZKAudioProcessor>(coder->decodeObject()));
    if (coder->decodeBool())
        decodeParameterValues(this, coder);
    if (version >= archiveVersion)
        _superobject = ZKCast<ZKModelObject>(coder->decodeObject());
}

void ZKAudioProcessor::encodePlugInProcessor(ZKAudioProcessor* processor, ZKCoder* coder) {
    ZKAudioPlugInDescription* description = processor ? processor->getPlugInDescription() : nullptr;
    if (!description || !description->getIdentifier())
        return coder->encodeObject(nullptr);
    // Texts and data that cannot change are read before all else: the reader needs them at once.
    coder->encodeObject(description->getIdentifier()->getImmutableString());
    ZKDictionary* states = getParameterStates(coder);
    if (!states->containsIdenticalKey(processor)) {
        ZKData* state = processor->getParameterState();
        if (!state) // a library that does not answer, or a missing one that had nothing to keep
            return coder->encodeObject(nullptr);
        state->makeImmutable();
        states->setObjectForIdenticalKey(state, processor);
    }
    coder->encodeObject(states->getObjectForIdenticalKey(processor));
}

ZKAudioProcessor* ZKAudioProcessor::decodePlugInProcessor(ZKCoder* coder) {
    const int32_t version = coder->getVersionForClassname("ZKString"_zk);
    ZKString* identifier = ZKCast<ZKString>(coder->decodeObject());
    if (!identifier)
        return nullptr;
    ZKAudioPlugInDescription* description = ZKAudioPlugInDescription::getKnownPlugInWithIdentifier(identifier);
    ZKAudioProcessor* processor = description ? description->createProcessor() : nullptr;
    if (!processor)
        processor = ZKAudioMissingPlugIn::createWithIdentifier(identifier);
    if (version < archiveVersion) {
        decodeParameterValues(processor, coder);
    } else {
        ZKData* state = ZKCast<ZKData>(coder->decodeObject());
        if (state)
            processor->setParameterState(state);
    }
    processor->awakeFromCoder(coder);
    return processor;
}
