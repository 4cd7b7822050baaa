/*
 * Takes the actions of an inspector's controls and either sends them as values or passes them on
 * to the owner view, which also answers for the selection, the tool and the melody. Controls are
 * added to the inspector's view with the inspector as their responder. Their actions reach
 * performAction, where a subclass's sendValue tells them apart with isNamed and hands their values
 * to send. Without an owner the getters fall back to null or to the select tool, but send needs
 * one.
 */
#include "Common/Application/Inspectors/SXNoteInspector.h"

#include "Common/Application/Inspectors/SXNoteInspectorControls.h"
#include "Common/Application/Inspectors/SXNotePitchFields.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

ZK_DESCRIBE(SXNoteInspector);

// -- Sending

void SXNoteInspector::performAction(ZKAction* action) {
    // The reference keeps the owner alive until the action is done. Without an owner the action
    // ends here, so sendValue can count on having one when it calls send.
    const ZKRef<ZKResponder> owner = getOwnerView();
    if (owner && !sendValue(action))
        owner->performAction(action);
}

void SXNoteInspector::send(ZKAction* action, float value, ZKObject* object) {
    getOwnerView()->performActionWithValue(action, value, object);
}

bool SXNoteInspector::isNamed(ZKAction* action, const char* name) {
    // An action without a name matches nothing. Names are compared by their text, not by their
    // address.
    return action->getName() && action->getName()->isEqual(ZKString::createStaticWithConstCString(name));
}

// -- The editor

SXEditorView* SXNoteInspector::getEditor() { return ZKCast<SXEditorView>(getOwnerView()); }

ZKList* SXNoteInspector::getSelectedNotes() { return getOwnerView() ? getOwnerView()->getSelectedNotes() : nullptr; }

bool SXNoteInspector::hasSelectedNotes() {
    ZKList* notes = getSelectedNotes();
    // A missing list and an empty one both count as no selection.
    return notes && notes->getCount() > 0;
}

SXMelodyNote* SXNoteInspector::getOnlySelectedNote() {
    ZKList* notes = getSelectedNotes();
    // None and several both give null, so a caller that must tell them apart asks hasSelectedNotes
    // as well.
    return notes && notes->getCount() == 1 ? notes->getObjectAtIndex<SXMelodyNote>(0) : nullptr;
}

SXNoteTool SXNoteInspector::getTool() { return getOwnerView() ? getOwnerView()->getTool() : SXSelectTool; }

SXMelody* SXNoteInspector::getMelody() { return getOwnerView() ? getOwnerView()->getCurrentMelody() : nullptr; }

SXArrangement* SXNoteInspector::getArrangement() { return getOwnerView() ? getOwnerView()->getArrangement() : nullptr; }

// -- Controls

ZKRef<ZKTextField> SXNoteInspector::addField(ZKRect frame, ZKString* toolTip, const char* actionName,
                                             ZKFormatter* formatter) {
    constexpr int32_t isCentred = 2;
    ZKRef<ZKTextField> field = addControl<ZKTextField>(frame, toolTip, actionName);
    field->setTextAlignment(isCentred);
    field->setIsContinuous(true);
    field->setDragAndEditEnabled(true);
    field->setFormatter(formatter);
    return field;
}

ZKRef<ZKButton> SXNoteInspector::addSwitch(ZKRect frame, ZKString* title, ZKString* toolTip, const char* actionName) {
    ZKRef<ZKSwitchButton> button = addControl<ZKSwitchButton>(frame, toolTip, actionName);
    button->setTitle(title);
    return button;
}

ZKRef<ZKLabel> SXNoteInspector::addLabel(ZKRect frame, ZKString* title, int32_t textAlignment) {
    // Made without addControl, since a label here gets no tool tip, action or responder.
    ZKRef<ZKLabel> label = ZKNew<ZKLabel>();
    label->setFrame(frame);
    label->setTitle(title);
    label->setTextAlignment(textAlignment);
    getView()->addSubview(label);
    return label;
}

SXNotePitchFields SXNoteInspector::addPitchTexts(const char* table) {
    const ZKRef<ZKTextField> noteField =
        addField({0, 7, 50, 18}, ZKLocalizedString("Selected Note", table), "SXTakeNoteNameAction", nullptr);
    noteField->setDragAndEditEnabled(false);
    SXNotePitchFields fields;
    fields.setFields(noteField,
                     addField({56, 7, 50, 18}, ZKLocalizedString("Selected Note Pitch (Hz)", table), "", nullptr));
    // This has to follow setFields, because it works on the fields stored there.
    fields.setReadOnly();
    return fields;
}

void SXNoteInspector::showTransition(ZKButton* button) {
    // The melody of the first selected note stands for all of them. The selection is tested first,
    // as the list may be null. Without a melody the switch is disabled and shows 0.
    SXMelody* melody = hasSelectedNotes() ? getSelectedNotes()->getFirstObject<SXMelodyNote>()->getMelody() : nullptr;
    button->setIsEnabled(melody);
    button->setIntValue(melody ? melody->getWantsPitchTransitionState() : 0);
}

void SXNoteInspector::resizeView(float width, float height) { getView()->setFrame({0, 0, width, height}); }
