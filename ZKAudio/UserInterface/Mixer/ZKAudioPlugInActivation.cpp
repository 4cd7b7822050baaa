/*
 * Leaves a mark in the preferences while a plug-in that may crash is put to work, and acts on a
 * mark that was left behind. The constructor stores the identifier and the destructor clears it,
 * so only a run that ended between the two leaves one. At the next start disableCrashedPlugIn
 * finds it, clears it and switches the plug-in off.
 */
#include "ZKAudio/UserInterface/Mixer/ZKAudioPlugInActivation.h"

#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

namespace {

ZKString* preferenceKey() { return "ZKAudioLastActivatedPlugInIdentifer"_zk; }

void storeIdentifier(ZKString* identifier) {
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences()) {
        preferences->setObjectForKey(identifier, preferenceKey());
        preferences->save(); // a crash leaves no time for it
    }
}

bool mayCrash(const ZKAudioPlugInDescription* description) {
    return description && description->getKind() != ZKAudioPlugInBinary::Internal;
}

} // namespace

ZKAudioPlugInActivation::ZKAudioPlugInActivation(ZKAudioPlugInDescription* description)
    : _isMarked(mayCrash(description)) {
    if (_isMarked)
        storeIdentifier(description->getIdentifier());
}

// An object that set no mark clears none, so the entry stays as it was.
ZKAudioPlugInActivation::~ZKAudioPlugInActivation() {
    if (_isMarked)
        storeIdentifier(nullptr);
}

void ZKAudioPlugInActivation::disableCrashedPlugIn() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    // Held by a reference, because the entry is overwritten below while the string is still needed
    // for the lookup and the alert.
    const ZKRef<ZKString> identifier =
        preferences ? ZKCast<ZKString>(preferences->getObjectForKey(preferenceKey())) : nullptr;
    if (!identifier)
        return;
    storeIdentifier(nullptr); // the user may switch the plug-in on again
    ZKAudioPlugInDescription* description = ZKAudioPlugInDescription::getKnownPlugInWithIdentifier(identifier);
    if (!description || !description->isEnabled())
        return;
    description->setIsEnabled(false);
    ZKString* format = ZKLocalizedString("PlugIn %@ was disabled due to crashing on last lauch.", "AudioMixer");
    if (ZKApplication* application = ZKApplication::getApplication())
        application->runAlertPanel(nullptr, ZKString::createWithFormatString(format, identifier.get()));
}
