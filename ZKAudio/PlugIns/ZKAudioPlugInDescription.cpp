#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"

#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKAudioPlugInDescription)
    .toOne<&ZKAudioPlugInDescription::_binary>("_binary", "ZKAudioPlugInBinary")
    .field<&ZKAudioPlugInDescription::_isEnabled>("_isEnabled")
    .toMany<&ZKAudioPlugInDescription::_supportedChannelFormats>("_supportedChannelFormats",
                                                                 "ZKAudioPlugInChannelFormat")
    .field<&ZKAudioPlugInDescription::_title>("_title")
    .field<&ZKAudioPlugInDescription::_identifier>("_identifier")
    .field<&ZKAudioPlugInDescription::_manufacturer>("_manufacturer")
    .field<&ZKAudioPlugInDescription::_userDictionary>("_userDictionary")
    .field<&ZKAudioPlugInDescription::_kind>("_kind")
    .field<&ZKAudioPlugInDescription::_type>("_type")
    .field<&ZKAudioPlugInDescription::_validationState>("_validationState")
    .method<&ZKAudioPlugInDescription::setIsEnabled>("setIsEnabled");

namespace {

ZKRef<ZKList>& knownPlugIns() {
    static ZKRef<ZKList>* plugIns = new ZKRef<ZKList>; // outlives every static object that may ask for it
    return *plugIns;
}

ZKString* reverbIdentifier() { return "Tarvinox Reverb"_zk; }

const char* getNameAt(std::initializer_list<const char*> names, int32_t index) {
    return index >= 0 && index < std::ssize(names) ? names.begin()[index] : "???";
}

} // namespace

// -- Known plug-ins

ZKRef<ZKAudioPlugInDescription> ZKAudioPlugInDescription::createReverb() {
    ZKRef<ZKAudioPlugInDescription> reverb = ZKNew<ZKAudioPlugInDescription>();
    reverb->_binary = ZKAudioPlugInBinary::createWithKindIdentifierTitleAndVersion(
        ZKAudioPlugInBinary::Internal, "ZKSimpleReverb"_zk, "Reverb"_zk, nullptr);
    reverb->_kind = ZKAudioPlugInBinary::Internal;
    reverb->_identifier = reverbIdentifier();
    reverb->_title = "Reverb"_zk;
    reverb->_manufacturer = "Tarvinox Software GmbH"_zk;
    reverb->_validationState = Valid;
    reverb->addSupportedChannelFormat(ZKAudioMono, ZKAudioStereo);
    reverb->_isEnabled = true;
    return reverb;
}

// The user may have switched some of them off.
ZKRef<ZKList> ZKAudioPlugInDescription::createOwnPlugIns() {
    ZKRef<ZKList> plugIns = ZKNew<ZKList>();
    if (!isKindEnabled(ZKAudioPlugInBinary::Internal))
        return plugIns;
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    auto* stored = preferences ? ZKCast<ZKList>(preferences->getObjectForKey("ZKAudioKnownPlugIns2"_zk)) : nullptr;
    for (ZKAudioPlugInDescription* plugIn : ZKEach<ZKAudioPlugInDescription>(stored))
        if (reverbIdentifier()->isEqual(plugIn->_identifier) && plugIn->_validationState == Valid)
            plugIns->addObjectIfAbsent(plugIn);
    if (plugIns->getCount() == 0)
        plugIns->addObject(createReverb());
    return plugIns;
}

ZKList* ZKAudioPlugInDescription::getKnownPlugIns() {
    if (!knownPlugIns())
        knownPlugIns() = createOwnPlugIns();
    return knownPlugIns();
}

void ZKAudioPlugInDescription::setKnownPlugIns(ZKList* descriptions) { knownPlugIns() = descriptions; }

ZKAudioPlugInDescription* ZKAudioPlugInDescription::getKnownPlugInWithIdentifier(ZKString* identifier) {
    ZKAudioPlugInDescription* found = nullptr;
    for (ZKAudioPlugInDescription* description : ZKEach<ZKAudioPlugInDescription>(getKnownPlugIns()))
        if (identifier->isEqual(description->getIdentifier()) && (description->works() || !found || !found->works()))
            found = description;
    return found;
}

// -- Menus

namespace {

void addToMaker(ZKAudioPlugInDescription* description, ZKString* maker, ZKDictionary* makers) {
    if (!makers->containsKey(maker))
        makers->setObjectForKey(ZKNew<ZKDictionary>(), maker);
    makers->getObjectForKey<ZKDictionary>(maker)->setObjectForKey(description, description->getTitle());
}

// Those without a maker come last.
ZKRef<ZKDictionary> createMenuOfKind(int32_t kind, ZKList* descriptions) {
    ZKRef<ZKDictionary> makers = ZKNew<ZKDictionary>();
    for (const bool isOfMaker : {true, false})
        for (ZKAudioPlugInDescription* description : ZKEach<ZKAudioPlugInDescription>(descriptions))
            if (ZKString* maker = description->getManufacturer();
                description->getKind() == kind && isOfMaker == (maker != nullptr))
                addToMaker(description, maker ? maker : ZKLocalizedString("Others", "AudioPlugInHosting"), makers);
    return makers;
}

ZKDictionary* createMenuOfType(int32_t type) {
    const ZKRef<ZKList> descriptions = ZKNew<ZKList>();
    for (ZKAudioPlugInDescription* description :
         ZKEach<ZKAudioPlugInDescription>(ZKAudioPlugInDescription::getKnownPlugIns()))
        if (description->getType() == type && description->isEnabled() && description->getTitle())
            descriptions->addObject(description);
    const auto by = [](ZKString* key) { return ZKSortOrdering::createWithKey(key, ZKSortCaseInsensitiveAscending); };
    ZKSortUsingOrderings(descriptions, ZKList::createWithObjects(by("manufacturer"_zk), by("title"_zk)));

    ZKRef<ZKDictionary> kinds = ZKNew<ZKDictionary>();
    for (const int32_t kind : {ZKAudioPlugInBinary::VST, ZKAudioPlugInBinary::AudioUnit, ZKAudioPlugInBinary::Internal})
        kinds->setObjectForKey(createMenuOfKind(kind, descriptions),
                               ZKAudioPlugInDescription::getLocalizedKindName(kind));
    return kinds.autorelease();
}

} // namespace

ZKDictionary* ZKAudioPlugInDescription::getEffectMenuDictionary() { return createMenuOfType(Effect); }
ZKDictionary* ZKAudioPlugInDescription::getInstrumentMenuDictionary() { return createMenuOfType(Instrument); }

// -- Kinds

ZKString* ZKAudioPlugInDescription::getLocalizedKindName(int32_t kind) {
    switch (kind) {
    case ZKAudioPlugInBinary::VST: return ZKLocalizedString("VST", "AudioPlugInHosting");
    case ZKAudioPlugInBinary::AudioUnit: return ZKLocalizedString("Audio Unit", "AudioPlugInHosting");
    case ZKAudioPlugInBinary::DirectX: return ZKLocalizedString("DirectX", "AudioPlugInHosting");
    case ZKAudioPlugInBinary::Internal: return ZKLocalizedString("Internal", "AudioPlugInHosting");
    case ZKAudioPlugInBinary::RTAS: return ZKLocalizedString("RTAS", "AudioPlugInHosting");
    default: return "Undefined PlugIn Type"_zk;
    }
}

ZKString* ZKAudioPlugInDescription::getEnabledPreferenceKey(int32_t kind) {
    switch (kind) {
    case ZKAudioPlugInBinary::VST: return "ZKAudioVSTPlugInsEnabled"_zk;
    case ZKAudioPlugInBinary::AudioUnit: return "ZKAudioAudioUnitsPlugInsEnabled"_zk;
    case ZKAudioPlugInBinary::DirectX: return "ZKAudioDirectXPlugInsEnabled"_zk;
    default: return "ZKAudioInternalPlugInsEnabled"_zk;
    }
}

bool ZKAudioPlugInDescription::isKindEnabled(int32_t kind) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKString* key = getEnabledPreferenceKey(kind);
    return preferences && preferences->getObjectForKey(key) ? preferences->getBoolForKey(key)
                                                            : kind == ZKAudioPlugInBinary::Internal;
}

void ZKAudioPlugInDescription::setKindEnabled(int32_t kind, bool isEnabled) {
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->setObjectForKey(ZKNumber::createWithBool(isEnabled), getEnabledPreferenceKey(kind));
    const bool isForeign = kind == ZKAudioPlugInBinary::VST || kind == ZKAudioPlugInBinary::AudioUnit;
    ZKList* known = knownPlugIns();
    if (isEnabled || !isForeign || !known)
        return;
    for (int32_t index = known->getCount(); index-- > 0;) {
        const auto* description = known->getObjectAtIndex<ZKAudioPlugInDescription>(index);
        if (description->_kind == kind || (description->_binary && description->_binary->getKind() == kind))
            known->removeObjectAtIndex(index);
    }
}

// -- The description

void ZKAudioPlugInDescription::initObject() {
    Inherited::initObject();
    _userDictionary = ZKNew<ZKDictionary>();
}

bool ZKAudioPlugInDescription::isEqual(ZKObject* other) {
    if (this == other)
        return true;
    auto* description = other && isMemberOfClassOfObject(other) ? ZKCast<ZKAudioPlugInDescription>(other) : nullptr;
    return description && getIdentifier() && getIdentifier()->isEqual(description->getIdentifier());
}

uint32_t ZKAudioPlugInDescription::getHash() {
    return getIdentifier() ? getIdentifier()->getHash() : Inherited::getHash();
}

ZKString* ZKAudioPlugInDescription::getObjectDescription() {
    return ZKString::createWithFormat("%s %s: %@ (%@)", getNameAt({"VST", "AudioUnit", "DirectX", "Internal"}, _kind),
                                      getNameAt({"Effect", "Instrument"}, _type), _title, _manufacturer);
}

void ZKAudioPlugInDescription::setIsEnabled(bool isEnabled) {
    if (std::exchange(_isEnabled, isEnabled) != isEnabled)
        ZKNotificationCenter::getDefaultCenter()->postNotification("ZKAudioPlugInEnabledNotification"_zk, this, nullptr,
                                                                   ZKPostNow);
}

void ZKAudioPlugInDescription::addSupportedChannelFormat(int32_t input, int32_t output) {
    _supportedChannelFormats.add(ZKAudioPlugInChannelFormat::createWithInputAndOutputChannelFormat(input, output));
}

bool ZKAudioPlugInDescription::supportsChannelFormats(int32_t input, int32_t output) const {
    for (const ZKAudioPlugInChannelFormat* format : _supportedChannelFormats)
        if (format->getInputChannelFormat() == input && format->getOutputChannelFormat() == output)
            return true;
    return false;
}

namespace {

/// Ours are classes of this system.
ZKAudioProcessor* createProcessorOfClass(ZKString* className) {
    ZKClassDescription* classDescription = ZKClassDescription::getClassDescriptionForClassname(className);
    if (!classDescription)
        return nullptr;
    const auto object = ZKRef<ZKObject>::adopt(classDescription->createNewObject());
    ZKRef<ZKAudioProcessor> processor = ZKCast<ZKAudioProcessor>(object);
    if (!processor)
        return nullptr;
    processor->init();
    return processor.autorelease();
}

} // namespace

ZKAudioProcessor* ZKAudioPlugInDescription::createProcessor() {
    if (!works() || !_binary)
        return nullptr;
    if (_kind == ZKAudioPlugInBinary::VST)
        return ZKAudioVSTPlugIn::createWithPlugInDescription(this);
    ZKAudioProcessor* processor =
        _kind == ZKAudioPlugInBinary::Internal ? createProcessorOfClass(_binary->getIdentifier()) : nullptr;
    if (processor)
        processor->setPlugInDescription(this);
    return processor;
}

// -- Archives

void ZKAudioPlugInDescription::encodeWithCoder(ZKCoder* coder) {
    ZKAssert(_binary);
    coder->setVersionForClassname("ZKAudioPlugInDescription"_zk, 2);
    Inherited::encodeWithCoder(coder);
    if (coder->isKeyValueArchiver())
        return;
    coder->encodeObject(_binary);
    coder->encodeObject(_title);
    coder->encodeObject(_identifier);
    coder->encodeObject(_userDictionary);
    coder->encodeObject(_manufacturer);
    coder->encodeBool(_isEnabled);
    coder->encodeInt(_kind);
    coder->encodeInt(_type);
    coder->encodeObject(_supportedChannelFormats);
    coder->encodeInt(_validationState);
}

void ZKAudioPlugInDescription::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    if (coder->isKeyValueUnarchiver())
        return;
    _binary = coder->decodeObjectOfKind<ZKAudioPlugInBinary>();
    ZKAssert(_binary);
    _title = coder->decodeObjectOfKind<ZKString>();
    _identifier = coder->decodeObjectOfKind<ZKString>();
    if (auto* userDictionary = coder->decodeObjectOfKind<ZKDictionary>())
        _userDictionary = userDictionary;
    _manufacturer = coder->decodeObjectOfKind<ZKString>();
    _isEnabled = coder->decodeBool();
    _kind = coder->decodeInt();
    _type = coder->decodeInt();
    _supportedChannelFormats = coder->decodeObjectOfKind<ZKList>();
    _validationState = coder->decodeInt();
}
