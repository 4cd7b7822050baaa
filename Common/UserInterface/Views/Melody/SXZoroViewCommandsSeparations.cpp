// Commands that separate notes, find their places in the score, and change what sound files say of their notes.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/UserInterface/SoundFiles/SXSaveMelodyDefinition.h"
#include "Common/UserInterface/Views/Melody/SXZoroViewActions.h"
#include "Common/UserInterface/Views/SXMelodyViewHost.h"
#include "Common/UserInterface/Views/SXSecondaryView.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKFoundation/ZKFoundation.h"

namespace {

/// How far from its beat a note may be cut, as a part of the distance to the next beat.
constexpr float splitWidth = 0.1F;

/// One note, or one and the silence or noise after it.
bool hasSingleNote(SXZoroView& view) {
    // An empty selection fails, as do two tonal notes. Of two, only the last is looked at, so the
    // order in the list matters.
    const ZKRef<ZKList> notes = view.getSelectedNotes();
    return notes->getCount() == 1 || (notes->getCount() == 2 && notes->getLastObject<SXMelodyNote>()->isNonTonal());
}

bool canWriteDefinition(SXZoroView& view) {
    if (!view.hasNotesToEdit())
        return false;
    // The first wave segment stands for the whole melody. A melody without segments gives null
    // here, which the tests below turn into a refusal.
    const auto* first = view.getCurrentMelody()->getAllWaveSegments()->getFirstObject<SXWaveSegment>();
    SXSourceWave* sourceWave = first ? first->getSourceWave() : nullptr;
    return sourceWave && sourceWave->getSoundFile() && SXSourceWavePool::getSharedPool()->canWriteSXDFile(sourceWave);
}

/// Notes that were moved against each other no longer fit the bars that their sounds would get.
bool canWriteArrangementProperties(SXZoroView& view) {
    if (!view.canEditNotes() || !view.getArrangement())
        return false;
    // One melody that cannot be reset rules out the command for the whole arrangement, because the
    // command writes to the files of all of them.
    const ZKRef<ZKList> melodies = view.getArrangement()->getMelodiesWithNotes();
    for (SXMelody* melody : ZKEach<SXMelody>(melodies))
        if (!melody->canResetBaseSourceWaveToCurrentMelodyState())
            return false;
    // Without melodies the loop finds nothing to object to, so the empty arrangement has to be
    // refused here.
    return melodies->getCount() > 0;
}

} // namespace

const SXZoroView::ValueActions& SXZoroView::getSeparationCommands() {
    using View = SXZoroView;
    // Makes an action of a method that needs a melody and notes. Both are fetched when the command
    // is performed, not when the table is built, and without them nothing happens. The method
    // pointer is captured by value, since the parameter is gone once withNotes returns.
    constexpr auto withNotes = [](void (View::*separate)(SXMelody * melody, ZKList * notes)) {
        return [separate](View& view) {
            const ZKRef<SXMelody> melody = view.getCurrentMelody();
            const ZKRef<ZKList> notes = view.getSelectedNotes();
            if (melody && notes->getCount() > 0)
                (view.*separate)(melody, notes);
        };
    };
    // Ten such steps lead from 0 to the highest sensitivity of 2. As a constant expression it can
    // be used in the lambdas below without being captured.
    constexpr float sensitivityStep = 0.2F;
    static const ValueActions commands = {
        {"SXReAssignScoreNotesAction", withNotes(&View::reassignScoreNotes), &View::hasSelectedNotes},
        {"SXSeparateTrillAction", withNotes(&View::separateTrill), hasSingleNote},
        {"SXSeparateSlideAction", withNotes(&View::separateSlide), hasSingleNote},
        {"SXSeparateNotesToBeatsAction", withNotes(&View::separateNotesToGrid),
         [](View& view) { return view.hasSelectedNotes() && view.getQuantizeQuanta() > 0; }},
        {"SXSeparateNotesToBeatsWithTimeMapAction", withNotes(&View::separateNotesToTimeMap),
         [](View& view) { return view.hasSelectedNotes() && SXTransportServices::get()->getTimeMap(); }},

        {"SXIncreaseSeparationSensitivityAction", [](View& view) { view.changeSeparationSensitivity(sensitivityStep); },
         &View::hasNotes},
        {"SXDecreaseSeparationSensitivityAction",
         [](View& view) { view.changeSeparationSensitivity(-sensitivityStep); }, &View::hasNotes},
        {"SXEditAdvancedMelodyDefinitionAction", &View::openDefinitionEditor, canWriteDefinition},
        {"SXResetMelodyToDefinitionAction", [](View& view) { view.resetToDefinition(false); }, &View::hasNotesToEdit},
        {"SXResetMelodyToDefinitionAndOriginalPositionAction", [](View& view) { view.resetToDefinition(true); },
         &View::hasNotesToEdit},
        {"SXSetAllToArrangementPropertiesAction", &View::writeArrangementPropertiesToSoundFiles,
         canWriteArrangementProperties},

        // Editors perform these.
        {"SXTakeShouldSeparateByPitchAction", nullptr, &View::hasNotes},
        {"SXTakeShouldUseSuboctaveOnRedetection", nullptr},
        {"SXTakeShouldUseCombFilterOnRedetection", nullptr},
        {"SXResetAllManualNoteAssignsAction", nullptr},
        {"SXFindNoteAssignsForCurrentTuningAction", nullptr},
        {"SXFindTuningOffsetFromStandardTuning", nullptr},
        {"SXFindScaleAssumingOwnTuningAction", nullptr},
        {"SXFindScaleAssumingStandardTuningAction", nullptr},

        // These are for the view that has the keyboard. The others take them, too, and leave their notes alone.
        {"SXMakeNoteGroupAction", nullptr},
        {"SXUngroupNotesAction", nullptr},
        {"SXSelectNoteGroupAction", nullptr},
        {"SXSelectGroupMainNoteAction", nullptr},
        {"SXSetNoteToGroupMainNoteAction", nullptr},
        {"SXToggleShouldMakeGroupOnTrillOrSlideSeparationAction", nullptr},
    };
    return commands;
}

// -- Places in the score

void SXZoroView::reassignScorePositions(SXMelody* melody, ZKList* notes) {
    // With any tool but the one for score notes this does nothing. With it, all notes of the
    // melody are quantized, not only those whose places are sought.
    const auto quantizeAll = [&](double ratio) {
        if (_tool == SXAssignScoreNoteTool)
            melody->applyQuantizeRatio(ZKList::createWithList(melody->getMelodyNotes()), nullptr, ratio);
    };
    // The order matters: at ratio 0 the notes are back at their unquantized times when their
    // places are sought, and at ratio 1 they go to the places just found. Otherwise the old
    // quantization would influence the new places.
    quantizeAll(0);
    melody->reassignScorePositions(notes, getEffectiveQuantizeQuanta());
    quantizeAll(1);
}

// A definition view assigns the places anew, with the quantization taken out meanwhile if its tool
// asks for that. Other views only have places found for the given notes.
void SXZoroView::reassignScoreNotes(SXMelody* melody, ZKList* notes) {
    if (_isDefinitionView)
        reassignScorePositions(melody, notes);
    else
        melody->findScorePositions(notes, getEffectiveQuantizeQuanta());
    // The quantization displays depend on the places in the score, so they are invalidated before
    // the changed notes are shown.
    _currentRepresentation->invalidateRepresentationsOfType(ZTDisplayRep::Everything, SXEditorNoteQuantRepType);
    finishUndoStep("Changing Note Assignment");
    showChangedNotes();
}

// -- Trills and slides

void SXZoroView::separateTrill(SXMelody* melody, ZKList* notes) {
    // The action made by withNotes only makes sure that there are notes, so their number is tested
    // again here. If it does not fit, no undo step is finished.
    if (isOneNote(notes))
        finishSeparation(melody, melody->separateTrill(notes, getEffectiveQuantizeQuanta()), SXMelodyNote::Trill);
}

void SXZoroView::separateSlide(SXMelody* melody, ZKList* notes) {
    if (isOneNote(notes))
        finishSeparation(melody, melody->separateSlide(notes, getEffectiveQuantizeQuanta()), SXMelodyNote::Slide);
}

/// A silence may follow it.
bool SXZoroView::isOneNote(ZKList* notes) {
    return notes->getCount() == 1 || (notes->getCount() == 2 && notes->getLastObject<SXMelodyNote>()->isSilence());
}

// The pieces may be null or a single note when nothing was separated. They then keep their type
// and get no group, but the step is finished and the notes are shown all the same.
void SXZoroView::finishSeparation(SXMelody* melody, ZKList* pieces, int32_t noteType) {
    // A trill that falls into four pieces marks all four as Trill, and a note that stays whole is
    // not marked.
    if (pieces && pieces->getCount() > 1) {
        for (SXMelodyNote* piece : ZKEach<SXMelodyNote>(pieces))
            piece->_setNoteType(noteType);
        // The setting is named after trills but decides about slides, too, since both separations
        // end here.
        if (SXSettings::groupsSeparatedTrills.get())
            melody->makeNoteGroup(pieces);
    }
    finishUndoStep("Changing Note Separation");
    showChangedNotes();
}

// -- Beats

void SXZoroView::separateNotesToGrid(SXMelody* melody, ZKList* notes) {
    // Naming the class calls its own version even if the method is virtual and a subclass has
    // another. Zero and negative values are no grid to cut at.
    const int32_t quanta = SXZoroView::getQuantizeQuanta();
    // With beats half a second apart, a splitWidth of 0.1 lets a cut lie up to 0.05 seconds from
    // its beat. If nothing was separated, there is no undo step.
    if (quanta > 0 && melody->separateNotesToBeats(notes, splitWidth, quanta))
        finishSeparationAtBeats();
}

// The time map is fetched again, because the one seen when the command was tested may be gone by
// now.
void SXZoroView::separateNotesToTimeMap(SXMelody* melody, ZKList* notes) {
    ZKList* timeMap = SXTransportServices::get()->getTimeMap();
    if (timeMap && melody->separateNotesToBeatsWithTimeMap(notes, timeMap, splitWidth))
        finishSeparationAtBeats();
}

// Unlike finishSeparation, this sets no note type, makes no group and leaves nothing selected.
void SXZoroView::finishSeparationAtBeats() {
    _currentRepresentation->deselectAllSubRepresentations();
    finishUndoStep("Changing Note Separation");
    showChangedNotes();
}

// -- What sound files say of their notes

bool SXZoroView::checkReseparationData(SXSourceWave* sourceWave) {
    // A definition open elsewhere is ruled out first, so the user does not get a second message
    // about missing data for the same sound.
    if (SXTellIfDefinitionIsOpenElsewhere(sourceWave, getCurrentMelody()))
        return false;
    if (sourceWave->getNoteSeparations()->getCount() > 0)
        return true;
    tellUser("Note Separations", "No Data for Re-Separation available! This "
                                 "Audio File has probably been Detected by "
                                 "an older Sonoptic Version.");
    selectionDidChange(true);
    return false;
}

// Undo must be registered before this call, as changeSeparationSensitivity does, because here the
// step only gets its name.
void SXZoroView::separateNotesOfSourceWave(SXSourceWave* sourceWave) {
    sourceWave->separateNotes();
    // The tables of the wave segments follow the notes of the source wave, so they can be updated
    // only after these have been separated.
    sourceWave->updateWaveSegmentTables(getCurrentMelody(), true);
    selectionDidChange(false); // there are other notes, which may play in another way
    setUndoActionName(ZKLocalizedString("Changing Note Separation", "Melody"), false);
    if (_secondaryView)
        _secondaryView->setNeedsDisplay();
}

// The sensitivity belongs to a sound, not to a note. Selected notes therefore only choose the
// source waves, and each of those is separated as a whole. Without a selection, all source waves
// of the melody take part.
void SXZoroView::changeSeparationSensitivity(float step) {
    constexpr float highestSensitivity = 2;
    const ZKRef<SXMelody> melody = getCurrentMelody();
    if (!melody)
        return;
    const ZKRef<ZKList> notes = getSelectedNotes();
    // The loop goes through a list made for it, because each separation changes the melody from
    // which the source waves were read.
    const ZKRef<ZKList> sourceWaves =
        ZKList::createWithList(notes->getCount() > 0 ? melody->getSourceWavesOfNotes(notes) : melody->getSourceWaves());
    for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(sourceWaves)) {
        // A sound that cannot be separated again is left out, and the others still get their turn.
        if (!checkReseparationData(sourceWave))
            continue;
        // This comes before the parameters are set, so that undo brings back the old ones.
        sourceWave->registerAnalysisUndo();
        SXDetectSoundfileParameters* parameters = sourceWave->getDetectSoundfileParameters();
        parameters->setNotesHaveTonalMeaning(melody->notesHaveTonalMeaning());
        // From 1.9 a step up ends at 2 and not at 2.1, and from 0.1 a step down ends at 0. The
        // notes are separated again even if the limit was already reached.
        parameters->setSeparationPeakLimit(
            std::clamp(parameters->getSeparationPeakLimit() + step, 0.0F, highestSensitivity));
        separateNotesOfSourceWave(sourceWave);
    }
}

void SXZoroView::openDefinitionEditor() {
    SXMelodyViewHost* host = getWindowController();
    // The source wave is tested once more because canWriteDefinition looked at the first wave
    // segment of the melody, and the first selected note may belong to another sound.
    SXMelodyNote* note = getCurrentMelody() ? getCurrentMelody()->getFirstSelectedNote() : nullptr;
    if (host && note && !_isDefinitionView && !isCorrectingDefinition() &&
        SXSourceWavePool::getSharedPool()->canWriteSXDFile(note->getSourceWave()))
        host->openDefinitionEditorForNote(note);
}

void SXZoroView::resetToDefinition(bool takesOriginalPosition) {
    const ZKRef<SXMelody> melody = getCurrentMelody();
    if (!melody)
        return;
    const ZKRef<ZKList> notes = getSelectedNotes();
    const bool isSelection = notes->getCount() > 0;
    // The list is made before anything changes, since taking the detected notes replaces those by
    // which the segments were found.
    const ZKRef<ZKList> waveSegments =
        ZKList::createWithList(isSelection ? melody->getWaveSegmentsOfNotes(notes) : melody->getAllWaveSegments());
    if (waveSegments->getCount() == 0)
        return;
    // If the melody has one segment, a selected note already stands for all of it, so the question
    // speaks of all notes. Of five segments, one selected gets the second question and three get
    // the last.
    const char* question = !isSelection || melody->getAllWaveSegments()->getCount() < 2
                               ? "Do you really want to reset all notes to original state?"
                           : waveSegments->getCount() == 1
                               ? "Do you really want to reset the selected melody segment to its "
                                 "original state?"
                               : "Do you really want to reset all selected melody segments to their "
                                 "original state?";
    // Nothing has been changed up to here, so a refusal leaves the melody and its undo history
    // alone.
    if (!askUser("Reset to Original", question, "Yes"))
        return;
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(waveSegments))
        waveSegment->takeNotesFromDetectedSourceWave(takesOriginalPosition, true);
    // This is done once, after all segments have their notes, and belongs to the same undo step.
    melody->finishTakingDetectedNotes();
    finishUndoStep("Reset to Original");
}

void SXZoroView::writeArrangementPropertiesToSoundFiles() {
    const ZKRef<SXArrangement> arrangement = getArrangement();
    if (!arrangement)
        return;
    // All source waves are tested before the user is asked and before anything is written, so one
    // open definition stops the command with no file half done.
    for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(arrangement->getSourceWaves()))
        if (SXTellIfDefinitionIsOpenElsewhere(sourceWave, getCurrentMelody()))
            return;
    if (!askUser("Apply Arrangement Properties",
                 "The Arrangement's Tone Scale and Tempo "
                 "Definition will be Applied to the SXDs of all "
                 "present Audio Files. (No Undo!)",
                 "OK"))
        return;
    const ZKRef<ZKList> sourceWaves = arrangement->getSourceWaves();
    // The name tells the user that what follows cannot be taken back, as the question has
    // announced.
    finishUndoStep("NO UNDO");
    // The source waves have to get the time scale of the arrangement first, because the
    // definitions saved below are made from them.
    arrangement->writeTimeScaleToSourceWaves();
    for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(sourceWaves))
        SXSaveMelodyDefinition(sourceWave);
}
