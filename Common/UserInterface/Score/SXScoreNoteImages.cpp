/*
 * Puts notes, ties, the clef and key signatures on the current context by stamping mask images.
 * SXNoteEngraving decides which glyphs are needed and where their corners lie; drawScoreNote only
 * carries out its lists, and drawImage picks the image set that fits the staff size. Ties have no
 * image and are stroked as arcs. The images are loaded in initObject, so the one shared object is
 * all that callers need, and colour and clipping are left to the context.
 */
#include "Common/UserInterface/Score/SXScoreNoteImages.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <cmath>

ZK_DESCRIBE(SXScoreNoteImages);

// Made at the first call. detach() leaves the reference to the static pointer, and the exit
// handler of the task that made it clears the pointer before releasing, so that no dangling
// pointer stays behind.
SXScoreNoteImages* SXScoreNoteImages::getSharedImages() {
    static SXScoreNoteImages* images = nullptr;
    if (!images) {
        images = ZKNew<SXScoreNoteImages>().detach();
        ZKTask::getCurrentTask()->addExitHandler([](void*) { std::exchange(images, nullptr)->release(); }, nullptr);
    }
    return images;
}

// Their names begin at 2.
void SXScoreNoteImages::initObject() {
    Inherited::initObject();
    const auto load = [&](size_t first, size_t count, const char* format) {
        for (size_t index = 0; index < count; ++index)
            _images[first + index] =
                ZKImage::imageNamed(ZKString::createWithFormat(format, static_cast<int32_t>(index) + 2));
    };
    // The number in a name is the glyph plus one: glyph 2 is Note6_03.
    load(1, SXTrebleClefGlyph, "Note6_%02d");
    load(1 + firstSmallImage, SXTrebleClefGlyph, "Note3_%02d");
    // Only glyphs 1 to 13, the heads, have a variant for spaces. They fill places 49 to 61, the
    // last of the array: glyph 2 in a space is 24 + 24 + 2 = 50.
    load(1 + firstSmallImage + SXGlyphInSpace, SXLongRestGlyph - 1, "Note3_%02da");
    _images[0] = _images[SXWholeNoteGlyph];
}

void SXScoreNoteImages::drawImage(int32_t glyph, int32_t staffSize, ZKPoint corner) {
    // SXGlyphInSpace may be added to a glyph for a small staff only; with the large set the sum
    // would land among the small images.
    const size_t first = staffSize >= largeStaffSize ? 0 : firstSmallImage;
    const ZKImage* image = _images[first + static_cast<size_t>(glyph)];
    if (image && image->getSurface())
        ZKGraphicsContext::getCurrentContext()->drawMask(*image->getSurface(),
                                                         {std::trunc(corner.x), std::trunc(corner.y)});
}

// -- Notes

void SXScoreNoteImages::drawScoreNote(const SXScoreNote& note, int32_t staffSize, bool marksTriplets,
                                      bool writesRemainder) {
    const SXNoteEngraving engraving(note, staffSize, marksTriplets, writesRemainder);
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    for (const ZKRect& line : engraving.getLedgerLines())
        context->fillRect(line);
    context->setFont(ZKFont::getDefaultFont());
    for (const ZKPoint& place : engraving.getTripletMarks())
        context->drawString("3"_zk, place.x, place.y);
    for (const SXNoteEngraving::Symbol& symbol : engraving.getSymbols())
        drawImage(symbol.glyph, staffSize, symbol.corner);
    for (const SXNoteEngraving::Tie& tie : engraving.getTies())
        drawTie(staffSize, tie.from, tie.to);
}

ZKRect SXScoreNoteImages::getScoreNoteBounds(const SXScoreNote& note) {
    // Without a length there is nothing to engrave, but the caller still gets a rectangle that is
    // not empty.
    if (note.duration <= 0)
        return {note.x, note.y, 1, 1};
    return SXNoteEngraving(note, largeStaffSize, true, true).getBounds();
}

// Part of a circle, which is flatter the longer it is.
void SXScoreNoteImages::drawTie(int32_t staffSize, ZKPoint from, ZKPoint to) {
    constexpr float steepest = 0.7F;
    const float unit = static_cast<float>(staffSize) / largeStaffSize;
    const float gap = 3 * unit;
    const float halfWidth = 0.45F * (to.x - from.x);
    const float height = 4 * unit;
    // Both ends are drawn in by a gap, so nothing would be left of a tie this short.
    if (to.x - from.x <= 2 * gap)
        return;
    // The centre's distance above the chord, for an arc that sinks by height. With a staff size of
    // 6 and heads 40 apart, halfWidth is 18 and distance (324 - 16) / 8 = 38.5, which makes the
    // radius 42.5.
    float distance = (halfWidth * halfWidth - height * height) / (2 * height);
    // A short tie would give a small or negative distance. Afterwards halfWidth / distance is at
    // most 0.7, which keeps asin defined and the root below positive.
    if (std::abs(distance) * steepest < halfWidth)
        distance = halfWidth / steepest;
    const float radius = std::hypot(halfWidth, distance);
    const ZKPoint center{(from.x + to.x) / 2, from.y - distance + gap};
    const float endHeight = center.y + radius * std::cos(std::asin(halfWidth / distance));

    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->moveTo(to.x - gap, endHeight);
    for (float x = to.x - 2 * gap; x > from.x + gap; x -= gap)
        context->lineTo(x, center.y + std::sqrt(radius * radius - (x - center.x) * (x - center.x)));
    context->lineTo(from.x + gap, endHeight);
    context->strokePath();
}

// -- The beginning of a staff

void SXScoreNoteImages::drawClef(float x, float middleCHeight) {
    const ZKPoint offset = SXNoteEngraving::getImageOffset(SXTrebleClefGlyph, largeStaffSize);
    drawImage(SXTrebleClefGlyph, largeStaffSize, {x + offset.x, middleCHeight + offset.y});
}

void SXScoreNoteImages::drawKeySignature(int32_t keySignature, float x, float middleCHeight) {
    // Indexed by how many signs there are: the more, the closer they stand. The table ends at
    // seven.
    constexpr float distances[] = {7, 7, 7, 6, 5, 4, 4, 4};
    constexpr float stepHeight = 3;
    const std::vector<int32_t> steps = SXNoteEngraving::getKeySignatureSteps(keySignature);
    const int32_t glyph = keySignature < 0 ? SXFlatGlyph : SXSharpGlyph;
    const float top = middleCHeight + SXNoteEngraving::getImageOffset(glyph, largeStaffSize).y;
    ++x;
    for (int32_t step : steps) {
        drawImage(glyph, largeStaffSize, {x, top - static_cast<float>(step) * stepHeight});
        x += distances[steps.size()];
    }
}
