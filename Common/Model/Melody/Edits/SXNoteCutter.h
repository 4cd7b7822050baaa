#pragma once

#include "ZKFoundation/Collections/ZKList.h"

#include <vector>

class SXMelodyNote;
class ZTBezierSegment;

/// Cuts a note into pieces that play on as the whole did. Each piece is a copy of the one that it is cut off from.
///
///     SXNoteCutter cutter(note);
///     cutter.straighten();
///     cutter.cutAt(sourceTime);
///     cutter.finish();
class SXNoteCutter {
public:
    explicit SXNoteCutter(SXMelodyNote* note);

    /// Lets the time handle begin with the note, for a place to be found.
    void straighten();
    /// Takes `straighten` back when there is no place. Nothing is left to undo.
    void giveUp();
    /// Cuts the last piece, and answers what comes after the cut.
    SXMelodyNote* cutAt(double sourceTime);
    /// Analyses the pieces.
    void finish();
    /// The part of `finish` that fits the speed of the pieces to their pitch.
    void updateTempoCompensation();

    /// In their order.
    ZKList* getPieces() const { return _pieces; }
    SXMelodyNote* getLastPiece() const { return _pieces->getLastObject<SXMelodyNote>(); }

private:
    void save(SXMelodyNote* note);
    void resetTempoCompensation();

    ZKRef<ZKList> _pieces = ZKNew<ZKList>();
    SXMelodyNote* _nextNote;
    double _end;
    std::vector<ZTBezierSegment*> _savedTimeSegments; ///< of the first piece and its neighbours, whose arms it touches
    int32_t _savedUndoCount = 0;
};
