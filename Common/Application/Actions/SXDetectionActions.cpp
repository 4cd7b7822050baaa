// The sound of the current melody is analysed once more, or its notes become the analysis.

#include "Common/Application/Actions/SXApplicationActions.h"
#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXKeptAnalysis.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/SoundFiles/SXSaveMelodyDefinition.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Monitors/ZKProgressPanel.h"

namespace {

using App = SXSonopticApplication;

// The question and message formats also pass through here before they are filled in, so a
// translation has to keep their placeholders.
ZKString* textOf(const char* text) { return ZKLocalizedString(text, "Application"); }

// Gives an empty string for no sound or one without a path, so the callers can fill in their
// formats without a test of their own.
ZKString* getFileName(SXSourceWave* sourceWave) {
    ZKFilePath* path = sourceWave ? sourceWave->getSoundFilePath() : nullptr;
    return path ? path->getLastPathComponent() : ZKString::getEmptyString();
}

/// What a new detection is for. Questions and progress let others act, and then something else may be current.
struct Subject {
    // The view and melody are set first because findSourceWave() reads the melody. All three are
    // looked up once, so later steps stay with the same objects even if another view has become
    // current.
    explicit Subject(App& app) : view(app.getCurrentZoroView()), melody(app.getCurrentMelody()) {
        sourceWave = findSourceWave();
    }
    /// Null for a melody of several sounds.
    SXSourceWave* findSourceWave() const {
        // Null also without a melody, without segments or when the melody has no notes. One
        // segment and five notes give the segment's sound; two segments give null.
        const ZKList* waveSegments = melody ? melody->getAllWaveSegments() : nullptr;
        if (!waveSegments || waveSegments->getCount() != 1 || melody->getMelodyNotes()->getCount() == 0)
            return nullptr;
        return waveSegments->getFirstObject<SXWaveSegment>()->getSourceWave();
    }
    // Asks the held melody again and compares with the sound found at the start, so a melody that
    // has got another sound meanwhile no longer counts. The first test is needed because two nulls
    // would be equal.
    bool isThere() const { return sourceWave && findSourceWave() == sourceWave; }

    ZKRef<SXZoroView> view;
    ZKRef<SXMelody> melody;
    ZKRef<SXSourceWave> sourceWave;
};

// The same condition with which redetect() and resetDetection() begin, so the menu and the actions
// agree.
bool hasSourceWave(App& app) { return Subject(app).isThere(); }

/// One that fails leaves all as it was, and nothing to undo.
void detect(SXSourceWave* sourceWave, SXDetectSoundfileParameters* parameters) {
    // Must be taken before detectAgain() replaces the analysis, as it is what undo brings back.
    const ZKRef<SXKeptAnalysis> former = ZKNew<SXKeptAnalysis>(sourceWave);
    const ZKRef<ZKUndoManager> undoManager = sourceWave->getUndoManager();
    // Marks how far the current undo frame reaches. If it holds 3 steps and a failing detection
    // adds 2, the frame is cut back to 3, and the earlier steps stay.
    const int32_t stepCount = undoManager ? undoManager->getCurrentFrameInvocationCount() : 0;
    try {
        sourceWave->detectAgain(parameters);
    } catch (...) {
        if (undoManager)
            undoManager->truncateCurrentFrame(stepCount);
        // Passes the same exception on, so neither the undo step below nor the caller's remaining
        // steps happen.
        throw;
    }
    // Reached only after a detection that succeeded.
    sourceWave->registerAnalysisUndo(former);
}

/// The panel closes a little later than the work ends, so that it can be seen.
void detectWithProgress(SXSourceWave* sourceWave, SXDetectSoundfileParameters* parameters) {
    constexpr double closingDelay = 0.5;
    ZKProgressPanel* panel = ZKProgressPanel::getSharedProgressPanel();
    panel->setProgress(0);
    // Nothing here asks whether the user has cancelled, so the panel does not offer it.
    panel->setCancelable(false);
    panel->setTitle(textOf("Open"));
    panel->setMessage(ZKString::createWithFormatString(textOf("Redetecting %s"), getFileName(sourceWave)));
    panel->begin();
    // Set up before the work starts, so that the panel also closes when detect() raises.
    const ZKScopeExit end([panel] { panel->endAfterDelay(closingDelay); });
    detect(sourceWave, parameters);
}

/// The current melody gets the new notes, and where the analysis itself is edited, the phrase its bars.
void takeNewDetection(const Subject& subject) {
    // May be null. Then the bars are left alone, but the melody still gets its notes.
    SXArrangement* arrangement = subject.view->getArrangement();
    if (!subject.view->canEditNotes() && arrangement) {
        arrangement->getTimeTrack()->takeBarPositionsFrom(subject.sourceWave->getTimeTrack());
        arrangement->postTimeScaleChange(0);
    }
    subject.melody->redetectNotes(subject.sourceWave);
    // The segment is asked for after redetectNotes(), so it is the one that the melody has with
    // its new notes.
    if (subject.view->isDefinitionView())
        subject.sourceWave->setEditedWaveSegment(subject.melody->getAllWaveSegments()->getFirstObject<SXWaveSegment>());
}

/// Where the analysis itself is edited, it is saved with the phrase's tone scale.
void takeNewToneScale(const Subject& subject) {
    // Has to run after the change, since it copies from the sound's present scale. The arrangement
    // keeps its own scale object and only takes over the values.
    if (subject.view->isDefinitionView())
        subject.view->getArrangement()->getToneScale()->takeValuesFromToneScale(subject.sourceWave->getToneScale());
}

/// What is played stops meanwhile, and goes on afterwards, also when the change fails. The step is called what the menu
/// calls it.
template <class Change>
void changeSourceWave(const Subject& subject, const char* stepName, Change change) {
    // Frame for both ways of detecting: the caller hands over the work as a function, which runs
    // exactly once between the stop and the refresh.
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    const bool wasPlaying = timeManager->stopForChange();
    // Runs on every way out, also while an exception is under way. An exception that left this
    // clean-up would end the program, hence the call without raising.
    const ZKScopeExit end([=] {
        if (wasPlaying)
            ZKCallWithoutRaising([=] { timeManager->goOnPlaying(); });
    });
    // The view has to hear of it while the old time track still stands. If the change raises,
    // everything after it is skipped, and only the playback is taken up again.
    subject.view->timeTrackWillChange();
    change();
    takeNewToneScale(subject);
    subject.view->setUndoActionName(textOf(stepName), false);
    subject.view->invalidateAllRepresentations();
    subject.view->refreshToolState();
    subject.view->revealAllPitches();
}

// -- With the user's parameters

bool confirmDetection(App& app, SXSourceWave* sourceWave, SXDetectSoundfileParameters* parameters) {
    // A missing title counts as automatic too, so a null never gets into the format.
    ZKString* title = parameters->getTitle();
    const bool isAutomatic = !title || title->isEqualToCString("SXAutomaticSoundfileParameters");
    ZKString* format = isAutomatic ? textOf("Do You Really Want to Redetect File \"%s\" with Automatic Parameters?")
                                   : textOf("Do You Really Want to Redetect File \"%s\" with Parameter Set \"%s\"?");
    // The number of arguments has to fit the format chosen above: one placeholder for the
    // automatic question, two for a named parameter set.
    ZKString* question = isAutomatic ? ZKString::createWithFormatString(format, getFileName(sourceWave))
                                     : ZKString::createWithFormatString(format, getFileName(sourceWave), title);
    // A result of 1 means that the user declined; any other goes ahead.
    return app.runAlertPanel(textOf("Redetect Audio File"), question, textOf("Yes"), textOf("Cancel")) != 1;
}

void redetect(App& app) {
    const Subject subject(app);
    if (!subject.isThere() || SXTellIfDefinitionIsOpenElsewhere(subject.sourceWave, subject.melody))
        return;
    // Created once before the question, so the set that the user confirms is the one that is used.
    const ZKRef<SXDetectSoundfileParameters> parameters =
        SXDetectSoundfileParameters::createForSoundFile(subject.sourceWave->getSoundFilePath());
    // The sound is checked a second time after the answer, because the melody may have changed
    // while the question was open.
    if (!confirmDetection(app, subject.sourceWave, parameters) || !subject.isThere())
        return;
    changeSourceWave(subject, "Redetect Audio File", [&] {
        detectWithProgress(subject.sourceWave, parameters);
        takeNewDetection(subject);
    });
}

// -- As another kind of sound

enum Material : int32_t { Melodic, Percussive, Polyphonic };

// Indexed by Material, so the order has to be the same: Percussive is 1 and gives the second name.
constexpr const char* stepNames[] = {"Reset Detection to Melodic Mode", "Reset Detection to Percussive Mode",
                                     "Reset Detection to Polyphonic Mode"};

// Only Melodic gets tonal notes and adapted pitch transitions, and only the other two get
// event-based playing. Percussive and Polyphonic differ in the separation mode alone, which is the
// number of the enumerator, so renumbering Material would change the detection.
ZKRef<SXDetectSoundfileParameters> createParameters(Material material, SXSourceWave* sourceWave) {
    ZKRef<SXDetectSoundfileParameters> parameters = ZKNew<SXDetectSoundfileParameters>();
    parameters->setReferenceTimeTrack(sourceWave->getTimeTrack());
    parameters->setNoteSeparationMode(material);
    parameters->setNotesHaveTonalMeaning(material == Melodic);
    parameters->setShouldAdaptPitchTransition(material == Melodic);
    parameters->setWantsEventBasedPlayAlgorithm(material != Melodic);
    return parameters;
}

/// A present analysis knows the sound well enough for all materials.
template <Material material>
void resetDetection(App& app) {
    // Version 26 itself already counts as new enough; an analysis of version 25 is detected again.
    constexpr int32_t firstVersionForAllMaterials = 26;
    const Subject subject(app);
    if (!subject.isThere() || SXTellIfDefinitionIsOpenElsewhere(subject.sourceWave, subject.melody))
        return;
    changeSourceWave(subject, stepNames[material], [&] {
        // Leaves only the function handed over, not changeSourceWave(), so the tone scale, the
        // undo name and the refresh still follow. No progress panel is shown on this way, and the
        // melody is passed along instead of going through takeNewDetection().
        if (subject.sourceWave->getAnalysisVersion() >= firstVersionForAllMaterials)
            return subject.sourceWave->changeMaterialMode(material, subject.melody);
        detectWithProgress(subject.sourceWave, createParameters(material, subject.sourceWave));
        takeNewDetection(subject);
    });
}

// -- From the notes

bool canWriteDefinition(App& app) {
    // The order of the tests matters: the melody has to be there before it is asked, and the pool
    // is asked last about the sound of the first note.
    SXMelody* melody = app.getCurrentMelody();
    return app.canEditNotes() && melody && melody->canResetBaseSourceWaveToCurrentMelodyState() &&
           SXSourceWavePool::getSharedPool()->canWriteSXDFile(melody->getWaveSegmentOfFirstNote()->getSourceWave());
}

// Tests again what the menu tests, so that a call from elsewhere cannot get past the conditions.
void writeDefinition(App& app) {
    if (!canWriteDefinition(app))
        return;
    const ZKRef<SXMelody> melody = app.getCurrentMelody();
    const ZKRef<SXSourceWave> sourceWave = melody->getWaveSegmentOfFirstNote()->getSourceWave();
    if (SXTellIfDefinitionIsOpenElsewhere(sourceWave, melody))
        return;
    ZKString* question = ZKString::createWithFormatString(
        textOf("Do You Really Want to Set the SXD File for %s to the Current Definition State?"),
        getFileName(sourceWave));
    // The order counts: first the user's consent, then the question about replacing the file, and
    // only then the melody once more, since it may have changed during both questions. If one
    // fails, nothing is written and no undo step is named.
    if (app.runAlertPanel(textOf("Save SXD"), question, textOf("Save SXD"), textOf("Cancel")) != 1 &&
        SXSourceWavePool::getSharedPool()->askToReplaceSXDFile(sourceWave) &&
        melody->canResetBaseSourceWaveToCurrentMelodyState()) {
        melody->resetBaseSourceWaveToCurrentMelodyState();
        app.nameUndoStep("Save SXD from Current Edit State");
    }
}

} // namespace

// The table is built at the first call, and later calls return the same one. Each row has the
// action's name, what performs it and the test for whether it can be done.
const SXApplicationActions& SXGetDetectionActions() {
    static const SXApplicationActions actions = {
        {"SXRedetectWithCustomParametersAction", redetect, hasSourceWave},
        {"SXResetDetectionToMelodicModeAction", resetDetection<Melodic>, hasSourceWave},
        {"SXResetDetectionToPercussiveModeAction", resetDetection<Percussive>, hasSourceWave},
        {"SXResetDetectionToPolyphonicModeAction", resetDetection<Polyphonic>, hasSourceWave},
        {"SXResetBaseSourceWaveToCurrentMelodyStateAction", writeDefinition, canWriteDefinition},
    };
    return actions;
}
