/*
 * Makes a processor that takes the place of a plug-in, with a description marked as missing, and
 * keeps the state or the single values it is given so that they can be stored again.
 */
#include "ZKAudio/PlugIns/ZKAudioMissingPlugIn.h"

#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

ZK_DESCRIBE(ZKAudioMissingPlugIn);

ZKAudioMissingPlugIn* ZKAudioMissingPlugIn::createWithIdentifier(ZKString* identifier) {
    const ZKRef<ZKAudioPlugInDescription> description = ZKNew<ZKAudioPlugInDescription>();
    description->setIdentifier(identifier);
    const auto* known = ZKAudioPlugInDescription::getKnownPlugInWithIdentifier(identifier);
    description->setTitle(known && known->getTitle() ? known->getTitle() : identifier);
    description->setValidationState(ZKAudioPlugInDescription::Missing);
    ZKAudioMissingPlugIn* plugIn = ZKNew<ZKAudioMissingPlugIn>().autorelease();
    plugIn->setPlugInDescription(description);
    return plugIn;
}

ZKString* ZKAudioMissingPlugIn::getName() { return getPlugInDescription()->getIdentifier(); }

ZKData* ZKAudioMissingPlugIn::getParameterState() {
    // A state that was set wins over single values. With neither the answer is null; with values
    // alone the inherited method answers.
    return _state || _values.empty() ? _state.get() : Inherited::getParameterState();
}

void ZKAudioMissingPlugIn::setParameterValue(float value, int32_t index) {
    // Values may come in any order: index 3 for an empty list makes four values, the first three
    // 0, and getParameterCount then answers 4.
    if (index >= getParameterCount())
        _values.resize(static_cast<size_t>(index) + 1);
    _values[static_cast<size_t>(index)] = value;
}
