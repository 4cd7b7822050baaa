// One melody's detection is corrected in the editor itself: the others go until that is done. And what is heard of
// notes while they are dragged.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/SXMelodyViewHost.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

// The other melodies are set aside in _pendingMelodies, and showMelodiesAfterCorrection brings
// them back. endDefinitionCorrection itself only changes the tool.
void SXEditorView::beginDefinitionCorrection() {
    const ZKRef<SXMelody> melody = getCurrentMelody();
    if (!melody || melody->getMelodyNotes()->getCount() == 0)
        return;
    // getShownMelodies makes a new list for each call, so taking the current melody out of it
    // doesn't change what is shown.
    const ZKRef<ZKList> otherMelodies = getShownMelodies();
    otherMelodies->removeObject(melody);
    if (otherMelodies->getCount() > 0) {
        removeRepresentationsOfMelodies(otherMelodies);
        setCurrentRepresentation(getRepresentationForItem(melody));
        _pendingMelodies = otherMelodies;
    }
    setEditsTimeTrack(false);
    _allowsSeparationEditing = melody->canResetBaseSourceWaveToCurrentMelodyState();
    if (SXMelodyViewHost* host = getWindowController())
        host->showAuxiliaryViews(false);
    setTool(SXCorrectDefinitionTool, "SXSetSelectToolAction"_zk);
}

void SXEditorView::endDefinitionCorrection() { setTool(SXSelectTool, "SXSetSelectToolAction"_zk); }

void SXEditorView::showAfterDefinitionCorrection(SXMelody* melody) {
    // The list is missing if no other melodies were shown when the correction began.
    if (!_pendingMelodies)
        _pendingMelodies = ZKNew<ZKList>();
    _pendingMelodies->addObject(melody);
}

/// Melodies that have gone meanwhile don't come back.
void SXEditorView::showMelodiesAfterCorrection(ZTDisplayRep* correctedMelody) {
    // Set back before the early return below, so that it also happens when no melodies are
    // waiting.
    _allowsSeparationEditing = true;
    if (SXMelodyViewHost* host = getWindowController())
        host->showAuxiliaryViews(true);
    // Takes the list and clears the member in one step, so the same melodies are not brought back
    // a second time.
    const ZKRef<ZKList> pending = std::exchange(_pendingMelodies, nullptr);
    SXArrangement* arrangement = getArrangement();
    if (!pending || !arrangement)
        return;
    const ZKRef<ZKList> melodies = arrangement->getMelodiesWithNotes();
    const ZKRef<ZKList> remaining = ZKNew<ZKList>();
    for (ZKObject* melody : *pending)
        if (melodies->containsObject(melody))
            remaining->addObject(melody);
    createRepresentationsForMelodies(remaining);
    // Has to come last, because each melody that is shown again becomes the current one on its
    // way.
    setCurrentRepresentation(correctedMelody);
}

void SXEditorView::moveNoteBeat(SXMelodyNote* note, int32_t quanta) {
    SXMelody* melody = getCurrentMelody();
    if (!melody)
        return;
    const Edit edit(this);
    melody->shiftNoteScorePosition(note, quanta);
    setNeedsDisplay();
}

// -- What is heard while notes are dragged

void SXEditorView::previewNotesAtTime(double seconds) {
    SXTransportServices* transport = SXTransportServices::get();
    // A preview starts only if the setting asks for it, none is running yet and playback is
    // stopped.
    const bool starts = _playsNotesWhileEditing && !_isPreviewPlaying && !getTimeManager()->isPlaying();
    // A preview that already runs is not started again but follows each new time.
    if (starts || _isPreviewPlaying)
        transport->setNotePreviewTime(seconds); // before it starts there
    if (starts) {
        transport->startNotePreview();
        _isPreviewPlaying = true;
    }
}

void SXEditorView::stopNotePreview() {
    // Stops only what this editor has started. Further calls find the flag cleared and do nothing.
    if (std::exchange(_isPreviewPlaying, false))
        SXTransportServices::get()->stopScrubbing();
}

ZKAudioTimeManager* SXEditorView::getTimeManager() { return ZKAudioTimeManager::getDefaultTimeManager(); }
