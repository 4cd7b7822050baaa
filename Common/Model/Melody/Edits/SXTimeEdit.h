#pragma once

#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"

#include <unordered_map>

/// One edit of the times of a melody's notes, which happens as a whole or not at all.
///
/// Notes are moved through it. It keeps how they were, and remembers whether a move was refused that the edit depends
/// on; moves that only make room for others may fall short. Its cost is that of the notes that it moves.
///
///     SXTimeEdit edit(melody);
///     edit.mustMove(edit.moveAnchor(note, seconds));
///     return edit.finish(gridQuanta);
class SXTimeEdit {
public:
    explicit SXTimeEdit(SXMelody* melody);

    /// Keeps the note as it is now, and its neighbours, whose times hang on it. Every move below does so first.
    void prepare(SXMelodyNote* note);
    void prepare(const ZKList* notes);

    // -- Moves. They answer whether the notes' curves have taken them.

    bool moveAnchor(SXMelodyNote* note, double seconds);
    /// Answers how far it went.
    double moveAnchorAsFarAsPossible(SXMelodyNote* note, double seconds);
    bool moveEnd(SXMelodyNote* note, double seconds);
    bool moveToScorePosition(SXMelodyNote* note, int32_t quanta);
    /// These move the notes with their ends, so that they keep their lengths.
    void moveNotes(ZKList* notes, double seconds);
    bool shiftNotes(ZKList* notes, int32_t quanta);

    /// Moves each note's anchor, and the ends of wave segments, by what the function answers for their times. The edit
    /// depends on all of it.
    template <class GetShift>
    void warpNotes(const std::vector<SXMelodyNote*>& notes, GetShift getShift) {
        for (SXMelodyNote* note : notes)
            warpNote(note, getShift(note->getTimeAnchorPlayTime()), getShift(note->getTimeSegmentEndPlayTime()));
    }

    /// Says that the edit depends on a move.
    bool mustMove(bool hasMoved) { return _succeeds = _succeeds && hasMoved; }
    /// Checks the curves after moves that were made without a check.
    void checkCurves() { mustMove(checkPreparedNotes()); }
    bool succeeds() const { return _succeeds; }

    // -- Times as they are after the moves so far

    double getStartTime(SXMelodyNote* note);
    double getEndTime(SXMelodyNote* note);
    /// Whether the note is played longer, for its length in the sound, than the wave segment was before the edit.
    bool isStretchedMore(SXMelodyNote* note, SXWaveSegment* waveSegment) const;
    bool isStretchedLess(SXMelodyNote* note, SXWaveSegment* waveSegment) const;

    // -- The end of the edit: puts all notes back if a move was refused, or else brings up to date what depends on
    // -- them. Answers whether the edit has happened.

    /// Gives the notes that lie elsewhere now new score positions.
    bool finish(int32_t gridQuanta);
    /// For notes that were moved along the score: only silences between them need new positions.
    bool finishInScore(int32_t gridQuanta);
    bool finishKeepingScorePositions();

private:
    struct Times {
        double start;
        double end;
    };

    template <class AssignScorePositions>
    bool finishWith(AssignScorePositions assignScorePositions);
    void save(SXMelodyNote* note);
    void warpNote(SXMelodyNote* note, double anchorShift, double endShift);
    bool checkPreparedNotes();
    void updateTables();
    void rollBack();
    ZKRef<ZKList> updateMovedNotes();

    SXMelody* _melody;
    SXTimeRange _oldRange;
    int32_t _oldUndoCount;
    std::unordered_map<SXMelodyNote*, Times> _oldTimes;
    std::unordered_map<SXWaveSegment*, double> _oldPlayRates;
    ZKRef<ZKList> _preparedNotes = ZKNew<ZKList>();
    ZKRef<ZKList> _notesMovedSinceUpdate = ZKNew<ZKList>();
    bool _succeeds = true;
};
