/*
 * Describes one plug-in: its names, its kind and type, whether it works and whether it is switched
 * on. A description is filled by its setters or by initWithCoder, and createProcessor makes a
 * processor from it as long as works() holds. Switching a whole kind on or off goes through the
 * preferences and may also take entries out of the shared list of known plug-ins. Equality and
 * hash both rest on the identifier, so two objects that name the same plug-in count as one.
 */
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

const char* getNameAt(std::initializer_list<const char*> names, int32_t index) {
    return index >= 0 && index < std::ssize(names) ? names.begin()[index] : "???";
}

} // namespace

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
    // The object is asked for first, because a bool alone could not tell "switched off" from "not
    // set yet". Without an entry, Internal is on and VST is off; a stored false switches Internal
    // off as well.
    return preferences && preferences->getObjectForKey(key) ? preferences->getBoolForKey(key)
                                                            : kind == ZKAudioPlugInBinary::Internal;
}

void ZKAudioPlugInDescription::setKindEnabled(int32_t kind, bool isEnabled) {
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->setObjectForKey(ZKNumber::createWithBool(isEnabled), getEnabledPreferenceKey(kind));
    // Internal plug-ins stay in the list here; createKnownPlugIns leaves them out when the list is
    // next gathered. Switching a kind on adds nothing either, since its plug-ins have to be
    // searched for first.
    const bool isForeign = kind == ZKAudioPlugInBinary::VST || kind == ZKAudioPlugInBinary::AudioUnit;
    if (isEnabled || !isForeign)
        return;
    ZKList* known = getKnownPlugIns();
    // Runs backwards, so that a removal moves only entries that have been looked at: when 2 of 0
    // to 3 goes, the former 3 takes its place and 1 is next.
    for (int32_t index = known->getCount(); index-- > 0;) {
        const auto* description = known->getObjectAtIndex<ZKAudioPlugInDescription>(index);
        if (description->_kind == kind || (description->_binary && description->_binary->getKind() == kind))
            known->removeObjectAtIndex(index);
    }
    storeKnownPlugIns();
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
    // One without an identifier equals nothing but itself.
    return description && getIdentifier() && getIdentifier()->isEqual(description->getIdentifier());
}

uint32_t ZKAudioPlugInDescription::getHash() {
    // Has to follow isEqual: equal identifiers give equal hashes. The identifier must therefore
    // not change while the description is a key in a hashed collection.
    return getIdentifier() ? getIdentifier()->getHash() : Inherited::getHash();
}

ZKString* ZKAudioPlugInDescription::getObjectDescription() {
    return ZKString::createWithFormat("%s %s: %@ (%@)", getNameAt({"VST", "AudioUnit", "DirectX", "Internal"}, _kind),
                                      getNameAt({"Effect", "Instrument"}, _type), _title, _manufacturer);
}

// Whoever hears of it asks for the known plug-ins, which may just be gathered.
void ZKAudioPlugInDescription::setIsEnabled(bool isEnabled) {
    // Setting the same value twice posts once. createReverb also comes through here while the list
    // is being gathered; isKnown is false then, and nothing is posted.
    if (std::exchange(_isEnabled, isEnabled) != isEnabled && isKnown())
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
    // Adopting takes over the new object's reference, so an object that turns out to be no
    // processor is released on the early return. Only a processor gets its init.
    const auto object = ZKRef<ZKObject>::adopt(classDescription->createNewObject());
    ZKRef<ZKAudioProcessor> processor = ZKCast<ZKAudioProcessor>(object);
    if (!processor)
        return nullptr;
    processor->init();
    return processor.autorelease();
}

} // namespace

ZKAudioProcessor* ZKAudioPlugInDescription::createProcessor() {
    // Missing and Failed end here; Untested passes, since works() lets it.
    if (!works() || !_binary)
        return nullptr;
    if (_kind == ZKAudioPlugInBinary::VST)
        return ZKAudioVSTPlugIn::createWithPlugInDescription(this);
    // For an internal plug-in the identifier of the binary is a class name, such as
    // "ZKSimpleReverb". Kinds other than this and VST give null.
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
    // These values have no names in the archive, only their order, so initWithCoder must read them
    // in exactly this one. A new value needs its place in both methods.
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
    // An archive without a dictionary leaves the present one in place instead of setting it to
    // null.
    if (auto* userDictionary = coder->decodeObjectOfKind<ZKDictionary>())
        _userDictionary = userDictionary;
    _manufacturer = coder->decodeObjectOfKind<ZKString>();
    _isEnabled = coder->decodeBool();
    _kind = coder->decodeInt();
    _type = coder->decodeInt();
    _supportedChannelFormats = coder->decodeObjectOfKind<ZKList>();
    _validationState = coder->decodeInt();
}
