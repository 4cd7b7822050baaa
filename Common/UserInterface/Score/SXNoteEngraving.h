#pragma once

#include "ZKFoundation/Values/ZKGeometry.h"

#include <cstdint>
#include <vector>

/// A note or a rest of a melody as it is written. Positions and lengths are in quanta: a quarter note has 3072.
struct SXScoreNote {
    int32_t position = 0;
    int32_t duration = 0;
    bool isRest = false;
    int32_t pitch = 0;        ///< in semitones from middle C
    int32_t keySignature = 0; ///< how many sharps; flats are negative
    /// A note that lasts longer than its bar is written twice, with a tie.
    int32_t nextBarLine = 0;
    float nextBarX = 0;
    float pixelsPerQuarterNote = 0;
    bool isOnStaff = true; ///< or on a single line, whatever its pitch
    float x = 0;           ///< of the head's middle
    float y = 0;           ///< of middle C, or of the single line
};

/// The symbols of a treble staff. Two rows of notes, with stems up and down, go from the half note to the 64th.
enum SXScoreGlyph : int32_t {
    SXWholeNoteGlyph = 1,
    SXHalfNoteUpGlyph = 2,
    SXHalfNoteDownGlyph = 8,
    SXLongRestGlyph = 14, ///< of a whole or a half note
    SXQuarterRestGlyph = 15,
    SXSharpGlyph = 20,
    SXFlatGlyph = 21,
    SXNaturalGlyph = 22,
    SXDotGlyph = 23,
    SXTrebleClefGlyph = 24,
    /// To be added for a note between two lines of a small staff, where there is room for two pixels.
    SXGlyphInSpace = 24,
};

/// How a note is written: which symbols stand for it, and where.
///
/// The staff size is the distance between two lines, in pixels.
class SXNoteEngraving {
public:
    struct Symbol {
        int32_t glyph;
        ZKPoint corner; ///< the image's
    };
    struct Tie {
        ZKPoint from;
        ZKPoint to;
    };

    /// What no note value can express may follow as a rest.
    SXNoteEngraving(const SXScoreNote& note, int32_t staffSize, bool marksTriplets, bool writesRemainder);

    const std::vector<Symbol>& getSymbols() const { return _symbols; }
    const std::vector<ZKRect>& getLedgerLines() const { return _ledgerLines; }
    const std::vector<Tie>& getTies() const { return _ties; }
    /// Where the text "3" begins.
    const std::vector<ZKPoint>& getTripletMarks() const { return _tripletMarks; }
    /// All that is drawn for it, and room to take hold of it.
    ZKRect getBounds() const;

    /// From the place that a symbol belongs to, as the middle of a head, to the corner of its image.
    static ZKPoint getImageOffset(int32_t glyph, int32_t staffSize);
    /// Of the accidentals that a staff begins with, from left to right: steps from middle C.
    static std::vector<int32_t> getKeySignatureSteps(int32_t keySignature);

private:
    /// Steps are those of the white keys; 0 is middle C.
    struct StaffPlace {
        int32_t step;
        int32_t accidental; ///< a glyph, or 0
    };
    struct NoteValue {
        int32_t halvings; ///< 0 for a whole note, 2 for a quarter
        int32_t dotCount;
        int32_t remainder; ///< what is not written
    };
    static NoteValue getNoteValue(int32_t sixtyFourths);
    static StaffPlace getPlace(int32_t pitch, int32_t keySignature);

    /// Answers what is left over.
    int32_t write(const SXScoreNote& note, int32_t sixtyFourths, float x, bool marksTriplet);
    void writeRest(const SXScoreNote& note, const NoteValue& value, float x);
    void writeHead(const SXScoreNote& note, const NoteValue& value, float x);
    /// Answers the image's corner.
    ZKPoint addSymbol(int32_t glyph, ZKPoint place);
    void addDots(int32_t count, float left, float y);
    void addLedgerLines(const SXScoreNote& note, int32_t step, float x);
    float getHeight(int32_t steps) const { return static_cast<float>(steps * _staffSize) / 2; }

    int32_t _staffSize;
    float _unit; ///< a pixel of a large staff
    std::vector<Symbol> _symbols;
    std::vector<ZKRect> _ledgerLines;
    std::vector<Tie> _ties;
    std::vector<ZKPoint> _tripletMarks;
};
