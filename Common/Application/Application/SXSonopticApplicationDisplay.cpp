// What editors show.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"

// Switches what editors display and opens the preferences panel at a group. Both setters hand
// their flag, menu item and setting to setDisplayOption, which gives all three the same value.
// After that it has the views from getAllEditorViews refresh, so a setter needs no drawing code of
// its own.
void SXSonopticApplication::setAlwaysShowsPitchCurve(bool shows) {
    setDisplayOption(_alwaysShowsPitchCurve, shows, _menuItems.alwaysShowPitchCurve, SXSettings::alwaysShowsPitchCurve);
}

void SXSonopticApplication::setAlwaysShowsSeparations(bool shows) {
    setDisplayOption(_alwaysShowsSeparations, shows, _menuItems.alwaysShowSeparations,
                     SXSettings::alwaysShowsSeparations);
}

// Views read the preference.
void SXSonopticApplication::setDisplayOption(bool& option, bool value, ZKMenuItem* item,
                                             const ZKSetting<bool>& setting) {
    option = value;
    if (item)
        item->setChecked(value);
    // Stored before the loop below, since a view that refreshes earlier would still find the
    // former value in the setting.
    setting.set(value);
    for (SXZoroView* view : ZKEach<SXZoroView>(getAllEditorViews()))
        view->refreshToolState();
}

void SXSonopticApplication::showPreferences(const char* group) {
    ZKPreferencesPanel::getSharedPreferencesPanel()->showPanel();
    ZKPreferencesPanel::getSharedPreferencesPanel()->selectGroupWithTitle(ZKLocalizedString(group, "Application"));
}
