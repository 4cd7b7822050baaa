/*
 * Two strips of controls for a definition window: one assigns the notes to a tone scale, the other
 * changes notes and switches their transitions. Both work alike: loadView builds the controls,
 * updateFromSelection fills them from the arrangement, the view or the shared tone scale
 * controller, and sendValue turns an action back into a value. The base note and scale type menus
 * list their entries in an order of their own, so their indices are converted on the way in and on
 * the way out.
 */
#include "Common/Application/Inspectors/SXInspectorDefPitch.h"

#include "Common/Application/Definition/SXDefEditorView.h"
#include "Common/Application/Inspectors/SXNoteInspectorControls.h"
#include "Common/Application/ToneScales/ZTToneScaleController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

#include <algorithm>

ZK_DESCRIBE(SXInspectorDefPitchAssign);
ZK_DESCRIBE(SXInspectorDefPitchTrans);
ZK_DESCRIBE(SXInspectorDefToneScale);

namespace {

// The controls are created with these names and sendValue tells them apart by the same names, so
// both sides have to use the constants.
constexpr const char* snapRangeAction = "SXTakeDiatonicSnapRangeAction";
constexpr const char* baseNoteAction = "SXTakeScaleBaseNoteAction";
constexpr const char* scaleTypeAction = "SXTakeScaleStepTemplateTypeAction";
constexpr const char* tuningOffsetAction = "SXTakeScaleTuningOffsetAction";
constexpr const char* transitionAction = "SXTakeWantsTransitionAction";

ZKString* getText(const char* text) { return ZKLocalizedString(text, "DefinitionWindow"); }

struct Command {
    const char* title; ///< null for a separator
    const char* actionName;
};
// Serves twice: addActionMenu builds the menu from it in this order, and sendValue accepts the
// actions that it names. A new command needs no more than a line here to pass through this
// inspector.
constexpr Command commands[] = {
    {"Find Scale with Standard Tuning considering Tuning Offset", "SXFindScaleAssumingOwnTuningAction"},
    {"Find Scale with Standard Tuning", "SXFindScaleAssumingStandardTuningAction"},
    {"Find Tuning Offset from Standard Tuning", "SXFindTuningOffsetFromStandardTuning"},
    {nullptr, ""},
    {"Find Note Assignments for Current Tuning", "SXFindNoteAssignsForCurrentTuningAction"},
    {"Reset all Manual Note Assignments", "SXResetAllManualNoteAssignsAction"},
    {nullptr, ""},
    {"Tone Scale Panel...", "SXShowToneScalePanelAction"},
};

/// Base notes are listed along the circle of fourths, from F sharp on. It works both ways.
constexpr int32_t exchangeNoteAndItem(int32_t index) { return (5 * index + 6) % 12; }

/// Each as it is written in its own key.
ZKList* makeBaseNoteNames() {
    const ZTToneScale::Silence silence;
    // A scale made just for the names, so that trying out twelve keys leaves the arrangement's own
    // scale alone.
    const ZKRef<ZTToneScale> toneScale = ZKNew<ZTToneScale>();
    toneScale->setNotesPerOctave(12);
    ZKList* names = ZKNew<ZKList>().autorelease();
    for (int32_t item = 0; item < 12; ++item) {
        const int32_t note = exchangeNoteAndItem(item);
        toneScale->setKeyFromScale(note);
        names->addObject(toneScale->getNoteName(note, false));
    }
    return names;
}

ZTToneScaleController* getToneScaleEditor() { return ZTToneScaleController::getSharedController(); }

} // namespace

// -- Assignment to a scale

void SXInspectorDefPitchAssign::loadView() {
    Inherited::loadView();
    addActionMenu();
    addScaleControls();
}

void SXInspectorDefPitchAssign::addActionMenu() {
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    menu->setAutoenablesItems(false);
    for (const auto& [title, actionName] : commands) {
        if (title)
            menu->addItemWithResponder(getText(title), ZKString::createStaticWithConstCString(actionName), nullptr,
                                       this);
        else
            menu->addSeparatorItem();
    }
    const ZKRef<ZKPullDownButton> button =
        addControl<ZKPullDownButton>({0, 0, 120, 20}, getText("Tone Scale Definition Actions"), "");
    button->setTitle(getText("Define Tone Scale"));
    button->setMenu(menu);
}

void SXInspectorDefPitchAssign::addScaleControls() {
    // The field's value is a fraction from 0 to 1, shown as a percentage without decimals.
    const ZKRef<ZKPerCentFormatter> snapRange = ZKNew<ZKPerCentFormatter>();
    snapRange->setPrecision(0);
    snapRange->setMinValue(0);
    snapRange->setMaxValue(1);
    _snapRangeField =
        addField({126, 0, 60, 18}, getText("Diatonic Snap Range for Note Assignment"), snapRangeAction, snapRange);
    _baseNotePopUp = addControl<ZKPopUpButton>({236, 0, 50, 18}, getText("Scale Base Note"), baseNoteAction);
    _baseNotePopUp->setItemTitles(makeBaseNoteNames());
    _scaleTypePopUp = addControl<ZKPopUpButton>({292, 0, 120, 18}, getText("Scale Type"), scaleTypeAction);
    _scaleTypePopUp->addItemWithTitle("- - -"_zk);
    for (ZTToneScale* scale : ZKEach<ZTToneScale>(ZTToneScaleCatalogue::getSharedCatalogue()->getScaleTemplates()))
        _scaleTypePopUp->addItemWithTitle(scale->getScaleName());
    // A hundred cents make a semitone, so the offset reaches one semitone down or up.
    const ZKRef<ZKNumberFormatter> cents = ZKNew<ZKNumberFormatter>();
    cents->setPrecision(0);
    cents->setMinValue(-100);
    cents->setMaxValue(100);
    cents->setPositivePrefix("+"_zk);
    cents->setUnit(getText("ct")->getUTF8String().c_str());
    _tuningOffsetField = addField({418, 0, 60, 18}, getText("Scale Tuning Offset"), tuningOffsetAction, cents);
    for (ZKTextField* field : {_snapRangeField.get(), _tuningOffsetField.get()}) {
        field->setIsContinuous(false); // all notes are assigned again
        field->setDragAndEditEnabled(false);
        // Just a beginning, until updateFromSelection brings the real values.
        field->setIntValue(0);
    }
}

void SXInspectorDefPitchAssign::updateFromSelection(bool forced) {
    SXArrangement* arrangement = getArrangement();
    // The tuning field is the last control that loadView makes. Once it is there, the others used
    // below are there as well.
    if (!arrangement || !_tuningOffsetField)
        return;
    // With an owner of another kind the snap range keeps what it shows, while the scale's values
    // are still brought up to date.
    if (auto* view = ZKCast<SXDefEditorView>(getOwnerView()))
        _snapRangeField->setFloatValue(view->getDiatonicSnapRange());
    ZTToneScale* toneScale = arrangement->getToneScale();
    _baseNotePopUp->selectItemAtIndex(exchangeNoteAndItem(toneScale->getKeyBaseNote()));
    // Has to come before the index is read, which could otherwise belong to an earlier state of
    // the scale.
    getToneScaleEditor()->updateTemplateIndex();
    _scaleTypePopUp->selectItemAtIndex(getToneScaleEditor()->getTemplateIndex() + 1);
    _tuningOffsetField->setFloatValue(toneScale->getTuningOffset());
}

// The scale type goes straight to the shared tone scale controller; the other values are sent on
// with the action. The commands of the menu have no value and send 0. False tells the caller that
// the action isn't one of these.
bool SXInspectorDefPitchAssign::sendValue(ZKAction* action) {
    if (isNamed(action, scaleTypeAction))
        getToneScaleEditor()->takeScaleTemplateAtIndex(_scaleTypePopUp->getIntValue() - 1);
    else if (isNamed(action, snapRangeAction))
        send(action, _snapRangeField->getFloatValue());
    else if (isNamed(action, baseNoteAction))
        sendChoice(action, exchangeNoteAndItem(_baseNotePopUp->getIntValue()));
    else if (isNamed(action, tuningOffsetAction))
        send(action, _tuningOffsetField->getFloatValue());
    else if (std::ranges::any_of(commands, [&](const Command& each) { return isNamed(action, each.actionName); }))
        send(action, 0);
    else
        return false;
    return true;
}

// -- Transitions

void SXInspectorDefPitchTrans::loadView() {
    Inherited::loadView();
    resizeView(500, 34);
    const auto addButton = [this](float x, const char* title, const char* toolTip, const char* actionName) {
        addControl<ZKButton>({x, 7, 90, 20}, getText(toolTip), actionName)->setTitle(getText(title));
    };
    // The names of both button actions are written out again in sendValue and have to agree with
    // it.
    addButton(6, "Change Notes", "Redistribute Note Pitches", "SXRedistributeNotesAction");
    addButton(102, "Reset Notes", "Reset Note Pitches", "SXResetRedistributedNotesAction");
    _wantsTransitionButton =
        addSwitch({204, 7, 90, 20}, getText("Transition"), getText("Portamento Adaptation on/off"), transitionAction);
}

void SXInspectorDefPitchTrans::updateFromSelection(bool forced) {
    // The switch is missing until loadView has run, and without an owner view there is nothing to
    // show.
    if (getOwnerView() && _wantsTransitionButton)
        showTransition(_wantsTransitionButton);
}

// The switch sends its new state. The two buttons are plain commands, so their value is 0.
bool SXInspectorDefPitchTrans::sendValue(ZKAction* action) {
    if (isNamed(action, transitionAction))
        sendChoice(action, _wantsTransitionButton->getIntValue());
    else if (isNamed(action, "SXRedistributeNotesAction") || isNamed(action, "SXResetRedistributedNotesAction"))
        send(action, 0);
    else
        return false;
    return true;
}
