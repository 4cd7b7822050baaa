/*
 * Draws a control's image at any size while its corners keep their shape. For each axis, draw
 * works out how far the image grows or moves, then cuts it into up to nine pieces and stretches
 * those in the middle. getExtent uses the same difference between image and bounds to tell how far
 * the drawing reaches.
 */
#include "ZKUserInterface/Appearances/ZKControlPicture.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"
#include "ZKUserInterface/Views/ZKView.h"

#include <array>
#include <cmath>

namespace {

constexpr int32_t bitsPerAxis = 3; // the mask tells of the width first

struct Span {
    float start;
    float length;
};

// Two free margins share what a room gains, each by its size.
Span fitIntoRoom(Span piece, float room, float newRoom, int32_t mask) {
    const float growth = newRoom - room;
    const float after = room - piece.start - piece.length;
    const bool isFreeBefore = mask & ZKViewMinXMargin;
    const bool isFreeAfter = mask & ZKViewMaxXMargin;
    // A sizable piece takes all the growth. Otherwise, with free margins of 2 before and 6 after,
    // a growth of 8 moves it by 8 * 2 / 8 = 2. Testing for equal margins first keeps two zeros
    // away from the division.
    if (mask & ZKViewWidthSizable)
        piece.length += growth;
    else if (isFreeBefore && isFreeAfter && piece.start == after)
        piece.start += std::floor(growth / 2);
    else if (isFreeBefore && isFreeAfter && piece.start != 0)
        piece.start += after == 0 ? growth : std::floor(growth * piece.start / (piece.start + after));
    else if (isFreeBefore && !isFreeAfter)
        piece.start += growth;
    return piece;
}

struct Piece {
    int source;
    int sourceLength;
    int start;
    int length;
};

// The two ends and, where there is room, the pixel in the middle for all that lies between them.
std::array<Piece, 3> cut(int imageLength, int length) {
    const bool isShort = length < imageLength;
    // An image of 9 drawn at 20 keeps 4 at each end and stretches pixel 4 over 12. Drawn at 6 it
    // shows 3 from each end, and the empty middle is skipped by draw.
    const int last = isShort ? length - length / 2 : imageLength / 2;
    const int first = isShort ? length / 2 : (imageLength - 1) / 2;
    return {{{0, first, 0, first},
             {first, 1, first, length - first - last},
             {imageLength - last, last, length - last, last}}};
}

} // namespace

void ZKImageStretching::draw(ZKImage* image, ZKRect bounds, ZKRect rect) const {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    if (!context || !image || !image->getSurface())
        return;
    const ZKSize size = image->getSize();
    // With an image 30 wide, bounds of 20 and a rect of 100, the new room is 110, so the overhang
    // stays 10. Margins of 5 on each side make the old room 40; a sizable image then starts at 5
    // and becomes 30 + 70 = 100 wide.
    const Span across = fitIntoRoom({leftMargin, size.width}, size.width + leftMargin + rightMargin,
                                    rect.width + size.width - bounds.width, mask);
    const Span down =
        fitIntoRoom({0, size.height}, size.height, rect.height + size.height - bounds.height, mask >> bitsPerAxis);
    const auto left = ZKWholePixels(rect.x - bounds.x + across.start);
    const auto top = ZKWholePixels(rect.y - bounds.y + down.start);
    for (const Piece& row : cut(ZKTruncate(size.height), ZKTruncate(down.length)))
        for (const Piece& column : cut(ZKTruncate(size.width), ZKTruncate(across.length)))
            if (row.length > 0 && column.length > 0)
                context->drawSurface(*image->getSurface(),
                                     {column.source, row.source, column.sourceLength, row.sourceLength},
                                     {left + static_cast<float>(column.start), top + static_cast<float>(row.start),
                                      static_cast<float>(column.length), static_cast<float>(row.length)},
                                     platform::ImageMode::Over, 1);
}

ZKRect ZKControlPicture::getExtent(ZKRect rect) const {
    if (!image)
        return rect;
    const ZKSize size = image->getSize();
    return {rect.x - bounds.x, rect.y - bounds.y, rect.width + size.width - bounds.width,
            rect.height + size.height - bounds.height};
}

// The same bounds place whichever image is shown, so a pressed or alternate image needs the layout
// of the plain one.
void ZKControlPicture::draw(ZKImage* shownImage, ZKRect rect) const { stretching.draw(shownImage, bounds, rect); }
