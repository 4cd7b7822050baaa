#include "ZKUserInterface/Preferences/ZKColorPrefCtrl.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKColorWell.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"

ZK_DESCRIBE(ZKColorPrefCtrl);

namespace {

ZKString* actionName() { return "ZKColorPrefCtrlAction"_zk; }

} // namespace

void ZKColorPrefCtrl::createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) {
    Inherited::createControls(panel, x, y, width, height);
    const float labelWidth = panel->getLabelWidth();
    const ZKRef<ZKLabel> label = ZKNew<ZKLabel>();
    label->setTitle(getTitle());
    addControl(label, {x, y, labelWidth, height});
    _colorWell = ZKNew<ZKColorWell>();
    addControl(_colorWell, {x + labelWidth + 6, y, 30, height}, 0, actionName());
    updateControls();
}

void ZKColorPrefCtrl::removeControls() {
    _colorWell = nullptr;
    Inherited::removeControls();
}

void ZKColorPrefCtrl::updateControls() {
    ZKAssert(_colorWell);
    _colorWell->setColor(ZKCast<ZKColor>(getValue()));
}

void ZKColorPrefCtrl::performAction(ZKAction* action) {
    if (!action->getName() || !action->getName()->isEqual(actionName()))
        return Inherited::performAction(action);
    // The page may have changed while the colour panel waited for its answer, which holds all the same.
    if (ZKControl* colorWell = action->getControl())
        setValue(colorWell->getObjectValue());
}
