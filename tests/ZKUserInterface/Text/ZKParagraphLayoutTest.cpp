/*
 * Tests how a paragraph layout breaks text into lines, aligns them, maps points to characters and
 * keeps formats through edits. Expected positions are mostly computed from widths measured with
 * the same font, so few pixel values are written down. The last test compares a layout that has
 * been edited many times with a fresh one of the same text, which covers combinations the single
 * cases do not name.
 */
#include "ZKUserInterface/Text/ZKParagraphLayout.h"

#include "Platform/UserInterface/Font.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Text/ZKCharacterFormat.h"
#include "ZKUserInterface/Text/ZKLayoutContainer.h"
#include "ZKUserInterface/Text/ZKParagraphFormat.h"

#include <gmock/gmock.h>
#include <random>

using namespace testing;

namespace {

class ZKParagraphLayoutTest : public Test {
protected:
    // The tests tell formats apart by height, with 12 as the usual one and 30 as the big one.
    static ZKFont* getFont(float height = 12) { return ZKFont::fontWithNameStyleHeight("DejaVu Sans"_zk, 0, height); }
    static float getWidth(const char* text) { return getFont()->getStringWidth(makeString(text)).width; }
    static ZKString* makeString(std::string_view text) { return ZKString::createWithUTF8String(text); }

    // Uses the same layout again and sets text, alignment and width each time, so nothing of these
    // remains from an earlier case.
    void setText(const char* text, float width = ZKLayoutContainer::unlimited, int32_t alignment = 0) {
        layout->setStringWithFont(makeString(text), getFont());
        layout->getParagraphFormat()->setTextAlignment(alignment);
        layout->getContainer()->setWidth(width);
    }
    std::vector<std::string> getLines() {
        std::vector<std::string> lines;
        // A line's range includes the blanks and the line break at its end, so the lines joined
        // together give the whole text.
        for (int32_t i = 0; i < layout->getLineCount(); ++i)
            lines.push_back(layout->getString()->getSubstringWithRange(layout->getLineRange(i))->getUTF8String());
        return lines;
    }
    static ZKPoint getMiddle(ZKRect rect) { return {rect.x + rect.width / 2, rect.y + rect.height / 2}; }

    ZKPoolScope pool;
    ZKRef<ZKParagraphLayout> layout = ZKNew<ZKParagraphLayout>();
};

TEST_F(ZKParagraphLayoutTest, BreaksTextIntoLines) {
    // The rules behind the cases: empty text has no lines, and a break at the very end opens no
    // further line. "\r" and "\n" each end a line, so "\r\n" gives two. Blanks at the end of a
    // line may stick out over the width, as "one   " does where just "one" fits. A word that is
    // too long is cut, but a line takes at least one whole character, however narrow it is.
    const struct {
        const char* text;
        const char* widest; ///< what fits a line
        std::vector<std::string> lines;
    } cases[] = {
        {"", "abc", {}},
        {"ab\ncd", "abc", {"ab\n", "cd"}},
        {"ab\r\n\ncd\n", "abc", {"ab\r", "\n", "\n", "cd\n"}},
        {"one two three", "one two", {"one two ", "three"}},
        {"one   two", "one ", {"one   ", "two"}},
        {"one   ", "one", {"one   "}},
        {"  mmmmmmm", "mmm", {"  ", "mmm", "mmm", "m"}},
        {"abc", "", {"a", "b", "c"}},
        {"a😀e\u0301👩‍👩‍👧", "", {"a", "😀", "e\u0301", "👩‍👩‍👧"}},
    };
    for (const auto& [text, widest, lines] : cases) {
        setText(text, getWidth(widest));
        EXPECT_EQ(getLines(), lines) << text;
    }
    // The layout still holds the text of the last case. Its four characters get a line each, so a
    // negative width counts as a very narrow one.
    layout->getContainer()->setWidth(-20);
    EXPECT_EQ(layout->getLineCount(), 4);
    // The length is passed along, so the zero does not end the string. It is a character like
    // others and gets its own line at this width.
    const char16_t zero[] = {'a', 0, 'b'};
    layout->setString(ZKString::createWithCharacters(zero, 3));
    EXPECT_EQ(layout->getLineCount(), 3);
}

TEST_F(ZKParagraphLayoutTest, PlacesLinesByTheirAlignment) {
    const float width = 200;
    const float text = getWidth("ab cd");
    // Right and centered text is placed as if the line were one wider. For a text 40 wide in 200,
    // Right gives 161 to 201, and Center starts at floor(161 / 2) = 80 and ends at 120. Justified
    // stretches even this single line.
    const struct {
        int32_t alignment;
        float left, right; ///< of the text
    } cases[] = {
        {ZKParagraphFormat::Left, 0, text},
        {ZKParagraphFormat::Right, width - text + 1, width + 1},
        {ZKParagraphFormat::Center, std::floor((width - text + 1) / 2), std::floor((width - text + 1) / 2) + text},
        {ZKParagraphFormat::Justified, 0, width + 1},
    };
    for (const auto& [alignment, left, right] : cases) {
        setText("ab cd", width, alignment);
        const ZKRect last = layout->getRectForCharacterAtIndex(4);
        EXPECT_EQ(layout->getRectForCharacterAtIndex(0).x, left) << alignment;
        EXPECT_EQ(last.x + last.width, right) << alignment;
    }
    // Without a limit there is no right edge to align to, so the text starts at 0.
    setText("ab cd", ZKLayoutContainer::unlimited, ZKParagraphFormat::Right);
    EXPECT_EQ(layout->getRectForCharacterAtIndex(0).x, 0);
}

TEST_F(ZKParagraphLayoutTest, FindsPlacesBetweenCharacters) {
    // The lines hold the indices 0 to 5, then 6, 7 to 16 and 17 to 18. The emoji takes 3 and 4, so
    // the loop goes from 3 to 5 and never asks for half a character.
    setText("ab 😀\n\ncdef ghij kl", getWidth("cdef ghij"));
    const int32_t length = layout->getCharacterRange().length;
    for (int32_t index = 0; index < length; index = layout->getNextCharacterStart(index)) {
        const ZKRect rect = layout->getRectForCharacterAtIndex(index);
        EXPECT_EQ(layout->getCharacterIndexAtPoint(getMiddle(rect)), index);
        EXPECT_EQ(layout->getInsertionIndexAtPoint({rect.x + 1, rect.y}), index);
    }
    // Far to the right of a line the insertion place is the line's end. If the line ends with a
    // break it is before the break, or typing there would land on the next line.
    const auto findBeside = [this](int32_t line) {
        return layout->getInsertionIndexAtPoint({500, layout->getLineRect(line).y + 1});
    };
    EXPECT_EQ(findBeside(0), 5); // before the line break
    EXPECT_EQ(findBeside(1), 6);
    EXPECT_EQ(findBeside(2), 17); // after the blank
    EXPECT_EQ(layout->getInsertionIndexAtPoint({5, -1}), 0);
    EXPECT_EQ(layout->getInsertionIndexAtPoint({0, 500}), length);
    // A place for inserting is found even outside the text, but a character is only found where
    // one is. Beside the line the answer is -1.
    EXPECT_EQ(layout->getCharacterIndexAtPoint({500, 1}), -1);
}

TEST_F(ZKParagraphLayoutTest, KeepsFormatsWithTheirCharacters) {
    setText("plain big plain");
    const ZKRef<ZKCharacterFormat> big = ZKNew<ZKCharacterFormat>();
    big->setFont(getFont(30));
    layout->setCharacterFormatInRange(big, 6, 3);
    // Spells out the formats one letter per code unit, B for the big font and p for the plain one,
    // so a shifted run is visible in the message.
    const auto getSizes = [this] {
        std::string sizes;
        for (int32_t i = 0; i < layout->getCharacterRange().length; ++i)
            sizes += layout->getCharacterFormatAtIndex(i, nullptr)->getFont()->getSize() == 30 ? 'B' : 'p';
        return sizes;
    };
    EXPECT_EQ(getSizes(), "ppppppBBBpppppp");
    EXPECT_GE(layout->getLineRect(0).height, 30);
    // Throws away the layout only. The formats belong to the text and must stay.
    layout->invalidateLayoutInRange(0, 15);
    EXPECT_EQ(getSizes(), "ppppppBBBpppppp");
    // Inserted inside the big run, the new characters take its format: three B become six.
    layout->replaceCharactersInRange(7, 0, "iii"_zk);
    EXPECT_EQ(getSizes(), "ppppppBBBBBBpppppp");
    // Removes the indices 3 to 7, which are three plain characters and the first two of six big
    // ones. Four big ones remain.
    layout->replaceCharactersInRange(3, 5, ""_zk); // the end of one and the start of the next
    EXPECT_EQ(getSizes(), "pppBBBBpppppp");
    // Removes the whole big run. The plain runs meet, and the line must shrink again.
    layout->replaceCharactersInRange(3, 4, ""_zk);
    EXPECT_EQ(getSizes(), "ppppppppp");
    EXPECT_LT(layout->getLineRect(0).height, 30);
}

// As a long page has. Each must not cost a look at all others.
TEST_F(ZKParagraphLayoutTest, TakesThousandsOfFormats) {
    constexpr int32_t count = 50'000;
    setText(std::string(count, 'a').c_str());
    const ZKRef<ZKCharacterFormat> formats[] = {ZKNew<ZKCharacterFormat>(), ZKNew<ZKCharacterFormat>()};
    formats[0]->setFont(getFont(12));
    formats[1]->setFont(getFont(30));
    // The first round cuts one run into 50,000 of one character each. The second sets the same
    // formats again on runs that already exist.
    for (int32_t time = 0; time < 2; ++time)
        for (int32_t i = 0; i < count; ++i)
            layout->setCharacterFormatInRange(formats[i % 2], i, 1);
    for (int32_t i = 0; i < count; ++i)
        ASSERT_EQ(layout->getCharacterFormatAtIndex(i, nullptr), formats[i % 2]) << i;
    // Covers 2 to count - 3. Index 1 already has this format and joins the run, while 0 and count
    // - 2 have the other one. The run is therefore 1 to count - 3, which makes count - 3
    // characters.
    layout->setCharacterFormatInRange(formats[1], 2, count - 4);
    ZKRange range;
    EXPECT_EQ(layout->getCharacterFormatAtIndex(count / 2, &range), formats[1]);
    EXPECT_EQ(range, (ZKRange{1, count - 3}));
}

// After random changes the lines are the same as those of a new layout of that text.
TEST_F(ZKParagraphLayoutTest, LaysOutOnlyWhatHasChanged) {
    const std::string longWord = "lllllllllllllllllllllllllllllllllllllllllll😀😀😀😀😀😀😀😀😀😀😀😀😀😀😀e\u0301e\u0301";
    const std::vector<std::string_view> pieces = {"a", "bc ", " ",   "\n",   longWord, "longwordwithoutblanks",
                                                  "é", "😀",   "   ", "\r\n", "x y z "};
    // The number of steps is also the seed, so a failure comes back only with the same value of
    // FUZZ.
    const int steps = std::getenv("FUZZ") ? std::atoi(std::getenv("FUZZ")) : 150;
    std::mt19937 random(static_cast<uint32_t>(steps));
    const auto pick = [&random](int32_t count) {
        return static_cast<int32_t>(random() % static_cast<uint32_t>(count));
    };
    setText("", 90);
    for (int step = 0; step < steps; ++step) {
        const ZKPoolScope stepPool;
        const int32_t length = layout->getCharacterRange().length;
        for (int edits = pick(3); edits >= 0; --edits) {
            const int32_t present = layout->getCharacterRange().length;
            const int32_t start = pick(present + 1);
            // Usually removes up to 4 code units and one time in four up to 30, but never past the
            // end. Once the text was longer than 600 at the start of the step, everything after
            // the start goes, which keeps the comparison quick. Start and end are not moved to
            // character starts, so pairs and "\r\n" can be cut.
            const int32_t removed = length > 600 ? present - start : std::min(pick(4) ? pick(5) : 30, present - start);
            // The 11 must match the number of pieces.
            layout->replaceCharactersInRange(start, removed, makeString(pieces[static_cast<size_t>(pick(11))]));
        }
        if (pick(10) == 0)
            layout->getContainer()->setWidth(static_cast<float>(pick(150)));
        // The reference has never been edited, so it lays out everything. It needs the same text,
        // font and container size, or the two could differ for other reasons.
        const ZKRef<ZKParagraphLayout> whole = ZKNew<ZKParagraphLayout>();
        whole->setStringWithFont(layout->getString(), getFont());
        whole->getContainer()->setSize(layout->getContainer()->getSize());
        // Compared first, because the loop below uses the line numbers of one layout for both.
        ASSERT_EQ(layout->getLineCount(), whole->getLineCount()) << step;
        for (int32_t i = 0; i < whole->getLineCount(); ++i) {
            ASSERT_EQ(layout->getLineRange(i), whole->getLineRange(i)) << step << " line " << i;
            ASSERT_EQ(layout->getLineRect(i), whole->getLineRect(i)) << step << " line " << i;
        }
        // Equal lines could still hide characters placed wrongly within them, so each index is
        // compared too.
        for (int32_t i = 0; i < whole->getCharacterRange().length; ++i)
            ASSERT_EQ(layout->getRectForCharacterAtIndex(i), whole->getRectForCharacterAtIndex(i)) << step;
    }
}

} // namespace
