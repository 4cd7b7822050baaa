#pragma once

#include "Common/Model/Melody/Edits/SXNoteQueue.h"
#include "Common/Model/Melody/Edits/SXTimeEdit.h"

/// Notes that follow each other, and how the notes around them make way or follow when they are moved.
struct SXNoteRun {
    /// The run holds at least one note.
    explicit SXNoteRun(const ZKRef<ZKList>& run);

    bool isPreviousInSegment() const { return previous && previous->getWaveSegment() == first->getWaveSegment(); }
    bool isNextInSegment() const { return next && next->getWaveSegment() == last->getWaveSegment(); }

    // -- The start moves earlier

    /// Moves the first note against the one before it in its wave segment: a silence gives way, a tonal note does not.
    /// Answers whether the note has gone all the way.
    bool moveFirstNoteEarlier(SXTimeEdit& edit, double seconds) const;
    /// Ends a note of another wave segment where the first note will start.
    void shortenPreviousNote(SXTimeEdit& edit, double seconds) const;

    // -- The start has moved later

    /// A silence in the same wave segment keeps its length, a note of another one goes on touching the first note,
    /// unless it is stretched more than others already.
    void letPreviousNoteFollow(SXTimeEdit& edit, double seconds) const;

    // -- The end moves later

    /// A silence that ends the wave segment moves into the room behind it.
    void moveEndOfNextSilence(SXTimeEdit& edit, double seconds) const;

    ZKRef<ZKList> notes; ///< those that are still to be moved
    SXMelodyNote* first;
    SXMelodyNote* last;
    SXMelodyNote* previous; ///< null at the start of the melody
    SXMelodyNote* next;     ///< null at its end
};

/// Whether the note goes along with an edge that leaves it: it must be near, and not be stretched much already.
bool SXFollowsEdge(const SXTimeEdit& edit, SXMelodyNote* note, double gap);
