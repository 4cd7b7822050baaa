/*
 * Makes, finds and dissolves note groups through two flags: one links a note to the next, the
 * other marks the main note of its group. To work on whole groups, the notes are put into a queue
 * from which the first note's group is taken until none is left, so a group is handled once
 * however many of its notes were given.
 */
#include "Common/Model/Melody/Edits/SXNoteQueue.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"

// Notes that editors select and move together. A group is nothing but flags of its notes.

namespace {

/// Answers whether at least two notes are left.
bool removeSilencesFromEnd(ZKList* notes) {
    // Shorter lists are left untouched. Otherwise the caller's own list is trimmed.
    if (!notes || notes->getCount() < 2)
        return false;
    while (notes->getCount() > 0 && notes->getLastObject<SXMelodyNote>()->isSilence())
        notes->removeLastObject();
    return notes->getCount() >= 2;
}

SXMelodyNote* findLongestNote(ZKList* notes) {
    SXMelodyNote* longestNote = nullptr;
    float greatestDuration = 0;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        const auto duration = static_cast<float>(note->getDurationInSourceWave());
        // Of equally long notes the first one wins. The result is null if no duration is above
        // zero.
        if (!(duration > greatestDuration))
            continue;
        greatestDuration = duration;
        longestNote = note;
    }
    return longestNote;
}

/// Takes the first note's group out of the queue. There must be one.
ZKList* takeFirstGroup(SXNoteQueue& notes) {
    // The group may reach beyond the notes that were queued.
    ZKList* group = notes.getFirst()->getNoteGroup();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(group))
        notes.remove(note);
    return group;
}

} // namespace

bool SXMelody::makeNoteGroup(ZKList* notes) {
    if (!removeSilencesFromEnd(notes))
        return false;
    // Otherwise a group before these notes would run on into them. In a group A B C D, grouping B
    // and C frees A here, and the cleared flag of C frees D below.
    if (SXMelodyNote* previous = notes->getFirstObject<SXMelodyNote>()->getPreviousNote())
        previous->_setIsGroupedWithNextNote(false);
    SXMelodyNote* mainNote = findLongestNote(notes);
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        note->_setIsGroupedWithNextNote(note != notes->getLastObject());
        note->_setIsNoteGroupMainNote(note == mainNote);
    }
    notesDidChange(notes, SXNoteListChange, SXUpdateDisplay);
    return true;
}

bool SXMelody::containsGroupedNotes(ZKList* notes) {
    if (!removeSilencesFromEnd(notes))
        return false;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (note->isGroupedWithNextNote())
            return true;
    return false;
}

bool SXMelody::ungroupNotes(ZKList* notes) {
    if (!notes)
        return false;
    const ZKRef<ZKList> ungroupedNotes = ZKNew<ZKList>();
    bool hasUngrouped = false;
    for (SXNoteQueue queue(notes); queue.getFirst();) {
        ZKList* group = takeFirstGroup(queue);
        // A note without a group comes as a list of one and doesn't count as a change.
        hasUngrouped |= group->getCount() > 1;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(group)) {
            note->_setIsGroupedWithNextNote(false);
            note->_setIsNoteGroupMainNote(false);
        }
        ungroupedNotes->addObjectsFromList(group);
    }
    if (hasUngrouped)
        notesDidChange(ungroupedNotes, SXNoteListChange, SXUpdateDisplay);
    return hasUngrouped;
}

ZKList* SXMelody::getNotesWithTheirGroups(ZKList* notes) {
    if (!notes || notes->getCount() == 0)
        return nullptr;
    ZKRef<ZKList> wholeGroups = ZKNew<ZKList>();
    for (SXNoteQueue queue(notes); queue.getFirst();)
        wholeGroups->addObjectsFromList(takeFirstGroup(queue));
    // The list is handed over autoreleased; a caller that wants to keep it must retain it.
    return wholeGroups.autorelease();
}

bool SXMelody::setNoteGroupMainNote(SXMelodyNote* note) {
    if (!note || !note->isInNoteGroup())
        return false;
    // Visits the whole group so that the previous main note loses its flag.
    for (SXMelodyNote* member : ZKEach<SXMelodyNote>(note->getNoteGroup()))
        member->_setIsNoteGroupMainNote(member == note);
    return true;
}
