#include "ZKUserInterface/Preferences/ZKPopUpPrefCtrl.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"

#include <cmath>

ZK_DESCRIBE(ZKPopUpPrefCtrl);

namespace {

ZKString* actionName() { return "ZKPopUpPrefCtrlAction"_zk; }

// Stored numbers come back with six decimals.
bool isSameChoice(ZKObject* choice, ZKObject* stored) {
    constexpr double tolerance = 1e-5;
    const auto* number = ZKCast<ZKNumber>(choice);
    const auto* storedNumber = ZKCast<ZKNumber>(stored);
    if (number && storedNumber)
        return std::abs(number->getDoubleValue() - storedNumber->getDoubleValue()) < tolerance;
    return choice->isEqual(stored);
}

} // namespace

// -- The values

void ZKPopUpPrefCtrl::setValues(ZKList* values) {
    _values = values;
    if (_popUpButton)
        showItems();
}

// The last one, when some are equal.
int32_t ZKPopUpPrefCtrl::getIndexOfStoredValue() const {
    const ZKRef<ZKObject> value = getValue();
    int32_t index = value && _values ? _values->getCount() - 1 : -1;
    while (index >= 0 && !isSameChoice(_values->getObjectAtIndex(index), value))
        --index;
    return index;
}

ZKString* ZKPopUpPrefCtrl::getItemTitleAtIndex(int32_t index) const {
    ZKObject* value = _values->getObjectAtIndex(index);
    if (_formatter)
        return _formatter->getStringForFloatValue(ZKFloatFromObject(value));
    if (_itemTitles)
        return index < _itemTitles->getCount() ? _itemTitles->getObjectAtIndex<ZKString>(index) : nullptr;
    return ZKCast<ZKString>(value);
}

void ZKPopUpPrefCtrl::showItems() {
    _popUpButton->removeAllItems();
    for (int32_t index = 0; _values && index < _values->getCount(); ++index)
        _popUpButton->addItemWithTitle(getItemTitleAtIndex(index));
    _popUpButton->selectItemAtIndex(getIndexOfStoredValue());
}

// -- The controls

void ZKPopUpPrefCtrl::createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) {
    constexpr float gap = 6;
    Inherited::createControls(panel, x, y, width, height);
    const float labelWidth = panel->getLabelWidth();
    const ZKRef<ZKLabel> label = ZKNew<ZKLabel>();
    label->setTitle(getTitle());
    addControl(label, {x, y, labelWidth, height});
    _popUpButton = ZKNew<ZKPopUpButton>();
    addControl(_popUpButton, {x + labelWidth + gap, y, width - labelWidth - gap, height}, ZKViewWidthSizable,
               actionName());
    // What the user sees is what holds; nobody is told, since he has chosen nothing.
    if (_values && _values->getCount() > 0 && getIndexOfStoredValue() == -1 && !(getValue() && keepsUnknownValue()))
        ZKPreferences::getDefaultPreferences()->setObjectForKey(_values->getFirstObject(), getKey());
    showItems();
    updateControls();
}

void ZKPopUpPrefCtrl::removeControls() {
    _popUpButton = nullptr;
    Inherited::removeControls();
}

void ZKPopUpPrefCtrl::performAction(ZKAction* action) {
    if (!action->getName() || !action->getName()->isEqual(actionName()))
        return Inherited::performAction(action);
    ZKAssert(_values);
    const int32_t index = _popUpButton ? _popUpButton->getIntValue() : -1;
    if (index >= 0 && index < _values->getCount())
        setValue(_values->getObjectAtIndex(index));
}
