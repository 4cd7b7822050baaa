/*
 * Draws notes from filled shapes and strokes, without images, at whatever line distance is given.
 * draw() decides whether a note is written once, as a triplet, or twice across a bar line;
 * getNoteValue and getPlace then turn length and pitch into a note value and a staff position,
 * from which drawNoteValue puts the parts together. Accidentals follow from the key signature
 * alone, not from earlier notes of the bar. The context is taken in the constructor, so a painter
 * has to be made while the context it should draw to is current.
 */
#include "Common/UserInterface/Score/SXScoreNotePainter.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

namespace {

constexpr int32_t keysPerOctave = 12;
constexpr int32_t stepsPerOctave = 7;
constexpr int32_t middleStep = 6; // the line in the middle: from there on stems point down
// A whole note has 4 * 3072 = 12288 quanta, and 12288 / 64 = 192.
constexpr int32_t quantaPerSixtyFourth = 192;

// The step within the octave for each key. A black key shares the step of the white key below it
// here, and of the one above it in flatSteps: key 1 is on step 0 as a sharp, on step 1 as a flat.
constexpr std::array<int32_t, keysPerOctave> sharpSteps = {0, 0, 1, 1, 2, 3, 3, 4, 4, 5, 5, 6};
constexpr std::array<int32_t, keysPerOctave> flatSteps = {0, 1, 1, 2, 2, 3, 4, 4, 5, 5, 6, 6};
constexpr std::array<bool, keysPerOctave> isBlack = {false, true,  false, true,  false, false,
                                                     true,  false, true,  false, true,  false};

// The keys that a signature changes, in its order, and what they were before.
constexpr std::array<int32_t, stepsPerOctave> sharpenedKeys = {6, 1, 8, 3, 10, 5, 0};
// Entry by entry these belong to sharpenedKeys: the first sharp turns key 5 into key 6.
// keysAboveFlats goes with flattenedKeys in the same way.
constexpr std::array<int32_t, stepsPerOctave> keysBelowSharps = {5, 0, 7, 2, 9, 4, 11};
constexpr std::array<int32_t, stepsPerOctave> flattenedKeys = {10, 3, 8, 1, 6, 11, 4};
constexpr std::array<int32_t, stepsPerOctave> keysAboveFlats = {11, 4, 9, 2, 7, 0, 5};

} // namespace

// The signature is clamped because getPlace walks that many entries of tables that have seven.
SXScoreNotePainter::SXScoreNotePainter(float lineDistance, float middleCHeight, int32_t keySignature)
    : _context(ZKGraphicsContext::getCurrentContext()), _lineDistance(lineDistance), _middleCHeight(middleCHeight),
      _keySignature(std::clamp(keySignature, -stepsPerOctave, stepsPerOctave)) {}

void SXScoreNotePainter::draw(const Note& note, float x, const BarLine& nextBar) {
    if (note.duration <= 0)
        return;
    const StaffPlace place = getPlace(note.pitch);
    // In 64 bits, since the sum of two large 32 bit values could overflow.
    const int64_t end = int64_t{note.position} + note.duration;
    // Binary and dotted values down to the 64th are multiples of 192 and so divisible by 3; a
    // triplet eighth has 1024 quanta and is not. The position counts too, as a later note of the
    // group may start at 1024. The length is then scaled: 1024 * 3 / 2 / 192 = 8, drawn as an
    // eighth.
    const bool isTriplet = note.duration % 3 != 0 || note.position % 3 != 0;
    if (isTriplet) { // three of them are as long as two that look the same
        drawNoteValue(static_cast<int32_t>(int64_t{note.duration} * 3 / 2 / quantaPerSixtyFourth), place, x);
    } else if (note.position < nextBar.position && end > nextBar.position) {
        // A quarter at 10752 with the bar line at 12288 becomes two parts of 1536 / 192 = 8, two
        // tied eighths. A note that ends exactly on the bar line is not split.
        drawNoteValue((nextBar.position - note.position) / quantaPerSixtyFourth, place, x);
        drawNoteValue(static_cast<int32_t>((end - nextBar.position) / quantaPerSixtyFourth), place, nextBar.x);
        drawTie(x, nextBar.x, getY(place.step));
    } else {
        drawNoteValue(note.duration / quantaPerSixtyFourth, place, x);
    }
}

// -- What a note is written as

SXScoreNotePainter::NoteValue SXScoreNotePainter::getNoteValue(int32_t sixtyFourths) {
    // The longest plain value that fits comes first, then each dot adds half of the one before as
    // long as it fits completely. For 28 that is 16 + 8 + 4, a quarter with two dots; 20 stays a
    // plain quarter, since 4 is less than the first dot's 8. What is left over is dropped. Lengths
    // below 1 become a 64th, those above 64 a whole note.
    constexpr int32_t wholeNote = 64;
    const auto length =
        static_cast<int32_t>(std::bit_floor(static_cast<uint32_t>(std::clamp(sixtyFourths, 1, wholeNote))));
    int32_t dotCount = 0;
    int32_t rest = sixtyFourths - length;
    for (int32_t dot = length / 2; dot > 1 && rest >= dot; dot /= 2, ++dotCount)
        rest -= dot;
    // A whole note keeps one dot at most: 96 gets it, while 112 would need two and is written with
    // none.
    const bool canHaveDots = length > 2 && !(length == wholeNote && dotCount > 1);
    return {wholeNote / length, canHaveDots ? dotCount : 0};
}

SXScoreNotePainter::StaffPlace SXScoreNotePainter::getPlace(int32_t pitch) const {
    // The remainder is made positive, because % keeps the sign of pitch. For -1 the key is 11 and
    // the octave -1, which gives step 6 - 7 = -1, right below middle C.
    const int32_t key = (pitch % keysPerOctave + keysPerOctave) % keysPerOctave;
    const int32_t octave = (pitch - key) / keysPerOctave;
    const bool hasFlats = _keySignature < 0;
    const auto index = static_cast<size_t>(key);
    StaffPlace place{(hasFlats ? flatSteps : sharpSteps)[index] + stepsPerOctave * octave, !isBlack[index] ? None
                                                                                           : hasFlats      ? Flat
                                                                                                           : Sharp};
    // The signature already says what its changed keys are, so they lose their sign, and the keys
    // they replace need a natural. With two sharps, key 1 is written plain and key 0 gets a
    // natural.
    const auto& changed = hasFlats ? flattenedKeys : sharpenedKeys;
    const auto& unchanged = hasFlats ? keysAboveFlats : keysBelowSharps;
    for (size_t sign = 0; sign < static_cast<size_t>(std::abs(_keySignature)); ++sign) {
        if (key == changed[sign])
            place.accidental = None;
        else if (key == unchanged[sign])
            place.accidental = Natural;
    }
    return place;
}

// -- Drawing. Sizes are in distances of the staff's lines.

void SXScoreNotePainter::drawNoteValue(int32_t sixtyFourths, const StaffPlace& place, float x) {
    const NoteValue value = getNoteValue(sixtyFourths);
    const ZKPoint head{x, getY(place.step) + 0.5F}; // in the middle of a line
    drawLedgerLines(place.step, x);
    drawHead(head, value.divisor < 4);
    // A whole note has no stem. The trailing zeros of the divisor less two are the flags: 8 gives
    // 1, 64 gives 4, and a half note's -1 is raised to 0.
    if (value.divisor > 1)
        drawStem(head, place.step < middleStep,
                 std::max(std::countr_zero(static_cast<uint32_t>(value.divisor)) - 2, 0));
    drawAccidental(place.accidental, {x - 1.5F * _lineDistance, head.y});
    for (int32_t dot = 0; dot < value.dotCount; ++dot)
        _context->fillCircle({x + (1.1F + 0.6F * static_cast<float>(dot)) * _lineDistance, head.y},
                             0.2F * _lineDistance);
}

void SXScoreNotePainter::drawHead(ZKPoint center, bool isOpen) {
    constexpr int32_t cornerCount = 16;
    constexpr float slant = 0.35F; // radians
    // Direction -1 runs the inner outline the other way round, which makes it a hole. Scale
    // narrows it only across the head, so both outlines meet at angle 0, where the path begins,
    // and no connecting line shows.
    const auto trace = [&](float scale, int32_t direction) {
        for (int32_t corner = 0; corner <= cornerCount; ++corner) {
            const auto angle = static_cast<float>(direction * 2 * M_PI * corner / cornerCount);
            const float along = 0.65F * std::cos(angle);
            const float across = 0.45F * std::sin(angle) * scale;
            _context->lineTo(center.x + (along * std::cos(slant) + across * std::sin(slant)) * _lineDistance,
                             center.y + (across * std::cos(slant) - along * std::sin(slant)) * _lineDistance);
        }
    };
    _context->moveTo(center.x + 0.65F * std::cos(slant) * _lineDistance,
                     center.y - 0.65F * std::sin(slant) * _lineDistance);
    trace(1, 1);
    if (isOpen)
        trace(0.4F, -1);
    _context->fillPath();
}

void SXScoreNotePainter::drawStem(ZKPoint head, bool pointsUp, int32_t flagCount) {
    const float sign = pointsUp ? -1 : 1;
    const float x = std::round(head.x + (pointsUp ? 0.5F : -0.6F) * _lineDistance);
    // Flags are 0.75 apart, so each beyond the second lengthens the stem by 0.5: a 64th with four
    // has 4.2 line distances.
    const float length = (3.2F + 0.5F * static_cast<float>(std::max(flagCount - 2, 0))) * _lineDistance;
    const float tip = head.y + sign * length;
    _context->fillRect({x, std::min(head.y, tip), 1, length});
    for (int32_t flag = 0; flag < flagCount; ++flag) {
        // Counted from the tip back towards the head, whichever way the stem points; the flag
        // itself stays on the right of it.
        const float y = -sign * 0.75F * static_cast<float>(flag);
        fillShape(
            {x, tip},
            {{0, y}, {0.9F, y - sign * 1.1F}, {0.8F, y - sign * 1.7F}, {0.5F, y - sign * 1.1F}, {0, y - sign * 0.6F}});
    }
}

void SXScoreNotePainter::drawLedgerLines(int32_t step, float x) {
    constexpr int32_t lowestLine = 2;
    constexpr int32_t highestLine = 10;
    const auto drawLine = [&](int32_t line) {
        _context->fillRect({x - _lineDistance, std::trunc(getY(line)), 2 * _lineDistance + 1, 1});
    };
    // Lines are on even steps. Step -3 gets lines at 0 and -2, middle C one through its head, and
    // steps 1 to 11 none.
    for (int32_t line = lowestLine - 2; line >= step; line -= 2)
        drawLine(line);
    for (int32_t line = highestLine + 2; line <= step; line += 2)
        drawLine(line);
}

void SXScoreNotePainter::drawAccidental(Accidental accidental, ZKPoint center) {
    switch (accidental) {
    case None: break;
    case Sharp:
        for (float side : {-0.25F, 0.25F})
            fillShape(center,
                      {{side - 0.08F, -1.2F}, {side + 0.08F, -1.2F}, {side + 0.08F, 1.2F}, {side - 0.08F, 1.2F}});
        for (float side : {-0.45F, 0.45F})
            fillShape(center,
                      {{-0.5F, side - 0.02F}, {0.5F, side - 0.22F}, {0.5F, side + 0.08F}, {-0.5F, side + 0.28F}});
        break;
    case Flat:
        fillShape(center, {{-0.4F, -1.7F}, {-0.24F, -1.7F}, {-0.24F, 0.5F}, {-0.4F, 0.5F}});
        // One closed band: along the outside of the bowl to its foot, then back along the inside.
        fillShape(center, {{-0.3F, -0.2F},
                           {0.1F, -0.5F},
                           {0.4F, -0.2F},
                           {0.2F, 0.2F},
                           {-0.3F, 0.6F},
                           {-0.3F, 0.3F},
                           {0.1F, 0},
                           {0.1F, -0.2F},
                           {-0.3F, 0.1F}});
        break;
    case Natural:
        fillShape(center, {{-0.35F, -1.3F}, {-0.19F, -1.3F}, {-0.19F, 0.5F}, {-0.35F, 0.6F}});
        fillShape(center, {{0.19F, -0.5F}, {0.35F, -0.6F}, {0.35F, 1.3F}, {0.19F, 1.3F}});
        for (float side : {-0.45F, 0.35F})
            fillShape(center, {{-0.35F, side}, {0.35F, side - 0.15F}, {0.35F, side + 0.15F}, {-0.35F, side + 0.3F}});
        break;
    }
}

// An arc below the heads.
void SXScoreNotePainter::drawTie(float fromX, float toX, float y) {
    const float start = fromX + 0.5F * _lineDistance;
    const float end = toX - 0.5F * _lineDistance;
    const float top = y + 0.6F * _lineDistance;
    const float depth = 0.8F * _lineDistance;
    _context->moveTo(start, top);
    // The control points lie depth below the ends, and a cubic curve reaches three quarters of
    // that, 0.6 line distances, in its middle.
    _context->curveTo(start + depth, top + depth, end - depth, top + depth, end, top);
    _context->setLineWidth(1);
    _context->strokePath();
}

void SXScoreNotePainter::fillShape(ZKPoint origin, std::initializer_list<ZKPoint> corners) {
    const auto place = [&](ZKPoint corner) {
        return ZKPoint{origin.x + corner.x * _lineDistance, origin.y + corner.y * _lineDistance};
    };
    // The list must not be empty, as its first corner is read to start the path.
    _context->moveToPoint(place(*corners.begin()));
    for (const ZKPoint& corner : corners)
        _context->lineToPoint(place(corner));
    _context->fillPath();
}
