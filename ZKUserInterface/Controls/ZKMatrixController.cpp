/*
 * Ties separate controls into one exclusive choice and reports it as a single action. Each added
 * control is pointed at this controller, so its action arrives in performAction, which switches
 * the controls and then forwards the action to the responder. The choice is stored nowhere but in
 * the controls' own int values, from which getSelectedIndex derives it.
 */
#include "ZKUserInterface/Controls/ZKMatrixController.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKControl.h"

ZK_DESCRIBE(ZKMatrixController)
    .field<&ZKMatrixController::_actionName>("_actionName")
    .toMany<&ZKMatrixController::_controls>("_controls", "ZKControl")
    .toOne<&ZKMatrixController::_responder>("_responder", "ZKResponder");

namespace {

/// What the controls send.
ZKString* getControlActionName() { return "ZKControlDidAct"_zk; }

} // namespace

// -- Controls

void ZKMatrixController::addControl(ZKControl* control) { insertControlAtIndex(control, _controls.getCount()); }

void ZKMatrixController::insertControlAtIndex(ZKControl* control, int32_t index) {
    // Replaces whatever action name and responder the control had, so that performAction can
    // recognise what it sends. Inserting before the selected control shifts the index: with a new
    // control that is off at 0, a selection at 1 is reported as 2.
    control->setActionName(getControlActionName());
    control->setResponder(this);
    control->setIsEnabled(true);
    _controls.insert(control, index);
}

void ZKMatrixController::installControlsInView(ZKView* view) {
    for (ZKControl* control : _controls)
        if (control->getSuperview() != view)
            control->moveToSuperview(view);
}

void ZKMatrixController::removeControlsFromSuperview() {
    for (ZKControl* control : _controls)
        control->detachFromSuperview();
}

// -- Selection

void ZKMatrixController::selectControl(ZKControl* selected) {
    // Writes 1 to the match and 0 to the rest; a control that is not in the list turns all of them
    // off.
    for (ZKControl* control : _controls)
        control->setIntValue(control == selected);
}

ZKControl* ZKMatrixController::getSelectedControl() const {
    for (ZKControl* control : _controls)
        if (control->getIntValue() != 0)
            return control;
    return nullptr;
}

void ZKMatrixController::setSelectedIndex(int32_t selectedRow) {
    ZKAssert(selectedRow >= -1);
    ZKAssertNamed(selectedRow < _controls.getCount(), "selectedRow<_controls->getCount()");
    if (selectedRow == -1)
        setValueOfControls(-1);
    else
        selectControl(_controls[selectedRow]);
}

int32_t ZKMatrixController::getSelectedIndex() const {
    ZKControl* selected = getSelectedControl();
    return selected ? _controls.indexOf(selected) : -1;
}

void ZKMatrixController::setValueOfControls(int32_t value) {
    for (ZKControl* control : _controls)
        control->setIntValue(value);
}

// A value that is not a ZKNumber is logged and leaves the selection alone.
void ZKMatrixController::setObjectValue(ZKObject* object) {
    if (!object)
        setValueOfControls(-1);
    else if (object->isMemberOfClassWithName("ZKNumber"_zk))
        setSelectedIndex(static_cast<ZKNumber*>(object)->getIntValue());
    else
        ZKLog("ZKMatrixController::setObjectValue(): Not a number !");
}

// -- Actions

void ZKMatrixController::setResponder(ZKResponder* responder) {
    std::exchange(_responder, responder).autorelease(); // it may be at work
}

void ZKMatrixController::performAction(ZKAction* action) {
    if (!action->getName() || !action->getName()->isEqual(getControlActionName()))
        return;
    // Selecting comes first, so the responder reads the new index. It happens even when there is
    // no action name or responder.
    selectControl(action->getControl());
    if (!_actionName || !_responder)
        return;
    action->setMatrixController(this);
    // The extra reference keeps the responder alive if its handling of the action leads to another
    // one being set here.
    ZKRef<ZKResponder>(_responder)->performAction(action);
}

void ZKMatrixController::breakResponderChain() {
    // Cuts the controls' references back to this controller, which ends the retain cycle.
    for (ZKControl* control : _controls)
        control->setResponder(nullptr);
    setResponder(nullptr);
    Inherited::breakResponderChain();
}
