/*
 * Two strips of controls for detecting pitches and separating notes. The larger one belongs to a
 * definition window, the smaller one has just the pitch texts and two switches for detecting
 * again. Both read their state from the editor view in updateFromSelection and send changes
 * through sendValue. The separation menu mixes modes with commands, so chooseSeparationMode sorts
 * them out and then sets the menu back to the mode that is in force.
 */
#include "Common/Application/Inspectors/SXInspectorDefSelect.h"

#include "Common/Application/Inspectors/SXNoteInspectorControls.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/SXMelodyViewHost.h"
#include "Common/UserInterface/Views/SXNoteTool.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

#include <algorithm>

ZK_DESCRIBE(SXInspectorDefSelect);
ZK_DESCRIBE(SXInspectorDefRedetect);

namespace {

// Both inspectors use this name and the next one, but with different values: the definition strip
// sends 0, the other one the state of its switch.
constexpr const char* combFilterAction = "SXTakeShouldUseCombFilterOnRedetection";
constexpr const char* suboctaveAction = "SXTakeShouldUseSuboctaveOnRedetection";
constexpr const char* sensitivityAction = "SXTakeSeparationSensitivityAction";
constexpr const char* silenceAction = "SXTakeSilenceLimitAction";
constexpr const char* modeAction = "SXTakeSeparationModeAction";

// The lines of the separation menu.
enum SeparationItem : int32_t {
    // These values are indices into the titles that buildSeparationControls lists, from Melodic at
    // 0 to SelectParameters at 8. A line added or moved in one place has to be added or moved in
    // the other.
    Melodic,
    Percussive,
    NoSeparations,
    ResetHeading,
    ResetToMelodic,
    ResetToPercussive,
    RedetectHeading,
    Redetect,
    SelectParameters,
};

ZKString* text(const char* text) { return ZKLocalizedString(text, "DefinitionWindow"); }

} // namespace

// -- The strip of a definition window

void SXInspectorDefSelect::loadView() {
    Inherited::loadView();
    resizeView(700, 34);
    _pitchFields = addPitchTexts("DefinitionWindow");
    buildDetectionSwitches();
    buildSeparationControls();
}

void SXInspectorDefSelect::buildDetectionSwitches() {
    constexpr int32_t alignsRight = 1;
    addLabel({118, 7, 85, 18}, text("Pitch Detection:"), alignsRight);
    _emphasisSwitch = addSwitch({209, 0, 50, 16}, "emph"_zk,
                                text("Emphasize Pitch at Dragged Note Position for Detection"), combFilterAction);
    _roughnessSwitch =
        addSwitch({209, 16, 50, 16}, "rough"_zk, text("Consider Sound Roughness for Detecion"), suboctaveAction);
}

void SXInspectorDefSelect::buildSeparationControls() {
    constexpr int32_t alignsRight = 1;
    addLabel({262, 7, 80, 18}, text("Separation:"), alignsRight);
    const ZKRef<ZKPerCentFormatter> sensitivity = ZKNew<ZKPerCentFormatter>();
    sensitivity->setPrecision(0);
    sensitivity->setMinValue(0);
    // The sensitivity can be raised to twice the full value, 200 per cent.
    sensitivity->setMaxValue(2);
    _separationSensitivityField =
        addField({348, 7, 60, 18}, text("Note Separation Sensitivity"), sensitivityAction, sensitivity);
    addLabel({411, 7, 60, 18}, text("Silence:"), alignsRight);
    const ZKRef<ZKDecibelFormatter> silence = ZKNew<ZKDecibelFormatter>();
    silence->setPrecision(1);
    silence->setPositivePrefix("+"_zk);
    silence->setDecibelStep(1);
    silence->setMaxValue(1);
    _silenceField = addField({477, 7, 60, 18}, text("Silence Detection Sensitivity"), silenceAction, silence);
    for (ZKTextField* field : {_separationSensitivityField.get(), _silenceField.get()})
        field->setIsContinuous(false); // the notes are separated again
    _separationModePopUp = addControl<ZKPopUpButton>({549, 6, 150, 20}, text("Note Separation Mode"), modeAction);
    const ZKRef<ZKList> titles = ZKNew<ZKList>();
    for (const char* title :
         {"Melodic Separation", "Percussive Separation", "No Note Separations", "--- Reset Detection: ---",
          "Reset Detection to Melodic Mode", "Reset Detection to Percussive Mode", "--- Redetect: ----------",
          "Redetect Audio File", "Select Detection Parameter Set..."})
        titles->addObject(text(title));
    _separationModePopUp->setItemTitles(titles);
    // Headings are there to be read. Disabled, they can't be chosen, and chooseSeparationMode has
    // no case for them.
    for (const int32_t heading : {ResetHeading, RedetectHeading})
        _separationModePopUp->setItemEnabledAtIndex(heading, false);
}

void SXInspectorDefSelect::updateFromSelection(bool forced) {
    SXEditorView* view = getEditor();
    // The menu is the last control that loadView makes, so the fields and switches exist if it
    // does.
    if (!view || !_separationModePopUp)
        return;
    _pitchFields.showDetectedPitch(getOnlySelectedNote());
    const SXNoteTool tool = getTool();
    // The switches matter just for a melody whose notes have a tonal meaning, and with one of
    // these three tools. Otherwise they are disabled and also shown as off, whatever the view has
    // stored.
    const bool detectsPitch =
        getMelody() && getMelody()->notesHaveTonalMeaning() &&
        (tool == SXSelectTool || tool == SXCorrectDetectedPitchTool || tool == SXCorrectDefinitionTool);
    for (ZKButton* button : {_emphasisSwitch.get(), _roughnessSwitch.get()})
        button->setIsEnabled(detectsPitch);
    _emphasisSwitch->setIntValue(detectsPitch && view->usesCombFilterOnRedetection());
    _roughnessSwitch->setIntValue(detectsPitch && view->usesSuboctaveOnRedetection());
    _separationSensitivityField->setFloatValue(view->getSeparationPeakLimit());
    _silenceField->setFloatValue(view->getSilenceNoteLimit());
    // The view's mode for no separations is 3, but its line in the menu is 2. Modes 0 and 1 are
    // their own lines, and the limit brings 3 down to 2. chooseSeparationMode does the reverse.
    _separationModePopUp->selectItemAtIndex(std::min<int32_t>(view->getNoteSeparationMode(), NoSeparations));
    // While the separation tool is in use, the three modes can still be chosen, but not the lines
    // that reset or detect again.
    for (const int32_t item : {ResetToMelodic, ResetToPercussive, Redetect, SelectParameters})
        _separationModePopUp->setItemEnabledAtIndex(item, tool != SXNoteSeparationTool);
}

// Fields send their number, while the switches and the trill and slide actions send 0. The mode
// menu needs more than a value and has a method of its own.
bool SXInspectorDefSelect::sendValue(ZKAction* action) {
    if (isNamed(action, modeAction))
        chooseSeparationMode(action);
    else if (isNamed(action, sensitivityAction))
        send(action, _separationSensitivityField->getFloatValue());
    else if (isNamed(action, silenceAction))
        send(action, _silenceField->getFloatValue());
    else if (isNamed(action, "SXTakeNoteNameAction"))
        send(action, static_cast<float>(_pitchFields.getNoteField()->getIntValue()));
    else if (isNamed(action, combFilterAction) || isNamed(action, suboctaveAction) ||
             isNamed(action, "SXSeparateTrillAction") || isNamed(action, "SXSeparateSlideAction") ||
             isNamed(action, "SXToggleShouldMakeGroupOnTrillOrSlideSeparationAction"))
        send(action, 0);
    else
        return false;
    return true;
}

void SXInspectorDefSelect::chooseSeparationMode(ZKAction* action) {
    constexpr int32_t noSeparations = 3;
    // The lower lines are commands and not modes. They go to the application under their own
    // names, in place of the action that the menu sent.
    const auto perform = [](const char* name) {
        ZKApplication::getApplication()->performAction(
            ZKAction::actionWithName(ZKString::createStaticWithConstCString(name)));
    };
    switch (_separationModePopUp->getIntValue()) {
    case Melodic:
    case Percussive: sendChoice(action, _separationModePopUp->getIntValue()); break;
    case NoSeparations: sendChoice(action, noSeparations); break;
    case ResetToMelodic: perform("SXResetDetectionToMelodicModeAction"); break;
    case ResetToPercussive: perform("SXResetDetectionToPercussiveModeAction"); break;
    case Redetect: perform("SXRedetectWithCustomParametersAction"); break;
    case SelectParameters: perform("SXShowDetectionPreferencesAction"); break;
    default: break;
    }
    // The host is told after the change, so that what it refreshes already follows the new mode or
    // detection.
    if (SXMelodyViewHost* host = getOwnerView()->getWindowController())
        host->selectionDidChange(true);
    updateFromSelection(true);
}

// -- Finding pitches again

void SXInspectorDefRedetect::loadView() {
    Inherited::loadView();
    resizeView(500, 34);
    // The texts of this strip come from the editor window's table, unlike those of the definition
    // strip, so the helper above doesn't fit.
    const auto editorText = [](const char* text) { return ZKLocalizedString(text, "EditorWindow"); };
    _pitchFields = addPitchTexts("EditorWindow");
    _forcePitchSwitch = addSwitch({130, 0, 90, 16}, editorText("Force Pitch"),
                                  editorText("Force Pitch to dragged Note Position"), combFilterAction);
    _roughnessSwitch = addSwitch({130, 16, 90, 16}, editorText("Roughness"),
                                 editorText("Consider Sound Roughness on Redetecion"), suboctaveAction);
}

void SXInspectorDefRedetect::updateFromSelection(bool forced) {
    // The roughness switch is made last in loadView and so stands for the other controls too.
    if (!getEditor() || !_roughnessSwitch)
        return;
    _forcePitchSwitch->setIntValue(getEditor()->usesCombFilterOnRedetection());
    _roughnessSwitch->setIntValue(getEditor()->usesSuboctaveOnRedetection());
    _pitchFields.showDetectedPitch(getOnlySelectedNote());
}

bool SXInspectorDefRedetect::sendValue(ZKAction* action) {
    if (!isNamed(action, combFilterAction) && !isNamed(action, suboctaveAction))
        return false;
    // The test above has let just two names through, so whatever isn't the comb filter action
    // belongs to the roughness switch. A third action would need a choice of its own here.
    sendChoice(action, (isNamed(action, combFilterAction) ? _forcePitchSwitch : _roughnessSwitch)->getIntValue());
    return true;
}
