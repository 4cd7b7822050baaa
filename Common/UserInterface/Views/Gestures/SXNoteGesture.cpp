/*
 * Gives the gestures their shared access to the grabbed note, the name of the undo step and the
 * marks to redraw. What is grabbed lives in the view, not here.
 */
#include "Common/UserInterface/Views/Gestures/SXNoteGesture.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "ZKFoundation/ZKFoundation.h"

SXMelodyNote* SXNoteGesture::getGrabbedNote() const {
    return getGrabbedRep() ? ZKCast<SXMelodyNote>(getGrabbedRep()->getDisplayedItem()) : nullptr;
}

ZTRepresentationType SXNoteGesture::getGrabbedType() const {
    // The base type stands for nothing grabbed, so callers can compare types without a check for
    // null.
    return getGrabbedRep() ? getGrabbedRep()->getRepType() : SXBaseRepresentationType;
}

// Needs a current melody. Without a representation for the note, nothing stays grabbed.
void SXNoteGesture::grabNoteAtTime(double seconds) {
    ZTDisplayRep* melody = _view->getCurrentRepresentation();
    _view->_mouseRepresentation =
        melody ? melody->findSubRepresentation(getMelody()->getNoteAtTime(seconds), SXEditorNoteRepType) : nullptr;
}

// The step stays open until the gesture ends: a later movement may reach notes that the first one has left alone.
void SXNoteGesture::nameStep(const char* undoTitle) {
    _view->setUndoActionName(ZKLocalizedString(undoTitle, "EditorWindow"), false);
}

void SXNoteGesture::redrawQuantizeMarks() {
    if (ZTDisplayRep* melody = _view->getCurrentRepresentation())
        melody->invalidateRepresentationsOfType(ZTDisplayRep::Everything, SXEditorNoteQuantRepType);
}
