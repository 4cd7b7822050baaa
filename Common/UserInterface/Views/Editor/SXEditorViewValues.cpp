// What inspectors send while the user drags a slider, holds an arrow or has typed a number: the notes follow the
// control step by step.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Notes/SXBarSteps.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/SXNoteValue.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKEvent.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float semitone = 100;

} // namespace

// Any event type but these two counts as the end of the gesture, so a typed number is its first
// and its last step at once.
bool SXEditorView::isControlHeld() {
    const int32_t event = ZKEvent::getCurrentEventType();
    return event == ZKEvent::MouseMoved || event == ZKEvent::TimerTick;
}

/// What a control has sent, and the notes that it is for.
struct SXEditorView::SentValue {
    float number;
    // These are plain pointers, kept alive by the references in performActionWithValue for the
    // length of the call. For an action without forNotes in the table, the melody may be null and
    // the list empty.
    SXMelody* melody;
    ZKList* notes;
    bool isLast; ///< of the gesture

    // Needs a list that isn't empty; performActionWithValue sees to that for actions marked with
    // forNotes.
    SXMelodyNote* getFirstNote() const { return notes->getFirstObject<SXMelodyNote>(); }
};

const ZKSentActionTable<SXEditorView, const SXEditorView::SentValue&>& SXEditorView::getValueActions() {
    using View = SXEditorView;
    // Besides enabling, the presence of this entry tells performActionWithValue that an action
    // works on the selected notes. An action listed without it must cope with a missing melody or
    // an empty selection itself.
    constexpr auto forNotes = &View::hasSelectedNotes;
    static const ZKSentActionTable<View, const SentValue&> actions = {
        {"SXTimeMoveBackwardAction", &View::moveNotesBackward, forNotes},
        {"SXTimeMoveForwardAction", &View::moveNotesForward, forNotes},
        {"SXSelectEditedMelodyAction", &View::chooseShownMelody},
        {"SXSelectPlayedTracksAction", &View::chooseAudibleTracks},
        {"SXTakeNoteNameAction", &View::takeNoteNumber, forNotes},
        {"SXTakeCentOffsetAction", &View::takeCentOffset, forNotes},
        {"SXTakeWantsTransitionAction", &View::takeWantsTransition, forNotes},
        {"SXTakeQuantizeSourceAction", &View::chooseQuantizeSource},
        {"SXTakeQuantizeAmountAction", &View::takeQuantizeAmount, forNotes},
        {"SXTakeDetectionSensitivityAction", &View::takeDetectionSensitivity, forNotes},
        {"SXTakeSeparationSensitivityAction", &View::takeSeparationSensitivity},
        {"SXTakeSilenceLimitAction", &View::takeSilenceLimit},
        {"SXTakeShouldSeparateByPitchAction", &View::takeSeparatesByPitch},
        {"SXTakeSeparationModeAction", &View::takeSeparationMode},
        {"SXTakeShouldUseSuboctaveOnRedetection", &View::toggleSuboctaveOnRedetection},
        {"SXTakeShouldUseCombFilterOnRedetection", &View::toggleCombFilterOnRedetection},
    };
    return actions;
}

// Looks for a receiver in a fixed order: the table above, then the note values of the current
// tool, then the inherited method. The state of the gesture is set up before and closed after,
// whichever of them does the work.
void SXEditorView::performActionWithValue(ZKAction* action, float value, ZKObject* object) {
    if (!getArrangement())
        return;
    const ZKRef<SXEditorView> self = this; // an alert may close its window
    const std::string name = action->getName() ? action->getName()->getUTF8String() : std::string();
    const auto* own = getValueActions().find(action->getName());
    const SXNoteValue* noteValue = SXNoteValue::findForAction(name, _tool);
    // Note commands count as well, though the inherited method performs them: they too need
    // selected notes, and their pitch corrections are folded at the end.
    const bool isForNotes = own ? own->isEnabled != nullptr : noteValue || getNoteCommands().find(action->getName());
    const ZKRef<SXMelody> melody = getCurrentMelody();
    const ZKRef<ZKList> notes = getSelectedNotes();
    const bool isLast = !isControlHeld();
    // Set while no edit is running, thus at the first step. The last step of a drag therefore
    // still finds true here, which takeCentOffset relies on; a typed number finds false.
    if (!_isEditingMelody)
        _valueEditIsDrag = !isLast;
    // Runs on the early return below too, so that a last step without notes still ends the gesture
    // and the next one starts from a fresh value.
    const ZKScopeExit end([&] {
        if (isLast)
            endValueEdit(isForNotes ? melody.get() : nullptr);
    });
    // Must come before a SentValue is used for notes, as the methods called read the first note
    // without a test.
    if (isForNotes && (!melody || notes->getCount() == 0))
        return;
    if (own)
        own->perform(*this, {value, melody, notes, isLast});
    else if (noteValue)
        takeNoteValue(*noteValue, {value, melody, notes, isLast});
    else
        Inherited::performActionWithValue(action, value, object);
}

/// The step stays open while the control is held: others may change something meanwhile.
void SXEditorView::nameEdit(const char* undoTitle) {
    setUndoActionName(ZKLocalizedString(undoTitle, "EditorWindow"), !isControlHeld());
}

// Clearing the flag makes the next exchangeEditValue take its starting value from the notes again.
// Without that, the next gesture would be measured from the last number of this one.
void SXEditorView::endValueEdit(SXMelody* melody) {
    _isEditingMelody = false;
    foldPitchCorrections(melody);
}

/// The notes sound as before. The step stays open: a command may have come in the middle of a drag, and goes on.
void SXEditorView::foldPitchCorrections(SXMelody* melody) {
    // The melody is tested first, so a call with null leaves the flag set and a later call with a
    // melody still does the folding.
    if (melody && std::exchange(_notesWereEdited, false))
        ZKWorkWithoutUndo(melody->getUndoManager(), [melody] { melody->foldPitchCorrectionIntoOffset(); });
}

/// Answers the value of the step before. The first step of a gesture starts from the value of the selected note; for
/// several notes, from the neutral one.
float SXEditorView::exchangeEditValue(const SentValue& sent, float value, float noteValue, float neutralValue) {
    if (!_isEditingMelody) {
        _isEditingMelody = true;
        _lastEditValue = sent.notes->getCount() == 1 ? noteValue : neutralValue;
    }
    return std::exchange(_lastEditValue, value);
}

// The selection is reported once, at the last step, and even if that step changed nothing, since
// earlier steps of the drag may have.
void SXEditorView::finishValueStep(const SentValue& sent, bool isChanged, const char* undoTitle) {
    if (isChanged)
        nameEdit(undoTitle);
    if (sent.isLast)
        selectionDidChange(false);
}

// Changes the notes by the amount between the former number and this one, so that several notes
// keep their differences. What is read, changed and refused comes from the SXNoteValue.
void SXEditorView::takeNoteValue(const SXNoteValue& value, const SentValue& sent) {
    constexpr float smallestFactor = 0.0001F; // notes that are dragged down to nothing could never come back
    const auto limit = [&](float number) { return value.isFactor ? std::max(number, smallestFactor) : number; };
    const float number = limit(sent.number);
    // The former number is limited as well, because it may be read from a note whose factor is 0.
    const float formerNumber =
        limit(exchangeEditValue(sent, number, value.read(sent.getFirstNote()), value.getNeutralAmount()));
    const float amount = value.getAmount(formerNumber, number);
    value.change(sent.melody, amount);
    // Follows the last change of the gesture, and runs even when this step's amount is neutral.
    if (sent.isLast && value.finish)
        value.finish(sent.melody);
    const bool isAnother = amount != value.getNeutralAmount();
    finishValueStep(sent, isAnother, value.undoTitle);
    // Waits for the last step, so that an alert doesn't interrupt a drag. One changeable note
    // among the selected ones is enough to keep it away.
    if (sent.isLast && isAnother && value.isChangeable &&
        std::ranges::none_of(ZKEach<SXMelodyNote>(sent.notes), value.isChangeable))
        tellUser(value.refusal[0], value.refusal[1], "EditorWindow");
}

// -- Pitch

/// From 100 to 100 cents, or from note to note of the scale.
void SXEditorView::takeNoteNumber(const SentValue& sent) {
    const float cents = semitone * sent.number;
    // The display pitch is set outright, not by a difference, so exchangeEditValue isn't needed
    // and each step counts as a change.
    if (!canEditNotes()) {
        sent.melody->setNotesDisplayPitch(sent.notes, cents);
        return finishValueStep(sent, true, "Changing Note Display Pitch");
    }
    // The start is the nearest note of the scale, not the pitch itself, so the deviation survives
    // a free move. A note at 6030 cents whose nearest note is 60 starts from 6000; sent 61, the
    // change is 100 and the note goes to 6130.
    const int32_t noteNumber = sent.melody->getToneScale()->getNearestKeyNote(sent.getFirstNote()->getPitch());
    const float change = cents - exchangeEditValue(sent, cents, semitone * static_cast<float>(noteNumber), 0);
    if (change != 0 && _pitchSnapMode != SXPitchModeFree) {
        // Snapping works in whole semitones: a change of 200 cents gives 2, one of 40 gives 0.
        // Rounding comes first, since truncation alone would turn 1.99 into 1.
        sent.melody->transposeSelectedNotes(ZKTruncate(std::round(change / semitone)), _pitchSnapMode,
                                            keepsChromaticNotes(), getSnapToneScale(), 0);
        // Makes foldPitchCorrections act when the gesture ends, or earlier if a command calls it.
        // A free move leaves the flag alone.
        _notesWereEdited = true;
    } else if (change != 0)
        sent.melody->moveSelectedNotesPitch(change, SXPitchModeFree, false, nullptr, 0);
    finishValueStep(sent, change != 0, "Changing Note Pitch");
}

/// The distance from the note of the scale. When the user lets go of a slider, the notes are already there.
void SXEditorView::takeCentOffset(const SentValue& sent) {
    ZTToneScale* toneScale = sent.melody->getToneScale();
    const float pitch = sent.getFirstNote()->getPitch();
    const float offset = pitch - toneScale->getCentsForNote(toneScale->getNearestKeyNote(pitch));
    // The exchange takes place even if the move below is skipped, so that the kept value follows
    // the control.
    const float change = sent.number - exchangeEditValue(sent, sent.number, offset, 0);
    // While a drag is held this is true against false, and the notes move. On its release it is
    // true against true, and they stay. A typed number has false against true and moves them in
    // its single step.
    if (_valueEditIsDrag != sent.isLast && change != 0) {
        const bool isChanged = sent.melody->moveSelectedNotesPitch(change, SXPitchModeFree, false, nullptr, 0);
        nameEdit("Changing Note Pitch");
        // With one note, the inspectors can follow during the drag; with several, they wait for
        // the last step.
        if (isChanged && !sent.isLast && sent.notes->getCount() == 1)
            selectionDidChange(false);
    }
    if (sent.isLast)
        selectionDidChange(false);
}

void SXEditorView::takeWantsTransition(const SentValue& sent) {
    sent.melody->setSelectedNotesWantPitchTransition(ZKTruncate(sent.number) > 0);
    nameEdit("Changing Transition Mode");
}

// -- Time

void SXEditorView::moveNotesBackward(const SentValue& sent) { moveNotesByGrid(sent, -1); }

void SXEditorView::moveNotesForward(const SentValue& sent) { moveNotesByGrid(sent, 1); }

void SXEditorView::moveNotesByGrid(const SentValue& sent, int32_t direction) {
    // This grid value stands for bars and is no length. Multiplied by the direction it would give
    // a step of one quantum the wrong way, so the step is taken from the time track instead.
    constexpr int32_t bar = -1;
    const int32_t grid = SXZoroView::getQuantizeQuanta();
    const int32_t quanta =
        grid == bar ? SXGetBarStep(getArrangement()->getTimeTrack(), sent.notes, direction) : direction * grid;
    sent.melody->moveSelectedNotesByQuanta(quanta, getEffectiveQuantizeQuanta());
    nameEdit("Moving Note Time");
    closeUndoStep(); // this may be a command without an event
}

void SXEditorView::takeQuantizeAmount(const SentValue& sent) {
    sent.melody->applyQuantizeRatio(ZKList::createWithList(sent.melody->getSelectedNotes()), getCurrentTrackMelody(),
                                    sent.number);
    nameEdit("Changing Note Quantize");
}

/// The grid, or the track of that number.
void SXEditorView::chooseQuantizeSource(const SentValue& sent) {
    SXArrangement* arrangement = getArrangement();
    // Tracks are counted from 1 here: 1 gives index 0, while 0 gives index -1, the case of the
    // grid.
    arrangement->setCurrentTrack(arrangement->getTrackAtIndex(ZKTruncate(sent.number) - 1));
    if (_currentRepresentation)
        _currentRepresentation->invalidateRepresentationsOfType(ZTDisplayRep::Everything, SXEditorNoteQuantRepType);
    setNeedsDisplay();
}

// -- What is shown and heard

void SXEditorView::chooseShownMelody(const SentValue& sent) {
    // A track number of 0 or more shows that track's melody; a negative number removes the current
    // one. No selection is required, so there may be no melody.
    if (sent.number >= 0)
        showMelodyOfTrack(ZKTruncate(sent.number));
    else if (sent.melody)
        removeRepresentationsOfMelodies(ZKList::createWithObjects(sent.melody));
}

void SXEditorView::chooseAudibleTracks(const SentValue& sent) { setAudibleTracksMode(ZKTruncate(sent.number)); }

// -- The detection, while its notes are corrected

SXSourceWave* SXEditorView::getDefinitionSourceWave() {
    // Answers null while notes can be edited, and when there is no melody or no segment for its
    // first note. Callers take null as nothing to do.
    SXMelody* melody = canEditNotes() ? nullptr : getCurrentMelody();
    const SXWaveSegment* waveSegment = melody ? melody->getWaveSegmentOfFirstNote() : nullptr;
    return waveSegment ? waveSegment->getSourceWave() : nullptr;
}

void SXEditorView::takeDetectionSensitivity(const SentValue& sent) {
    SXSourceWave* sourceWave = getDefinitionSourceWave();
    if (!sourceWave)
        return;
    sourceWave->getDetectSoundfileParameters()->setPitchDetectionSensitivity(sent.number);
    // The parameter is set first because the redetection is to work with it; the undo step gets
    // its name only if the redetection reports success.
    if (redetectSelectedNotePitches())
        nameEdit("Redetecting Note Pitch");
}

// Shared path of the separation controls. The undo is registered before the change, while the
// parameters still have their former values, and the notes are separated afterwards from the new
// ones. The reference keeps the wave alive until then.
template <class Change>
void SXEditorView::changeSeparation(Change change) {
    const ZKRef<SXSourceWave> sourceWave = getDefinitionSourceWave();
    if (!sourceWave || !checkReseparationData(sourceWave))
        return;
    sourceWave->registerAnalysisUndo();
    change(sourceWave.get());
    separateNotesOfSourceWave(sourceWave);
}

void SXEditorView::takeSeparationSensitivity(const SentValue& sent) {
    changeSeparation([&](SXSourceWave* sourceWave) {
        sourceWave->getDetectSoundfileParameters()->setSeparationPeakLimit(sent.number);
    });
}

void SXEditorView::takeSilenceLimit(const SentValue& sent) {
    changeSeparation([&](SXSourceWave* sourceWave) {
        sourceWave->getDetectSoundfileParameters()->setSilenceNoteLimit(sent.number);
    });
}

void SXEditorView::takeSeparatesByPitch(const SentValue& sent) {
    changeSeparation([&](SXSourceWave* sourceWave) {
        // The control sends a switch as a number: 1 selects Melodic, 0 selects Percussive.
        sourceWave->getDetectSoundfileParameters()->setNoteSeparationMode(
            sent.number > 0.5F ? SXDetectSoundfileParameters::Melodic : SXDetectSoundfileParameters::Percussive);
    });
}

void SXEditorView::takeSeparationMode(const SentValue& sent) {
    changeSeparation([&](SXSourceWave* sourceWave) {
        sourceWave->getDetectSoundfileParameters()->setNoteSeparationMode(ZKTruncate(sent.number));
    });
}

void SXEditorView::toggleSuboctaveOnRedetection(const SentValue&) {
    // The sent number is ignored, so sending the same value twice returns to the former state.
    // Nothing is detected anew here.
    _usesSuboctaveOnRedetection = !_usesSuboctaveOnRedetection;
    selectionDidChange(true);
}

void SXEditorView::toggleCombFilterOnRedetection(const SentValue&) {
    _usesCombFilterOnRedetection = !_usesCombFilterOnRedetection;
    selectionDidChange(true);
}
