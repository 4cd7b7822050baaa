#pragma once

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"

#include <vector>

// What edits do with lists of notes.

/// The notes from the last to the first. Notes that move later must do so in this order, so that none runs into the
/// next. The list may change meanwhile, as long as something keeps the notes alive.
std::vector<SXMelodyNote*> SXGetNotesBackwards(const ZKList* notes);
std::vector<SXMelodyNote*> SXGetNotes(const ZKList* notes);

/// -1 when it is not there. Quick in the lists of the melody and of the source wave.
int32_t SXFindNoteInList(const ZKList* notes, SXMelodyNote* note);

/// Whether there are notes, and no other note of the melody lies between them.
bool SXFollowEachOther(const ZKList* notes);

/// A list that does not retain what it holds.
ZKRef<ZKList> SXNewLooseList();
/// With the objects of the other list.
ZKRef<ZKList> SXNewLooseList(const ZKList* objects);

/// Calls the function with each wave segment and the notes that follow each other in it.
template <class Function>
void SXForEachWaveSegment(const ZKList* notes, Function function) {
    ZKRef<ZKList> run = SXNewLooseList();
    SXWaveSegment* waveSegment = nullptr;
    auto endRun = [&] {
        if (waveSegment && run->getCount() > 0)
            function(waveSegment, run.get());
        run = SXNewLooseList();
    };
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        if (note->getWaveSegment() != waveSegment)
            endRun();
        waveSegment = note->getWaveSegment();
        run->addObject(note);
    }
    endRun();
}

/// The same with notes that follow each other without a gap.
template <class Function>
void SXForEachRun(const ZKList* notes, Function function) {
    ZKRef<ZKList> run = ZKNew<ZKList>();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        auto* previous = run->getLastObject<SXMelodyNote>();
        if (previous && previous->getNextNoteInSegment() != note) {
            function(previous->getWaveSegment(), run.get());
            run = ZKNew<ZKList>();
        }
        run->addObject(note);
    }
    if (auto* last = run->getLastObject<SXMelodyNote>())
        function(last->getWaveSegment(), run.get());
}

/// Takes notes without a pitch off the end of the list.
void SXRemoveNonTonalNotesFromEnd(ZKList* notes, int32_t smallestCount = 0);
void SXRemoveNonTonalNotesFromStart(ZKList* notes, int32_t smallestCount = 0);
