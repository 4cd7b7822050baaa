// Actions for the notes and the tempo map that the current view shows. The view carries them out; here is said when
// they can be done.

#include "Common/Application/Actions/SXApplicationActions.h"
#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyNote.h"
#include "Common/Model/Melody/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"

namespace {

using App = SXSonopticApplication;

// Passes the action itself along, so one function serves nearly all rows and the view tells them
// apart by the action. Without a view nothing happens. The value is a mere 0 here; an action that
// needs one has its own function, as SXSelectPlayAlgorithmAction does.
void sendToView(App& app, ZKAction* action) {
    if (SXZoroView* view = app.getCurrentZoroView())
        view->performActionWithValue(action, 0, nullptr);
}

// -- What there must be

bool hasNotes(App& app) {
    // False without a melody as well as for an empty one, so tests that build on this one may use
    // the current melody without asking for null.
    SXMelody* melody = app.getCurrentMelody();
    return melody && melody->getMelodyNotes()->getCount() > 0;
}

// The notes are asked for first, so the view's selection is read only when a melody with notes is
// current.
bool hasSelection(App& app) { return hasNotes(app) && app.getCurrentZoroView()->getSelectedNotes()->getCount() > 0; }

// Stricter than hasNotes(): the notes must also be open to editing. Rows that only need something
// to work on use the plain test.
bool hasNotesToEdit(App& app) { return app.canEditNotes() && hasNotes(app); }

// hasChanges() builds on this one and relies on it for a melody that is not null.
bool hasSelectionToEdit(App& app) { return app.canEditNotes() && hasSelection(app); }

// Takes any number of tests of the melody, of which one that holds is enough; they are asked in
// order up to the first that does. For the row of all pitch related changes, a selection with only
// drift changes fails the first two tests, passes the third, and the fourth is not asked. The
// selection must come first, because the melody is used without a test for null.
template <bool (SXMelody::*... tests)()>
bool hasChanges(App& app) {
    return hasSelectionToEdit(app) && ((app.getCurrentMelody()->*tests)() || ...);
}

/// That of a melody that has only one, else null.
SXWaveSegment* getOnlyWaveSegment(App& app) {
    // A melody without segments gives null just like one with two, and so does a missing melody.
    // Notes are not looked at, which is why hasOnlyWaveSegment() asks for them separately.
    SXMelody* melody = app.getCurrentMelody();
    const ZKList* waveSegments = melody ? melody->getAllWaveSegments() : nullptr;
    return waveSegments && waveSegments->getCount() == 1 ? waveSegments->getFirstObject<SXWaveSegment>() : nullptr;
}

// The pointer turns into a bool: true for any arrangement, also one without melodies.
bool hasArrangement(App& app) { return app.getCurrentArrangement(); }

// One bar position is not enough, it takes at least two. The arrangement is tested first because
// its time track is used right after.
bool hasSeveralBarPositions(App& app) {
    return hasArrangement(app) && app.getCurrentArrangement()->getTimeTrack()->getBarPositions()->getCount() > 1;
}

// Narrows another test to the case that notes may be stretched. The test is a template argument
// and not a parameter, so each combination is a plain function of the app and fits into the tables
// like the others.
template <bool (*test)(App& app)>
bool withStretch(App& app) {
    return test(app) && app.canStretchNotes();
}

/// One note, or one and the silence or noise after it.
bool hasSingleNote(App& app) {
    if (!hasSelection(app))
        return false;
    // A single note passes whatever its kind. Of two, the last in the list has to be non-tonal: a
    // note followed by noise passes, while two tonal notes, or noise followed by a note, do not.
    // Three or more always fail.
    const ZKRef<ZKList> notes = app.getCurrentZoroView()->getSelectedNotes();
    return notes->getCount() == 1 || (notes->getCount() == 2 && notes->getLastObject<SXMelodyNote>()->isNonTonal());
}

// Both halves are needed: a melody can have its one segment and still no notes, or notes from
// several segments.
bool hasOnlyWaveSegment(App& app) { return hasNotes(app) && getOnlyWaveSegment(app); }

// Separate from the function of the same name in SXDetectionActions.cpp, as both are local to
// their files. That one asks whether the melody can reset its sound; this one asks for a sound
// file instead.
bool canWriteDefinition(App& app) {
    if (!hasNotesToEdit(app))
        return false;
    // Null for a melody without segments, and the sound may be missing as well, so each step is
    // tested before the next one uses it. With several segments only the first one counts.
    const auto* first = app.getCurrentMelody()->getAllWaveSegments()->getFirstObject<SXWaveSegment>();
    SXSourceWave* sourceWave = first ? first->getSourceWave() : nullptr;
    return sourceWave && sourceWave->getSoundFile() && SXSourceWavePool::getSharedPool()->canWriteSXDFile(sourceWave);
}

/// Notes that were moved against each other no longer fit the bars that their sounds would get.
bool canWriteArrangementProperties(App& app) {
    // The arrangement has to be there before its melodies are fetched below.
    if (!app.canEditNotes() || !hasArrangement(app))
        return false;
    // Fetched once, so the loop and the count at the end speak of the same list.
    const ZKRef<ZKList> melodies = app.getCurrentArrangement()->getMelodiesWithNotes();
    // A single melody that cannot be reset rules out the whole arrangement: with three melodies of
    // which the second fails, the third is not asked.
    for (SXMelody* melody : ZKEach<SXMelody>(melodies))
        if (!melody->canResetBaseSourceWaveToCurrentMelodyState())
            return false;
    // The loop also passes when there is nothing to go through, so an arrangement without notes is
    // turned down here.
    return melodies->getCount() > 0;
}

} // namespace

// -- Notes

const SXApplicationActions& SXGetNoteActions() {
    using M = SXMelody;
    // Each row gives the name, what performs the action and when it can be done; a few rows leave
    // out the test. Resets of one property ask for a selected note with just that change, so they
    // are offered only where there is something to take back. Separating notes needs notes or a
    // selection, but does not ask whether notes can be edited. Rows with a null performer serve
    // only for their test. In tests written in place, the condition that guards against null
    // stands first.
    static const SXApplicationActions actions = {
        {"SXResetNotesPitchAction", sendToView, hasChanges<&M::selectionHasPitchChanges>},
        {"SXResetNotesPitchAlignAction", sendToView, hasChanges<&M::selectionHasModulationChanges>},
        {"SXResetNotesPitchWideAlignAction", sendToView, hasChanges<&M::selectionHasDriftChanges>},
        {"SXResetNotesPitchTransitionAction", sendToView, hasChanges<&M::selectionHasPitchTransitionChanges>},
        {"SXResetNotesPitchRelatedChangesAction", sendToView,
         hasChanges<&M::selectionHasPitchChanges, &M::selectionHasModulationChanges, &M::selectionHasDriftChanges,
                    &M::selectionHasPitchTransitionChanges>},
        {"SXResetNotesFormantAction", sendToView, hasChanges<&M::selectionHasFormantChanges>},
        {"SXResetNotesFormantTransitionAction", sendToView, hasChanges<&M::selectionHasFormantTransitionChanges>},
        {"SXResetNotesAmpAction", sendToView, hasChanges<&M::selectionHasAmplitudeChanges>},
        {"SXResetNotesAmpTransitionAction", sendToView, hasChanges<&M::selectionHasAmpTransitionChanges>},
        {"SXResetNotesMuteAction", sendToView, hasChanges<&M::selectionHasMutedNotes>},
        {"SXResetNotesSpeedAngleAction", sendToView, hasChanges<&M::selectionHasSpeedAngleChanges>},
        {"SXMuteNotesAction", sendToView, hasSelectionToEdit},
        {"SXResetNotesTimeCurveKeepingLengthAction", sendToView, hasSelectionToEdit},
        {"SXResetNotesTimeCurveToOriginalAction", sendToView, hasSelectionToEdit},
        {"SXRandomizeNotesMelodyPositionsAction", sendToView, hasSelectionToEdit},
        {"SXRandomizeNotesPitchPositionsAction", sendToView, hasSelectionToEdit},
        {"SXRandomizeNotesTimeCourseAction", sendToView, hasSelectionToEdit},
        {"SXResetNotesQuantizeAction", sendToView},

        {"SXReAssignScoreNotesAction", sendToView, hasSelection},
        {"SXSeparateTrillAction", sendToView, hasSingleNote},
        {"SXSeparateSlideAction", sendToView, hasSingleNote},
        {"SXSeparateNotesToBeatsAction", sendToView,
         [](App& app) { return hasSelection(app) && app.getCurrentZoroView()->getQuantizeQuanta() > 0; }},
        {"SXSeparateNotesToBeatsWithTimeMapAction", sendToView,
         [](App& app) { return hasSelection(app) && app.getTimeMap() != nullptr; }},
        {"SXIncreaseSeparationSensitivityAction", sendToView, hasNotes},
        {"SXDecreaseSeparationSensitivityAction", sendToView, hasNotes},
        {"SXTakeShouldSeparateByPitchAction", sendToView, hasNotes},
        {"SXToggleShouldMakeGroupOnTrillOrSlideSeparationAction", sendToView},
        {"SXMakeNoteGroupAction", sendToView},
        {"SXUngroupNotesAction", sendToView},
        {"SXSelectNoteGroupAction", sendToView},
        {"SXSelectGroupMainNoteAction", sendToView},
        {"SXSetNoteToGroupMainNoteAction", sendToView},

        {"SXTimeAdaptOriginalToScoreAction", sendToView,
         [](App& app) { return app.canEditNotes() && getOnlyWaveSegment(app); }},
        {"SXStretchByTwoAction", sendToView, hasNotesToEdit},
        {"SXReduceByTwoAction", sendToView, hasNotesToEdit},
        {"SXStretchByThreeAction", sendToView},
        {"SXReduceByThreeAction", sendToView},

        {"SXTakeShouldUseSuboctaveOnRedetection", sendToView},
        {"SXTakeShouldUseCombFilterOnRedetection", sendToView},
        {"SXResetAllManualNoteAssignsAction", sendToView},
        {"SXFindNoteAssignsForCurrentTuningAction", sendToView},
        {"SXFindTuningOffsetFromStandardTuning", sendToView},
        {"SXFindScaleAssumingOwnTuningAction", sendToView},
        {"SXFindScaleAssumingStandardTuningAction", sendToView},
        {"SXTakeToneScaleFromArrangementAction", sendToView},
        {"SXResetMelodyToDefinitionAction", sendToView, hasNotesToEdit},
        {"SXResetMelodyToDefinitionAndOriginalPositionAction", sendToView, hasNotesToEdit},
        {"SXEditAdvancedMelodyDefinitionAction", sendToView, canWriteDefinition},
        {"SXSetAllToArrangementPropertiesAction", sendToView, canWriteArrangementProperties},

        // Views and inspectors perform these.
        {"SXSetMidiSendToolAction", nullptr,
         [](App& app) { return app.getCurrentZoroView() && app.getCurrentZoroView()->isDefinitionView(); }},
        {"SXCorrectPitchAction", nullptr, withStretch<hasNotes>},
        {"SXApplyCorrectPitchAction", nullptr, withStretch<hasNotes>},
        {"SXQuantizeTempoAction", nullptr, withStretch<hasNotes>},
        {"SXApplyQuantizeTempoAction", nullptr, withStretch<hasNotes>},
        {"SXSelectPlayAlgorithmAction",
         [](App& app, ZKAction* action) {
             // The tag says which algorithm was chosen. Tag 2 is sent as 2.5, halfway to the next
             // number, so that cutting off the fraction gives 2 again and a small rounding error
             // cannot lead to a neighbour.
             if (SXZoroView* view = app.getCurrentZoroView())
                 view->performActionWithValue(action, static_cast<float>(action->getTag()) + 0.5F, nullptr);
         },
         ZKAlways},
    };
    return actions;
}

// -- The tempo map. With a stretch the notes go along.

const SXApplicationActions& SXGetTimeTrackActions() {
    // Where an action has a twin that stretches, the twin has the same test inside withStretch(),
    // so it is never available when the plain one is not. Whoever changes the test of one has to
    // change the other. Doubling and halving the tempo need only an arrangement, whereas evening
    // out tempo or beats needs more than one bar position. What is derived from a file or a
    // selection asks for the melody instead.
    static const SXApplicationActions actions = {
        {"SXArrTakeDoubleTempoAction", sendToView, hasArrangement},
        {"SXArrTakeDoubleTempoAndStretchAction", sendToView, withStretch<hasArrangement>},
        {"SXArrTakeHalfTempoAction", sendToView, hasArrangement},
        {"SXArrTakeHalfTempoAndStretchAction", sendToView, withStretch<hasArrangement>},
        {"SXArrTakeEqualTempoAction", sendToView, hasSeveralBarPositions},
        {"SXArrTakeEqualTempoAndStretchAction", sendToView, withStretch<hasSeveralBarPositions>},
        {"SXSetFollowingBarsToSameTempoAction", sendToView, hasSeveralBarPositions},
        {"SXSetFollowingBarsToSameTempoAndStretchAction", sendToView, withStretch<hasSeveralBarPositions>},
        {"SXSetEqualBeatsInCurrentBarAction", sendToView, hasSeveralBarPositions},
        {"SXSetEqualBeatsInCurrentBarAndStretchAction", sendToView, withStretch<hasSeveralBarPositions>},
        {"SXSetEqualBeatsInFollowingBarsAction", sendToView, hasSeveralBarPositions},
        {"SXSetEqualBeatsInFollowingBarsAndStretchAction", sendToView, withStretch<hasSeveralBarPositions>},
        {"SXSetSmoothTempoChangesAction", sendToView, hasSeveralBarPositions},
        {"SXSetSmoothTempoChangesAndStretchAction", sendToView, withStretch<hasSeveralBarPositions>},
        {"SXSetFollowingBarsToSameSignatureAction", sendToView, hasSeveralBarPositions},
        {"SXSetStartToSoundZeroAction", sendToView, hasOnlyWaveSegment},
        {"SXDeriveTempoFromFileDurationAction", sendToView, hasOnlyWaveSegment},
        {"SXDefineBarDurationFromSelectionAction", sendToView, hasSelection},
        {"SXTakeTimeFromMelodyDefinitionAction", sendToView, hasNotes},
        {"SXTakeTimeFromMelodyDefinitionAndStretchAction", sendToView, withStretch<hasNotes>},
        {"SXTakeTimeFromArrangementAction", sendToView},
        {"SXOptimizeTempoAction", sendToView},
    };
    return actions;
}

// -- All tracks, and what a developer tries out

namespace {

// The number is part of the function's type, so that each variant can stand in the table as a
// function of the app alone. It is handed on unchanged; the rows use -1, 0 and 2.
template <int32_t octaveStart>
void duplicateTracks(App& app) {
    app.duplicateAllMelodies(octaveStart);
}

} // namespace

const SXApplicationActions& SXGetTrackActions() {
    // Every row can always be called, also with no melody or view, so whatever an action needs it
    // has to test itself. Methods of the application stand here beside functions that take the
    // application as their argument.
    static const SXApplicationActions actions = {
        {"SXSetAllNotesToAveragePositionAction",
         [](App& app) {
             // Needed because nothing has checked before the call that a melody is current;
             // without one the action does nothing.
             if (SXMelody* melody = app.getCurrentMelody())
                 melody->setAllNotesToAveragePosition();
         },
         ZKAlways},
        {"SXEmptyAllTracksAction", &App::emptyAllTracks, ZKAlways},
        {"SXDuplicateAllMelodiesAction", duplicateTracks<-1>, ZKAlways},
        {"SXDuplicateAllMelodiesActionWithOctaving", duplicateTracks<0>, ZKAlways},
        {"SXDuplicateAllMelodiesActionWith12StringType", duplicateTracks<2>, ZKAlways},
        {"SXTakeMelodyDetectSoundfileParametersFromSourceWavesAction", &App::takeDetectionParametersFromSourceWaves,
         ZKAlways},
        {"SXGenerateTransformationFilterAction", &App::generateTransformationFilter, ZKAlways},
        {"SXGenerateTransformationFilterFromNoteAction", &App::generateTransformationFilterFromNote, ZKAlways},
        {"SXGenerateTransformationFilterUsingPhasesAction", &App::generateTransformationFilterUsingPhases, ZKAlways},
        {"SXOpenTransformationFilterAction", &App::openTransformationFilter, ZKAlways},
        {"SXOpenTransformationFilterForAllAction", &App::openTransformationFilterForAll, ZKAlways},
        {"SXSaveTransformationFilterAction", &App::saveTransformationFilter, ZKAlways},
        {"SXRepeatTestDetectionAction", [](App&) {}, ZKAlways},
        {"SXSourceWaveTestAction", [](App&) {}, ZKAlways},
        {"SXTestTestParameterValueAndIndexAction", [](App&) {}, ZKAlways},
    };
    return actions;
}
