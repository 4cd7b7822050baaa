/*
 * Fills gaps in the stored preferences, and turns stored values into what the engine and the MIDI
 * code work with. One shared object carries the methods that a product may override; the static
 * ones need no object. Most methods get along without a preferences store: they then do nothing,
 * answer null or fall back on fixed values.
 */
#include "Common/Model/Preferences/SXPreferences.h"

#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Playing/SXPlaySettings.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "ZKAudio/Midi/ZKMidiPort.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/System/ZKPreferences.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

ZK_DESCRIBE(SXPreferences);

namespace {

// The reference is allocated and never deleted, so no destructor runs at exit while other code may
// still ask for the object.
ZKRef<SXPreferences>& getSharedSlot() {
    static ZKRef<SXPreferences>& shared = *new ZKRef<SXPreferences>; // until the process ends
    return shared;
}

ZKString* getParameterSetsKey() { return "SXDetectSoundFileParameterSets"_zk; }

} // namespace

// Makes a plain SXPreferences when none is installed. That fills the slot, so a subclass has to be
// installed before the first call of this.
SXPreferences* SXPreferences::getSharedPreferences() {
    if (!getSharedSlot())
        getSharedSlot() = ZKNew<SXPreferences>();
    return getSharedSlot();
}

// A later call changes nothing, also when the first object came from getSharedPreferences().
void SXPreferences::install(SXPreferences* preferences) {
    if (!getSharedSlot())
        getSharedSlot() = preferences;
}

// -- What is missing

void SXPreferences::registerDefaults() {
    SXSettings::showsHelp.storeFirstValue();
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    const struct {
        const char* key;
        ZKObject* value;
    } defaults[] = {
        {"SXFileBrowserControllerWindowFrame", ZKStringFromRect({374, 418, 650, 350})},
        {"SXFileBrowserShowsOverview", ZKNumber::createWithBool(true)},
        {"SXFileBrowserDisplayMode", ZKNumber::createWithInt(2)},
        {"SXTransportBarControllerWindowFrame", ZKStringFromRect({320, 686, 489, 82})},
    };
    // Only keys without a value are written, so what the user has changed outlasts each start.
    for (const auto& [name, value] : defaults)
        if (ZKString* key = ZKString::createWithCString(name); preferences && !preferences->getObjectForKey(key))
            preferences->setObjectForKey(value, key);
}

// An empty list counts as a missing one: a user without a single set gets the melodic and the
// percussive one again. A list with at least one set stays as it is.
void SXPreferences::registerDetectionDefaults() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    auto* sets = preferences ? ZKCast<ZKList>(preferences->getObjectForKey(getParameterSetsKey())) : nullptr;
    if (!preferences || (sets && sets->getCount() > 0))
        return;
    const ZKRef<SXDetectSoundfileParameters> melodic = ZKNew<SXDetectSoundfileParameters>();
    melodic->setMelodicPreset();
    const ZKRef<SXDetectSoundfileParameters> percussive = ZKNew<SXDetectSoundfileParameters>();
    percussive->setPercussivePreset();
    setDetectionParameterSets(ZKList::createWithObjects(melodic.get(), percussive.get()));
}

// -- What the engine takes

// A fast start of the playback has whole files in memory, and says so itself.
void SXPreferences::applyAudioCacheDuration() {
    // Without the flag, the durations that were set elsewhere stay untouched.
    if (!ZKAudioTimeManager::getDefaultTimeManager()->getPreferenceFlag())
        return;
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    const double duration = preferences ? preferences->getDoubleForKey("SXAudioCacheDuration"_zk) : 0;
    const bool isChosen = duration > 0;
    // A chosen duration is split into one fifth to read ahead and four fifths to buffer, and half
    // of it becomes the margin: 10 gives 2, 8 and 5. Zero, a negative value or no preferences at
    // all give 2, 2 and 4.
    ZKSoundFile::setCachePrefetchDuration(isChosen ? duration / 5 : 2);
    ZKSoundFile::setCacheBufferDuration(isChosen ? duration / 5 * 4 : 2);
    SXPlaySegStruct::setPreStartMargin(isChosen ? duration * 0.5 : 4);
}

// Copies the two settings as they are at the time of the call.
void SXPreferences::loadFlags() {
    SXPlaySettings::get().alwaysUsesBestQuality = SXSettings::alwaysUsesBestQuality.get();
    SXPlaySettings::get().processesStereoChannelsSeparately = SXSettings::processesChannelsSeparately.get();
}

// -- MIDI ports

namespace {

// The preferences hold the word in the language that the user had when he chose it.
bool isWord(ZKString* choice, const char* word) {
    // The plain word is tried first, then its translation in each language, so a choice is still
    // understood after the user has changed the language.
    if (choice->isEqualToCString(word))
        return true;
    for (ZKLocale* locale : ZKEach<ZKLocale>(ZKLocale::getAllLocales()))
        if (choice->isEqual(locale->getLocalizedCString(word, "MidiPreferences")))
            return true;
    return false;
}

// No choice and "None" give null, "All" gives each port, and a name gives a list with that port,
// or an empty list while it can't be found. The two words are tested before the names, so a port
// that is called like one of them can't be chosen by its name.
ZKList* choosePorts(ZKString* key, ZKList* (*getAll)(), ZKMidiPort* (*getPortWithName)(ZKString* name)) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    auto* choice = ZKCast<ZKString>(preferences ? preferences->getObjectForKey(key) : nullptr);
    if (!choice || isWord(choice, "None"))
        return nullptr;
    if (isWord(choice, "All"))
        return getAll();
    ZKMidiPort* port = getPortWithName(choice);
    return port ? ZKList::createWithObjects(port) : ZKList::createWithObjects();
}

} // namespace

ZKList* SXPreferences::getMidiInputPortsForKey(ZKString* key) {
    return choosePorts(key, ZKMidiPort::getInputPorts, ZKMidiPort::getInputPortWithName);
}

ZKList* SXPreferences::getMidiOutputPortsForKey(ZKString* key) {
    return choosePorts(key, ZKMidiPort::getOutputPorts, ZKMidiPort::getOutputPortWithName);
}

// -- Files

ZKFilePath* SXPreferences::getRecordingDirectory() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    return preferences ? ZKCast<ZKFilePath>(preferences->getObjectForKey("SXDefaultRecordingDirectory"_zk)) : nullptr;
}

// -- Detection

void SXPreferences::setDetectionParameterSets(ZKList* sets) {
    // Replaces the whole list; nothing is merged with the sets stored before.
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->setObjectForKey(sets, getParameterSetsKey());
}

SXDetectSoundfileParameters* SXPreferences::getSelectedDetectionParameterSet() {
    return SXDetectSoundfileParameters::findSelectedSet();
}

void SXPreferences::selectDetectionParameterSet(SXDetectSoundfileParameters* set) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (!preferences)
        return;
    // Only the title is stored, not the set. Null takes the place of a title when the choice is
    // left to the detection.
    preferences->setObjectForKey(set ? set->getTitle() : nullptr, "SXSelectedDetectSoundFileParameterSetTitle"_zk);
    // Any choice, also that of null, ends the asking. Without preferences the method has returned
    // before, and the setting stays as it was.
    SXSettings::asksForCustomDetection.set(false);
}
