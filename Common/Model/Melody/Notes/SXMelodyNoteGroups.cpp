/*
 * Notes form a group through a flag on each that ties it to the next, so a group is found by
 * walking back to its first note and then forward along the flags, until one is unset or no note
 * follows.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "ZKFoundation/Collections/ZKList.h"

bool SXMelodyNote::isInNoteGroup() {
    if (_isGroupedWithNextNote && getNextNote())
        return true;
    SXMelodyNote* const previous = getPreviousNote();
    return previous && previous->_isGroupedWithNextNote;
}

SXMelodyNote* SXMelodyNote::getFirstNoteOfGroup() {
    SXMelodyNote* first = this;
    while (SXMelodyNote* const previous = first->getPreviousNote()) {
        if (!previous->_isGroupedWithNextNote)
            break;
        first = previous;
    }
    return first;
}

SXMelodyNote* SXMelodyNote::getNextNoteOfGroup() { return _isGroupedWithNextNote ? getNextNote() : nullptr; }

ZKList* SXMelodyNote::getNoteGroup() {
    ZKRef<ZKList> group = ZKNew<ZKList>();
    for (SXMelodyNote* note = getFirstNoteOfGroup(); note; note = note->getNextNoteOfGroup())
        group->addObject(note);
    return group.autorelease();
}

SXMelodyNote* SXMelodyNote::getNoteGroupMainNote() {
    if (_isNoteGroupMainNote)
        return this;
    SXMelodyNote* const first = getFirstNoteOfGroup();
    for (SXMelodyNote* note = first; note; note = note->getNextNoteOfGroup())
        if (note->_isNoteGroupMainNote)
            return note;
    // Without a marked note the first one stands in, so a note outside any group is its own main
    // note.
    return first;
}
