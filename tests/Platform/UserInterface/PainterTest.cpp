/*
 * Draws on small surfaces and compares them pixel by pixel, with expected pictures written as text
 * in the code. The painter tests share a white surface of 8 by 6 and a Painter on it; textOf turns
 * the result into rows of characters. The tests after them look at surfaces and fonts directly,
 * where single pixel values or measured widths matter.
 */
#include "Platform/UserInterface/Painter.h"

#include <gtest/gtest.h>

using namespace platform;

namespace {

constexpr Color black = 0xFF000000;
constexpr Color white = 0xFFFFFFFF;

// The picture as text, a character a pixel: "#" black, "." white, "+" anything between.
std::string textOf(const Surface& surface) {
    std::string text;
    for (int y = 0; y < surface.height(); ++y) {
        for (int x = 0; x < surface.width(); ++x) {
            const Color color = surface.pixel(x, y);
            // A half-covered pixel becomes "+", so an edge that is blurred by mistake fails the
            // comparison.
            text += color == black ? '#' : color == white ? '.' : '+';
        }
        text += '\n';
    }
    return text;
}

class PainterTest : public testing::Test {
protected:
    // The painter keeps to this surface, so the surface has to be declared first.
    std::unique_ptr<Surface> surface = Surface::create(8, 6, false);
    Painter painter{*surface};
};

TEST_F(PainterTest, FillsExactlyThePixelsOfARectangle) {
    // Covers columns 1 to 3 and rows 2 to 3: the place is included, place plus size is not.
    painter.fill({1, 2, 3, 2}, black);
    EXPECT_EQ(textOf(*surface), "........\n"
                                "........\n"
                                ".###....\n"
                                ".###....\n"
                                "........\n"
                                "........\n");
}

TEST_F(PainterTest, DrawsALineOverItsFirstAndLastPixel) {
    painter.drawLine(1, 1, 4, 1, black, 1);
    // A width of 0 still draws a line one pixel wide, and the line below with equal ends draws a
    // single pixel.
    painter.drawLine(6, 0, 6, 3, black, 0);
    painter.drawLine(2, 4, 2, 4, black, 1);
    EXPECT_EQ(textOf(*surface), "......#.\n"
                                ".####.#.\n"
                                "......#.\n"
                                "......#.\n"
                                "..#.....\n"
                                "........\n");
}

TEST_F(PainterTest, DrawsAnOutlineInsideItsCorners) {
    DrawingPath path;
    // The corners are at 1,1 and 6,4, and the outline covers the pixels of both, so it is six wide
    // and four high, one more than the rectangle each way.
    path.appendRect({1, 1, 5, 3});
    painter.stroke(path, black, 1);
    EXPECT_EQ(textOf(*surface), "........\n"
                                ".######.\n"
                                ".#....#.\n"
                                ".#....#.\n"
                                ".######.\n"
                                "........\n");
}

TEST_F(PainterTest, PutsLinesOfAnEvenWidthBetweenPixels) {
    DrawingPath path;
    // The edges lie at 2 and 6 across and at 2 and 4 down. Each covers one pixel on either side:
    // columns 1 to 6, rows 1 to 4, with no gap left in the middle.
    path.appendRect({2, 2, 4, 2});
    painter.stroke(path, black, 2);
    EXPECT_EQ(textOf(*surface), "........\n"
                                ".######.\n"
                                ".######.\n"
                                ".######.\n"
                                ".######.\n"
                                "........\n");
}

TEST_F(PainterTest, ClipsInPixelsWhateverTheTransformIs) {
    painter.setTransform({.dx = 2, .dy = 1});
    // The clip is not moved by the transform: it stays at 3,2 on the surface, although the fill
    // itself begins at 2,1.
    painter.setClip({3, 2, 2, 2});
    painter.fill({0, 0, 8, 8}, black);
    painter.removeClip();
    // Without the clip the transform still holds, so 0,0 lands on 2,1.
    painter.fill({0, 0, 1, 1}, black);
    EXPECT_EQ(textOf(*surface), "........\n"
                                "..#.....\n"
                                "...##...\n"
                                "...##...\n"
                                "........\n"
                                "........\n");
}

TEST_F(PainterTest, CopiesPartsOfPictures) {
    // The surface has alpha and only its middle pixel is set, so the first copy must leave the
    // white at both sides of it alone.
    const std::unique_ptr<Surface> image = Surface::create(3, 1, true);
    image->setPixel(1, 0, black);
    painter.draw(*image, {0, 0, 3, 1}, {0, 0, 3, 1});
    painter.draw(*image, {1, 0, 1, 1}, {4, 2, 1, 1});
    // One source pixel is stretched to two by two.
    painter.draw(*image, {1, 0, 1, 1}, {5, 3, 2, 2});
    EXPECT_EQ(textOf(*surface), ".#......\n"
                                "........\n"
                                "....#...\n"
                                ".....##.\n"
                                ".....##.\n"
                                "........\n");
}

TEST(SurfaceTest, CopiesOverlappingAreasWhole) {
    const std::unique_ptr<Surface> surface = Surface::create(3, 4, true);
    for (int y = 0; y < 4; ++y)
        surface->setPixel(0, y, 0xFF000000 + y);
    // Each row has its own color. Moving down within the same surface must not read a row that was
    // written a moment before, or the first color would spread over all rows.
    surface->copy(*surface, {0, 0, 3, 4}, {1, 1});
    EXPECT_EQ(surface->pixel(1, 1), 0xFF000000);
    EXPECT_EQ(surface->pixel(1, 2), 0xFF000001);
    EXPECT_EQ(surface->pixel(1, 3), 0xFF000002);
    // Now the rows move up, where the opposite order would be the wrong one. The color of row 3
    // must end in row 2.
    surface->copy(*surface, {1, 1, 2, 3}, {1, 0});
    EXPECT_EQ(surface->pixel(1, 0), 0xFF000000);
    EXPECT_EQ(surface->pixel(1, 2), 0xFF000002);
}

TEST(SurfaceTest, KeepsColoursUnderAlpha) {
    const std::unique_ptr<Surface> surface = Surface::create(1, 1, true);
    // At half alpha the color parts must come back exactly, without loss from rounding.
    surface->setPixel(0, 0, 0x80FF4000);
    EXPECT_EQ(surface->pixel(0, 0), 0x80FF4000);
    EXPECT_EQ(surface->withoutColor(0x80FF4000)->pixel(0, 0), 0);
}

TEST(SurfaceTest, RefusesWhatIsNoPicture) {
    EXPECT_FALSE(Surface::create(0, 5, true));
    // This would be 900 million pixels; such a size gets no surface, just as a width of zero does.
    EXPECT_FALSE(Surface::create(30000, 30000, true));
    const std::string text = "no image at all";
    EXPECT_FALSE(Surface::decode(std::as_bytes(std::span(text))));
    EXPECT_FALSE(Surface::decode({}));
}

TEST(FontTest, MeasuresWhatItDraws) {
    const auto font = Font::make("Inter Medium", 10, false, false);
    // Nine units of UTF-16, of which the guitar takes units 6 and 7. There is an edge before each
    // unit and one at the end, ten in all, and no width between the two halves.
    const std::u16string text = u"Gr\u00FC\u00DFe \xD83C\xDFB8!";
    const std::vector<double> edges = font->edgesOf(text);
    ASSERT_EQ(edges.size(), text.size() + 1);
    EXPECT_TRUE(std::ranges::is_sorted(edges));
    EXPECT_EQ(edges[6], edges[7]) << "both halves of one character";
    EXPECT_EQ(edges.back(), font->widthOf(text));
    EXPECT_EQ(font->widthOf(u""), 0);

    const std::unique_ptr<Surface> surface = Surface::create(100, 20, false);
    Painter(*surface).draw(u"Hll", *font, 3, 14, black);
    // Finds the column after the last one that is not white. Two pixels of tolerance leave room
    // for soft edges and for the space beside a letter.
    int right = 0;
    for (int y = 0; y < 20; ++y)
        for (int x = 0; x < 100; ++x)
            if (surface->pixel(x, y) != white)
                right = std::max(right, x + 1);
    EXPECT_NEAR(right, 3 + font->widthOf(u"Hll"), 2);
}

} // namespace
