/*
 * Writes a plug-in's identifier to the preferences before it works and removes it afterwards, so
 * that an identifier left behind tells of a crash. disableCrashedPlugIns turns such leftovers into
 * disabled plug-ins. A shared block named after the plug-in tells a leftover from the entry of a
 * program that is still running.
 */
#include "ZKAudio/PlugIns/ZKAudioPlugInActivation.h"

#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKFoundation/ZKFoundation.h"

#include <atomic>

namespace {

using Activation = ZKAudioPlugInActivation;

/// What a plug-in does within another activation belongs to that one.
std::atomic<int32_t> depth = 0;

ZKString* getKey(Activation::Occasion occasion) {
    return occasion == Activation::OpeningSong ? "ZKAudioLastOpenedPlugInIdentifier"_zk
                                               : "ZKAudioLastActivatedPlugInIdentifer"_zk;
}

std::string getSignName(ZKString* identifier) {
    return "Plug-in at work: " + (identifier ? identifier->getUTF8String() : std::string());
}

bool mayCrash(const ZKAudioPlugInDescription* description) {
    return description && description->getKind() != ZKAudioPlugInBinary::Internal;
}

void store(ZKString* identifier, ZKString* key) {
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences()) {
        preferences->setObjectForKey(identifier, key);
        preferences->save(); // a crash leaves no time for it
    }
}

} // namespace

// The key is chosen before depth is raised, so only an outermost activation can store a name.
// Those without a key count too, and the destructor lowers depth for each.
ZKAudioPlugInActivation::ZKAudioPlugInActivation(ZKAudioPlugInDescription* description, Occasion occasion)
    : _preferenceKey(mayCrash(description) && depth == 0 ? getKey(occasion) : nullptr) {
    ++depth;
    if (!_preferenceKey)
        return;
    // The sign comes before the name: another program that reads the name must find the sign as
    // well, or it would take the plug-in for crashed.
    _sign = platform::SharedBlock::open(getSignName(description->getIdentifier()), 1);
    store(description->getIdentifier(), _preferenceKey);
}

ZKAudioPlugInActivation::~ZKAudioPlugInActivation() {
    --depth;
    // The name is removed while the sign still stands, since members are destroyed only after this
    // body.
    if (_preferenceKey)
        store(nullptr, _preferenceKey);
}

void ZKAudioPlugInActivation::blame(ZKAudioPlugInDescription* description) {
    // No sign is opened for this name, so disableCrashedPlugIns will treat it like one left by a
    // crash.
    if (mayCrash(description))
        store(description->getIdentifier(), getKey(OpeningSong));
}

ZKList* ZKAudioPlugInActivation::disableCrashedPlugIns() {
    ZKRef<ZKList> disabled = ZKNew<ZKList>();
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (!preferences)
        return disabled.autorelease();
    for (const Occasion occasion : {UserChoice, OpeningSong}) {
        const ZKRef<ZKString> identifier = ZKCast<ZKString>(preferences->getStoredObjectForKey(getKey(occasion)));
        // Where the sign exists, a program is still at work with the plug-in, and its entry must
        // stay.
        if (!identifier || platform::sharedNameExists(getSignName(identifier)))
            continue;
        store(nullptr, getKey(occasion)); // from now on it is as the user wants it
        ZKAudioPlugInDescription* description = ZKAudioPlugInDescription::getKnownPlugInWithIdentifier(identifier);
        // After UserChoice a plug-in that is already off is passed over; after OpeningSong it is
        // still marked as failed. For an unknown plug-in only the entry is cleared.
        if (description && (description->isEnabled() || occasion == OpeningSong)) {
            if (occasion == OpeningSong)
                description->setValidationState(ZKAudioPlugInDescription::Failed);
            description->setIsEnabled(false);
            ZKAudioPlugInDescription::storeKnownPlugIns();
            disabled->addObject(description->getTitle() ? description->getTitle() : identifier.get());
        }
    }
    return disabled.autorelease();
}
