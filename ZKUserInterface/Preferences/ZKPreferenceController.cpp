/*
 * Links one row of a preferences page to one entry of the default preferences. The row keeps no
 * copy of the value: reading and writing go to the preferences under its key, so setKey comes
 * first. createControls stores the panel, addControl finds the window through it, and
 * removeControls undoes both.
 */
#include "ZKUserInterface/Preferences/ZKPreferenceController.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(ZKPreferenceController);

namespace {

ZKPreferences* getPreferences() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKAssertNamed(preferences, "ZKPreferences::getDefaultPreferences()");
    return preferences;
}

} // namespace

void ZKPreferenceController::setKey(ZKString* string) {
    ZKAssert(string);
    _key = string;
}

void ZKPreferenceController::setTitle(ZKString* title) {
    ZKAssert(title);
    _title = title;
}

ZKObject* ZKPreferenceController::getValue() const { return getPreferences()->getObjectForKey(_key); }

// Every change is told, also when another one follows at once.
void ZKPreferenceController::setValue(ZKObject* value) {
    ZKPreferences* preferences = getPreferences();
    preferences->setObjectForKey(value, _key);
    // Delivery waits until the program is idle, so an observer that reads the key finds what is
    // stored by then, which may be a later value.
    ZKNotificationCenter::getDefaultCenter()->postNotification(
        "ZKPreferencesPanelDidChangeNotification"_zk, preferences,
        ZKDictionary::createWithObjectsAndKeys(_key.get(), "key"_zk), ZKPostWhenIdle, 0);
}

void ZKPreferenceController::createControls(ZKPreferencesPanel* panel, float, float, float, float) {
    _preferencesController = panel;
    ZKAssertNamed(_preferencesController, "_preferencesController != 0");
    ZKAssertNamed(_preferencesController->getWindow(), "_preferencesController->getWindow() != 0");
}

void ZKPreferenceController::addControl(ZKControl* control, ZKRect frame, int32_t autoresizingMask,
                                        ZKString* actionName) {
    control->setFrame(frame);
    control->setAutoresizingMask(autoresizingMask);
    if (actionName) {
        control->setActionName(actionName);
        control->setResponder(this);
    }
    _preferencesController->getWindow()->addSubview(control);
    // Only what is listed here is taken away by removeControls; a view put into the window
    // directly is the subclass's to remove.
    _controls.add(control);
}

void ZKPreferenceController::removeControl(ZKControl* control) {
    control->removeFromSuperview();
    _controls.remove(control);
}

void ZKPreferenceController::removeControls() {
    for (ZKControl* control : _controls)
        control->removeFromSuperview();
    _controls.removeAll();
    // From here getPreferencesPanel returns null, so a subclass does whatever needs the panel
    // before the inherited call.
    _preferencesController = nullptr;
}
