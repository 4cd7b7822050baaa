/*
 * Draws the classic ground behind the notes and in the rulers as runs of columns, each one pixel
 * wide, that mostly brighten from left to right, so that the dark left edge of a tile marks where
 * a beat or bar begins. Lanes, ruler tiles and keys each choose a depth, which is how far their
 * left edge is from white, and hand fillColumns a function that turns a column into a colour.
 * Lines go through drawThinLine. Colour and line width stay changed in the current context, so
 * whoever draws next has to set their own. Where isGray() is asked, a subclass can change the tone
 * by overriding that alone.
 */
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <algorithm>
#include <cmath>

// What lies behind the notes: each column is a little brighter than the one before, so that beats and bars are seen.

namespace {

// A tinted colour keeps red at 1 and lowers only green and blue, so a level of 0.8 gives pink
// instead of gray, and 1 is white either way.
ZKColor* getGray(float level, bool isTinted) {
    return isTinted ? ZKColor::colorWithRGB(1, level, level) : ZKColor::colorWithRGB(level, level, level);
}

// The result is the part taken from white at the left edge: 0.125 for a plain, medium lane gives a
// level of about 0.875 there.
float getLaneDepth(float width, SXAppearance::Shade shade, bool isSubdued, SXAppearance::LaneMode mode) {
    float depth = isSubdued ? 0.15F : 0.25F;
    if (shade == SXAppearance::DarkShade && mode == SXAppearance::AssignmentLanes)
        depth = isSubdued ? 0.3F : 0.45F;
    else if (shade == SXAppearance::DarkShade)
        depth = isSubdued ? 0.4F : 0.6F;
    depth *= 0.5F;

    constexpr float narrowWidth = 40; // below, tiles fade, so that many of them don't look dark
    // An exponent above 1 makes a depth below 1 smaller. At a width of 10 it is 4 to the power of
    // 0.2, about 1.32, and a depth of 0.125 falls to about 0.064. At 40 the exponent would be 1,
    // so there is no jump.
    return width < narrowWidth ? std::pow(depth, std::pow(narrowWidth / width, 0.2F)) : depth;
}

} // namespace

void SXAppearance::fillColumns(ZKRect rect, const std::function<ZKColor*(float x)>& getColor) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // The function gets x counted from the left edge of the rectangle, not of the tile, and in
    // ascending order, on which drawLaneBackground relies. A fraction of a pixel at the end gets a
    // whole column: a width of 10.5 gives 11.
    for (float x = 0; x < rect.width; ++x) {
        context->setColor(getColor(x));
        context->fillRect({rect.x + x, rect.y, 1, rect.height});
    }
}

void SXAppearance::drawStripes(float width, float top, float height, const std::function<float(float way)>& getGray) {
    // Rows are drawn in pairs, so an odd last row is left out, and a height below 2 draws nothing
    // and never divides by zero. From a top of 1 with a height of 20, the pairs run from rows 1
    // and 20 to rows 10 and 11; the way ends at 0.9, not 1.
    const int32_t half = ZKTruncate(height) / 2;
    const int32_t first = ZKTruncate(top);
    const int32_t last = first + 2 * half - 1;
    for (int32_t index = 0; index < half; ++index) {
        const float gray = getGray(static_cast<float>(index) / static_cast<float>(half));
        ZKColor* color = ZKColor::colorWithRGB(gray, gray, gray);
        for (int32_t y : {first + index, last - index})
            drawThinLine(0, static_cast<float>(y), width, static_cast<float>(y), color);
    }
}

void SXAppearance::drawThinLine(float x1, float y1, float x2, float y2, ZKColor* color) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(color);
    context->setLineWidth(1);
    context->drawLine(x1, y1, x2, y2);
}

// -- Lanes

void SXAppearance::drawLaneBackground(float width, float height, Shade shade, bool isSubdued, LaneMode mode) {
    if (mode == AssignmentLanes && shade == LightShade) {
        drawStripes(width, 0.05F * height, 0.95F * height, [](float way) { return 0.6F + 0.4F * std::sqrt(way); });
        return;
    }
    const float depth = getLaneDepth(width, shade, isSubdued, mode);
    const bool isTinted = mode != PlainLanes;
    if (!isGray()) {
        fillColumns({0, 0, width, height}, [&](float x) {
            // Half a pixel is added to take the level at the middle of the column.
            const float level = (x + 0.5F) / width * depth + 1 - depth;
            return isTinted ? getGray(level, true) : ZKColor::colorWithRGB(level, level, 1);
        });
        return;
    }
    // Lives outside the function because it is carried from column to column: after the first
    // third, the last level reached is kept to the right edge. With a width of 100 and a depth of
    // 0.125, a bar's lane goes from about 0.91 to 0.95 and stays there.
    float level = 1;
    fillColumns({0, 0, width, height}, [&](float x) {
        if (x < 0.33F * width)
            level = std::pow(((isSubdued ? x : 1.4F * x) + 0.5F) / width * depth + 1 - depth, 0.7F);
        return getGray(level, isTinted);
    });
}

void SXAppearance::drawGridLine(float x1, float y1, float x2, float y2, LaneMode mode) {
    ZKColor* plain = isGray() ? ZKColor::colorWithRGB(0.9F, 0.9F, 0.9F) : ZKColor::colorWithRGB(0.8F, 0.8F, 1);
    drawThinLine(x1, y1, x2, y2, mode == DefinitionLanes ? ZKColor::colorWithRGB(1, 0.8F, 0.8F) : plain);
}

void SXAppearance::drawEtchedLine(float x1, float y1, float x2, float y2) {
    static ZKColor* const shade = ZKColor::colorWithClampedRGB(0.85F, 0.85F, isGray() ? 0.85F : 1);
    static ZKColor* const light = ZKColor::colorWithClampedRGB(1, 1, 1);
    drawThinLine(x1, y1, x2, y2, shade);
    // The offset is in x alone, which suits upright lines.
    drawThinLine(x1 + 1, y1, x2 + 1, y2, light);
}

void SXAppearance::drawRulerMark(float x, float top, float bottom, bool isMarked) {
    const auto drawLine = [&](float offset, ZKColor* color) {
        drawThinLine(x + offset, top, x + offset, bottom, color);
    };
    // The light line comes first and stays in both cases. A marked one adds pink around it, from
    // one pixel left to four right, and dark red at x itself.
    drawLine(1, getPencilColor(1));
    if (!isMarked)
        return drawLine(0, getPencilColor(0.2F));
    for (const float offset : {-1, 2, 3, 4})
        drawLine(offset, ZKColor::colorWithRGB(1, 0.5F, 0.5F));
    drawLine(0, ZKColor::colorWithRGB(0.8F, 0, 0));
}

void SXAppearance::drawRulerEdge(float x1, float y1, float x2, float y2) {
    // A level edge gets its soft companion one pixel above, any other one pixel to the left: for y
    // = 20 they lie at 19 and 20.
    const ZKPoint offset = y1 == y2 ? ZKPoint{0, 1} : ZKPoint{1, 0};
    drawThinLine(x1 - offset.x, y1 - offset.y, x2 - offset.x, y2 - offset.y, getPencilColor(0.333F));
    drawThinLine(x1, y1, x2, y2, getPencilColor(0));
}

// From dark at the left to white.
void SXAppearance::drawRulerKey(ZKRect row, bool isBlack, bool isSubdued) {
    // A black key of 0.8 starts near gray 0.2, a subdued white one of 0.3 near 0.7.
    const float darkness = isBlack ? (isSubdued ? 0.7F : 0.8F) : (isSubdued ? 0.3F : 0.5F);
    fillColumns(row, [&](float x) { return getGray(1 - darkness + darkness * (x + 0.5F) / row.width, false); });
    drawThinLine(row.x, row.y, row.x + row.width, row.y, getGray(0.666F, false));
}

// Engraved: a light copy lies below it. On a black key only black can be read.
void SXAppearance::drawRulerKeyName(ZKString* name, ZKRect rect, RulerKey key, bool isSubdued) {
    const float ink = key == BlackKey ? 0 : 0.333F;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // The light copy must come first, or it would cover the ink.
    context->setColor(getGray(isSubdued ? 0.9F : 0.8F, false));
    context->drawStringInRect(name, {rect.x + 1, rect.y + 1, rect.width, rect.height}, ZKGraphicsContext::AlignCenter);
    context->setColor(getGray(isSubdued ? ink + 0.167F : ink, false));
    context->drawStringInRect(name, rect, ZKGraphicsContext::AlignCenter);
}

ZKFont* SXAppearance::getRulerKeyFont(float height) {
    constexpr float smallest = 8;
    constexpr float largest = 12;
    constexpr float usedPart = 0.8F;
    // Rounded before it is limited: a row of 12 gives 9.6 and so 10, one of 8 gives 6 and is
    // raised to 8, one of 20 gives 16 and is cut to 12.
    return ZKFont::defaultFontWithHeight(std::clamp(std::round(usedPart * height), smallest, largest));
}

// -- A melody in small

ZKColor* SXAppearance::getOverviewColor(bool isSeen) {
    ZKAppearance* skin = ZKAppearance::getCurrentAppearance();
    return isSeen ? skin->getBlackColor() : skin->getDarkGrayColor();
}

void SXAppearance::fillOverviewFrame(ZKRect frame) {
    constexpr float opacity = 0.1F;
    ZKColor* color = ZKAppearance::getCurrentAppearance()->getDarkGrayColor();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(ZKColor::colorWithRGBA(color->getRed(), color->getGreen(), color->getBlue(), opacity));
    context->fillRect(frame);
}

void SXAppearance::strokeOverviewFrame(ZKRect frame) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(ZKAppearance::getCurrentAppearance()->getDarkGrayColor());
    context->setLineWidth(1);
    // One less, so that the right and lower lines fall on the last pixels of the frame: from x =
    // 10 with a width of 50, the right line is at 59.
    context->strokeRect({frame.x, frame.y, frame.width - 1, frame.height - 1});
}

ZKColor* SXAppearance::getGreenColor() {
    static ZKColor* const green = ZKColor::colorWithClampedRGB(0, 1, 0);
    return green;
}

// -- Rulers

void SXAppearance::drawRulerBackground(float width, float height, bool isSubdued, Shade shade) {
    drawTintedRulerBackground(width, height, isSubdued, shade, false);
}

void SXAppearance::drawTintedRulerBackground(float width, float height, bool isSubdued, Shade shade, bool isTinted) {
    struct Depths {
        float upper;
        float lower;
    };
    // Indexed with the value of the shade, so the order must stay medium, light, dark.
    static constexpr Depths subduedDepths[] = {{0.25F, 0.6F}, {0.2F, 0.55F}, {0.35F, 0.65F}}; // by shades
    static constexpr Depths plainDepths[] = {{0.5F, 0.8F}, {0.4F, 0.75F}, {0.6F, 0.85F}};
    constexpr float lowerHeight = 13;
    const Depths depths = (isSubdued ? subduedDepths : plainDepths)[shade];
    const auto fill = [&](float top, float bottom, float depth) {
        fillColumns({0, top, width, bottom - top},
                    [&](float x) { return getGray((x + 0.5F) / width * depth + 1 - depth, isTinted); });
    };
    // The lowest 13 pixels get a steeper run than the rest. At a height of 40 the parts meet at
    // 27, and the gray line lies at 25.
    fill(0, height - lowerHeight, depths.upper);
    fill(height - lowerHeight, height, depths.lower);
    drawThinLine(0, height - lowerHeight - 2, width, height - lowerHeight - 2, ZKColor::colorWithRGB(0.5F, 0.5F, 0.5F));

    constexpr int32_t sheen = 13;
    if (ZKImage* image = ZKImage::imageWithLegacyResourceId(sheen)) {
        const ZKSize size = image->getDrawingSize();
        // The image is stretched over the tile, and its own size is put back afterwards so that
        // the stretch doesn't stay with the object. Without the image the tile is complete as it
        // is.
        image->setDrawingSize({width, height});
        image->compositeToPoint({0, 0}, ZKImage::HalfTransparent);
        image->setDrawingSize(size);
    }
}
