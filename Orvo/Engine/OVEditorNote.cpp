/*
 * Makes the note of an editor: NoteOn for a velocity above 0, otherwise NoteOff.
 */
#include "Orvo/Engine/OVEditorNote.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(OVEditorNote);

ZKRef<OVEditorNote> OVEditorNote::create(int32_t key, int32_t velocity) {
    ZKRef<OVEditorNote> note = ZKNew<OVEditorNote>();
    note->setMessage(velocity > 0 ? NoteOn : NoteOff, 0, key, velocity);
    return note;
}
