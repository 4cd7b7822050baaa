/*
 * Checks what SXScoreNotePainter draws by probing single pixels. Sheet draws a list of notes once,
 * in its constructor, and from then on answers hasInk, where a place is named by the note, the
 * line distances to the right and the steps up from middle C. The picture has no painted ground,
 * so opacity means ink.
 */
#include "Common/UserInterface/Score/SXScoreNotePainter.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <gmock/gmock.h>

namespace {

constexpr int32_t quarter = 3072;
constexpr int32_t bar = 4 * quarter;
constexpr float lineDistance = 8;
constexpr int middleC = 80;

/// Draws notes side by side, 40 pixels apart, and answers where there is ink.
class Sheet {
public:
    // The focus is given back at the end, so the picture is finished when hasInk reads it. The
    // staff lines lie at 72, 64, 56, 48 and 40.
    explicit Sheet(const std::vector<SXScoreNotePainter::Note>& notes, int32_t keySignature = 0) {
        _image = ZKImage::createWithSize(static_cast<float>(notes.size() + 1) * 40, 130);
        _image->lockFocus();
        ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
        for (int line = 1; line <= 5; ++line)
            context->fillRect({0, middleC - lineDistance * static_cast<float>(line), _image->getSize().width, 1});
        SXScoreNotePainter painter(lineDistance, middleC, keySignature);
        // Note 1 stands at 60 and its next bar line at 90. The line has the same musical position
        // for all notes, but a place of its own for each, 30 pixels behind the note.
        for (size_t index = 0; index < notes.size(); ++index)
            painter.draw(notes[index], static_cast<float>(index) * 40 + 20, {bar, static_cast<float>(index) * 40 + 50});
        _image->unlockFocus();
    }

    /// A staff step is half the distance of two lines.
    bool hasInk(size_t note, float right, float steps) const {
        // For note 0, 0.55 to the right and 9.3 steps up lead to x = 20 + 4 and y = 80 - 37 = 43.
        // Fractions are cut off towards zero.
        const int x = static_cast<int>(note) * 40 + 20 + static_cast<int>(right * lineDistance);
        const int y = middleC - static_cast<int>(steps * lineDistance / 2);
        // Faint edges, with an alpha of 100 or less, do not count.
        return _image->getSurface()->pixel(x, y) >> 24 > 100;
    }
    void keep(const std::string& name) const { keepPicture(*_image->getSurface(), name); }

private:
    ZKRef<ZKImage> _image;
};

} // namespace

TEST(SXScoreNotePainter, WritesNotesByTheirLength) {
    const ZKPoolScope pool;
    const struct {
        int32_t duration;
        bool isOpen;
        bool hasStem;
        int32_t dots;
        int32_t flags;
    } cases[] = {
        {bar, true, false, 0, 0},
        {2 * quarter, true, true, 0, 0},
        {quarter, false, true, 0, 0},
        {quarter / 2, false, true, 0, 1},
        {quarter / 4, false, true, 0, 2},
        {quarter * 3 / 2, false, true, 1, 0},
        {quarter * 7 / 4, false, true, 2, 0},
        {quarter * 2 / 3, false, true, 0, 0},
        {7 * quarter, true, false, 0, 0},
    };
    // The notes begin on the bar line that the painter is given, so none has a part before it to
    // split off, not even the one of seven quarters.
    std::vector<SXScoreNotePainter::Note> notes;
    for (const auto& each : cases)
        notes.push_back({bar, each.duration, 9}); // A, between two lines
    const Sheet sheet(notes);
    sheet.keep("score-lengths");
    for (size_t index = 0; index < std::size(cases); ++index) {
        const auto& [duration, isOpen, hasStem, dots, flags] = cases[index];
        // The middle of the head, at y = 60, lies between the lines at 64 and 56, so a staff line
        // cannot pass for a filled head.
        EXPECT_EQ(sheet.hasInk(index, 0, 5), !isOpen) << duration;
        // At y = 43, between the two upper lines, no staff line can pass for a stem.
        EXPECT_EQ(sheet.hasInk(index, 0.55F, 9.3F), hasStem) << duration;
        // The dots are looked for 9 and 14 pixels right of the head's middle.
        EXPECT_EQ(sheet.hasInk(index, 1.15F, 4.9F), dots > 0) << duration;
        EXPECT_EQ(sheet.hasInk(index, 1.75F, 4.9F), dots > 1) << duration;
    }
}

TEST(SXScoreNotePainter, WritesPitchesAsTheKeySignatureWantsThem) {
    const ZKPoolScope pool;
    // Semitones from middle C, and where the head and an accidental come to stand with no flats and with one.
    const struct {
        // Pitch 1 is C sharp on step 0 without flats and D flat on step 1 with one, altered both
        // times. Pitch 11 needs a natural only where the signature has a B flat.
        int32_t pitch;
        float plainStep;
        bool isPlainAltered;
        float flatStep;
        bool isFlatAltered;
    } cases[] = {
        {-3, -2, false, -2, false}, {0, 0, false, 0, false}, {1, 0, true, 1, true},
        {10, 5, true, 6, false},    {11, 6, false, 6, true}, {21, 12, false, 12, false},
    };
    std::vector<SXScoreNotePainter::Note> notes;
    for (const auto& each : cases)
        notes.push_back({0, quarter, each.pitch});
    const Sheet plain(notes);
    const Sheet flat(notes, -1);
    plain.keep("score-pitches");
    flat.keep("score-pitches-flat");
    for (size_t index = 0; index < std::size(cases); ++index) {
        const auto& [pitch, plainStep, isPlainAltered, flatStep, isFlatAltered] = cases[index];
        EXPECT_TRUE(plain.hasInk(index, 0, plainStep)) << pitch;
        EXPECT_TRUE(flat.hasInk(index, 0, flatStep)) << pitch;
        // Scans from 16 to 8 pixels left of the head's middle, as one probe could meet a gap in
        // the sign. The row misses the staff lines: for step 5 it is y = 80 - 25 = 55, just above
        // the line at 56.
        const auto hasAccidental = [&](const Sheet& sheet, float step) {
            bool hasInk = false;
            for (float right = -2; right < -1; right += 0.1F)
                hasInk = hasInk || sheet.hasInk(index, right, step + 1.4F);
            return hasInk;
        };
        EXPECT_EQ(hasAccidental(plain, plainStep), isPlainAltered) << pitch;
        EXPECT_EQ(hasAccidental(flat, flatStep), isFlatAltered) << pitch;
    }
    // Pitch -3 stands on step -2 and needs ledger lines at y = 80 and 88. They are probed 7 pixels
    // right of the head's middle.
    EXPECT_TRUE(plain.hasInk(0, 0.9F, 0)) << "two lines below the staff";
    EXPECT_TRUE(plain.hasInk(0, 0.9F, -2));
}

TEST(SXScoreNotePainter, TiesWhatIsLongerThanItsBar) {
    const ZKPoolScope pool;
    // One quarter lies before the bar line and one behind it. The head stands at 20 and the line
    // at 50, so the second head is looked for 30 pixels further right.
    const Sheet sheet({{bar - quarter, 2 * quarter, 9}, {0, 0, 9}});
    sheet.keep("score-tie");
    EXPECT_TRUE(sheet.hasInk(0, 0, 5));
    EXPECT_TRUE(sheet.hasInk(0, 30 / lineDistance, 5)) << "behind the bar line";
    EXPECT_FALSE(sheet.hasInk(1, 0, 5)) << "a note without length";
}
