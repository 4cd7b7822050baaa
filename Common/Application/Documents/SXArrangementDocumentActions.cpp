/*
 * Carries out the commands of an arrangement document: adding, removing and exporting, undo and
 * redo, and taking new notes where a sound file was changed from outside. A command arrives by
 * name; one static table gives its function and its condition, and names that it does not know go
 * on to the base class. Undo and redo first look at the sounds that their step touches and do
 * nothing if one of them is being edited elsewhere. News of a changed sound travels between open
 * songs as a mark on wave segments: one document sets it, another takes it when it follows its own
 * sounds.
 */
#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Documents/SXInsertTrackController.h"
#include "Common/Application/Documents/SXRunningRecording.h"
#include "Common/Application/Export/SXExportPanel.h"
#include "Common/Application/Windows/SXArrangementController.h"
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXFormerSound.h"
#include "Common/Model/SourceWaves/SXKeptAnalysis.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/UserInterface/SoundFiles/SXSaveMelodyDefinition.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Documents/ZKActionQueue.h"

#include <algorithm>

namespace {

// Null in three cases that callers treat alike: no melody, a melody without a track, or a track
// object that is not an SXTrack.
SXTrack* getTrackOfMelody(const SXMelody* melody) {
    SXMelodyTrack* track = melody ? melody->getTrack() : nullptr;
    return track ? ZKCast<SXTrack>(track->getTrackObject()) : nullptr;
}

/// What it has heard goes into the melody once the song stops.
bool isBeingRecorded(const SXMelody* melody) {
    // Capturing alone is not enough as a test: a track may have stopped capturing while the song
    // plays on, and its recorded files still wait to be taken in. Once the transport stands still,
    // the answer is false.
    SXTrack* track = getTrackOfMelody(melody);
    const ZKAudioMixerTrack* mixerTrack = track ? track->getMixerTrack() : nullptr;
    return mixerTrack && SXTransportServices::get()->isPlaying() &&
           (mixerTrack->isCapturing() || mixerTrack->hasRecordedSoundFiles());
}

/// One after the other, as a track may have taken several effects along.
void removeRowsThatAreFree(ZKAudioMixer* mixer) {
    // One pass of updateFreeSlots may leave more to free, so passes go on until one of them no
    // longer lowers the sum of inserts and equalizers. With sums of 6, 5, 4 and 4 there are three
    // passes, the last of which finds nothing. At least one pass takes place.
    const auto countRows = [mixer] { return mixer->getNumberOfInserts() + mixer->getNumberOfEqualizers(); };
    int32_t formerCount = 0;
    do {
        formerCount = countRows();
        mixer->updateFreeSlots();
    } while (countRows() < formerCount);
}

int32_t getMaximumTrackCount() { return SXModelServices::get()->getMaximumTrackCount(); }

} // namespace

// The table is static and shared by all documents, so its lambdas capture nothing and get the
// document passed in. A new command needs a row here and nothing else: hasAction, performAction
// and validateAction all read this table.
const ZKActionTable<SXArrangementDocument>& SXArrangementDocument::getActions() {
    using Document = SXArrangementDocument;
    // Only tracks with notes count here, as addMelody puts a melody in the place of an empty
    // track. If the maximum were 8 and one of 8 tracks were empty, a melody could still be added
    // but a track could not.
    constexpr auto hasRoomForMelody = [](Document& document) {
        return document._arrangement->getNumberOfTracksWithNotes() < getMaximumTrackCount();
    };
    constexpr auto hasRoomForTrack = [](Document& document) {
        return document._arrangement->getTracks()->getCount() < getMaximumTrackCount();
    };
    // The last track stays, and so does one whose take is still to come: its melody must be there
    // when the song stops.
    constexpr auto canRemoveTrack = [](Document& document) {
        const SXMelody* melody = SXCurrentWork::get()->getCurrentMelody();
        return melody && document._arrangement->getTracks()->getCount() > 1 && !isBeingRecorded(melody);
    };
    static const ZKActionTable<Document> actions = {
        {"SXAddMelodyAction", &Document::chooseMelodies, hasRoomForMelody},
        {"SXExportDocumentAction", [](Document& document) { document.exportArrangement(SXExportPanel::UserChooses); },
         ZKAlways},
        {"SXExportAudioAction", [](Document& document) { document.exportArrangement(SXExportPanel::Audio); }, ZKAlways},
        {"SXExportMidiAction", [](Document& document) { document.exportArrangement(SXExportPanel::Midi); }, ZKAlways},
        {"SXAddTrackAction", &Document::insertTracks, hasRoomForTrack},
        {"SXRemoveTrackAction", &Document::removeCurrentTrack, canRemoveTrack},
        {"SXShowArrangementWindowAction", [](Document& document) { document.showArrangementWindow(); }, ZKAlways},
        {"SXShowEditorWindowAction", &Document::showEditorWindow, ZKAlways},
    };
    return actions;
}

bool SXArrangementDocument::hasAction(ZKString* actionName) {
    return getActions().find(actionName) || Inherited::getActions().find(actionName);
}

void SXArrangementDocument::performAction(ZKAction* action) {
    if (!getActions().perform(this, action))
        Inherited::performAction(action);
}

bool SXArrangementDocument::validateAction(ZKString* actionName) {
    // An empty optional means that the table does not know the name, and only then is the base
    // class asked. A known action that is disabled gives false and must not be passed on, or the
    // base class could answer for it.
    const std::optional<bool> isEnabled = getActions().isEnabled(this, actionName);
    return isEnabled ? *isEnabled : Inherited::validateAction(actionName);
}

// The last step may have armed the track that is being recorded, or brought the take before.
bool SXArrangementDocument::allowsUndo() { return !SXTransportServices::get()->awaitsTake(); }

// Its editor would bring back what this step takes away, or lose what the user has corrected there.
bool SXArrangementDocument::tellIfEditedElsewhere(SXSourceWave* sourceWave) {
    // A sound edited under this document's own undo manager is not elsewhere, and its steps may
    // pass. The question whether the definition is open comes last, so it is put only for a sound
    // that another undo manager is editing.
    SXWaveSegment* edited = sourceWave ? sourceWave->getEditedWaveSegment() : nullptr;
    return edited && edited->getUndoManager() != getUndoManager() &&
           SXTellIfDefinitionIsOpenElsewhere(sourceWave, nullptr);
}

bool SXArrangementDocument::tellIfStepIsRefused(ZKUndoStackFrame* step) {
    // A missing step has no calls and is not refused. Targets that are no source waves become null
    // in the cast, for which tellIfEditedElsewhere answers false. The first sound that is in the
    // way ends the search, so the user is told once and not for each call.
    for (const ZKMethodInvocation* call : ZKEach<ZKMethodInvocation>(step ? step->getMethodInvocations() : nullptr))
        if (tellIfEditedElsewhere(ZKCast<SXSourceWave>(call->getTarget())))
            return true;
    return false;
}

namespace {

/// The song stays at its place in the bars if it did so when the step was made.
template <class Perform>
void performStep(SXArrangement* arrangement, Perform&& perform) {
    // The reference keeps the view alive while the step runs, as the step may change what is
    // current. If the current view shows another arrangement, or there is none, the step is
    // performed without regard to the place.
    const ZKRef<SXZoroView> view = SXCurrentWork::get()->getCurrentZoroView();
    if (!view || view->getArrangement() != arrangement)
        return perform();
    // The place has to be read before the step, which may change the bars it is measured in.
    // Whether to go on from there is asked only afterwards, when the step has had its say.
    const SXZoroView::PlayedPlace place = view->getPlayedPlace();
    perform();
    if (arrangement->takeKeepsPlaceInBars())
        view->continueFrom(place);
}

} // namespace

void SXArrangementDocument::undo() {
    // This comes before the last frame is looked up, so that changes still to be gathered are on
    // the stack by then and the frame that is checked is the one that will be undone.
    gatherChanges();
    ZKUndoManager* undoManager = getUndoManager();
    if (undoManager && !tellIfStepIsRefused(undoManager->getLastUndoFrame()))
        performStep(_arrangement, [this] { Inherited::undo(); });
}

void SXArrangementDocument::redo() {
    gatherChanges();
    ZKUndoManager* undoManager = getUndoManager();
    if (undoManager && !tellIfStepIsRefused(undoManager->getLastRedoFrame()))
        performStep(_arrangement, [this] { Inherited::redo(); });
}

void SXArrangementDocument::nameEdit(const char* name, const char* table) {
    if (ZKUndoManager* undoManager = getUndoManager())
        undoManager->setActionName(ZKLocalizedString(name, table));
}

void SXArrangementDocument::chooseMelodies() {
    showArrangementWindow();
    importSoundFilesWithPanel();
    nameEdit("Adding Melody", "Arrangement");
}

namespace {

/// Their notes were made for the former one, too.
void tellOtherSongs(SXSourceWave* sound, const ZKUndoManager* undoManager) {
    // Segments without an undo manager belong to no open song and are passed over, as are those of
    // the song that has just taken the new notes. The mark set here is what
    // wantsNewNotesOfOtherSong takes later, in the other document.
    for (SXWaveSegment* segment : ZKEach<SXWaveSegment>(sound->getWaveSegments()))
        if (segment->getUndoManager() && segment->getUndoManager() != undoManager)
            segment->setNewsOfSound();
}

/// Another song has wanted the notes of a new sound, while those of this one were made for the former. Saving remembers
/// that the user keeps them.
bool wantsNewNotesOfOtherSong(SXArrangementDocument* document, SXSourceWave* sound) {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    // This return comes before any mark is taken, so the news stays on the segments and can be
    // asked about once the editor is closed.
    if (!pool->isInteractive() || sound->getEditedWaveSegment())
        return false;
    const ZKRef<ZKList> segments = document->getArrangement()->getWaveSegmentsOfMelodiesWithNotes();
    bool isNew = false;
    // The call stands to the left of isNew on purpose: the mark has to be taken from each segment
    // of the sound. The other way round, the first hit would skip the rest, and their marks would
    // bring the same question again.
    for (SXWaveSegment* segment : ZKEach<SXWaveSegment>(segments))
        isNew = (segment->getSourceWave() == sound && segment->takeNewsOfSound()) || isNew;
    // Two answers leave here: false where no segment had news, and true where the user wants the
    // new notes. What follows is for the user who keeps the old ones.
    if (!isNew || pool->wantsNewNotesOfOtherSong(sound))
        return isNew;
    // Where the sound that the notes were made for can still be found, the segment goes on
    // referring to it. Otherwise the reference leads nowhere and is dropped.
    for (SXWaveSegment* segment : ZKEach<SXWaveSegment>(segments))
        if (segment->getSourceWave() == sound &&
            !SXFindFormerSound(sound->getSoundFilePath(), segment->getSoundOfNotes()))
            segment->forgetSoundOfNotes();
    document->setDiffersFromFile(true);
    return false;
}

/// Another program may have written recordings anew while the song was open. With the notes of the former ones they
/// would sound wrong. Answers whether there are new ones.
bool askForNotesOfChangedSounds(SXArrangementDocument* document, ZKList* sounds) {
    // A copy, so that the loop below does not depend on a list that may change while notes are
    // replaced.
    const ZKRef<ZKList> melodies = ZKList::createWithList(document->getArrangement()->getMelodiesWithNotes());
    bool hasNewNotes = false;
    for (SXSourceWave* sound : ZKEach<SXSourceWave>(sounds)) {
        if (!sound->canLookAtSoundFile())
            continue;
        if (!document->getFilePath() && SXSourceWavePool::getSharedPool()->isSoundFileOfOthers(sound))
            continue; // a take of another song has its name now
        // The present analysis is kept before the pool is asked, since the new one replaces it if
        // the user agrees. Whether it exists also decides the question: with a changed file the
        // pool is asked about the change, without one only news from another song counts.
        const ZKRef<SXKeptAnalysis> former = sound->hasOtherSoundFile() ? ZKNew<SXKeptAnalysis>(sound) : nullptr;
        if (!(former ? SXSourceWavePool::getSharedPool()->wantsNewNotesOfChangedSound(sound)
                     : wantsNewNotesOfOtherSong(document, sound)))
            continue;
        // Only the document that first meets the changed file registers the undo and tells the
        // others. One that merely follows such news must do neither, or the songs would keep
        // sending it to each other.
        if (former) {
            sound->registerAnalysisUndo(former);
            tellOtherSongs(sound, document->getUndoManager());
        }
        for (SXMelody* melody : ZKEach<SXMelody>(melodies))
            sound->updateWaveSegmentTables(melody, true);
        hasNewNotes = true;
    }
    return hasNewNotes;
}

} // namespace

void SXArrangementDocument::followChangedSounds() {
    followChangedSounds(ZKList::createWithList(_arrangement->getSourceWaves()));
}

void SXArrangementDocument::followSilencedSounds() {
    const ZKRef<ZKList> silenced = ZKNew<ZKList>();
    // Sounds that were not silenced stay out of the list, so this asks about fewer sounds than
    // followChangedSounds without arguments, which goes through all of the arrangement.
    for (SXSourceWave* sound : ZKEach<SXSourceWave>(_arrangement->getSourceWaves()))
        if (!sound->getEditedWaveSegment() && sound->takeSilencing()) // or he is asked once that window is closed
            silenced->addObject(sound);
    followChangedSounds(silenced);
}

void SXArrangementDocument::followChangedSounds(ZKList* sounds) {
    if (!askForNotesOfChangedSounds(this, sounds))
        return;
    // Reached only if at least one sound got new notes, so an undo step of another kind is not
    // renamed. The new notes may lie at pitches outside the part in view.
    nameEdit("Redetect Audio File", "Application");
    if (SXZoroView* view = SXCurrentWork::get()->getCurrentZoroView())
        view->revealAllPitches();
}

namespace {

/// They would be heard under the notes of the former ones. Where the user has kept these, nothing has changed.
bool tellIfChangedSoundsAreCorrected(SXArrangement* arrangement) {
    const ZKRef<ZKList> sounds = arrangement->getSourceWaves();
    // The telling comes last of the three tests, so only a changed sound that is open in an editor
    // can lead to it, and the search ends with the first that is corrected.
    return std::ranges::any_of(ZKEach<SXSourceWave>(sounds), [](SXSourceWave* sound) {
        return sound->getEditedWaveSegment() && sound->hasOtherSoundFile() && SXTellIfChangedSoundIsCorrected(sound);
    });
}

void endScriptWithoutExport() {
    ZKActionQueue::endScriptOfAction(ZKLocalizedString("The arrangement has not been exported.", "Application"));
}

} // namespace

void SXArrangementDocument::exportArrangement(int32_t kind) {
    const bool isExported = SXWorkBesideMachine([&] {
        SXExportPanel* panel = SXExportPanel::getSharedPanel();
        // MIDI carries no sound, so the song may play on and changed recordings don't matter. For
        // the other kinds the order counts: sounds being corrected in an editor stop the export
        // before followChangedSounds puts its questions.
        if (kind != SXExportPanel::Midi) {
            stopTransport();
            if (tellIfChangedSoundsAreCorrected(_arrangement))
                return false;
            followChangedSounds();
            // The exchange gives the former value: false at the first run, so the panel is told
            // true, and true from then on. The flag is set even if the panel is cancelled, and
            // adoptArrangement clears it for another arrangement.
            panel->setIsFirstExport(!std::exchange(_hasExported, true));
        }
        return panel->runPanel(kind, _arrangement);
    });
    if (!isExported)
        endScriptWithoutExport();
}

/// Also from a note editor, the track that a command is about is the one that the user sees selected when he is asked.
void SXArrangementDocument::showTrackInArrangementWindow(const SXTrack* track) {
    // The window comes first, as the selection is made in it. Without a track it is only shown.
    showArrangementWindow();
    if (track)
        SXCurrentWork::get()->selectTrackInArrangementWindow(track->getIndex());
}

void SXArrangementDocument::insertTracks() {
    const ZKRef<SXTrack> track = getTrackOfMelody(SXCurrentWork::get()->getCurrentMelody());
    showTrackInArrangementWindow(track);
    SXInsertTrackController::getSharedController()->runInsertTracks(_arrangement, track);
}

/// By name: whoever asks for it at a MIDI desk may have selected another one there, and its row may be out of sight.
bool SXArrangementDocument::confirmRemoval(const SXTrack* track) {
    ZKString* question = formatText("Remove the Track and Delete its Content?");
    // The answer is the index of the button: 0 is the first one named, which removes. Anything
    // else keeps the track.
    return ask("Remove Track", ZKString::createWithFormat("%@\n\n%@", question, track->getName()), "Remove",
               "Cancel") == 0;
}

void SXArrangementDocument::removeCurrentTrack() {
    // View, melody and track are taken and held before the arrangement window is shown, since that
    // changes what is current. The number of tracks is tested here as well, so the last one also
    // stays when the method is called without validation.
    const SXCurrentWork* work = SXCurrentWork::get();
    const ZKRef<SXZoroView> view = work->getCurrentZoroView();
    const ZKRef<SXMelody> melody = work->getCurrentMelody();
    const ZKRef<SXTrack> track = getTrackOfMelody(melody);
    if (!view || !track || _arrangement->getTracks()->getCount() <= 1)
        return;
    showTrackInArrangementWindow(track);
    // A track without notes goes without a question.
    if (melody->getMelodyNotes()->getCount() > 0 && !confirmRemoval(track))
        return;
    // Both views let go of their selected representation before the track is removed, so that
    // neither is left pointing to something that is gone. The current view may be an editor's,
    // hence the second one.
    view->setCurrentRepresentation(nullptr);
    const SXArrangementController* controller = getArrangementController();
    SXZoroView* arrangementView = controller ? controller->getZoroView() : nullptr;
    if (arrangementView && arrangementView != view)
        arrangementView->setCurrentRepresentation(nullptr);
    _arrangement->removeTrack(track);
    // Only now are the rows that this track alone had filled free.
    removeRowsThatAreFree(_arrangement->getAudioMixer());
    nameEdit("Removing Track", "Arrangement");
}

void SXArrangementDocument::showEditorWindow() {
    SXEditorController* controller = getEditorController();
    // An editor that is there already keeps the melody it shows; only a new one begins with the
    // current melody, or with none.
    if (!controller) {
        SXMelody* melody = SXCurrentWork::get()->getCurrentMelody();
        controller = createEditorController(melody ? ZKList::createWithObjects(melody) : nullptr);
    }
    controller->showWindow();
}
