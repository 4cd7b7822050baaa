/*
 * Decides which notes of a melody get an item of a given type, and makes the representations for
 * them. getItemsForRepType supplies the notes and createRepresentationOfType a new object for the
 * type, so a new type has to be added to both. Separators, handles and transitions are chosen by
 * hasItemOfType, which partly looks at the notes beside. Once representations are added, the view
 * updates its amplitude scale.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorMelodyRep.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteAmpTransRep.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteAssignmentRep.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteBackHandleRep.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteFormTransRep.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteFormantRep.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteOrigRep.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNotePitchTransRep.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteQuantRep.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteTimeHandleRep.h"
#include "Common/UserInterface/Representations/Editor/SXEditorRhythmNoteRep.h"
#include "Common/UserInterface/Representations/Editor/SXEditorRhythmNoteSepaRep.h"
#include "Common/UserInterface/Representations/Editor/SXEditorSegmEndSepaRep.h"
#include "Common/UserInterface/Representations/Editor/SXEditorSegmStartSepaRep.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXEditorMelodyRep);

namespace {

// The note itself is not tested, so a non-tonal note that is the last of its segment counts too.
bool isEndOfSound(SXMelodyNote* note) {
    SXMelodyNote* next = note->getNextNoteInSegment();
    return !next || next->isNonTonal();
}

/// Whether the note has something of that kind.
bool hasItemOfType(SXMelodyNote* note, ZTRepresentationType type) {
    // A type that is not listed matches no note, which gives an empty list in getItemsForRepType.
    switch (type) {
    // A border between two notes belongs to the later one, so that it is shown once. In a segment
    // of three notes the second and third have separators, the first has the start of the segment
    // and the third its end.
    case SXEditorNoteSeparatorRepType: return note->getPreviousNoteInSegment();
    case SXEditorNotePitchTransRepType: return note->wantsPitchTransition();
    // A transition belongs to the note that it leads away from, as SXEditorFadeRep expects when it
    // takes the end of that note as the border.
    case SXEditorNoteFormTransRepType: return note->hasFormantStepToNextNote();
    case SXEditorNoteAmpTransRepType: return note->hasAmplitudeStepToNextNote();
    case SXEditorNoteTimeHandleRepType: return !note->isNonTonal();
    case SXEditorNoteBackHandleRepType: return isEndOfSound(note);
    case SXEditorSegmStartSepaRepType: return !note->getPreviousNoteInSegment();
    case SXEditorSegmEndSepaRepType: return !note->getNextNoteInSegment();
    default: return false;
    }
}

} // namespace

ZKList* SXEditorMelodyRep::getItemsForRepType(ZTRepresentationType type) {
    SXMelody* melody = getMelody();
    const ZKRef<ZKList> items = ZKNew<ZKList>();
    // Without a melody the list is empty rather than null, so a caller can go through it without a
    // check.
    if (!melody)
        return ZKRef<ZKList>(items).autorelease();
    switch (type) {
    // These types apply to all melody notes, so the list goes out as the melody gives it. The
    // types under default are filtered note by note and keep the order of the melody.
    case SXEditorNoteRepType:
    case SXEditorNoteQuantRepType:
    case SXEditorNoteOrigRepType:
    case SXEditorNoteFormantRepType:
    case SXEditorNoteAssignmentRepType: return melody->getMelodyNotes();
    case SXEditorRhythmNoteRepType:
    case SXEditorRhythmNoteSeparatorRepType: return melody->getRhythmNotes();
    default:
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes()))
            if (hasItemOfType(note, type))
                items->addObject(note);
        // The second reference is the one that autorelease gives up later, so the list outlives
        // the local one. A caller that wants to keep it has to retain it.
        return ZKRef<ZKList>(items).autorelease();
    }
}

// Only the type is known here, so the new object is not yet tied to a note.
ZKRef<ZTDisplayRep> SXEditorMelodyRep::createRepresentationOfType(ZTRepresentationType type) {
    switch (type) {
    case SXEditorNoteRepType: return ZKNew<SXEditorNoteRep>();
    case SXEditorNoteQuantRepType: return ZKNew<SXEditorNoteQuantRep>();
    case SXEditorNoteOrigRepType: return ZKNew<SXEditorNoteOrigRep>();
    case SXEditorRhythmNoteRepType: return ZKNew<SXEditorRhythmNoteRep>();
    case SXEditorNoteFormantRepType: return ZKNew<SXEditorNoteFormantRep>();
    case SXEditorNoteSeparatorRepType: return ZKNew<SXEditorNoteSeparatorRep>();
    case SXEditorNotePitchTransRepType: return ZKNew<SXEditorNotePitchTransRep>();
    case SXEditorNoteFormTransRepType: return ZKNew<SXEditorNoteFormTransRep>();
    case SXEditorNoteAmpTransRepType: return ZKNew<SXEditorNoteAmpTransRep>();
    case SXEditorRhythmNoteSeparatorRepType: return ZKNew<SXEditorRhythmNoteSepaRep>();
    case SXEditorNoteAssignmentRepType: return ZKNew<SXEditorNoteAssignmentRep>();
    case SXEditorNoteTimeHandleRepType: return ZKNew<SXEditorNoteTimeHandleRep>();
    case SXEditorNoteBackHandleRepType: return ZKNew<SXEditorNoteBackHandleRep>();
    case SXEditorSegmStartSepaRepType: return ZKNew<SXEditorSegmStartSepaRep>();
    case SXEditorSegmEndSepaRepType: return ZKNew<SXEditorSegmEndSepaRep>();
    // Null goes with the empty list that getItemsForRepType gives for the same types.
    default: return nullptr;
    }
}

void SXEditorMelodyRep::didAddRepresentations() {
    // Items such as SXEditorNoteAssignmentRep take their energy scale from this value, so it is
    // renewed when the set of representations has grown. Without an editor view there is nothing
    // to renew.
    if (auto* view = ZKCast<SXEditorView>(getRepresentationView()))
        view->updateAmplitudeScale();
}
