/*
 * Shows and edits one value of the selected notes in a single field. What the value is comes from
 * a row of SXNoteValue, found by inspector kind and tool: it supplies formatter, tool tip, action
 * name and the functions that read the value. updateFromSelection looks the row up again, as the
 * tool may have changed, and sendValue compares with the action name of the row in use.
 */
#include "Common/Application/Inspectors/SXInspectorEditValue.h"

#include "Common/Application/Inspectors/SXNoteInspectorControls.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/SXNoteValue.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

ZK_DESCRIBE(SXInspectorEditValue);
ZK_DESCRIBE(SXInspectorEditPitchAlign);
ZK_DESCRIBE(SXInspectorEditFormant);
ZK_DESCRIBE(SXInspectorEditAmp);
ZK_DESCRIBE(SXInspectorEditTimeHandle);
ZK_DESCRIBE(SXInspectorEditSeparation);

void SXInspectorEditValue::loadView() {
    Inherited::loadView();
    if (!getOwnerView())
        return;
    _field = addField({0, 0, 90, 18}, nullptr, "", nullptr);
    describe(SXNoteValue::findForInspector(getInspectorKind(), getTool()));
}

// The value must not be null. The formatter is kept as well as given to the field, because
// prepareFormatter changes it at later updates.
void SXInspectorEditValue::describe(const SXNoteValue* value) {
    _value = value;
    _formatter = value->newFormatter();
    _field->setFormatter(_formatter);
    _field->setToolTip(ZKLocalizedString(value->toolTip, "EditorWindow"));
    _field->setActionName(ZKString::createStaticWithConstCString(value->actionName));
}

void SXInspectorEditValue::updateFromSelection(bool forced) {
    if (!_field || (forced && !getArrangement()))
        return;
    if (const SXNoteValue* value = SXNoteValue::findForInspector(getInspectorKind(), getTool()); value != _value)
        describe(value);
    // The row found may belong to another tool than the present one; its value is then shown but
    // can't be edited.
    _field->setIsEnabled(hasSelectedNotes() && getTool() == _value->tool);
    // Comes after describe, which may have replaced the formatter.
    prepareFormatter(_formatter);
    if (SXMelodyNote* note = getOnlySelectedNote())
        return _field->setFloatValue(_value->read(note));
    const std::optional<float> cents =
        hasSelectedNotes() && getEditor() ? getEditor()->getDraggedCents() : std::nullopt;
    // Without a drag, or for a row that can't convert cents, this is the neutral amount, which
    // prepareFormatter has set to read "---".
    _field->setFloatValue(cents && _value->drag ? _value->drag(*cents) : _value->getNeutralAmount());
}

void SXInspectorEditValue::prepareFormatter(ZKNumberFormatter* formatter) {
    // Otherwise a single note that happens to have the neutral amount would still show "---".
    formatter->removeAllDefaultStringValues();
    if (!getOnlySelectedNote())
        formatter->setDefaultStringValue("---"_zk, ZKNumber::createWithFloat(_value->getNeutralAmount()));
}

bool SXInspectorEditValue::sendValue(ZKAction* action) {
    if (!_value || !isNamed(action, _value->actionName))
        return false;
    send(action, _field->getFloatValue());
    return true;
}

void SXInspectorEditPitchAlign::prepareFormatter(ZKNumberFormatter* formatter) {
    Inherited::prepareFormatter(formatter);
    formatter->setPositivePrefix(getOnlySelectedNote() || !hasSelectedNotes() ? nullptr : "+"_zk);
}
