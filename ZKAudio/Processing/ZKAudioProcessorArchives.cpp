/*
 * Writes processors into archives and reads them back, along two separate paths. An ordinary
 * processor writes its links, its parameter values if it wants them kept, and its superobject, and
 * initWithCoder() must read these in exactly that order. A plug-in is refused there:
 * encodePlugInProcessor() writes only its identifier and its state, and decodePlugInProcessor()
 * creates the plug-in anew from them, or a ZKAudioMissingPlugIn if that fails. The coder's user
 * info carries the states already taken from one plug-in to the next.
 */
#include "ZKAudio/Processing/ZKAudioProcessor.h"

#include "ZKAudio/PlugIns/ZKAudioMissingPlugIn.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInActivation.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKCaughtException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <vector>

namespace {

// Archives below this version hold no superobject, and keep the values of a plug-in as single
// floats instead of one data object.
constexpr int32_t archiveVersion = 3;

void encodeParameterValues(ZKAudioProcessor* processor, ZKCoder* coder) {
    const int32_t count = processor->getParameterCount();
    coder->encodeInt(count);
    for (int32_t index = 0; index < count; ++index)
        coder->encodeFloat(processor->getParameterValue(index));
}

std::vector<float> decodeParameterValues(ZKCoder* coder) {
    std::vector<float> values;
    // A count of zero or less gives no values. The check for failure also ends the loop when a
    // damaged archive names a huge count but soon runs out of floats.
    for (int32_t count = coder->decodeInt(); count > 0; --count) {
        const float value = coder->decodeFloat();
        if (coder->hasFailed())
            break;
        values.push_back(value);
    }
    return values;
}

void setParameterValues(ZKAudioProcessor* processor, const std::vector<float>& values) {
    for (int32_t index = 0; index < std::ssize(values); ++index)
        processor->setParameterValue(values[static_cast<size_t>(index)], index);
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
    // Raised before anything is written, so that no half processor is left in the archive.
    if (_plugInDescription)
        ZKRaiseException("ZKCodingException", "Audio PlugIns cannot be encoded directly.");
    Inherited::encodeWithCoder(coder);
    coder->setVersionForClassname("ZKAudioProcessor"_zk, archiveVersion);
    // A link that is not to be kept is written as null and not left out, since the reader expects
    // two objects here in any case.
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
        setParameterValues(this, decodeParameterValues(coder));
    // In an older archive the next object already belongs to someone else, so it must not be read
    // here.
    if (version >= archiveVersion)
        _superobject = ZKCast<ZKModelObject>(coder->decodeObject());
}

void ZKAudioProcessor::encodePlugInProcessor(ZKAudioProcessor* processor, ZKCoder* coder) {
    // No processor, one that is not a plug-in and one without an identifier all become a single
    // null. The reader stops at that null and looks for no state after it.
    ZKAudioPlugInDescription* description = processor ? processor->getPlugInDescription() : nullptr;
    if (!description || !description->getIdentifier())
        return coder->encodeObject(nullptr);
    // Texts and data that cannot change are read before all else: the reader needs them at once.
    coder->encodeObject(description->getIdentifier()->getImmutableString());
    ZKDictionary* states = getParameterStates(coder);
    // Looked up by identity, so a processor is asked for its state once, and a second encoding
    // passes the coder the very same object. A null state is not remembered: that processor is
    // asked again.
    if (!states->containsIdenticalKey(processor)) {
        ZKData* state = processor->getParameterState();
        if (!state) // a library that does not answer, or a missing one that had nothing to keep
            return coder->encodeObject(nullptr);
        state->makeImmutable();
        states->setObjectForIdenticalKey(state, processor);
    }
    coder->encodeObject(states->getObjectForIdenticalKey(processor));
}

// -- Plug-ins. They are made by others: what they do may end the program, or raise.

namespace {

/// Null for one that is not there, or fails.
template <class Restore>
ZKRef<ZKAudioProcessor> createPlugInProcessor(ZKString* identifier, Restore restore) {
    ZKAudioPlugInDescription* description = ZKAudioPlugInDescription::getKnownPlugInWithIdentifier(identifier);
    if (!description)
        return nullptr;
    // Lives until the function returns, and so covers the creation, the restoring and the logging
    // of a failure.
    const ZKAudioPlugInActivation activation(description, ZKAudioPlugInActivation::OpeningSong);
    // Restoring belongs inside as well: a plug-in that raises on its old state is given up, and
    // the caller gets null as if it were unknown.
    try {
        const ZKRef<ZKAudioProcessor> processor = description->createProcessor();
        if (processor)
            restore(processor);
        return processor;
    } catch (...) {
        ZKLog("The song does without %@: %@", identifier, ZKGetCaughtException()->getReason());
        return nullptr;
    }
}

} // namespace

ZKAudioProcessor* ZKAudioProcessor::decodePlugInProcessor(ZKCoder* coder) {
    // The version of the string class decides here, not that of ZKAudioProcessor. Below 3 a count
    // and floats follow the identifier, otherwise one data object.
    const int32_t version = coder->getVersionForClassname("ZKString"_zk);
    ZKString* identifier = ZKCast<ZKString>(coder->decodeObject());
    if (!identifier)
        return nullptr;
    std::vector<float> values;
    ZKRef<ZKData> state;
    if (version < archiveVersion)
        values = decodeParameterValues(coder);
    else
        state = ZKCast<ZKData>(coder->decodeObject());
    // At most one of the two is filled, and the other does nothing. This may run twice, first for
    // the real plug-in and then for the missing one.
    const auto restore = [&](ZKAudioProcessor* processor) {
        setParameterValues(processor, values);
        if (state)
            processor->setParameterState(state);
    };
    ZKRef<ZKAudioProcessor> processor = createPlugInProcessor(identifier, restore);
    if (!processor) {
        processor = ZKAudioMissingPlugIn::createWithIdentifier(identifier);
        restore(processor);
    }
    processor->awakeFromCoder(coder);
    return processor.autorelease();
}
