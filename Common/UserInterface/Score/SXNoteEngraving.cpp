/*
 * Works out how a note or rest is written on a staff and keeps the result as lists of symbols,
 * ledger lines, ties and triplet marks, without drawing anything. The constructor does all of it:
 * it decides whether the note is written as a triplet, in two parts across a bar line, or as one
 * symbol with perhaps a rest after it. Each part goes through write, which has getNoteValue split
 * the length and then adds a head or a rest with its dots. getPlace turns a pitch into a height
 * and an accidental. Afterwards getBounds joins all the pieces into one rect.
 */
#include "Common/UserInterface/Score/SXNoteEngraving.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

namespace {

constexpr int32_t keysPerOctave = 12;
constexpr int32_t stepsPerOctave = 7;
// Lines have even steps and spaces odd ones, which writeHead and addLedgerLines rely on.
constexpr int32_t lowestLine = 2; // in steps from middle C
constexpr int32_t middleLine = 6; // from there on stems point down
constexpr int32_t highestLine = 10;
// A multiple of 3, so a third of a sixty-fourth is a whole number of quanta. A quarter note has 16
// of them, or 3072 quanta.
constexpr int32_t quantaPerSixtyFourth = 192;

/// What the keys of an octave are written as, where the key signature says nothing of them.
struct Spelling {
    // Indexed by the key within the octave, from C on. Key 1 is step 0 with a sharp in the first
    // table, and step 1 with a flat in the second.
    std::array<int32_t, keysPerOctave> steps;
    int32_t blackKeyAccidental;
};
constexpr Spelling withSharps{{0, 0, 1, 1, 2, 3, 3, 4, 4, 5, 5, 6}, SXSharpGlyph};
constexpr Spelling withFlats{{0, 1, 1, 2, 2, 3, 4, 4, 5, 5, 6, 6}, SXFlatGlyph};
constexpr std::array<bool, keysPerOctave> isBlack{false, true,  false, true,  false, false,
                                                  true,  false, true,  false, true,  false};

/// A white key that a signature changes, in its order. The sign stands at another height than the key may have.
struct Alteration {
    // Keys count from 0 to 11 within the octave. Only the step says where the changed key is
    // written.
    int32_t whiteKey;
    int32_t changedKey;
    int32_t step; ///< from the changed key's own octave
    int32_t signStep;
};
// The first entry raises key 5 to 6, written at step 3, with its sign at step 10 on the top line.
// The last one raises 11 to 0, which already belongs to the next octave, hence step -1 from there.
constexpr std::array<Alteration, stepsPerOctave> sharps{
    {{5, 6, 3, 10}, {0, 1, 0, 7}, {7, 8, 4, 11}, {2, 3, 1, 8}, {9, 10, 5, 5}, {4, 5, 2, 9}, {11, 0, -1, 6}}};
// The sixth entry lowers key 0 to 11 of the octave below, where it is written at step 7, one above
// that octave's last step.
constexpr std::array<Alteration, stepsPerOctave> flats{
    {{11, 10, 6, 6}, {4, 3, 2, 9}, {9, 8, 5, 5}, {2, 1, 1, 8}, {7, 6, 4, 4}, {0, 11, 7, 7}, {5, 4, 3, 3}}};

/// In the order of the signature, as far as it goes.
std::vector<Alteration> getAlterations(int32_t keySignature) {
    const auto& all = keySignature < 0 ? flats : sharps;
    // A signature beyond seven signs is treated as seven, and 0 gives an empty list.
    return {all.begin(), all.begin() + std::min(std::abs(keySignature), stepsPerOctave)};
}

/// Where the point that a symbol stands at lies in its image, for each size of a staff.
struct ImageOffsets {
    int32_t firstGlyph;
    int32_t lastGlyph;
    std::array<ZKPoint, 3> offsets; ///< for the distances 6, 3 and 2
};
constexpr ImageOffsets imageOffsets[] = {
    {SXWholeNoteGlyph, SXWholeNoteGlyph, {{{-4, -3}, {-2, -1}, {-1, -1}}}},
    {SXHalfNoteUpGlyph, SXHalfNoteUpGlyph, {{{-4, -21}, {-2, -10}, {-1, -7}}}},
    {3, 5, {{{-4, -22}, {-2, -11}, {-1, -7}}}},
    {6, 6, {{{-4, -25}, {-2, -12}, {-1, -8}}}},
    {7, 7, {{{-4, -31}, {-2, -15}, {-1, -10}}}},
    {SXHalfNoteDownGlyph, SXLongRestGlyph, {{{-4, -3}, {-2, -1}, {-1, -1}}}},
    {SXQuarterRestGlyph, SXQuarterRestGlyph, {{{-3, -12}, {-2, -6}, {-1, -4}}}},
    {16, 16, {{{-4, -10}, {-2, -5}, {-1, -3}}}},
    {17, 17, {{{-7, -9}, {-3, -4}, {-2, -3}}}},
    {18, 19, {{{-11, -10}, {-6, -5}, {-4, -3}}}},
    {SXSharpGlyph, SXSharpGlyph, {{{-8, -9}, {-4, -4}, {-3, -3}}}},
    {SXFlatGlyph, SXFlatGlyph, {{{-8, -12}, {-4, -6}, {-3, -4}}}},
    {SXNaturalGlyph, SXNaturalGlyph, {{{-7, -8}, {-3, -4}, {-2, -3}}}},
    {SXDotGlyph, SXDotGlyph, {{{-1, -1}, {-1, -1}, {-1, -1}}}},
    {SXTrebleClefGlyph, SXTrebleClefGlyph, {{{-10, -39}, {-5, -20}, {-3, -13}}}},
};

} // namespace

ZKPoint SXNoteEngraving::getImageOffset(int32_t glyph, int32_t staffSize) {
    // Sizes above 3 share the offsets for 6, and those below 3 share the offsets for 2.
    const size_t size = staffSize > 3 ? 0 : staffSize == 3 ? 1 : 2;
    // The variants for heads in a space stand at the same point as the plain ones.
    const int32_t plainGlyph = glyph > SXGlyphInSpace ? glyph - SXGlyphInSpace : glyph;
    for (const ImageOffsets& each : imageOffsets)
        if (plainGlyph >= each.firstGlyph && plainGlyph <= each.lastGlyph)
            return each.offsets[size];
    // A glyph outside all ranges has its corner right at its point.
    return {};
}

// For 2 these are the steps 10 and 7, for -1 just the step 6.
std::vector<int32_t> SXNoteEngraving::getKeySignatureSteps(int32_t keySignature) {
    std::vector<int32_t> steps;
    for (const Alteration& alteration : getAlterations(keySignature))
        steps.push_back(alteration.signStep);
    return steps;
}

// -- What a note is written as

SXNoteEngraving::NoteValue SXNoteEngraving::getNoteValue(int32_t sixtyFourths) {
    constexpr int32_t wholeNote = 64;
    // The longest plain value that fits, at most a whole note. A length of 0 or less is written as
    // a sixty-fourth.
    const auto length =
        static_cast<int32_t>(std::bit_floor(static_cast<uint32_t>(std::clamp(sixtyFourths, 1, wholeNote))));
    NoteValue value{std::countr_zero(static_cast<uint32_t>(wholeNote / length)), 0, std::max(sixtyFourths - length, 0)};
    // Each dot adds half of what came before, and the first that doesn't fit ends the row. 28 is
    // 16 + 8 + 4, a quarter note with two dots and nothing left. 20 is 16 without a dot, since 8
    // is more than the remaining 4, and these 4 are the remainder. A dot worth a single
    // sixty-fourth isn't written.
    for (int32_t dot = length / 2; dot > 1 && value.remainder >= dot; dot /= 2, ++value.dotCount)
        value.remainder -= dot;
    if (length == wholeNote && value.dotCount > 1)
        value.dotCount = 0;
    return value;
}

SXNoteEngraving::StaffPlace SXNoteEngraving::getPlace(int32_t pitch, int32_t keySignature) {
    // The second modulo keeps the key in 0 to 11 for negative pitches too. Pitch -1 gives key 11
    // and an octave step of -7, so without a signature it is written at step 6 - 7 = -1.
    const int32_t key = (pitch % keysPerOctave + keysPerOctave) % keysPerOctave;
    const int32_t octaveStep = (pitch - key) / keysPerOctave * stepsPerOctave;
    const std::vector<Alteration> alterations = getAlterations(keySignature);
    // Looked up before the white keys, because a key can be both. With six sharps, key 5 is the
    // raised 4 and needs no sign at step 2, although the signature also changes key 5 itself.
    const auto changed = std::ranges::find(alterations, key, &Alteration::changedKey);
    if (changed != alterations.end())
        return {changed->step + octaveStep, 0};
    const Spelling& spelling = keySignature < 0 ? withFlats : withSharps;
    const auto index = static_cast<size_t>(key);
    // The signature changes this key, so the unchanged one needs a natural: with one sharp, pitch
    // 5 stands at step 3 with a natural, and pitch 6 at the same step without a sign.
    const bool isRestored = std::ranges::find(alterations, key, &Alteration::whiteKey) != alterations.end();
    return {spelling.steps[index] + octaveStep, isRestored       ? SXNaturalGlyph
                                                : isBlack[index] ? spelling.blackKeyAccidental
                                                                 : 0};
}

SXNoteEngraving::SXNoteEngraving(const SXScoreNote& note, int32_t staffSize, bool marksTriplets, bool writesRemainder)
    : _staffSize(staffSize), _unit(static_cast<float>(staffSize) / 6) {
    // Leaves all lists empty.
    if (note.duration <= 0)
        return;
    // In 64 bits, so that a late position and a long duration can't overflow.
    const int64_t end = int64_t{note.position} + note.duration;
    const auto getSixtyFourths = [](int64_t quanta) { return static_cast<int32_t>(quanta / quantaPerSixtyFourth); };
    // Plain values are multiples of 3 quanta, triplets aren't. One of 1024 quanta is written as
    // 1024 * 3 / 2 = 1536, which is 8 sixty-fourths, an eighth note. Bar line and remainder play
    // no part here.
    if (note.duration % 3 != 0 || note.position % 3 != 0) { // three of them are as long as two that look the same
        write(note, getSixtyFourths(int64_t{note.duration} * 3 / 2), note.x, marksTriplets);
    } else if (note.position < note.nextBarLine && end > note.nextBarLine) {
        // At position 9216 with 6144 quanta and a bar line at 12288, both parts become quarter
        // notes. A note that ends exactly on the bar line stays whole.
        write(note, getSixtyFourths(int64_t{note.nextBarLine} - note.position), note.x, false);
        write(note, getSixtyFourths(end - note.nextBarLine), note.nextBarX, false);
        if (!note.isRest) {
            // The tie runs at the height of the head, which is the same on both sides; rests get
            // none.
            const float y = note.isOnStaff ? note.y - getHeight(getPlace(note.pitch, note.keySignature).step) : note.y;
            _ties.push_back({{note.x, y}, {note.nextBarX, y}});
        }
    } else {
        const int32_t length = getSixtyFourths(note.duration);
        const int32_t remainder = write(note, length, note.x, false);
        if (writesRemainder && remainder > 0) {
            SXScoreNote rest = note;
            rest.isRest = true;
            constexpr int32_t sixtyFourthsPerQuarterNote = 16;
            // The rest starts where the written value ends. For 20 sixty-fourths with 4 left over,
            // 16 / 16 = 1 quarter note, so it stands one quarter's width to the right of the note.
            // What the rest itself leaves over is dropped.
            const float writtenQuarterNotes = static_cast<float>(length - remainder) / sixtyFourthsPerQuarterNote;
            write(rest, remainder, note.x + std::trunc(writtenQuarterNotes * note.pixelsPerQuarterNote), false);
        }
    }
}

// -- Symbols

int32_t SXNoteEngraving::write(const SXScoreNote& note, int32_t sixtyFourths, float x, bool marksTriplet) {
    const NoteValue value = getNoteValue(sixtyFourths);
    if (note.isRest)
        writeRest(note, value, x);
    else
        writeHead(note, value, x);
    if (marksTriplet) {
        // The first symbol is the head or the rest, as accidentals and dots are added after it.
        // That it belongs to this call holds because the constructor asks for a mark in its first
        // call only.
        const ZKPoint corner = _symbols.front().corner;
        _tripletMarks.push_back({corner.x + 2 * _unit, corner.y - _unit});
    }
    return value.remainder;
}

void SXNoteEngraving::writeRest(const SXScoreNote& note, const NoteValue& value, float x) {
    constexpr int32_t halfNote = 1;
    const bool isLong = value.halvings <= halfNote;
    float y = note.isOnStaff ? note.y - getHeight(isLong ? middleLine + 1 : middleLine - 1) : note.y;
    // One image for two: it hangs from a line, or stands on the one below.
    if (value.halvings == (note.isOnStaff ? halfNote : 0))
        y += 4 * _unit;
    // Quarter rests have 2 halvings and take the first of the short glyphs, each further halving
    // the next one.
    const ZKPoint corner = addSymbol(isLong ? SXLongRestGlyph : SXQuarterRestGlyph + value.halvings - 2, {x, y});
    addDots(value.dotCount, corner.x, note.isOnStaff ? note.y - getHeight(middleLine + 1) : note.y - getHeight(1));
}

void SXNoteEngraving::writeHead(const SXScoreNote& note, const NoteValue& value, float x) {
    // Off the staff, a head counts as one on the middle line: its stem points down, and it gets no
    // accidental and no ledger lines.
    const StaffPlace place = note.isOnStaff ? getPlace(note.pitch, note.keySignature) : StaffPlace{middleLine, 0};
    const float y = note.isOnStaff ? note.y - getHeight(place.step) : note.y;
    if (note.isOnStaff)
        addLedgerLines(note, place.step, x);
    const bool isInSpace = place.step % 2 != 0;
    int32_t glyph = SXWholeNoteGlyph;
    // Whole notes have no stem and so only one glyph. The others follow each other from the half
    // note on, in one row for each direction of the stem.
    if (value.halvings > 0)
        glyph = (place.step < middleLine ? SXHalfNoteUpGlyph : SXHalfNoteDownGlyph) + value.halvings - 1;
    // Only staves of size 3 have images of their own for heads in a space.
    const ZKPoint corner = addSymbol(_staffSize == 3 && isInSpace ? glyph + SXGlyphInSpace : glyph, {x, y});
    // Placed from the left corner of the head, not from its center. At size 6, a head at x 100 has
    // its corner at 96, and a sharp begins 8 further left, at 88.
    if (place.accidental)
        addSymbol(place.accidental, {corner.x, y});
    addDots(value.dotCount, corner.x, isInSpace ? y : y - getHeight(1)); // a line would hide them
}

// Takes the point at which the symbol stands and returns the corner of its image, from which
// accidentals and dots are then placed.
ZKPoint SXNoteEngraving::addSymbol(int32_t glyph, ZKPoint place) {
    const ZKPoint offset = getImageOffset(glyph, _staffSize);
    _symbols.push_back({glyph, {place.x + offset.x, place.y + offset.y}});
    return _symbols.back().corner;
}

void SXNoteEngraving::addDots(int32_t count, float left, float y) {
    for (int32_t dot = 0; dot < count; ++dot)
        _symbols.push_back(
            {SXDotGlyph,
             {left + (9 + 4 * static_cast<float>(dot)) * _unit, y + getImageOffset(SXDotGlyph, _staffSize).y}});
}

void SXNoteEngraving::addLedgerLines(const SXScoreNote& note, int32_t step, float x) {
    const auto addLine = [&](int32_t line) {
        _ledgerLines.push_back({x - 5 * _unit, note.y - getHeight(line), 10 * _unit + 1, 1});
    };
    // Starts one line below the staff and stops at the note: step 0 gets a line through the head,
    // step -1 the same line above it, and step 1 none. Above the staff, step 12 is the first to
    // get one.
    for (int32_t line = lowestLine - 2; line >= step; line -= 2)
        addLine(line);
    for (int32_t line = highestLine + 2; line <= step; line += 2)
        addLine(line);
}

// -- Its place

namespace {

/// The images are smaller, but a note needs room to be taken hold of.
ZKSize getSymbolSize(int32_t glyph, float unit) {
    // The sizes are meant for a staff of size 6, where the unit is 1.
    const auto scaled = [unit](float width, float height) { return ZKSize{width * unit, height * unit}; };
    switch (glyph) {
    case SXSharpGlyph:
    case SXFlatGlyph:
    case SXNaturalGlyph: return scaled(8, 20);
    case SXDotGlyph: return scaled(4, 4);
    case SXHalfNoteUpGlyph + 5: // what has four flags
    case SXHalfNoteDownGlyph + 5:
    case SXQuarterRestGlyph + 4: return scaled(16, 35);
    default: return scaled(16, 30);
    }
}

} // namespace

ZKRect SXNoteEngraving::getBounds() const {
    // How far down from its ends a tie is taken to reach, before scaling.
    constexpr float tieDepth = 8;
    constexpr ZKSize tripletMarkSize{8, 10};
    ZKRect bounds;
    for (const Symbol& symbol : _symbols) {
        const ZKSize size = getSymbolSize(symbol.glyph, _unit);
        bounds = ZKUnionRect(bounds, {symbol.corner.x, symbol.corner.y, size.width, size.height});
    }
    for (const ZKRect& line : _ledgerLines)
        bounds = ZKUnionRect(bounds, line);
    for (const Tie& tie : _ties)
        bounds = ZKUnionRect(bounds, {tie.from.x, tie.from.y, tie.to.x - tie.from.x, tieDepth * _unit});
    // A mark's point is at its lower left, so the rect extends upward. Unlike the symbols, it
    // isn't scaled with the staff.
    for (const ZKPoint& mark : _tripletMarks)
        bounds = ZKUnionRect(bounds,
                             {mark.x, mark.y - tripletMarkSize.height, tripletMarkSize.width, tripletMarkSize.height});
    return bounds;
}
