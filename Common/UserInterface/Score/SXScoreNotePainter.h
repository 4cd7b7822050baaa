#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// Writes notes on a treble staff, in the current context and with its colour. A quarter note has 3072 quanta.
class SXScoreNotePainter {
public:
    struct Note {
        int32_t position; ///< in quanta, as is the duration
        int32_t duration;
        int32_t pitch; ///< in semitones from middle C
    };
    /// Where the next bar begins: a note that lasts longer is written twice, with a tie.
    struct BarLine {
        int32_t position;
        float x;
    };

    /// The height is that of middle C, a line below the staff. Flats are negative.
    SXScoreNotePainter(float lineDistance, float middleCHeight, int32_t keySignature);

    void draw(const Note& note, float x, const BarLine& nextBar);

private:
    enum Accidental { None, Sharp, Flat, Natural };
    /// Steps are those of the white keys; 0 is middle C.
    struct StaffPlace {
        int32_t step;
        Accidental accidental;
    };
    struct NoteValue {
        int32_t divisor; ///< 4 for a quarter note
        int32_t dotCount;
    };

    static NoteValue getNoteValue(int32_t sixtyFourths);
    StaffPlace getPlace(int32_t pitch) const;

    void drawNoteValue(int32_t sixtyFourths, const StaffPlace& place, float x);
    void drawHead(ZKPoint center, bool isOpen);
    void drawStem(ZKPoint head, bool pointsUp, int32_t flagCount);
    void drawLedgerLines(int32_t step, float x);
    void drawAccidental(Accidental accidental, ZKPoint center);
    void drawTie(float fromX, float toX, float y);
    void fillShape(ZKPoint origin, std::initializer_list<ZKPoint> corners);
    float getY(int32_t step) const { return _middleCHeight - static_cast<float>(step) * _lineDistance / 2; }

    ZKRef<ZKGraphicsContext> _context;
    float _lineDistance;
    float _middleCHeight;
    int32_t _keySignature;
};
