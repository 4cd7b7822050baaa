// The plug-ins that the system can offer, and how menus offer them.

#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKAudio/Processing/ZKAudioProcessor.h"
#include "ZKFoundation/System/ZKStoredList.h"
#include "ZKFoundation/ZKFoundation.h"

namespace {

// Null means that nothing has been gathered yet, which is not the same as an empty list:
// getKnownPlugIns fills it when it finds null, but leaves an empty list alone.
ZKRef<ZKList>& knownPlugIns() {
    static ZKRef<ZKList>* plugIns = new ZKRef<ZKList>; // outlives every static object that may ask for it
    return *plugIns;
}

/// By where it comes from, which is all that is known of one that has failed.
std::string identify(ZKObject* object) {
    // The plug-in's own identifier follows on a second line, so that two plug-ins in one library
    // get different keys. A failed one has no identifier, but its kind and library still tell it
    // apart. Anything without a binary gives an empty string.
    auto* plugIn = ZKCast<ZKAudioPlugInDescription>(object);
    const ZKAudioPlugInBinary* binary = plugIn ? plugIn->getBinary() : nullptr;
    return binary ? ZKString::createWithFormat("%i %@\n%@", binary->getKind(), binary->getIdentifier(),
                                               plugIn->getIdentifier())
                        ->getUTF8String()
                  : std::string();
}

ZKStoredList& storedPlugIns() {
    static auto* const stored = new ZKStoredList("ZKAudioKnownPlugIns2"_zk, identify);
    return *stored;
}

ZKRef<ZKAudioPlugInDescription> createReverb() {
    ZKRef<ZKAudioPlugInDescription> reverb = ZKNew<ZKAudioPlugInDescription>();
    // The identifier given here is the class that createProcessor looks up, so it must stay the
    // name of that class. createKnownPlugIns compares with the same string to see whether the
    // reverb is there.
    reverb->setBinary(ZKAudioPlugInBinary::createWithKindIdentifierTitleAndVersion(
        ZKAudioPlugInBinary::Internal, "ZKSimpleReverb"_zk, "Reverb"_zk, nullptr));
    reverb->setKind(ZKAudioPlugInBinary::Internal);
    reverb->setIdentifier("Tarvinox Reverb"_zk);
    reverb->setTitle("Reverb"_zk);
    reverb->setManufacturer("Tarvinox Software GmbH"_zk);
    reverb->setValidationState(ZKAudioPlugInDescription::Valid);
    reverb->addSupportedChannelFormat(ZKAudioMono, ZKAudioStereo);
    // A new description is switched off, and menus would leave it out. The type needs no setter,
    // as Effect is the default.
    reverb->setIsEnabled(true);
    return reverb;
}

// Needs a description with a binary; readStoredPlugIns lets no others through.
bool isOwn(const ZKAudioPlugInDescription* plugIn) {
    return plugIn->getBinary()->getKind() == ZKAudioPlugInBinary::Internal;
}

// What the preferences hold may be damaged.
ZKRef<ZKList> readStoredPlugIns() {
    ZKRef<ZKList> plugIns = ZKNew<ZKList>();
    // Entries without a binary, or whose binary has no identifier, are dropped here, because
    // createKnownPlugIns uses both without asking again.
    for (ZKAudioPlugInDescription* plugIn : ZKEach<ZKAudioPlugInDescription>(storedPlugIns().read()))
        if (plugIn->getBinary() && plugIn->getBinary()->getIdentifier())
            plugIns->addObject(plugIn);
    return plugIns;
}

// The user may have switched ours off, one by one or all of them.
ZKRef<ZKList> createKnownPlugIns() {
    const bool areOwnEnabled = ZKAudioPlugInDescription::isKindEnabled(ZKAudioPlugInBinary::Internal);
    const ZKRef<ZKList> stored = readStoredPlugIns();
    ZKRef<ZKList> plugIns = ZKNew<ZKList>();
    bool isReverbKnown = false;
    for (ZKAudioPlugInDescription* plugIn : ZKEach<ZKAudioPlugInDescription>(stored)) {
        const bool isValid = plugIn->getValidationState() == ZKAudioPlugInDescription::Valid;
        // Foreign plug-ins pass in whatever state they are, so that missing and failed ones stay
        // known. Ours must be valid.
        if (isOwn(plugIn) && (!areOwnEnabled || !isValid))
            continue;
        // A stored reverb counts even when it is switched off by itself, so the user's choice is
        // kept and no second one is added. One that was skipped above does not count: stored as
        // Failed, it is replaced by a new one.
        isReverbKnown |= isOwn(plugIn) && plugIn->getBinary()->getIdentifier()->isEqualToCString("ZKSimpleReverb");
        plugIns->addObject(plugIn);
    }
    if (areOwnEnabled && !isReverbKnown)
        plugIns->addObject(createReverb());
    return plugIns;
}

ZKList* getKnownPlugInsOfType(int32_t type) {
    const ZKRef<ZKList> plugIns = ZKNew<ZKList>();
    for (ZKAudioPlugInDescription* plugIn :
         ZKEach<ZKAudioPlugInDescription>(ZKAudioPlugInDescription::getKnownPlugIns()))
        if (plugIn->getType() == type)
            plugIns->addObject(plugIn);
    // The caller gets a list of its own, and may change it without touching the known plug-ins.
    return ZKList::createWithList(plugIns);
}

} // namespace

ZKList* ZKAudioPlugInDescription::getKnownPlugIns() {
    if (!knownPlugIns()) {
        // The list must be in place before it is sorted: sortKnownPlugIns asks getKnownPlugIns for
        // it, and would end up here again and again if it were still null.
        knownPlugIns() = createKnownPlugIns();
        sortKnownPlugIns();
    }
    return knownPlugIns();
}

// Looks at the list directly, since getKnownPlugIns would start gathering it. It asks for this
// very object, not for an equal one.
bool ZKAudioPlugInDescription::isKnown() { return knownPlugIns() && knownPlugIns()->containsObjectIdenticalTo(this); }

// Null makes the next getKnownPlugIns read the stored plug-ins again.
void ZKAudioPlugInDescription::setKnownPlugIns(ZKList* descriptions) { knownPlugIns() = descriptions; }

void ZKAudioPlugInDescription::sortKnownPlugIns() {
    ZKSortUsingOrderings(getKnownPlugIns(), ZKSortOrdering::createWithKey("title"_zk, ZKSortCaseInsensitiveAscending));
}

void ZKAudioPlugInDescription::storeKnownPlugIns() { storedPlugIns().write(getKnownPlugIns()); }

ZKList* ZKAudioPlugInDescription::getKnownEffects() { return getKnownPlugInsOfType(Effect); }
ZKList* ZKAudioPlugInDescription::getKnownInstruments() { return getKnownPlugInsOfType(Instrument); }

ZKAudioPlugInDescription* ZKAudioPlugInDescription::getKnownPlugInWithIdentifier(ZKString* identifier) {
    ZKAudioPlugInDescription* found = nullptr;
    // A match gives way to a later one that works, or to whatever matches later if it does not
    // work itself. Of Failed, Valid and Missing, in this order, Valid is returned; of two that
    // work, the later one. The identifier passed in must not be null.
    for (ZKAudioPlugInDescription* description : ZKEach<ZKAudioPlugInDescription>(getKnownPlugIns()))
        if (identifier->isEqual(description->getIdentifier()) && (description->works() || !found || !found->works()))
            found = description;
    return found;
}

// -- Menus

namespace {

void addToMaker(ZKAudioPlugInDescription* description, ZKString* maker, ZKDictionary* makers) {
    // Titles are the keys, so of two plug-ins of one maker with the same title the later one
    // stays.
    if (!makers->containsKey(maker))
        makers->setObjectForKey(ZKNew<ZKDictionary>(), maker);
    makers->getObjectForKey<ZKDictionary>(maker)->setObjectForKey(description, description->getTitle());
}

// Those without a maker come last.
ZKRef<ZKDictionary> createMenuOfKind(int32_t kind, ZKList* descriptions) {
    ZKRef<ZKDictionary> makers = ZKNew<ZKDictionary>();
    // The first round takes those with a maker, the second the rest: makers A, none and B give A,
    // B and "Others". The order in which entries are added is what keeps the menus sorted.
    for (const bool isOfMaker : {true, false})
        for (ZKAudioPlugInDescription* description : ZKEach<ZKAudioPlugInDescription>(descriptions))
            if (ZKString* maker = description->getManufacturer();
                description->getKind() == kind && isOfMaker == (maker != nullptr))
                addToMaker(description, maker ? maker : ZKLocalizedString("Others", "AudioPlugInHosting"), makers);
    return makers;
}

ZKDictionary* createMenuOfType(int32_t type) {
    const ZKRef<ZKList> descriptions = ZKNew<ZKList>();
    // A title is required because addToMaker uses it as a key.
    for (ZKAudioPlugInDescription* description : ZKEach<ZKAudioPlugInDescription>(getKnownPlugInsOfType(type)))
        if (description->isEnabled() && description->getTitle())
            descriptions->addObject(description);
    const auto by = [](ZKString* key) { return ZKSortOrdering::createWithKey(key, ZKSortCaseInsensitiveAscending); };
    ZKSortUsingOrderings(descriptions, ZKList::createWithObjects(by("manufacturer"_zk), by("title"_zk)));

    ZKRef<ZKDictionary> kinds = ZKNew<ZKDictionary>();
    // A kind without plug-ins still gets its entry, with an empty dictionary. DirectX and RTAS get
    // none.
    for (const int32_t kind : {ZKAudioPlugInBinary::VST, ZKAudioPlugInBinary::AudioUnit, ZKAudioPlugInBinary::Internal})
        kinds->setObjectForKey(createMenuOfKind(kind, descriptions),
                               ZKAudioPlugInDescription::getLocalizedKindName(kind));
    return kinds.autorelease();
}

} // namespace

ZKDictionary* ZKAudioPlugInDescription::getEffectMenuDictionary() { return createMenuOfType(Effect); }
ZKDictionary* ZKAudioPlugInDescription::getInstrumentMenuDictionary() { return createMenuOfType(Instrument); }
