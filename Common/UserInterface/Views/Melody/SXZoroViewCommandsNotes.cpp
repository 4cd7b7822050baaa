// Commands that bring notes back to how they were recorded, silence them, or let chance vary them.

#include "Common/Model/Melody/Edits/SXInvertPitchRange.h"
#include "Common/Model/Melody/Notes/SXNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Melody/SXZoroViewActions.h"
#include "ZKFoundation/ZKFoundation.h"

namespace {

using M = SXMelody;

/// Whether one of the selected notes has a change of these kinds.
template <bool (SXMelody::*... tests)()>
bool hasChanges(SXZoroView& view) {
    // The test for selected notes has to come first, because the melody is then used without a
    // null test. The others run in the order of the template arguments and stop at the first that
    // is true.
    return view.hasSelectedNotesToEdit() && ((view.getCurrentMelody()->*tests)() || ...);
}

// -- Pitch ranges

template <int32_t semitones>
void expandPitchRange(SXMelody& melody, ZKList* notes, SXZoroView& view) {
    // Pitch is counted in cents here. One function serves both directions: expandPitchRange<1>
    // passes 100, and expandPitchRange<-1> passes -100, which compresses.
    constexpr float semitone = 100;
    melody.expandNotesPitchRange(notes, semitones * semitone, view.getActivePitchSnapMode());
}

// The snap mode comes from the melody and not from the view as in expandPitchRange, so the result
// does not depend on what the user has set there.
void zeroPitchRange(SXMelody& melody, ZKList* notes) {
    melody.zeroNotesPitchRange(notes, melody.notesHaveTonalMeaning() ? SXPitchModeNotes : SXPitchModeFree);
}

// -- Chance

template <int32_t cents>
void detune(SXMelody& melody, ZKList* notes) {
    // A 0 is passed where chooseOtherNotes passes the snap mode of the view, so the view's setting
    // has no say in this slight detuning.
    melody.randomizeNotesPitch(notes, cents, 0);
}

void chooseOtherNotes(SXMelody& melody, ZKList* notes, SXZoroView& view) {
    // This is one and a half semitones, more than the 100 cents from one semitone to the next,
    // whereas detune<5> stays far below that.
    constexpr float cents = 150;
    melody.randomizeNotesPitch(notes, cents, view.getPitchSnapMode());
}

void varyTimeCourse(SXMelody& melody, ZKList* notes, SXZoroView& view) {
    // Attacks vary only while the view edits them. Their speed curve edit is finished before the
    // time course is touched, which varies in either case.
    if (view.editsNoteAttacks()) {
        melody.randomizeSpeedAngles(notes, 0.3F);
        melody.finishSpeedCurveEdit();
    }
    melody.randomizeNotesTimeCourse(notes, 0.01F);
}

} // namespace

// The table is built at the first call and shared by all views from then on. Its entries must
// therefore keep no view or melody; they get the view when a command is tested or performed.
const SXZoroView::ValueActions& SXZoroView::getNoteCommands() {
    // Commands without a change of their own to look for need no more than selected notes that can
    // be edited.
    constexpr auto canEdit = &SXZoroView::hasSelectedNotesToEdit;
    constexpr const char* pitchRangeTitle = "Changing Pitch Positions";
    // A row holds the name of the action, what it does, when it is available, and the title of its
    // undo step. The two time curve rows have no title, because resetNotesTime finishes the step
    // itself.
    static const ValueActions commands = {
        {"SXResetNotesPitchRelatedChangesAction",
         SXNoteEdit([](M& melody) { melody.resetNotesPitchRelatedChanges(melody.getSelectedNotes(true), 0); }),
         hasChanges<&M::selectionHasPitchChanges, &M::selectionHasModulationChanges, &M::selectionHasDriftChanges,
                    &M::selectionHasPitchTransitionChanges>,
         "Resetting Notes Pitch Related Changes"},
        {"SXResetNotesPitchAction",
         SXNoteEdit([](M& melody) { melody.resetNotesPitch(melody.getSelectedNotes(true), 0); }),
         hasChanges<&M::selectionHasPitchChanges>, "Resetting Notes Pitch"},
        {"SXResetNotesPitchAlignAction", SXNoteEdit(&M::resetNotesPitchAlign),
         hasChanges<&M::selectionHasModulationChanges>, "Resetting Pitch Modulation"},
        {"SXResetNotesPitchWideAlignAction", SXNoteEdit(&M::resetNotesPitchWideAlign),
         hasChanges<&M::selectionHasDriftChanges>, "Resetting Pitch Drift"},
        {"SXResetNotesPitchTransitionAction", SXNoteEdit(&M::resetNotesPitchTransition),
         hasChanges<&M::selectionHasPitchTransitionChanges>, "Resetting Pitch Transition"},
        {"SXResetNotesFormantAction", SXNoteEdit(&M::resetNotesFormant), hasChanges<&M::selectionHasFormantChanges>,
         "Resetting Notes Formants"},
        {"SXResetNotesFormantTransitionAction", SXNoteEdit(&M::resetNotesFormantTransition),
         hasChanges<&M::selectionHasFormantTransitionChanges>, "Resetting Formant Transition"},
        {"SXResetNotesAmpAction", SXNoteEdit(&M::resetNotesAmp), hasChanges<&M::selectionHasAmplitudeChanges>,
         "Resetting Notes Amplitude"},
        {"SXResetNotesAmpTransitionAction", SXNoteEdit(&M::resetNotesAmpTransition),
         hasChanges<&M::selectionHasAmpTransitionChanges>, "Resetting Amplitude Transition"},
        {"SXMuteNotesAction", SXNoteEdit(&M::muteSelectedNotes), hasChanges<&M::selectionHasUnmutedNotes>,
         "Muting Notes"},
        {"SXResetNotesMuteAction", SXNoteEdit(&M::resetNotesMute), hasChanges<&M::selectionHasMutedNotes>,
         "Unmuting Notes"},
        {"SXResetNotesQuantizeAction", SXNoteEdit([](M& melody) {
             // A ratio of 0 takes the quantization out again, just as reassignScorePositions does
             // before it looks for new places. The list is made anew from the selection.
             melody.applyQuantizeRatio(ZKList::createWithList(melody.getSelectedNotes()), nullptr, 0);
         }),
         nullptr, "Resetting Notes Quantise"},
        {"SXResetNotesSpeedAngleAction", SXNoteEdit(&M::resetSelectedSpeedAngles),
         hasChanges<&M::selectionHasSpeedAngleChanges>, "Resetting Notes Attack"},

        {"SXResetNotesTimeCurveKeepingLengthAction", [](SXZoroView& view) { view.resetNotesTime(true); }, canEdit},
        {"SXResetNotesTimeCurveToOriginalAction", [](SXZoroView& view) { view.resetNotesTime(false); }, canEdit},

        {"SXExpandNotesPitchRangeAction", SXNoteEdit(expandPitchRange<1>), canEdit, pitchRangeTitle},
        {"SXCompressNotesPitchRangeAction", SXNoteEdit(expandPitchRange<-1>), canEdit, pitchRangeTitle},
        {"SXZeroNotesPitchRangeAction", SXNoteEdit(zeroPitchRange), canEdit, pitchRangeTitle},
        {"SXInvertNotesPitchRangeAction", SXNoteEdit(SXInvertPitchRange), canEdit, pitchRangeTitle},

        {"SXRandomizeNotesMelodyPositionsAction", SXNoteEdit(chooseOtherNotes), canEdit, "Randomizing Pitch Positions"},
        {"SXRandomizeNotesPitchPositionsAction", SXNoteEdit(detune<5>), canEdit, "Randomizing Pitch Positions"},
        {"SXRandomizeNotesTimeCourseAction", SXNoteEdit(varyTimeCourse), canEdit, "Randomizing Time Course"},
    };
    return commands;
}

// Only the way back to the original length can fail, since the notes may need more room than there
// is. Keeping the length reports no result.
void SXZoroView::resetNotesTime(bool keepsLength) {
    const ZKRef<SXMelody> melody = getCurrentMelody();
    if (!melody)
        return;
    // This start value lets the branch that keeps the length, which sets no result, count as a
    // success below.
    int32_t result = SXMelody::TimeWasReset;
    if (keepsLength)
        melody->resetNotesTimeCurveKeepingLength(getEffectiveQuantizeQuanta());
    else
        result = melody->resetNotesTimeCurveToOriginal(getEffectiveQuantizeQuanta());
    // A failed reset finishes no undo step, so the user gets a message and no empty step to take
    // back.
    if (result == SXMelody::NotEnoughSpaceToReset)
        tellUser("Reset", "Not enough space to reset to original length!");
    else
        finishUndoStep("Resetting Notes Time");
    // The quantization displays are invalidated before the notes are shown again, so that they are
    // not drawn from what they held before. This happens after a failed reset, too.
    _currentRepresentation->invalidateRepresentationsOfType(ZTDisplayRep::Everything, SXEditorNoteQuantRepType);
    showChangedNotes();
}
