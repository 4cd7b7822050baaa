/*
 * Carries one value between a display group and a control, in both directions. On the way to the
 * control, subjectChanged reads the value, the limits and the enabled and editable states, and
 * puts them into the control. On the way back, the control sends its action here, and the value is
 * validated, written and compared with what the model then holds. Both ways share the pending edit
 * flag: typing sets it, and while the control is being edited a set flag keeps model changes from
 * replacing the text.
 */
#include "ZKUserInterface/Bindings/ZKControlAssoc.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

ZK_DESCRIBE(ZKControlAssoc);

namespace {

// Set on the control when connecting and compared in performAction, so an action with another name
// goes to the inherited handling.
ZKString* actionName() { return "ZKControlAssocAction"_zk; }

/// Stands in the control when the selected objects have different values.
ZKString* placeholder() { return ZKLocalizedString("<multiple selection>", "UserInterface"); }

} // namespace

void ZKControlAssoc::initObject() {
    Inherited::initObject();
    setMultipleSelectionSupported(true);
}

ZKControl* ZKControlAssoc::getControl() const { return ZKCast<ZKControl>(getObject()); }

ZKString* ZKControlAssoc::getDisplayName() { return "Control"_zk; }

bool ZKControlAssoc::canBindObject(ZKObject* object) {
    return ZKCast<ZKControl>(object) && !object->isKindOfClassWithName("ZKQualifierEditor"_zk);
}

// getAspectKinds has six entries as well, one for each aspect here, so a new aspect needs a new
// kind too.
ZKList* ZKControlAssoc::getAspects() {
    return ZKList::createWithObjects("value"_zk, "enabled"_zk, "editable"_zk, "action"_zk, "minValue"_zk,
                                     "maxValue"_zk);
}

ZKList* ZKControlAssoc::getAspectKinds() {
    return ZKList::createWithObjects("A"_zk, "A"_zk, "A"_zk, "A"_zk, "A"_zk, "A"_zk);
}

// -- Connecting

// A control that only shows whether it is enabled keeps its own action.
bool ZKControlAssoc::takesActions() const { return isAspectBound("value"_zk) || isAspectBound("action"_zk); }

void ZKControlAssoc::establishConnection() {
    ZKControl* control = getControl();
    if (control && takesActions()) {
        // breakConnection undoes these settings under the same takesActions test. If the bindings
        // changed in between so that the test failed, the control would go on pointing here.
        control->setResponder(this);
        control->setActionName(actionName());
        if (auto* field = ZKCast<ZKTextField>(control))
            field->setTextViewDelegate(this);
    }
    Inherited::establishConnection();
}

void ZKControlAssoc::breakConnection() {
    const ZKRef<ZKControlAssoc> self = this; // the control may hold the last reference
    Inherited::breakConnection();
    ZKControl* control = getControl();
    if (!control || !takesActions())
        return;
    control->setResponder(nullptr);
    control->setActionName(nullptr);
    if (auto* field = ZKCast<ZKTextField>(control))
        field->setTextViewDelegate(nullptr);
}

// A complex binding counts as affected by any key path, since its own paths are not compared here.
// That may cost a needless refresh but misses no change.
bool ZKControlAssoc::isAffectedByKeyPath(ZKString* keyPath) {
    return isEstablished() && (hasBindingForKeyPath(keyPath) || hasComplexBinding());
}

// -- From the model to the control

void ZKControlAssoc::showLimits(ZKControl* control) {
    // A slider takes the limits itself, a text field by way of its number formatter, and other
    // controls not at all. A limit that is missing or no number leaves the earlier one in force.
    auto* slider = ZKCast<ZKSlider>(control);
    auto* field = ZKCast<ZKTextField>(control);
    auto* formatter = field ? ZKCast<ZKNumberFormatter>(field->getFormatter()) : nullptr;
    if (auto* minimum = ZKCast<ZKNumber>(getValueForAspect("minValue"_zk))) {
        if (slider)
            slider->setMinFloatValue(minimum->getFloatValue());
        else if (formatter)
            formatter->setMinValue(minimum->getFloatValue());
    }
    if (auto* maximum = ZKCast<ZKNumber>(getValueForAspect("maxValue"_zk))) {
        if (slider)
            slider->setMaxFloatValue(maximum->getFloatValue());
        else if (formatter)
            formatter->setMaxValue(maximum->getFloatValue());
    }
}

void ZKControlAssoc::showValue(ZKControl* control, ZKObject* value) {
    auto* field = ZKCast<ZKTextField>(control);
    // Null is not skipped: it goes on to empty the control. An equal value returns early and
    // leaves the pending edit flag as it was.
    if (value && ZKDisplayGroup::areEqualValues(value, control->getObjectValue()))
        return;
    control->setObjectValue(value);
    if (field)
        setHasPendingEdit(false);
}

void ZKControlAssoc::subjectChanged() {
    const ZKRef<ZKControl> control = getControl();
    if (!control)
        return;
    bool isEnabled = isAspectTrue("enabled"_zk);
    bool isEditable = isAspectTrue("editable"_zk);
    showLimits(control);
    if (ZKDisplayGroup* group = getDisplayGroupForAspect("value"_zk)) {
        const ZKRef<ZKObject> value = getValueForAspect("value"_zk);
        // Both conditions count: a field that has the cursor but was not typed in still follows
        // the model.
        if (control->isEditing() && hasPendingEdit()) {
            // The user's typing stays.
        } else if (worksOnSeveralObjects(group)) {
            control->setObjectValue(value ? value.get() : placeholder());
        } else if (group->getSelectedObject()) {
            showValue(control, value);
        } else {
            // With nothing selected there is nothing to write to, so the control is emptied and
            // disabled whatever "enabled" says.
            control->setObjectValue(nullptr);
            isEnabled = false;
        }
        isEditable = isEditable && isAspectEditable("value"_zk);
    }
    // The action can only take the enabled state away: a control disabled above stays so even if
    // its action could be performed.
    if (isEnabled && isAspectBound("action"_zk))
        isEnabled = canPerformActionAspect("action"_zk);
    control->setIsEnabled(isEnabled);
    if (auto* field = ZKCast<ZKTextField>(control.get()))
        field->setEditable(isEditable);
    control->setNeedsDisplay();
}

// -- From the control to the model

void ZKControlAssoc::performAction(ZKAction* action) {
    const ZKRef<ZKControl> control = getControl();
    if (!control || !action->getName() || !action->getName()->isEqual(actionName()))
        return Inherited::performAction(action);
    // The value is written first, so that what is bound to "action" finds the model with the
    // user's latest input.
    writeValue(control);
    performActionAspect();
}

// Such a text may say less than the model has: it is not written back.
bool ZKControlAssoc::isOnlyLookedAt(ZKTextField* field, ZKDisplayGroup* group) {
    const ZKRef<ZKObject> value = getValueForAspect("value"_zk);
    // Several objects without a common value show the placeholder. Only that text counts as
    // untouched; anything else in the field is taken as input and written.
    if (!value && worksOnSeveralObjects(group))
        return field->showsObjectValue(placeholder());
    // With 0.1234 in the model and 0.12 in the field, merely leaving the field must not write 0.12
    // back.
    return !hasPendingEdit() && field->showsObjectValue(value);
}

// The model may refuse the value, or make another one of it: the control shows what is there then.
void ZKControlAssoc::writeValue(ZKControl* control) {
    ZKDisplayGroup* group = getDisplayGroupForAspect("value"_zk);
    auto* field = ZKCast<ZKTextField>(control);
    if (!group || (field && isOnlyLookedAt(field, group)))
        return;
    const ZKRef<ZKObject> value = control->getObjectValue();
    // Cleared before subjectChanged can run, which would otherwise keep the typed text of a field
    // still being edited instead of showing the model's value.
    setHasPendingEdit(false);
    if (validateValueForAspect(value, "value"_zk, nullptr))
        setValueForAspect(value, "value"_zk);
    // If 120 is entered and the model makes 100 of it, the two differ and the control is refreshed
    // to 100. If 120 is refused while the model has 50, it goes back to 50.
    if (!ZKDisplayGroup::areEqualValues(getValueForAspect("value"_zk), control->getObjectValue()))
        subjectChanged();
}

// -- Editing

bool ZKControlAssoc::isEditable() {
    ZKControl* control = getControl();
    auto* field = ZKCast<ZKTextField>(control);
    return control && control->getIsEnabled() && (!field || field->isEditable());
}

void ZKControlAssoc::beginEditing() {
    if (auto* field = ZKCast<ZKTextField>(getControl()); field && isEditable())
        field->beginEditing();
}

bool ZKControlAssoc::textShouldEndEditing(ZKTextView* view, ZKDictionary** errorInfo) {
    ZKControl* control = getControl();
    // Checks the text as it stands in the control and hands errorInfo through to the caller.
    // Without a control there is nothing to hold back, so editing may end.
    return !control || validateValueForAspect(control->getTitle(), "value"_zk, errorInfo);
}

// What was typed before has been written, or given up.
void ZKControlAssoc::textDidBeginEditing(ZKTextView*) {
    // The flag has to go first, or subjectChanged could keep the old text instead of fetching the
    // current value.
    setHasPendingEdit(false);
    subjectChanged();
}

// The model may have changed since the typing began.
void ZKControlAssoc::textDidCancelEditing() {
    setHasPendingEdit(false);
    subjectChanged();
}

void ZKControlAssoc::textDidChange(ZKTextView* view) {
    // Set before the early return, because the typing needs protection in fields that do not
    // validate while typing, too.
    setHasPendingEdit(true);
    auto* field = ZKCast<ZKTextField>(getControl());
    if (!field || !field->isValidatingWhileTyping())
        return;
    ZKDictionary* errorInfo = nullptr;
    const bool isValid = validateValueForAspect(field->getTitle(), "value"_zk, &errorInfo);
    // Invalid text is only marked, neither replaced nor written, so the user can go on typing; the
    // mark goes as soon as the text is valid.
    field->setMarked(!isValid, isValid ? nullptr : errorInfo);
}
