/*
 * Starts and ends the application object, turns single keys into slide show steps, and supplies
 * the fixed texts and numbers by which the program describes itself. SXProgram asks for the
 * preferences path first, and for the default locale dictionary only where no locale exists. The
 * note names take a detour: they are written into that dictionary and read back through the
 * current locale, so a locale must be set up before getToneTitles can find them.
 */
#include "Common/Application/Application/SXSonopticApplication.h"

#include "Common/Application/Application/SXApplicationPanels.h"
#include "Common/Application/Application/SXApplicationServices.h"

#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"

ZK_DESCRIBE(SXSonopticApplication);

SXSonopticApplication* SXSonopticApplication::getApplication() {
    return ZKCast<SXSonopticApplication>(ZKApplication::getApplication());
}

// SXCurrentWork stands before SXSongRecorder among the bases in the header, so it is already
// constructed when the recorder receives it.
SXSonopticApplication::SXSonopticApplication() : SXSongRecorder(static_cast<SXCurrentWork&>(*this)) {}

// Defined here because the unique_ptr members need the complete types of services and panels,
// which the header only declares.
SXSonopticApplication::~SXSonopticApplication() = default;

void SXSonopticApplication::initObject() {
    Inherited::initObject();
    _tutorialWindows = ZKNew<ZKList>();
}

void SXSonopticApplication::releaseObjects() {
    stopTimers();
    Inherited::releaseObjects();
}

// -- Keys of the slide show: a digit goes to a chapter, and the Tab key to the next picture

void SXSonopticApplication::handleEvent(ZKEvent* event) {
    constexpr char16_t tab = 9;
    ZKString* keys = event->getType() == ZKEvent::KeyDown ? event->getKeySequence() : nullptr;
    // Stays 0 for any event but a key press of exactly one character, and 0 matches neither branch
    // below.
    const char16_t key = keys && keys->getLength() == 1 ? keys->getCharacterAtIndex(0) : 0;
    // Chapters count from 0: '1' asks for chapter 0, '9' for chapter 8. Without chapters, digits
    // go on to the base class.
    if (key >= '1' && key <= '9' && hasSlideShowChapters())
        showSlideShowAtChapter(key - '1', false);
    else if (key == tab)
        showSlideShowAtChapter(-1, true);
    else
        Inherited::handleEvent(event);
}

// -- What the product says of itself

// Every class that is linked is known by its name. From now on XML keeps the spaces of its texts.
void SXSonopticApplication::registerClasses() { ZKDictionary::setKeepsXMLWhiteSpace(true); }

namespace {

constexpr int32_t formatVersion(const char (&characters)[5]) {
    // Packs four characters into one number, the first in the highest byte: "1512" becomes
    // 0x31353132. The array of 5 includes the closing zero, so a literal of another length doesn't
    // compile.
    int32_t number = 0;
    for (int index = 0; index < 4; ++index)
        number = number << 8 | characters[index];
    return number;
}

// Names that stand in settings, and texts that are keys: here they say what this machine has.
ZKRef<ZKDictionary> getTranslations() {
    constexpr std::pair<const char*, const char*> translations[] = {
        {"DirectX // Audio", "Loudspeakers of the Desktop"},
        {"Desktop Sound // Audio", "Loudspeakers and Microphone of the Desktop"},
        {"Searching for ASIO Hardware // Application", "Looking for Sound Cards"},
        {"Use ASIO drivers if applicable. // SetupAssistant",
         "To record, choose a device with an input. A sound card of your own plays with less delay."},
    };
    ZKRef<ZKDictionary> texts = ZKNew<ZKDictionary>();
    // The pairs hold the key first, whereas setObjectForKey takes the value first.
    for (const auto& [key, text] : translations)
        texts->setObjectForKey(ZKString::createWithCString(text), ZKString::createWithCString(key));
    return texts;
}

} // namespace

ZKString* SXSonopticApplication::getCreatorTypeString() { return "SLDY"_zk; }

ZKDictionary* SXSonopticApplication::getInfoDictionary() {
    static ZKDictionary* const info =
        ZKRef<ZKDictionary>(
            ZKDictionary::createWithObjectsAndKeys("Sonoptic"_zk, "ZKTitleInfo"_zk, "Tarvinox"_zk, "ZKVendorInfo"_zk,
                                                   "Copyright Tarvinox. All rights reserved."_zk, "ZKCopyrightInfo"_zk,
                                                   "Version: 1.5.1.2\n\nPhrases from recordings, note by note.\n\n"
                                                   "Copyright Tarvinox. All rights reserved."_zk,
                                                   "ZKInfoPanelInfo"_zk))
            .detach();
    return info;
}

ZKDictionary* SXSonopticApplication::getDefaultLocaleDictionary() {
    ZKDictionary* dictionary = Inherited::getDefaultLocaleDictionary();
    const ZKRef<ZKList> titles = ZKNew<ZKList>();
    // Sharps and flats have entries of their own, so an index is no count of semitones: Db stands
    // at 2 and D at 3.
    for (const char* title : {"C",  "C#", "Db", "D",  "D#", "Eb", "E",  "E#", "Fb", "F", "F#",
                              "Gb", "G",  "G#", "Ab", "A",  "A#", "Bb", "B",  "B#", "Cb"})
        titles->addObject(ZKString::createWithCString(title));
    dictionary->setObjectForKey(titles, "ToneTitles"_zk);
    dictionary->setObjectForKey(getTranslations(), "Translations"_zk);
    return dictionary;
}

ZKString* SXSonopticApplication::getPreferencesRegistryPath() {
    return "HKEY_CURRENT_USER\\SOFTWARE\\Tarvinox\\Sonoptic\\prefs"_zk;
}

ZKList* SXSonopticApplication::getToneTitles() {
    // The first list found is kept for good, even if the locale changes later. A failed search
    // leaves null, so the next call looks again. The reference itself is never destroyed, which
    // keeps it usable while the process ends.
    static ZKRef<ZKList>& titles = *new ZKRef<ZKList>;
    if (!titles) {
        ZKLocale* locale = ZKLocale::getCurrentLocale();
        titles = ZKCast<ZKList>(locale ? locale->getObjectForKey("ToneTitles"_zk) : nullptr);
    }
    if (!titles)
        ZKError("Tone titles not defined.");
    return titles;
}

ZKNumber* SXSonopticApplication::getArrangementFormatVersion() {
    return ZKNumber::createWithInt(formatVersion("1512"));
}

ZKNumber* SXSonopticApplication::getMelodyDefinitionFormatVersion() {
    return ZKNumber::createWithInt(formatVersion("2613"));
}
