#include "Orvo/UserInterface/NoteEditor/OVEditorMelodyRep.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorNoteRep.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(OVEditorMelodyRep);

ZKList* OVEditorMelodyRep::getItemsForRepType(ZTRepresentationType type) {
    const ZKRef<ZKList> items = ZKNew<ZKList>();
    if (type != OVEditorNoteRepType || !getMelody())
        return ZKRef<ZKList>(items).autorelease();
    const bool showsGroups = OVEditorNoteRep::showsGroups(getRepresentationView());
    const ZKObject* shownGroup = nullptr;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(getMelody()->getMelodyNotes())) {
        if (note->isNonTonal())
            continue;
        SXMelodyNote* mainNote = showsGroups && note->isInNoteGroup() ? note->getNoteGroupMainNote() : nullptr;
        if (!mainNote)
            items->addObject(note);
        else if (mainNote != shownGroup)
            items->addObject(mainNote);
        shownGroup = mainNote;
    }
    return ZKRef<ZKList>(items).autorelease();
}

ZKRef<ZTDisplayRep> OVEditorMelodyRep::createRepresentationOfType(ZTRepresentationType type) {
    return type == OVEditorNoteRepType ? ZKNew<OVEditorNoteRep>() : nullptr;
}

ZKList* OVEditorMelodyRep::getSelectedItems() {
    ZKList* items = Inherited::getSelectedItems();
    if (!OVEditorNoteRep::showsGroups(getRepresentationView()))
        return items;
    const ZKRef<ZKList> notes = ZKNew<ZKList>();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(items))
        notes->addObjectsFromList(note->isInNoteGroup() ? note->getNoteGroup() : ZKList::createWithObjects(note));
    return ZKRef<ZKList>(notes).autorelease();
}
