#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

class ZKFormatter;
class ZKPopUpPrefCtrl;
class ZKPreferenceController;
class ZKPreferencesPanel;

/// Fills a page of the preferences panel, row by row:
///
///     SXPreferencePage page(panel, "Other");
///     page.addSwitch("Show Tool Tips", "SXEnableToolTips"_zk, ZKNumber::createWithBool(true));
///
/// A setting that the user has not made yet gets its default, if it has one. Titles are translated.
class SXPreferencePage {
public:
    SXPreferencePage(ZKPreferencesPanel* panel, const char* title);

    void addSwitch(const char* title, ZKString* key, ZKObject* defaultValue);
    /// One of several values, which the formatter or the titles name. Strings name themselves.
    ZKPopUpPrefCtrl* addChoice(const char* title, ZKString* key, ZKObject* defaultValue, ZKList* values,
                               ZKFormatter* formatter = nullptr, ZKList* valueTitles = nullptr);
    void addColor(const char* title, ZKString* key);
    void addFolder(const char* title, ZKString* key);
    void addRow(ZKPreferenceController* controller, const char* title, ZKString* key, ZKObject* defaultValue = nullptr);
    void add(ZKPreferenceController* controller);
    /// The user can make the window higher while it shows the page.
    void setResizable();

private:
    ZKPreferencesPanel* _panel;
    ZKRef<ZKString> _title;
};

/// Writes the value where there is none. What is no number is none where a number belongs.
void SXSetDefaultPreference(ZKObject* value, ZKString* key);
