// Commands that bring notes back to how they were recorded, silence them, or let chance vary them.

#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Melody/SXZoroViewSentValue.h"
#include "Common/UserInterface/Views/SXSecondaryView.h"
#include "ZKFoundation/ZKFoundation.h"

void SXZoroView::showChangedNotes(bool movesNotes) {
    if (movesNotes && _secondaryView)
        _secondaryView->setNeedsDisplay();
    selectionDidChange(false);
}

bool SXZoroView::resetNotes(const SentValue& sent) {
    struct Reset {
        std::string_view name;
        const char* undoTitle;
        void (*reset)(SXMelody& melody);
        bool movesNotes = false; ///< in the score, too
    };
    static constexpr Reset resets[] = {
        {"SXResetNotesPitchRelatedChangesAction", "Resetting Notes Pitch Related Changes",
         [](SXMelody& melody) { melody.resetNotesPitchRelatedChanges(melody.getSelectedNotes(true), 0); }, true},
        {"SXResetNotesPitchAction", "Resetting Notes Pitch",
         [](SXMelody& melody) { melody.resetNotesPitch(melody.getSelectedNotes(true), 0); }, true},
        {"SXResetNotesPitchAlignAction", "Resetting Pitch Modulation",
         [](SXMelody& melody) { melody.resetNotesPitchAlign(); }},
        {"SXResetNotesPitchWideAlignAction", "Resetting Pitch Drift",
         [](SXMelody& melody) { melody.resetNotesPitchWideAlign(); }},
        {"SXResetNotesPitchTransitionAction", "Resetting Pitch Transition",
         [](SXMelody& melody) { melody.resetNotesPitchTransition(); }},
        {"SXResetNotesFormantAction", "Resetting Notes Formants", [](SXMelody& melody) { melody.resetNotesFormant(); }},
        {"SXResetNotesFormantTransitionAction", "Resetting Formant Transition",
         [](SXMelody& melody) { melody.resetNotesFormantTransition(); }},
        {"SXResetNotesAmpAction", "Resetting Notes Amplitude", [](SXMelody& melody) { melody.resetNotesAmp(); }},
        {"SXResetNotesAmpTransitionAction", "Resetting Amplitude Transition",
         [](SXMelody& melody) { melody.resetNotesAmpTransition(); }},
        {"SXMuteNotesAction", "Muting Notes", [](SXMelody& melody) { melody.muteSelectedNotes(); }},
        {"SXResetNotesMuteAction", "Unmuting Notes", [](SXMelody& melody) { melody.resetNotesMute(); }},
        {"SXResetNotesQuantizeAction", "Resetting Notes Quantise",
         [](SXMelody& melody) {
             melody.applyQuantizeRatio(ZKList::createWithList(melody.getSelectedNotes()), nullptr, 0);
         }},
        {"SXResetNotesSpeedAngleAction", "Resetting Notes Attack",
         [](SXMelody& melody) { melody.resetSelectedSpeedAngles(); }},
    };
    const Reset* found = sent.findIn(resets);
    const ZKRef<SXMelody> melody = getCurrentMelody();
    if (found && melody) {
        found->reset(*melody);
        finishUndoStep(found->undoTitle);
        showChangedNotes(found->movesNotes);
    }
    return found;
}

bool SXZoroView::resetNotesTime(const SentValue& sent) {
    const bool keepsLength = sent.name == "SXResetNotesTimeCurveKeepingLengthAction";
    if (!keepsLength && sent.name != "SXResetNotesTimeCurveToOriginalAction")
        return false;
    const ZKRef<SXMelody> melody = getCurrentMelody();
    if (!melody)
        return true;
    int32_t result = SXMelody::TimeWasReset;
    if (keepsLength)
        melody->resetNotesTimeCurveKeepingLength(getEffectiveQuantizeQuanta());
    else
        result = melody->resetNotesTimeCurveToOriginal(getEffectiveQuantizeQuanta());
    if (result == SXMelody::NotEnoughSpaceToReset)
        tellUser("Reset", "Not enough space to reset to original length!");
    else
        finishUndoStep("Resetting Notes Time");
    _currentRepresentation->invalidateRepresentationsOfType(ZTDisplayRep::Everything, SXEditorNoteQuantRepType);
    showChangedNotes(true);
    return true;
}

// -- Chance

bool SXZoroView::randomizeNotes(const SentValue& sent) {
    constexpr float newNotes = 150; // cents
    constexpr float detuning = 5;
    struct Variation {
        std::string_view name;
        const char* undoTitle;
        void (*vary)(SXZoroView& view, SXMelody& melody, ZKList* notes);
        bool movesNotes;
    };
    static constexpr Variation variations[] = {
        {"SXRandomizeNotesMelodyPositionsAction", "Randomizing Pitch Positions",
         [](SXZoroView& view, SXMelody& melody, ZKList* notes) {
             melody.randomizeNotesPitch(notes, newNotes, view._pitchSnapMode);
         },
         true},
        {"SXRandomizeNotesPitchPositionsAction", "Randomizing Pitch Positions",
         [](SXZoroView&, SXMelody& melody, ZKList* notes) { melody.randomizeNotesPitch(notes, detuning, 0); }, true},
        {"SXRandomizeNotesTimeCourseAction", "Randomizing Time Course",
         [](SXZoroView& view, SXMelody& melody, ZKList* notes) {
             if (view.editsNoteAttacks()) {
                 melody.randomizeSpeedAngles(notes, 0.3F);
                 melody.finishSpeedCurveEdit();
             }
             melody.randomizeNotesTimeCourse(notes, 0.01F);
         },
         false},
    };
    const Variation* found = sent.findIn(variations);
    const ZKRef<SXMelody> melody = getCurrentMelody();
    const ZKRef<ZKList> notes = getSelectedNotes();
    if (found && melody && notes->getCount() > 0) {
        found->vary(*this, *melody, notes);
        finishUndoStep(found->undoTitle);
        showChangedNotes(found->movesNotes);
    }
    return found;
}
