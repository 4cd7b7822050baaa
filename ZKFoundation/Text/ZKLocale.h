#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// A language of the user interface: its name, its settings (formats of dates, titles of months, ...) and its
/// translations. What a locale does not know, the default locale ("English") answers for it.
class ZKLocale : public ZKObject {
    ZK_OBJECT(ZKLocale, ZKObject)
public:
    /// Adds the locale to the list of all. The one in the user's language becomes the current locale.
    ZKLocale* initWithNameAndDictionary(ZKString* name, ZKDictionary* dictionary);

    static ZKList* getAllLocales();
    static ZKList* getLocaleNames();
    static ZKLocale* getLocaleWithName(ZKString* name);
    static ZKLocale* getCurrentLocale();
    static void setCurrentLocale(ZKLocale* locale);
    static ZKLocale* getDefaultLocale();
    /// "German" for a user who reads German, "English" where the system has no texts in the user's language.
    static ZKString* getSystemLanguageName();

    ZKString* getName() const;
    /// A setting, such as "MonthTitles".
    ZKObject* getObjectForKey(ZKString* key);
    /// The translation of a text in a table, which may be null, or the text itself.
    ZKString* getLocalizedString(ZKString* key, ZKString* table);
    ZKString* getLocalizedCString(const char* key, const char* table);

private:
    void setTranslations(ZKDictionary* translations);
    ZKString* findTranslation(ZKString* key, ZKString* table);

    ZKRef<ZKString> _name;
    ZKRef<ZKDictionary> _dictionary;
    /// By text and table, as in "Cancel // Alerts".
    ZKRef<ZKDictionary> _translations;
    /// By text alone: for a table that lacks the text, another table's translation will do.
    ZKRef<ZKDictionary> _translationsOfAnyTable;
};

/// A text that the user sees, in the user's language. Both arguments are literals; the table may be null.
ZKString* ZKLocalizedString(const char* key, const char* table);
