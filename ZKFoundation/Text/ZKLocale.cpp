/*
 * Finds settings and translated texts by locale. A new locale enters the list of all and may
 * become the default, the current one, or both, according to its name. Lookups ask the locale
 * itself and then the default; a text that neither can translate is answered by its key.
 * Translation keys may name a table after " // ", and a second dictionary without the table names
 * serves as a fallback.
 */
#include "ZKFoundation/Text/ZKLocale.h"

#include "Platform/Shell.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"

#include <atomic>

ZK_DESCRIBE(ZKLocale);

namespace {

// Locales stay in the list of all, so that these never point at one that is gone.
std::atomic<ZKLocale*> currentLocale{nullptr};
std::atomic<ZKLocale*> defaultLocale{nullptr};

ZKString* getTextWithoutTable(ZKString* translationKey) {
    // "Open // Menu" gives "Open". Without a separator the same object comes back, and callers
    // compare the pointers to see that.
    ZKRange separator = translationKey->rangeOfString(" // "_zk);
    return separator.location < 0 ? translationKey : translationKey->getSubstringToIndex(separator.location);
}

} // namespace

ZKLocale* ZKLocale::initWithNameAndDictionary(ZKString* name, ZKDictionary* dictionary) {
    ZKAssert(name);
    ZKAssert(dictionary);
    _name = name;
    _dictionary = dictionary;
    setTranslations(dictionary->getObjectForKey<ZKDictionary>("Translations"_zk));

    getAllLocales()->addObject(this);
    if (name->isEqualToCString("English")) {
        defaultLocale = this;
        // English is current just until something better comes. If the locale of the system's
        // language was made earlier, it stays.
        if (!currentLocale)
            currentLocale = this;
    }
    // Replaces whatever is current, even a locale chosen through setCurrentLocale before.
    if (name->isEqual(getSystemLanguageName()))
        currentLocale = this;
    return this;
}

void ZKLocale::setTranslations(ZKDictionary* translations) {
    // While this is null, findTranslation does not touch _translationsOfAnyTable, so the early
    // return may leave that one as it is.
    _translations = nullptr;
    if (!translations)
        return;
    _translations = ZKDictionary::createWithDictionary(translations);
    _translations->setUsesHashIndex(true);
    _translationsOfAnyTable = ZKNew<ZKDictionary>();
    _translationsOfAnyTable->setUsesHashIndex(true);
    for (ZKString* translationKey : ZKEach<ZKString>(translations->getKeys())) {
        ZKString* text = getTextWithoutTable(translationKey);
        // A key without a table wins over those with one, whatever the order. Among "Open // Menu"
        // and "Open // Dialog" the first in the list of keys supplies "Open".
        if (text == translationKey || !_translationsOfAnyTable->containsKey(text))
            _translationsOfAnyTable->setObjectForKey(translations->getObjectForKey(translationKey), text);
    }
}

// -- All locales

ZKList* ZKLocale::getAllLocales() {
    static ZKList* const locales = ZKNew<ZKList>().detach();
    return locales;
}

ZKList* ZKLocale::getLocaleNames() {
    ZKRef<ZKList> names = ZKNew<ZKList>();
    for (ZKLocale* locale : ZKEach<ZKLocale>(getAllLocales()))
        names->addObject(locale->getName());
    return names.autorelease();
}

ZKLocale* ZKLocale::getLocaleWithName(ZKString* name) {
    // Names are not checked for duplicates; the locale made first is found.
    for (ZKLocale* locale : ZKEach<ZKLocale>(getAllLocales()))
        if (locale->getName()->isEqual(name))
            return locale;
    return nullptr;
}

ZKLocale* ZKLocale::getCurrentLocale() { return currentLocale; }

// Null is possible: ZKLocalizedString then answers the key. A locale set here is not added to the
// list.
void ZKLocale::setCurrentLocale(ZKLocale* locale) { currentLocale = locale; }

ZKLocale* ZKLocale::getDefaultLocale() { return defaultLocale; }

ZKString* ZKLocale::getSystemLanguageName() {
    constexpr struct {
        const char* language;
        const char* name;
    } names[] = {
        {"de", "German"}, {"es", "Spanish"}, {"fr", "French"}, {"it", "Italian"}, {"ja", "Japanese"}, {"sv", "Swedish"},
    };
    std::string language = platform::userLanguage();
    // The comparison is exact, and a language outside the table counts as English.
    for (const auto& entry : names)
        if (language == entry.language)
            return ZKString::createStaticWithConstCString(entry.name);
    return "English"_zk;
}

// -- Settings and texts

ZKString* ZKLocale::getName() const { return _name; }

ZKObject* ZKLocale::getObjectForKey(ZKString* key) {
    ZKAssert(key);
    ZKObject* object = _dictionary ? _dictionary->getObjectForKey(key) : nullptr;
    ZKLocale* fallback = getDefaultLocale();
    // The default does not ask itself again, which ends the recursion after one step.
    return object || !fallback || fallback == this ? object : fallback->getObjectForKey(key);
}

ZKString* ZKLocale::getLocalizedString(ZKString* key, ZKString* table) {
    ZKAssert(key);
    // The default is asked also when this locale has a translation that is empty or takes other
    // arguments than the key.
    for (ZKLocale* locale : {this, getDefaultLocale()}) {
        ZKString* translation = locale ? locale->findTranslation(key, table) : nullptr;
        // Many texts are formats. A translation that wants other values than its text cannot stand in for it.
        if (translation && translation->getLength() > 0 && translation->takesSameArgumentsAsFormat(key))
            return translation;
    }
    return key;
}

ZKString* ZKLocale::getLocalizedCString(const char* key, const char* table) {
    ZKAssert(key);
    return getLocalizedString(ZKString::createStaticWithConstCString(key),
                              table ? ZKString::createStaticWithConstCString(table) : nullptr);
}

ZKString* ZKLocale::findTranslation(ZKString* key, ZKString* table) {
    if (!_translations)
        return nullptr;
    // "OFF" with the table "DecibelFormatter" is sought as "OFF // DecibelFormatter" first.
    ZKString* translationKey = table ? ZKString::createWithFormat("%s // %s", key, table) : key;
    // An exact entry settles the search: if it is no string, the answer is null without a look at
    // other tables.
    if (ZKObject* translation = _translations->getObjectForKey(translationKey))
        return ZKCast<ZKString>(translation);
    ZKString* text = getTextWithoutTable(translationKey);
    // A plain key without a table has had its exact lookup already and is not sought among the
    // keys of tables.
    return text == translationKey ? nullptr : _translationsOfAnyTable->getObjectForKey<ZKString>(text);
}

ZKString* ZKLocalizedString(const char* key, const char* table) {
    // There is no current locale until a suitable one has been made, so texts asked for earlier
    // stay untranslated.
    ZKLocale* locale = ZKLocale::getCurrentLocale();
    return locale ? locale->getLocalizedCString(key, table) : ZKString::createStaticWithConstCString(key);
}
