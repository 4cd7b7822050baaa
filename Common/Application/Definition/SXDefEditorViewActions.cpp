// What menus, keys and inspectors do to a recording's definition.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Definition/SXDefEditorViewScopes.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Inspectors/SXInspector.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionTable.h"

namespace {

// SXQuantizeTempoAction and SXCorrectPitchAction stand both here and in getActions(), so whoever
// changes how the view treats one of them has two places to look at.
constexpr const char* ignoredActions[] = {
    "SXApplyQuantizeTempoAction",
    "SXApplyCorrectPitchAction",
    "SXQuantizeTempoAction",
    "SXCorrectPitchAction",
    "SXSetTool7Action",
    "SXSetTool6Action",
    "SXSetTool5Action",
    "SXSetTool4Action",
    "SXSetTool3Action",
    "SXSetTool2Action",
    "SXSetTool1Action",
    "SXRandomizeNotesPitchPositionsAction",
    "SXRandomizeNotesMelodyPositionsAction",
    "SXSetEditScoreTimeToolAction",
    "SXSetEditAmpTransitionToolAction",
    "SXSetEditFormantTransitionToolAction",
    "SXSetScrubPlaySoloToolAction",
    "SXSetRhythmNoteSeparationToolAction",
    "SXSetEditMuteToolAction",
    "SXSetEditAmplitudeToolAction",
    "SXSetEditFormantToolAction",
    "SXSetEditTimeStretchToolAction",
    "SXSetEditQuantizeToolAction",
    "SXSetEditTimeToolAction",
    "SXSetPitchWideAlignToolAction",
    "SXSetPitchAlignToolAction",
    "SXSetEditPitchToolAction",
    "SXSetMidiSendToolAction",
};

// The text is shared by changeToneScale() and the action for the scale's base note, so both name
// their undo step alike.
constexpr const char* toneScaleTitle = "Changing Tone Scale";

// The English text is itself the key of the lookup. Changing the wording at a call therefore
// changes which entry of the table is asked for.
ZKString* getText(const char* key) { return ZKLocalizedString(key, "DefinitionWindow"); }

// A command with this condition is answered with a definite no. Leaving the command out of the
// table would instead let the inherited class decide.
bool never(SXDefEditorView&) { return false; }

bool canDelete(SXDefEditorView& view) { return view.getNotesToDeleteAtOuterNote(); }

bool isSelecting(SXDefEditorView& view) { return view.getTool() == SXSelectTool; }

} // namespace

// The table is static and thus shared by all views of this class, so its functions get the view as
// an argument and must not capture one.
const ZKActionTable<SXDefEditorView>& SXDefEditorView::getActions() {
    // The tool is tested here as well as in the table's condition. A note type therefore stays
    // unchanged under another tool, even when the action is performed without being validated
    // first.
    constexpr auto make = [](int32_t noteType) {
        return [noteType](SXDefEditorView& view) {
            if (isSelecting(view))
                view.setNoteType(noteType);
        };
    };
    // Entries with nullptr bring only a condition for validateAction() and no function of their
    // own.
    static const ZKActionTable<SXDefEditorView> actions = {
        {"SXSetTonalNoteTypeAction", make(SXMelodyNote::Tonal), isSelecting},
        {"SXSetSilenceNoteTypeAction", make(SXMelodyNote::Silence), isSelecting},
        {"SXSetNoiseNoteTypeAction", make(SXMelodyNote::Noise), isSelecting},
        {"SXSetGraceNoteTypeAction", make(SXMelodyNote::Grace), isSelecting},
        {"SXSetUnpitchedPercussiveNoteTypeAction", make(SXMelodyNote::UnpitchedPercussive), isSelecting},
        {"SXSetPitchedPercussiveNoteTypeAction", make(SXMelodyNote::PitchedPercussive), isSelecting},
        {"SXSetSpeechSyllabeNoteTypeAction", make(SXMelodyNote::SpeechSyllable), isSelecting},
        {"SXSetTrillNoteTypeAction", make(SXMelodyNote::Trill), isSelecting},
        {"SXSetSlideNoteTypeAction", make(SXMelodyNote::Slide), isSelecting},

        {"ZKDelete", nullptr, canDelete},
        {"ZKCut", nullptr, canDelete},
        {"ZKCopy", nullptr, never},
        {"ZKPaste", nullptr, never},
        {"SXPasteUsingReplacedPitchPositionsAction", nullptr, never},
        {"SXPasteNotePitchesAction", nullptr, never},
        {"SXCopyAndPasteSelectionToParallelTrackAction", nullptr, never},
        {"SXCutAndPasteSelectionToParallelTrackAction", nullptr, never},
        {"SXSelectSameNotesAction", nullptr, never},
        {"SXSelectEqualNotesAction", nullptr, never},
        {"SXSelectSameBeatAction", nullptr, never},
        {"SXCorrectPitchAction", nullptr, never},
        {"SXQuantizeTempoAction", nullptr, never},
    };
    return actions;
}

void SXDefEditorView::performAction(ZKAction* action) {
    if (!getActions().perform(this, action))
        Inherited::performAction(action);
}

bool SXDefEditorView::validateAction(ZKString* actionName) {
    // There are three outcomes: yes, no and no entry. For ZKCopy the optional holds false, which
    // is returned as it is. Only an empty optional, for a name that the table lacks, leads to the
    // inherited class.
    const std::optional<bool> isEnabled = getActions().isEnabled(this, actionName);
    return isEnabled ? *isEnabled : Inherited::validateAction(actionName);
}

ZKList* SXDefEditorView::getIgnoredActionNames() {
    // Built at the first call and kept from then on. detach() takes the list out of the temporary
    // reference, which would otherwise let go of it at the end of the statement.
    static ZKList* const names = newListOfNames(ignoredActions).detach();
    return names;
}

// All types are set before the first representation is invalidated, so none is invalidated while
// another selected note still has its old type. The inspector and the selection follow last, when
// the notes are complete.
void SXDefEditorView::setNoteType(int32_t noteType) {
    const ZKRef<ZKList> notes = getSelectedNotes();
    for (SXMelodyNote* note : SXGetNotesBackwards(notes))
        note->_setNoteType(noteType);
    for (SXMelodyNote* note : SXGetNotesBackwards(notes))
        note->invalidateRepresentations();
    updateNoteGroupDisplay(); // the score has no silences
    // A panel of another class gives null here and is passed over.
    if (auto* inspector = ZKCast<SXInspector>(_inspectorPanel))
        inspector->updateFromSelection(false);
    selectionDidChange(false);
}

void SXDefEditorView::moveNoteBeat(SXMelodyNote* note, int32_t quanta) {
    const Edit edit(this);
    // The shift is given _savedTimeTrack and not the arrangement's track. While the notes are
    // shown on their beats, showNotesOnBeats() has put the recording's bar positions there and
    // made the tempo of the arrangement's own track constant.
    _melody->shiftDefinitionNoteBeat(note, quanta, _savedTimeTrack);
    setNeedsDisplay();
}

void SXDefEditorView::didSplitNotes(ZKList* notes) {
    if (notes && notes->getCount() > 0)
        redetectNotePitches(notes);
}

// -- What inspectors send

const ZKSentActionTable<SXDefEditorView, float>& SXDefEditorView::getValueActions() {
    using View = SXDefEditorView;
    // A function may take the value or leave it out. Those that take none, like the two that move
    // the bar start, ignore what the control sends.
    static const ZKSentActionTable<View, float> actions = {
        {"SXTimeMoveBackwardAction", [](View& view) { view.moveBarStart(-1); }},
        {"SXTimeMoveForwardAction", [](View& view) { view.moveBarStart(1); }},
        {"SXTakeWantsTransitionAction",
         [](View& view, float wants) {
             // The value is cut to a whole number before it is compared, so 1 switches the
             // transition on, while 0 and 0.5 switch it off.
             view._melody->setSelectedNotesWantPitchTransition(ZKTruncate(wants) > 0);
             view.setUndoActionName(getText("Changing Transition Mode"), true);
         }},
        {"SXRedistributeNotesAction", &View::redistributeNotes},
        {"SXResetRedistributedNotesAction",
         [](View& view) {
             // redistributeNotes() turns the sign before using it. Setting 1 here makes the next
             // call begin with -1, whichever direction came last.
             view.resetPitches();
             view._redistributionDirection = 1;
         }},
        {"SXTakeDiatonicSnapRangeAction", [](View& view, float range) { view._diatonicSnapRange = range; }},
        {"SXTakeScaleBaseNoteAction",
         [](View& view, float note) {
             view._toneScale->setKeyFromScale(ZKTruncate(note));
             SXTransportServices::get()->refreshToneScaleControls();
             view.setUndoActionName(getText(toneScaleTitle), true);
         }},
        {"SXTakeScaleTuningOffsetAction", [](View& view, float cents) { view.takeTuningOffset(cents); }},
        {"SXFindScaleAssumingStandardTuningAction", &View::findToneScaleInStandardTuning},
        {"SXFindScaleAssumingOwnTuningAction", [](View& view) { view.findToneScaleInOwnTuning(false); }},
        {"SXFindTuningOffsetFromStandardTuning", &View::offerTuningOffset},
        {"SXFindNoteAssignsForCurrentTuningAction", &View::findNoteAssignments},
        {"SXResetAllManualNoteAssignsAction", [](View& view) { view._melody->resetManualNoteAssignments(); }},
        {"SXShowToneScalePanelAction",
         [](View&) {
             if (SXSonopticApplication* application = SXSonopticApplication::getApplication())
                 application->showToneScalePanel();
         }},
    };
    return actions;
}

void SXDefEditorView::performActionWithValue(ZKAction* action, float value, ZKObject* object) {
    // Functions in the table use _melody without testing it, so the table is asked only when there
    // is a melody. Otherwise the action goes straight to the inherited class.
    if (!_melody || !getValueActions().perform(this, action->getName(), value))
        Inherited::performActionWithValue(action, value, object);
}

// -- Bars. The notes stay where they are in the recording, and get other places in the bars.

void SXDefEditorView::moveBarStart(int32_t direction) {
    SXArrangement* arrangement = getArrangement();
    // The grid has three cases: a positive one is the step itself, a negative one stands for a
    // whole bar, and 0 leaves nothing to move by.
    const int32_t grid = getQuantizeQuanta();
    if (!arrangement || grid == 0)
        return;
    {
        // What is returned here lives until the closing brace. timeTrackDidChange() and the naming
        // of the undo step therefore run after it is gone.
        const auto recordedTiming = useRecordedTiming();
        SXTimeTrack* timeTrack = arrangement->getTimeTrack();
        // With direction -1 and a grid of 120 the bars move by -120 quanta. With a negative grid
        // and a first bar of 1920 quanta they move by -1920.
        const int32_t way = direction * (grid < 0 ? timeTrack->getFirstBarPosition()->getQuantaPerBar() : grid);
        timeTrack->nudgeBarPositions(way);
        _isEditingMelody = true;
        // The notes get the opposite shift because the bars move beneath them. If the bars move by
        // 120, a note at 480 is now at 360.
        for (SXMelodyNote* note : SXGetNotesBackwards(_melody->getMelodyNotes()))
            note->setOrigScorePosition(timeTrack, note->getScorePositionQuanta(true) - way, false);
        _melody->shiftScorePositionsInPlace(-way);
    }
    timeTrackDidChange();
    setUndoActionName(getText("Moving Bar Start"), true);
    // As long as control is held, the melody stays marked as being edited after the return, so
    // several moves can follow each other in that state.
    if (!isControlHeld())
        _isEditingMelody = false;
}

// -- The tone scale, and the notes that belong to it

void SXDefEditorView::changeToneScale(const std::function<void()>& change) {
    // The change has to come first, so that the controls and the detected pitch tables are brought
    // up to date with the new scale and not with the old one.
    change();
    SXTransportServices::get()->refreshToneScaleControls();
    _melody->updateDetectedPitchTables();
    setUndoActionName(getText(toneScaleTitle), true);
}

// Goes through the whole melody, whatever is selected. Callers that only retune pass a range of 0,
// those that settle the final assignment pass getSnapRange(). The previous scale may be null, as
// in findNoteAssignments().
void SXDefEditorView::assignNotes(ZTToneScale* toneScale, ZTToneScale* previousToneScale, bool keepsAssignments,
                                  float range) {
    for (SXMelodyNote* note : SXGetNotesBackwards(_melody->getMelodyNotes()))
        note->assignToToneScale(toneScale, previousToneScale, keepsAssignments, range);
}

// The values are copied into the existing _toneScale, so whoever holds that object keeps the right
// one. The state is set afterwards, so that it holds whatever state the found scale brought along.
void SXDefEditorView::takeFoundToneScale(ZTToneScale* toneScale) {
    _toneScale->takeValuesFromToneScale(toneScale);
    _toneScale->_setDefinitionState(ZTToneScaleIsFromUser);
}

void SXDefEditorView::takeTuningOffset(float cents) {
    changeToneScale([&] {
        // The offset is set in a copy because assignNotes() needs the new scale and the unchanged
        // old one side by side. Set directly in _toneScale, both arguments would be the same
        // scale. Only when the notes are assigned does _toneScale take the new values.
        const ZKRef<ZTToneScale> tunedScale = copyEditorToneScale();
        tunedScale->_setTuningOffset(cents);
        assignNotes(tunedScale, _toneScale, true, 0);
        _toneScale->takeValuesFromToneScale(tunedScale);
    });
}

void SXDefEditorView::findToneScaleInStandardTuning() {
    changeToneScale([&] {
        ZTToneScale* standardScale = ZTToneScale::getDefaultToneScale();
        // The notes are assigned twice. First they go to the default scale, on which the key is
        // detected, then from there to the scale that was found. _toneScale is the previous scale
        // of the first round and so may change only at the end.
        assignNotes(standardScale, _toneScale, false, 0);
        const ZKRef<ZTToneScale> foundScale = SXSourceWave::detectKey(_melody->getMelodyNotes(), standardScale);
        assignNotes(foundScale, standardScale, false, getSnapRange());
        takeFoundToneScale(foundScale);
    });
}

// Detection starts from the current _toneScale, not from the default one. The inspector's action
// passes false for the offset, offerTuningOffset() passes true once the user has agreed.
void SXDefEditorView::findToneScaleInOwnTuning(bool appliesOffset) {
    changeToneScale([&] {
        takeFoundToneScale(
            SXSourceWave::detectToneScale(_melody->getMelodyNotes(), _toneScale, appliesOffset, getSnapRange()));
    });
}

void SXDefEditorView::offerTuningOffset() {
    ZKApplication* application = ZKApplication::getApplication();
    // The estimate is used for the question only and is cut to whole cents, so 12.8 is shown as
    // 12. What gets applied comes from the detection in findToneScaleInOwnTuning().
    ZKString* question =
        ZKString::createWithFormatString(getText("A tuning offset of %d cent was detected. Do you want to apply "
                                                 "the offset to the tone scale's "
                                                 "definition?"),
                                         ZKTruncate(SXSourceWave::estimateTuningOffset(_melody->getMelodyNotes())));
    // Only the answer 0 applies the offset. Without an application nothing is asked and nothing
    // changes.
    if (application &&
        application->runAlertPanel(getText("Tuning Offset"), question, getText("Apply"), getText("Don't Apply")) == 0)
        findToneScaleInOwnTuning(true);
}

// Manual assignments are dropped first, then the notes are assigned afresh without a previous
// scale. The scale itself stays as it is, which is why this does not go through changeToneScale()
// with its undo name.
void SXDefEditorView::findNoteAssignments() {
    _melody->resetManualNoteAssignments();
    assignNotes(_toneScale, nullptr, false, getSnapRange());
    SXTransportServices::get()->refreshToneScaleControls();
    _melody->updateDetectedPitchTables();
    setUndoActionName(getText("Changing Note Assignments"), true);
}

/// Up and down in turn, so that their transitions can be heard.
void SXDefEditorView::redistributeNotes() {
    constexpr float spread = 150;
    // Turned before it is used, so repeated calls alternate: after a reset the first runs with -1,
    // the second with 1.
    _redistributionDirection = -_redistributionDirection;
    // Each round starts from reset pitches, so the spread of one call does not add to that of the
    // call before.
    resetPitches();
    const WithoutUndo withoutUndo(getArrangement());
    _melody->redistributeNotes(_toneScale, ZKList::createWithList(_melody->getMelodyNotes()), spread,
                               _redistributionDirection);
}
