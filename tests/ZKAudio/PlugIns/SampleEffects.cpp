#include "SampleEffects.h"

#include "Platform/Libraries.h"
#include "ZKFoundation/Text/ZKString.h"

std::string getEffectPath(const std::string& name) { return SAMPLE_EFFECTS "/" + name + ".so"; }

ZKRef<ZKAudioPlugInDescription> describeEffect(const std::string& name, const std::string& number) {
    ZKRef<ZKAudioPlugInDescription> description = ZKNew<ZKAudioPlugInDescription>();
    ZKString* path = ZKString::createWithUTF8String(getEffectPath(name));
    ZKString* title = ZKString::createWithUTF8String(name);
    description->setBinary(
        ZKAudioPlugInBinary::createWithKindIdentifierTitleAndVersion(ZKAudioPlugInBinary::VST, path, title, "1"_zk));
    description->setKind(ZKAudioPlugInBinary::VST);
    description->setIdentifier(ZKString::createWithUTF8String(getEffectPath(name) + number));
    description->setTitle(title);
    description->setValidationState(ZKAudioPlugInDescription::Valid);
    description->setIsEnabled(true);
    return description;
}

Effect& getLastEffect(const std::string& name) {
    const auto library = platform::Library::open(getEffectPath(name));
    return *reinterpret_cast<Effect* (*)()>(library.find("getLastEffect"))();
}
