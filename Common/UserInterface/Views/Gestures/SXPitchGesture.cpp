/*
 * Drags the selected notes up and down, or first copies them to a parallel track if Shift and Alt
 * are held. Movement made before the copy is kept and applied to the notes that are dragged
 * afterwards. The former pitches are noted before the first change, so that finish() can tell
 * whether anything is left to undo.
 */
#include "Common/UserInterface/Views/Gestures/SXPitchGesture.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteRep.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"

void SXPitchGesture::drag(const Movement& movement) {
    if (!getGrabbedRep())
        return;
    if (wantsCopies(movement.keyFlags))
        return copyNotes(movement);
    // Other views are marked once per gesture, at the first movement that doesn't go into copying.
    if (!std::exchange(_hasMoved, true))
        getMelody()->markOtherViewsChanged(_view->getCurrentRepresentation());
    _view->previewNotesAtTime(_view->getTimeAtX(movement.point.x));
    // Takes up what was held back while copying was wanted, also if the keys were let go before a
    // copy was made.
    if (const float cents = getCents(movement) + std::exchange(_pendingCents, 0); cents != 0)
        movePitch(cents);
    if (getPitchSnapMode() != SXPitchModeFree)
        placeImageAtPointer();
}

void SXPitchGesture::finish() {
    // A copy is an edit even if the pitches end where they began, so they aren't compared then.
    if (_formerPitches && !_hasCopied)
        _formerPitches->finish();
}

// -- Copies

bool SXPitchGesture::wantsCopies(int32_t keyFlags) const {
    constexpr int32_t copyKeys = ZKEvent::ShiftKey | ZKEvent::AltKey;
    return !_hasCopied && (keyFlags & copyKeys) == copyKeys && _view->allowsTrackMoves();
}

// They vary a little, as if they were played again.
void SXPitchGesture::copyNotes(const Movement& movement) {
    constexpr float leastDistance = 2;
    _distance += movement.getDy();
    _pendingCents += getCents(movement);
    if (std::abs(_distance) <= leastDistance)
        return;
    // Set before the attempt: if copying fails, the next movements drag the notes instead of
    // trying again.
    _hasCopied = true;
    const ZKRef<SXMelodyNote> note = getGrabbedNote();
    if (!note || !_view->copySelectionToParallelTrack(false, _distance < 0 ? -1 : 1, true, true))
        return;
    // The middle of the former note finds its copy: from 2 to 3 seconds, the note at 2.5 is
    // grabbed.
    grabNoteAtTime((note->getStartTime() + note->getEndTime()) / 2);
    nameStep("Changing Note Pitch");
}

// -- Moving

void SXPitchGesture::movePitch(float cents) {
    // Must come before the edit below, which changes both the pitches and the undo steps that are
    // remembered here.
    if (!_formerPitches && getMelody())
        _formerPitches.emplace(getMelody()->getSelectedNotes(true), getMelody()->getUndoManager());
    _risenCents += cents;
    const int32_t snapMode = getPitchSnapMode();
    const bool snaps = snapMode != SXPitchModeFree;
    edit("Changing Note Pitch", [&](SXMelody* melody) {
        melody->moveSelectedNotesPitch(cents, snapMode, snaps && keepsChromaticNotes(),
                                       snaps ? _view->getSnapToneScale() : nullptr, 0);
    });
    if (snaps)
        foldPitchCorrectionsLater();
}

// The notes stand at steps of the scale. Without that correction, they would be at the pointer.
void SXPitchGesture::placeImageAtPointer() {
    SXMelodyNote* note = getGrabbedNote();
    if (!note || getGrabbedType() != SXEditorNoteRepType)
        return placeImage({});
    ZKRect rect = getGrabbedRep()->getBounds();
    // A correction upwards has lifted the note above the pointer, so the image goes down by it: 30
    // cents at 0.5 pixels per cent are 15 pixels.
    rect.y += note->getPitchCorrection() * _view->getPixelsPerCent();
    placeImage(rect);
}

void SXPitchGesture::drawImage() {
    if (auto* note = ZKCast<SXEditorNoteRep>(getGrabbedRep()))
        note->drawPlainSelectedBody(getImageRect().x, getImageRect().y);
}
