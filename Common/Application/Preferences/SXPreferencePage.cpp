/*
 * Builds the rows of one group in the preferences panel. The kinds of row differ only in the
 * controller they create; addRow then stores a default where needed, sets title and key, and hands
 * the controller to the panel under the group's title.
 */
#include "Common/Application/Preferences/SXPreferencePage.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Preferences/ZKBoolPrefCtrl.h"
#include "ZKUserInterface/Preferences/ZKColorPrefCtrl.h"
#include "ZKUserInterface/Preferences/ZKFilePathPrefCtrl.h"
#include "ZKUserInterface/Preferences/ZKPopUpPrefCtrl.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"

namespace {

/// What is no number is none where a number belongs.
void setDefault(ZKObject* value, ZKString* key) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    // A default that is no number is stored only where the key has no value, so a choice made
    // earlier survives.
    if (preferences && !(ZKCast<ZKNumber>(value) ? ZKFindNumberSetting(key) : preferences->getObjectForKey(key)))
        preferences->setObjectForKey(value, key);
}

} // namespace

SXPreferencePage::SXPreferencePage(ZKPreferencesPanel* panel, const char* title)
    : _panel(panel), _title(ZKLocalizedString(title, "Preferences")) {}

void SXPreferencePage::add(ZKPreferenceController* controller) { _panel->addControllerToGroup(_title, controller); }

void SXPreferencePage::setResizable() { _panel->setGroupResizable(_title, true); }

void SXPreferencePage::addRow(ZKPreferenceController* controller, const char* title, ZKString* key,
                              ZKObject* defaultValue) {
    // Stored before the controller gets its key, so that the value is there when the controller
    // looks for it.
    if (defaultValue)
        setDefault(defaultValue, key);
    controller->setTitle(ZKLocalizedString(title, "Preferences"));
    controller->setKey(key);
    add(controller);
}

void SXPreferencePage::addSwitch(const char* title, const ZKSetting<bool>& setting) {
    // The setting stores its own first value, hence no default is passed to addRow.
    setting.storeFirstValue();
    addRow(ZKNew<ZKBoolPrefCtrl>(), title, setting.getKey());
}

ZKPopUpPrefCtrl* SXPreferencePage::addChoice(const char* title, ZKString* key, ZKObject* defaultValue, ZKList* values,
                                             ZKFormatter* formatter, ZKList* valueTitles) {
    // This reference keeps the controller alive until the panel has it. The caller gets a plain
    // pointer and owns nothing.
    const ZKRef<ZKPopUpPrefCtrl> controller = ZKNew<ZKPopUpPrefCtrl>();
    controller->setValues(values);
    controller->setFormatter(formatter);
    controller->setItemTitles(valueTitles);
    addRow(controller, title, key, defaultValue);
    return controller;
}

void SXPreferencePage::addColor(const char* title, ZKString* key) {
    addRow(ZKNew<ZKColorPrefCtrl>(), title, key, nullptr);
}

void SXPreferencePage::addFolder(const char* title, ZKString* key) {
    const ZKRef<ZKFilePathPrefCtrl> controller = ZKNew<ZKFilePathPrefCtrl>();
    controller->setResettable(false);
    addRow(controller, title, key, nullptr);
}
