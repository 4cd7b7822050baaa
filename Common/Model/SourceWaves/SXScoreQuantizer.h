#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"

#include <cstdint>
#include <set>
#include <vector>

class SXMelodyNote;
class SXTimeTrack;

/// Finds places for notes in the score, one note a grid line: the nearest note takes it, the others share the lines of
/// finer grids. Where that would put notes before their neighbours, the neighbours are placed anew with them.
///
/// Nothing is written to the notes before `storePositions`.
class SXScoreQuantizer {
public:
    SXScoreQuantizer(SXTimeTrack* timeTrack, int32_t gridQuanta, bool forSource);

    /// False when no note has a pitch.
    bool placeNotes(ZKList* notes);
    void storePositions(bool alsoCurrent);
    /// Those that were placed, the neighbours included.
    ZKList* getNotes() const { return _notes; }

private:
    struct PlacedNote {
        SXMelodyNote* note;
        double time;        ///< where the grid is asked for it
        int32_t quanta = 0; ///< provisional until it is assigned
        bool isAssigned = false;
    };

    void preparePlacing();
    int32_t getProvisionalQuanta(SXMelodyNote* note) const;
    double getTimeOffset(SXMelodyNote* note) const;
    void assignOnGrid(int32_t gridQuanta, double endTime);
    void assign(PlacedNote* note, int32_t quanta);
    bool includeNeighbours();
    bool isOneUnassigned() const;
    void logUnassignedNotes() const;

    SXTimeTrack* _timeTrack;
    int32_t _gridQuanta;
    bool _forSource;
    ZKListOf<SXMelodyNote> _notes;
    std::vector<PlacedNote> _placedNotes; ///< those of the notes that have a pitch
    std::set<int32_t> _takenQuanta;
};
