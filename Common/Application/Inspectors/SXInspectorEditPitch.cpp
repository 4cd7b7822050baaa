/*
 * Holds three inspectors for selected notes: one edits key, cent offset and transition, one only
 * shows the detected pitch, and one has just the transition switch. Their loadView makes controls
 * only if there is an owner view, so the update methods test for null before they touch them.
 * updateFromSelection carries values from the selection to the controls. sendValue goes the other
 * way: it recognises a control by its action name and sends on what the control holds.
 */
#include "Common/Application/Inspectors/SXInspectorEditPitch.h"

#include "Common/Application/Inspectors/SXNoteInspectorControls.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/SXNoteTool.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

ZK_DESCRIBE(SXInspectorEditPitch);
ZK_DESCRIBE(SXInspectorEditSelect);
ZK_DESCRIBE(SXInspectorEditPitchTrans);

namespace {

// The same constants name the controls in loadView and are compared in sendValue, so the two can't
// drift apart.
constexpr const char* noteAction = "SXTakeNoteNameAction";
constexpr const char* centAction = "SXTakeCentOffsetAction";
constexpr const char* transitionAction = "SXTakeWantsTransitionAction";

ZKString* text(const char* text) { return ZKLocalizedString(text, "EditorWindow"); }

} // namespace

// -- Pitch

void SXInspectorEditPitch::loadView() {
    Inherited::loadView();
    if (!getOwnerView())
        return;
    const ZKRef<ZKTextField> noteField = addField({0, 0, 60, 18}, text("Selected Note"), noteAction, nullptr);
    // Kept as a member because showOneNote and showSeveralNotes switch its text for zero on and
    // off.
    _centFormatter = ZKNew<ZKNumberFormatter>();
    _centFormatter->setPrecision(0);
    _centFormatter->setPositivePrefix("+"_zk);
    _centFormatter->setUnit("ct");
    // 6000 cents are 60 semitones, or five octaves, in either direction.
    _centFormatter->setMinValue(-6000);
    _centFormatter->setMaxValue(6000);
    _centOffsetField = addField({66, 0, 60, 18}, text("Selected Note Offset (cent)"), centAction, _centFormatter);
    constexpr int32_t dragDivisor = 7;
    // The frequency field gets an empty action name, and sendValue has no branch for it.
    _pitchFields.setFields(noteField, addField({132, 0, 60, 18}, text("Selected Note Pitch (Hz)"), "", nullptr),
                           dragDivisor);
    _wantsTransitionButton =
        addSwitch({204, 0, 90, 20}, text("Transition"), text("Portamento Adaptation on/off"), transitionAction);
}

// Drops the controls that would not fit into the given width. As loadView places them, the switch
// ends at 204 + 90 = 294 and the frequency field at 132 + 60 = 192, so a width of 250 loses the
// switch only and one of 192 loses both. Nothing here puts them back if a wider rectangle comes
// later.
void SXInspectorEditPitch::installViewInView(ZKView* superview, ZKRect rect) {
    Inherited::installViewInView(superview, rect);
    if (_wantsTransitionButton && rect.width <= ZKGetEndX(_wantsTransitionButton->getFrame())) {
        _wantsTransitionButton->removeFromSuperview();
        _wantsTransitionButton = nullptr;
    }
    if (_pitchFields.getFrequencyField() && rect.width <= ZKGetEndX(_pitchFields.getFrequencyField()->getFrame()))
        _pitchFields.removeFrequencyField();
}

void SXInspectorEditPitch::updateFromSelection(bool forced) {
    if (!_centOffsetField || (forced && !getArrangement()))
        return;
    // The values are shown with other tools too, but can be changed only with the pitch tool and a
    // selection.
    const bool isEditing = getTool() == SXEditPitchTool && hasSelectedNotes();
    _pitchFields.setEnabled(isEditing);
    _centOffsetField->setIsEnabled(isEditing);
    if (_wantsTransitionButton)
        showTransition(_wantsTransitionButton);
    if (SXMelodyNote* note = getOnlySelectedNote())
        showOneNote(note);
    else
        showSeveralNotes();
}

// The offset is counted from the nearest key of the note's own tone scale: a pitch of 6030 whose
// nearest key lies at 6000 shows +30. The text for zero has to go first, or a note exactly on its
// key would show "---".
void SXInspectorEditPitch::showOneNote(SXMelodyNote* note) {
    ZTToneScale* toneScale = SXNotePitchFields::getToneScaleOfNote(note);
    _pitchFields.showNote(note, note->getPitch());
    _centFormatter->removeAllDefaultStringValues();
    _centOffsetField->setFloatValue(note->getPitch() -
                                    toneScale->getCentsForNote(toneScale->getNearestKeyNote(note->getPitch())));
}

// Zero is written as "---" here, so the field looks empty of a value until a drag in the editor
// has moved the notes by some cents.
void SXInspectorEditPitch::showSeveralNotes() {
    _pitchFields.showNote(nullptr, 0);
    _centFormatter->setDefaultStringValue("---"_zk, ZKNumber::createWithFloat(0));
    _centOffsetField->setFloatValue(hasSelectedNotes() && getEditor() ? getEditor()->getDraggedCents().value_or(0) : 0);
}

// Returns false for an action that is not one of these three, and also for the transition once its
// switch has been removed.
bool SXInspectorEditPitch::sendValue(ZKAction* action) {
    if (isNamed(action, noteAction))
        send(action, static_cast<float>(_pitchFields.getNoteField()->getIntValue()));
    else if (isNamed(action, centAction))
        send(action, _centOffsetField->getFloatValue());
    else if (isNamed(action, transitionAction) && _wantsTransitionButton)
        sendChoice(action, _wantsTransitionButton->getIntValue());
    else
        return false;
    return true;
}

// -- Selection

void SXInspectorEditSelect::loadView() {
    Inherited::loadView();
    resizeView(500, 34);
    if (getOwnerView())
        _pitchFields = addPitchTexts("EditorWindow");
}

void SXInspectorEditSelect::updateFromSelection(bool forced) {
    // Gets null unless a single note is selected.
    if (_pitchFields.getNoteField())
        _pitchFields.showDetectedPitch(getOnlySelectedNote());
}

// -- Transition

void SXInspectorEditPitchTrans::loadView() {
    Inherited::loadView();
    if (getOwnerView())
        _wantsTransitionButton =
            addSwitch({0, 0, 90, 20}, text("Transition"), text("Portamento Adaptation on/off"), transitionAction);
}

void SXInspectorEditPitchTrans::updateFromSelection(bool forced) {
    if (_wantsTransitionButton)
        showTransition(_wantsTransitionButton);
}

bool SXInspectorEditPitchTrans::sendValue(ZKAction* action) {
    if (!isNamed(action, transitionAction))
        return false;
    sendChoice(action, _wantsTransitionButton->getIntValue());
    return true;
}
