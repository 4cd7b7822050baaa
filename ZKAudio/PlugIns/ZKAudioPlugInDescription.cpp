#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKAudioPlugInDescription);

namespace {

ZKRef<ZKList>& getKnownPlugIns() {
    static ZKRef<ZKList>* knownPlugIns = new ZKRef<ZKList>; // outlives every static object that may ask for it
    return *knownPlugIns;
}

} // namespace

void ZKAudioPlugInDescription::setKnownPlugIns(ZKList* descriptions) { getKnownPlugIns() = descriptions; }

ZKAudioPlugInDescription* ZKAudioPlugInDescription::getKnownPlugInWithIdentifier(ZKString* identifier) {
    for (ZKAudioPlugInDescription* description : ZKEach<ZKAudioPlugInDescription>(getKnownPlugIns()))
        if (identifier->isEqual(description->getIdentifier()))
            return description;
    return nullptr;
}
