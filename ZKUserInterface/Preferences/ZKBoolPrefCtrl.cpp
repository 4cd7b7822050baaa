#include "ZKUserInterface/Preferences/ZKBoolPrefCtrl.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKButton.h"

ZK_DESCRIBE(ZKBoolPrefCtrl);

namespace {

ZKString* actionName() { return "ZKBoolPrefCtrlAction"_zk; }

} // namespace

void ZKBoolPrefCtrl::createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) {
    Inherited::createControls(panel, x, y, width, height);
    _button = ZKNew<ZKSwitchButton>();
    _button->setTitle(getTitle());
    addControl(_button, {x, y, width, 16}, ZKViewWidthSizable, actionName());
    updateControls();
}

void ZKBoolPrefCtrl::removeControls() {
    _button = nullptr;
    Inherited::removeControls();
}

void ZKBoolPrefCtrl::updateControls() {
    if (_button)
        _button->setIntValue(ZKPreferences::getDefaultPreferences()->getBoolForKey(getKey()));
}

void ZKBoolPrefCtrl::performAction(ZKAction* action) {
    if (!action->getName() || !action->getName()->isEqual(actionName()))
        return Inherited::performAction(action);
    ZKAssertNamed(_button, "_button != 0");
    setValue(ZKNumber::createWithBool(_button->getIntValue() != 0));
}
