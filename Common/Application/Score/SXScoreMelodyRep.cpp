/*
 * Turns a melody into the notes a score shows. The base class asks which items belong to a type of
 * representation and then for a representation to draw them with. Both answers are given for score
 * notes alone.
 */
#include "Common/Application/Score/SXScoreMelodyRep.h"

#include "Common/Application/Score/SXScoreNoteRep.h"
#include "Common/Application/Score/SXScoreNoteView.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXScoreMelodyRep);

ZKList* SXScoreMelodyRep::getItemsForRepType(ZTRepresentationType type) {
    // Without a melody, or for another type, the list is returned empty and not as null.
    ZKRef<ZKList> notes = ZKNew<ZKList>();
    SXMelody* melody = getMelody();
    if (type != SXScoreNoteRepType || !melody)
        return notes.autorelease();
    const auto* view = ZKCast<SXScoreNoteView>(getRepresentationView());
    const bool groupsNotes = view && view->getEditorView() && view->getEditorView()->shouldSelectNoteGroups();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes())) {
        const SXMelodyNote* previous = note->getPreviousNote();
        // The first note of a group has already brought in the whole group, so those that follow
        // are passed over.
        if (groupsNotes && previous && previous->isGroupedWithNextNote())
            continue;
        // With notes 1 and 2 grouped and 3 alone, the list holds the main note of 1's group, then
        // 3.
        if (groupsNotes && note->isGroupedWithNextNote())
            notes->addObject(note->getNoteGroupMainNote());
        else if (!note->isNonTonal() && !note->isMuted())
            notes->addObject(note);
    }
    return notes.autorelease();
}

ZKRef<ZTDisplayRep> SXScoreMelodyRep::createRepresentationOfType(ZTRepresentationType type) {
    if (type != SXScoreNoteRepType)
        return {};
    return ZKNew<SXScoreNoteRep>();
}
