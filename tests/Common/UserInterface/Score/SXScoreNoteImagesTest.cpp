/*
 * Checks how notes are engraved, both as a list of symbols and as ink in a picture.
 * SXNoteEngraving tells which glyphs, ledger lines and ties a note needs, and SXScoreNoteImages
 * draws notes into the image that has the focus. Sheet gathers the notes of a test in one picture
 * that is kept, while the assertions look at the engraving or at the pixels of separate images.
 * Lengths and positions count 3072 to a quarter, pitches count semitones from middle C.
 */
#include "Common/UserInterface/Score/SXScoreNoteImages.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "tests/Common/UserInterface/SampleImages.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Divides without a remainder into sixty-fourths (192) and into triplet eighths (1024).
constexpr int32_t quarter = 3072;
constexpr int32_t bar = 4 * quarter;
constexpr float middleC = 60;
constexpr float noteDistance = 40;
constexpr float firstNote = 60;

/// A sheet of music on which everything that is asked for is written side by side.
class Sheet {
public:
    // Keeps the focus locked until the destructor, so that begin and add can draw without locking
    // it. With a staff size of 6 the lines lie at 54, 48, 42, 36 and 30.
    explicit Sheet(size_t noteCount, int32_t staffSize = SXScoreNoteImages::largeStaffSize) : _staffSize(staffSize) {
        _images = ZKNew<SXScoreNoteImages>();
        _sheet = ZKImage::createWithSize(static_cast<float>(noteCount) * noteDistance + firstNote, 100);
        _sheet->lockFocus();
        ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
        context->setColor(ZKColor::colorWithRGB(1, 1, 1));
        context->fillRect(_sheet->getBounds());
        context->setColor(ZKColor::blackColor());
        context->setLineWidth(1);
        for (int32_t line = 1; line <= 5; ++line)
            context->fillRect({0, middleC - static_cast<float>(line * staffSize), _sheet->getSize().width, 1});
    }
    ~Sheet() { _sheet->unlockFocus(); }

    // Draws in the 60 pixels left free before the first note. The accidentals do not depend on
    // this call but on the keySignature of the notes themselves.
    void begin(int32_t keySignature) {
        _images->drawClef(14, middleC);
        _images->drawKeySignature(keySignature, 19, middleC);
    }
    // Overwrites the place in its copy of the note: the third one comes to 60 + 2 * 40 = 140. A
    // note that draws nothing still uses up its place. nextBarX is not moved along, so it has to
    // suit the place the note will get.
    void add(SXScoreNote note) {
        note.x = firstNote + noteDistance * static_cast<float>(_count++);
        note.y = middleC;
        _images->drawScoreNote(note, _staffSize, true, true);
    }
    void keep(const std::string& name) const { keepPicture(*_sheet->getSurface(), name); }

private:
    // Declared before the images and so destroyed after them, since its destructor empties the
    // image caches and takes the resource packet away.
    SampleImages _resources;
    int32_t _staffSize;
    size_t _count = 0;
    ZKRef<SXScoreNoteImages> _images;
    ZKRef<ZKImage> _sheet;
};

/// What a note is written with: the symbols' numbers.
std::vector<int32_t> write(const SXScoreNote& note) {
    std::vector<int32_t> glyphs;
    // The same flags as in Sheet::add, and the size a Sheet has by default, so the numbers are
    // those of the drawn note.
    const SXNoteEngraving engraving(note, SXScoreNoteImages::largeStaffSize, true, true);
    for (const SXNoteEngraving::Symbol& symbol : engraving.getSymbols())
        glyphs.push_back(symbol.glyph);
    return glyphs;
}

// The smallest rectangle around the pixels that are not fully transparent, empty if there are
// none. It suits images without a painted ground; on a Sheet the white paper would count as ink.
// The union has to ignore the empty rectangle it starts with, or the result would reach to 0, 0.
ZKRect findInk(const platform::Surface& sheet) {
    ZKRect ink;
    for (int y = 0; y < sheet.height(); ++y)
        for (int x = 0; x < sheet.width(); ++x)
            if (sheet.pixel(x, y) >> 24)
                ink = ZKUnionRect(ink, {static_cast<float>(x), static_cast<float>(y), 1, 1});
    return ink;
}

} // namespace

TEST(SXScoreNoteImages, WriteNotesByTheirLength) {
    const ZKPoolScope pool;
    // 192 units. 28 of them are 5376, a quarter with two dots; 112 are 21504, seven quarters, for
    // which the whole note alone is expected.
    constexpr int32_t sixtyFourth = quarter / 16;
    const struct {
        SXScoreNote note;
        std::vector<int32_t> glyphs;
    } cases[] = {
        {{.duration = bar, .pitch = 9}, {SXWholeNoteGlyph}},
        {{.duration = 2 * quarter, .pitch = 9}, {SXHalfNoteUpGlyph}},
        {{.duration = quarter * 3 / 2, .pitch = 9}, {3, SXDotGlyph}},
        {{.duration = 28 * sixtyFourth, .pitch = 11}, {9, SXDotGlyph, SXDotGlyph}},
        {{.duration = quarter / 2, .pitch = 9}, {4}},
        {{.duration = quarter / 3, .pitch = 9}, {4}},
        {{.duration = sixtyFourth, .pitch = 12}, {13}},
        {{.duration = 112 * sixtyFourth, .pitch = 9}, {SXWholeNoteGlyph}},
        {{.duration = 5 * quarter / 4, .pitch = 9, .pixelsPerQuarterNote = 20}, {3, 17}},
        {{.duration = 2 * quarter, .isRest = true}, {SXLongRestGlyph}},
        {{.duration = quarter * 3 / 4, .isRest = true}, {16, SXDotGlyph}},
        {{.duration = 0, .pitch = 9}, {}},
        {{.duration = quarter, .pitch = 30, .isOnStaff = false}, {9}},
    };
    Sheet sheet(std::size(cases));
    sheet.begin(0);
    for (const auto& each : cases) {
        sheet.add(each.note);
        EXPECT_EQ(write(each.note), each.glyphs) << each.note.duration;
    }
    sheet.keep("score-lengths");
}

TEST(SXScoreNoteImages, WritePitchesAsTheKeySignatureWantsThem) {
    const ZKPoolScope pool;
    struct Case {
        int32_t keySignature, pitch, step, accidental;
        size_t ledgerLines = 0;
    };
    // A step is a line or a space, counted from middle C, and negative signatures are flats. Pitch
    // 10 is A sharp on step 5 without a signature, but with one flat it is the B flat of the
    // signature, on step 6 and without an accidental. With six sharps pitch 5 is E sharp, and
    // pitch 4 needs a natural on the same step.
    constexpr Case cases[] = {
        {0, 0, 0, 0, 1},
        {0, -3, -2, 0, 2},
        {0, 21, 12, 0, 1},
        {0, 10, 5, SXSharpGlyph},
        {-1, 10, 6, 0},
        {-1, 11, 6, SXNaturalGlyph},
        {-1, 6, 4, SXFlatGlyph},
        {2, 6, 3, 0},
        {2, 5, 3, SXNaturalGlyph},
        {6, 5, 2, 0},
        {6, 4, 2, SXNaturalGlyph},
        {-6, 11, 7, 0},
        {-6, 12, 7, SXNaturalGlyph},
        {7, 12, 6, 0},
    };
    Sheet sheet(std::size(cases));
    for (const Case& each : cases) {
        const SXScoreNote note{
            .duration = quarter, .pitch = each.pitch, .keySignature = each.keySignature, .y = middleC};
        const SXNoteEngraving engraving(note, 6, false, false);
        // From the middle line, step 6, upwards a quarter is written with another symbol.
        const int32_t glyph = each.step < 6 ? 3 : 9;
        // At a staff size of 6 a step is 3 pixels, so step 5 lies at 60 - 15 = 45. The image
        // offset leads from there to the symbol's corner.
        const float y = middleC - 3 * static_cast<float>(each.step);
        EXPECT_EQ(engraving.getSymbols()[0].glyph, glyph) << each.keySignature << ": " << each.pitch;
        EXPECT_EQ(engraving.getSymbols()[0].corner.y, y + SXNoteEngraving::getImageOffset(glyph, 6).y)
            << each.keySignature << ": " << each.pitch;
        // A quarter without dots has nothing but an accidental for a second symbol; 0 stands for
        // none.
        EXPECT_EQ(engraving.getSymbols().size() > 1 ? engraving.getSymbols()[1].glyph : 0, each.accidental)
            << each.keySignature << ": " << each.pitch;
        EXPECT_EQ(engraving.getLedgerLines().size(), each.ledgerLines) << each.pitch;
        sheet.add(note);
    }
    sheet.keep("score-pitches");
}

TEST(SXScoreNoteImages, TieWhatIsLongerThanItsBar) {
    const ZKPoolScope pool;
    // Begins at 9216, a quarter before the bar line at 12288, and lasts 9216: a quarter belongs to
    // this bar and a half to the next.
    const SXScoreNote note{
        .position = bar - quarter, .duration = 3 * quarter, .pitch = 9, .nextBarLine = bar, .nextBarX = 95};
    // Wider than one note needs, so that the part behind the bar line at 95 has room.
    Sheet sheet(5);
    sheet.begin(-3);
    sheet.add(note);
    sheet.keep("score-tie");
    EXPECT_THAT(write(note), ElementsAre(3, SXHalfNoteUpGlyph));
    EXPECT_EQ(SXNoteEngraving(note, 6, true, true).getTies().size(), 1U);

    // A rest is divided at the bar line in the same way, but its parts are not tied.
    SXScoreNote rest = note;
    rest.isRest = true;
    EXPECT_THAT(write(rest), ElementsAre(SXQuarterRestGlyph, SXLongRestGlyph));
    EXPECT_TRUE(SXNoteEngraving(rest, 6, true, true).getTies().empty());

    SXScoreNote first = note;
    // Starting on nextBarLine itself, the note has nothing before the line to split off, and 9216
    // is written as a dotted half.
    first.position = bar;
    EXPECT_THAT(write(first), ElementsAre(SXHalfNoteUpGlyph, SXDotGlyph)) << "it begins the bar";
}

// Whoever draws knows what the paper looks like.
TEST(SXScoreNoteImages, HaveOneColour) {
    const ZKPoolScope pool;
    const SampleImages resources;
    const ZKRef<SXScoreNoteImages> images = ZKNew<SXScoreNoteImages>();
    const ZKRef<ZKImage> sheet = ZKImage::createWithSize(140, 100);
    sheet->lockFocus();
    // The image gets no ground, so what is not transparent is ink. Soft edges may differ in alpha,
    // but their colour has to stay pure red.
    ZKGraphicsContext::getCurrentContext()->setColor(ZKColor::colorWithRGB(1, 0, 0));
    images->drawClef(14, middleC);
    images->drawKeySignature(2, 19, middleC);
    images->drawScoreNote({.duration = quarter, .pitch = 0, .x = 60, .y = middleC}, 6, true, true);
    sheet->unlockFocus();
    int32_t inkCount = 0;
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 140; ++x)
            if (const platform::Color color = sheet->getSurface()->pixel(x, y); color >> 24) {
                ++inkCount;
                ASSERT_EQ(color & 0xFFFFFF, 0xFF0000U) << x << ", " << y;
            }
    // An empty picture would pass the loop above.
    EXPECT_GT(inkCount, 100);
}

TEST(SXScoreNoteImages, CoverNothingOutsideTheirBounds) {
    const ZKPoolScope pool;
    constexpr int32_t sixtyFourth = quarter / 16;
    const SampleImages resources;
    const ZKRef<SXScoreNoteImages> images = ZKNew<SXScoreNoteImages>();
    // From the first quarter on, three quarters are left in the bar: 3 * quarter just fills it,
    // while bar and 7 * quarter run past it.
    for (const int32_t duration : {sixtyFourth, 2 * sixtyFourth, quarter / 3, 7 * sixtyFourth, 5 * quarter / 4, quarter,
                                   3 * quarter, bar, 7 * quarter})
        for (int32_t pitch = -24; pitch <= 48; ++pitch)
            for (const bool isRest : {false, true}) {
                const SXScoreNote note{.position = quarter,
                                       .duration = duration,
                                       .isRest = isRest,
                                       .pitch = pitch,
                                       .nextBarLine = bar,
                                       .nextBarX = 130,
                                       .pixelsPerQuarterNote = 30,
                                       .x = 60,
                                       .y = 130};
                // The note stands far from the edges, because ink beyond them would be lost
                // unnoticed. Pitch 48 is 28 steps of 3 pixels up, at 130 - 84 = 46.
                const ZKRef<ZKImage> sheet = ZKImage::createWithSize(240, 260);
                sheet->lockFocus();
                ZKGraphicsContext::getCurrentContext()->setColor(ZKColor::blackColor());
                images->drawScoreNote(note, 6, true, true);
                sheet->unlockFocus();
                const ZKRect ink = findInk(*sheet->getSurface());
                const ZKRect bounds = SXScoreNoteImages::getScoreNoteBounds(note);
                // Empty ink would fit into any bounds, so it is ruled out first.
                ASSERT_GT(ink.width, 0);
                // The union equals the bounds just when the ink lies inside them.
                ASSERT_EQ(ZKUnionRect(bounds, ink), bounds) << duration << ", " << pitch << (isRest ? ", rest" : "");
            }
}
