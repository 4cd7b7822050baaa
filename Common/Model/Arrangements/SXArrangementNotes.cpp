/*
 * Carries notes between the tracks of an arrangement by copying them to the pasteboard and pasting
 * them into another track's melody. One path takes the selection to the track next door, or to an
 * empty track that is put there. The other copies whole melodies to new tracks, which doubleTracks
 * then names, shifts in time, detunes and gives other speed angles.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SXModelServices.h"
#include "ZKFoundation/Text/ZKString.h"

// Notes that go from track to track, by way of the pasteboard.

namespace {

constexpr float octave = 1200;

ZKList* pasteNotes(SXMelody* melody) {
    return melody
        ->pasteNotesFromPasteboard(
            {.gridQuanta = -1, .snaps = true, .scoreGridQuanta = 1536, .pastesAtCopiedTime = true})
        .notes;
}

ZKList* getAllNotes(const SXMelody* melody) { return ZKList::createWithList(melody->getMelodyNotes()); }

void transpose(SXMelody* melody, float cents, float formantCents) {
    melody->moveNotesPitch(getAllNotes(melody), cents, SXPitchModeFree, false, nullptr, 0);
    melody->shiftNotesFormant(getAllNotes(melody), formantCents);
}

} // namespace

// The notes given serve to find the melody; what goes over is the melody's whole selection.
// Returns the pasted notes, or null if there was nothing to take, no track for it or an empty
// paste.
ZKList* SXArrangement::moveNotesToNeighbourTrack(ZKList* notes, bool cuts, int32_t direction, bool sameSourceOnly,
                                                 bool varies) {
    auto* firstNote = notes ? notes->getFirstObject<SXMelodyNote>() : nullptr;
    SXMelody* melody = firstNote ? firstNote->getMelody() : nullptr;
    SXTrack* source = getTrackOfMelody(melody);
    const ZKRef<ZKList> selectedNotes = source ? ZKList::createWithList(melody->getSelectedNotes()) : nullptr;
    if (!selectedNotes || selectedNotes->getCount() == 0)
        return nullptr; // a silence stays with its note
    SXTrack* target = findNeighbourTrack(source, selectedNotes, direction, sameSourceOnly);
    if (!target)
        return nullptr;
    melody->copyNotesToPasteboard(selectedNotes);
    ZKList* pasted = pasteNotes(target->getMelody());
    if (!pasted || pasted->getCount() == 0)
        return nullptr;
    // The originals go after the paste has brought notes, so a paste that fails does not cost
    // them.
    if (cuts)
        melody->deleteNotes(false);
    if (varies) {
        target->getMelody()->randomizeSpeedAngles(pasted, 0.3f);
        target->getMelody()->finishSpeedCurveEdit();
        target->getMelody()->randomizeNotesTimeCourse(pasted, 0.01f);
    }
    return pasted;
}

// An empty track comes to the side of the notes' own when the neighbour has no room for them.
SXTrack* SXArrangement::findNeighbourTrack(SXTrack* source, ZKList* notes, int32_t direction, bool sameSourceOnly) {
    const int32_t index = source->getIndex();
    SXTrack* neighbour = getTrackAtIndex(direction == 1 ? index + 1 : index - 1);
    if (neighbour && neighbour->getMelody()->hasRoomForNotes(notes, sameSourceOnly))
        return neighbour;
    SXTrack* target = getFirstEmptyTrack();
    if (!target && _tracks.getCount() < SXModelServices::get()->getMaximumTrackCount())
        target = addNewTrack();
    if (!target)
        return nullptr;
    // Taking the target out from before the place moves the rest down by one. With the source at 2
    // and direction 1, place is 3: an empty track at 5 goes to 3, but one at 0 goes to 2, as the
    // source is then at 1.
    const int32_t place = direction == 1 ? index + 1 : index;
    moveTrackToIndex(target, target->getIndex() < place ? place - 1 : place);
    return target;
}

SXMelody* SXArrangement::copyMelodyToNewTrack(SXMelody* melody) {
    if (!melody)
        return nullptr;
    const SXTrack* source = getTrackOfMelody(melody);
    SXTrack* copy = addNewTrack();
    if (source)
        moveTrackToIndex(copy, source->getIndex() + 1);
    melody->copyNotesToPasteboard(getAllNotes(melody));
    pasteNotes(copy->getMelody());
    return copy->getMelody();
}

void SXArrangement::doubleTracks(float detune, float formantShift, float speedAmount, int32_t octaveIndex,
                                 float octaveFormantShift, double timeOffset) {
    int32_t index = 0;
    for (SXMelody* melody : ZKEach<SXMelody>(getMelodiesWithNotes())) {
        SXMelody* copy = copyMelodyToNewTrack(melody);
        copy->setNameFromUser(ZKString::createWithFormat("%@_1", getTrackOfMelody(melody)->getName()));
        copy->moveInTime(timeOffset, 0);
        transpose(copy, detune, formantShift);
        copy->offsetSpeedAngles(getAllNotes(copy), speedAmount);
        copy->finishSpeedCurveEdit();
        // The index counts melodies with notes, not tracks. With octaveIndex 1 and three melodies,
        // the copies of the second and third go up by 1200 cents on top of detune. A negative
        // octaveIndex leaves the octave out.
        if (octaveIndex >= 0 && index >= octaveIndex)
            transpose(copy, octave, octaveFormantShift);
        ++index;
    }
}
