#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/System/ZKSetting.h"

class ZKFormatter;
class ZKPopUpPrefCtrl;
class ZKPreferenceController;
class ZKPreferencesPanel;

/// Fills a page of the preferences panel, row by row:
///
///     SXPreferencePage page(panel, "Other");
///     page.addSwitch("Show Tool Tips", SXSettings::showsToolTips);
///
/// A setting that the user has not made yet gets its first value, if it has one. Titles are translated.
class SXPreferencePage {
public:
    SXPreferencePage(ZKPreferencesPanel* panel, const char* title);

    void addSwitch(const char* title, const ZKSetting<bool>& setting);
    /// One of several values, which the formatter or the titles name. Strings name themselves.
    ZKPopUpPrefCtrl* addChoice(const char* title, ZKString* key, ZKObject* defaultValue, ZKList* values,
                               ZKFormatter* formatter = nullptr, ZKList* valueTitles = nullptr);
    template <class Value>
    ZKPopUpPrefCtrl* addChoice(const char* title, const ZKSetting<Value>& setting, ZKList* values,
                               ZKFormatter* formatter = nullptr, ZKList* valueTitles = nullptr) {
        setting.storeFirstValue();
        return addChoice(title, setting.getKey(), nullptr, values, formatter, valueTitles);
    }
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
