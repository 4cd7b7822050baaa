/*
 * Draws on a small white surface through a graphics context and judges the result by the pixels
 * that changed. The fixture holds the focus on its context for the length of a test, and drawn()
 * turns the changed pixels into one rectangle to compare. What is drawn adds up within a test, so
 * later expectations include earlier strokes.
 */
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColorGradient.h"
#include "ZKUserInterface/Graphics/ZKDrawPath.h"
#include "ZKUserInterface/Graphics/ZKFont.h"

#include <gtest/gtest.h>

namespace {

constexpr platform::Color white = 0xFFFFFFFF;

class ZKGraphicsContextTest : public testing::Test {
protected:
    ZKGraphicsContextTest() { context->lockFocus(); }
    ~ZKGraphicsContextTest() override { context->unlockFocus(); }

    /// The smallest rectangle around all that is not white any more.
    ZKRect drawn() const {
        // The start values lie outside the 40 by 30 surface, so the first pixel found replaces
        // them. A right edge still at -1 means that nothing was found.
        int left = 100, top = 100, right = -1, bottom = -1;
        for (int y = 0; y < surface->height(); ++y)
            for (int x = 0; x < surface->width(); ++x)
                if (surface->pixel(x, y) != white) {
                    left = std::min(left, x);
                    top = std::min(top, y);
                    right = std::max(right, x);
                    bottom = std::max(bottom, y);
                }
        if (right < 0)
            return {};
        // Both edges are pixels that were drawn, hence the 1: columns 3 to 7 are 5 wide.
        return {static_cast<float>(left), static_cast<float>(top), static_cast<float>(right - left + 1),
                static_cast<float>(bottom - top + 1)};
    }

    // Members go in reverse order: the context before the surface it was given as a bare pointer,
    // and the pool last.
    ZKPoolScope pool;
    std::unique_ptr<platform::Surface> surface = platform::Surface::create(40, 30, false);
    ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::createWithImage(surface.get());
};

TEST_F(ZKGraphicsContextTest, BeginsAnArcWithoutALineFromALonePoint) {
    context->setColor(ZKColor::colorWithRGB(0, 0, 0));
    context->moveTo(1, 1);
    context->appendArc(20, 15, 5, 0, 0, false);
    context->strokePath();
    // The circle reaches left to 20 - 5 = 15, with one pixel of tolerance. A line from the lone
    // point would have begun at 1.
    EXPECT_GE(drawn().x, 14);
    context->moveTo(1, 15);
    context->lineTo(5, 15);
    context->appendArc(20, 15, 5, 0, 0, false);
    context->strokePath();
    EXPECT_LE(drawn().x, 1) << "two points are a line, which goes on";
}

TEST_F(ZKGraphicsContextTest, ClipsAndMovesUntilTheStateIsRestored) {
    context->saveGraphicsState();
    context->translate(10, 5);
    context->clipToRect({0, 0, 8, 8});
    context->saveGraphicsState();
    context->translate(-2, 3);
    context->clipToRect({0, 0, 100, 100}); // clips never grow
    // The first clip covers x 10 to 18 and y 5 to 13 of the surface. The origin is now at {8, 8},
    // so that is x 2 to 10 and y -3 to 5, and the new clip cuts off what lies above 0.
    EXPECT_EQ(context->getClipRect(), (ZKRect{2, 0, 8, 5}));
    context->fillRect({-50, -50, 200, 200});
    EXPECT_EQ(drawn(), (ZKRect{10, 8, 8, 5}));
    context->restoreGraphicsState();
    EXPECT_EQ(context->getTranslation(), (ZKPoint{10, 5}));
    context->restoreGraphicsState();
    EXPECT_EQ(context->getClipRect(), ZKGraphicsContext::noClip);
    context->restoreGraphicsState(); // the first state stays
    context->setColor(ZKColor::colorWithRGB(1, 1, 1));
    context->fillRect({0, 0, 40, 30});
    // White over the whole surface hides the earlier black only if neither a clip nor a
    // translation is left.
    EXPECT_EQ(drawn(), ZKRect());
}

TEST_F(ZKGraphicsContextTest, CoversExactlyItsPixels) {
    context->drawLine(3, 4, 7, 4);
    EXPECT_EQ(drawn(), (ZKRect{3, 4, 5, 1}));
    context->strokeRect({3, 4, 10, 6});
    EXPECT_EQ(drawn(), (ZKRect{3, 4, 10, 6}));
    EXPECT_EQ(surface->pixel(4, 5), white);
    // The last pixel inside the rectangle: 3 + 10 - 1 = 12 and 4 + 6 - 1 = 9.
    EXPECT_EQ(surface->pixel(12, 9), 0xFF000000);
}

TEST_F(ZKGraphicsContextTest, KeepsTextInItsRectangle) {
    context->setFont(ZKFont::fontWithNameStyleHeight("Sans"_zk, ZKFont::Plain, 12));
    context->drawStringInRect("MMMMMMMMMMMMMMMMMMMMM"_zk, {5, 5, 20, 15}, ZKGraphicsContext::AlignCenter);
    const ZKRect all = drawn();
    EXPECT_GE(all.x, 5);
    EXPECT_LE(all.x + all.width, 25);
    EXPECT_GT(all.width, 15);
}

TEST_F(ZKGraphicsContextTest, ReportsAnUnlockThatHasNoLock) {
    const auto other = ZKRef<ZKGraphicsContext>(ZKGraphicsContext::createWithImage(surface.get()));
    // The unlock below is reported as a fatal error, and the test has to go on after it.
    ZKContinueAfterFatalErrors();
    other->unlockFocus();
    EXPECT_EQ(ZKGraphicsContext::getCurrentContext(), context);
    other->lockFocus();
    other->saveGraphicsState();
    // One entry stays on the stack, the lock of the fixture. The lock of the other context goes,
    // although its saved state was never restored.
    ZKGraphicsContext::unwindFocusStack(1);
    EXPECT_EQ(ZKGraphicsContext::getCurrentContext(), context);
    EXPECT_FALSE(other->isLocked());
}

TEST_F(ZKGraphicsContextTest, FillsWithGradientsFromEverySide) {
    ZKColor* black = ZKColor::blackColor();
    ZKColor* red = ZKColor::colorWithRGB(1, 0, 0);
    const auto redAt = [&](int x, int y) { return static_cast<int>(surface->pixel(x, y) >> 16 & 0xFF); };
    // Radians, close to quarter turns but not exact, so the colours below are compared with some
    // tolerance.
    constexpr float angles[] = {0, 1.6f, 3.1f, -1.6f};
    for (int quarter = 0; quarter < 4; ++quarter) {
        const auto gradient = ZKNew<ZKColorGradient>();
        gradient->addColorsAndPositions({{black, 0.0}, {red, 1.0}});
        gradient->setAngle(angles[quarter]);
        context->setColor(gradient);
        context->fillRect({0, 0, 40, 30});
        // First colour at the top, at the right, at the bottom, at the left.
        const int ends[4][4] = {{20, 0, 20, 29}, {39, 15, 0, 15}, {20, 29, 20, 0}, {0, 15, 39, 15}};
        EXPECT_LT(redAt(ends[quarter][0], ends[quarter][1]), 20) << quarter;
        EXPECT_GT(redAt(ends[quarter][2], ends[quarter][3]), 235) << quarter;
        EXPECT_NEAR(redAt(20, 15), 127, 12) << quarter;
        EXPECT_EQ(context->getColor(), gradient);
    }
}

} // namespace
