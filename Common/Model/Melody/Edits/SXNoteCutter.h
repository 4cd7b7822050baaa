#pragma once

#include "ZKFoundation/Collections/ZKList.h"

class SXMelodyNote;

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
    void resetTempoCompensation();

    ZKRef<ZKList> _pieces = ZKNew<ZKList>();
    SXMelodyNote* _nextNote;
    double _end;
};
