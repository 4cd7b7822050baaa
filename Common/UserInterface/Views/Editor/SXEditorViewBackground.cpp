/*
 * Works out the borders of the lanes from the tone scale and paints them behind the notes.
 * prepareForDrawing renders one octave twice, for columns that begin a bar and for the others, and
 * drawColumn then repeats the fitting image down the column. The images, the tile size and the
 * borders are shared state that depends on zoom, scale and tool, so they must be prepared before
 * columns are drawn.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <algorithm>
#include <cmath>

// Behind the notes of an editor: a lane for each step of the scale. Columns are cut out of two images, which show a
// whole octave and are as wide as the longest beat.

namespace {

constexpr float widestTile = 2048; // a longer beat goes on with the image's second half, which is plain

SXAppearance::LaneMode getLaneMode(SXEditorView* view, SXNoteTool tool) {
    if (view->getRepresentationMode() != SXEditorView::DefinitionMode)
        return SXAppearance::PlainLanes;
    return tool == SXEditPitchAssignmentTool ? SXAppearance::AssignmentLanes : SXAppearance::DefinitionLanes;
}

template <class Draw>
ZKRef<ZKImage> makeImage(ZKSize size, Draw draw) {
    const ZKRef<ZKImage> image = ZKNew<ZKImage>();
    image->initOffscreenImage(size.width, size.height, -1,
                              !SXAppearance::getSharedAppearance()->drawsOpaqueBackgrounds());
    image->lockFocus();
    // Gives the focus back even if drawing throws. prepareForDrawing catches that exception and
    // goes on, so the focus must not stay locked.
    const ZKScopeExit end([&] { image->unlockFocus(); });
    draw();
    return image;
}

/// Columns that don't begin a bar are subdued.
ZKRef<ZKImage> drawLane(ZKSize size, SXAppearance::Shade shade, bool isSubdued, SXAppearance::LaneMode mode) {
    return makeImage(size, [&] {
        SXAppearance* appearance = SXAppearance::getSharedAppearance();
        appearance->drawLaneBackground(size.width, size.height, shade, isSubdued, mode);
        appearance->drawGridLine(0, 0, size.width, 0, mode);
    });
}

/// An octave in one column. The tile's first pixels are the line of its beat.
void drawOctave(ZKImage* tile, ZKRect octave, ZKRect rect, bool showsBeatLine) {
    const ZKRect part = ZKIntersectionRect(octave, rect);
    if (part.height <= 0)
        return;
    const float tileWidth = tile->getSize().width;
    // The part that is repeated when a column is wider than the tile. It leaves out the beat line
    // at the left edge.
    const float plainWidth = std::ceil(tileWidth / 2);
    for (float x = part.x; x < part.x + part.width;) {
        // A column without a beat line starts at the tile's second pixel and so skips the line.
        float sourceX = x - octave.x + (showsBeatLine ? 0 : 1);
        // With a tile of 2048 pixels, position 3000 is read from 1024 + 952 = 1976. The 72 pixels
        // up to the tile's edge are copied, and the next round starts again at 1024.
        if (sourceX >= tileWidth)
            sourceX = tileWidth - plainWidth + std::fmod(sourceX - tileWidth, plainWidth);
        const float width = std::min(tileWidth - sourceX, part.x + part.width - x);
        tile->compositeRectToPoint({sourceX, part.y - octave.y, width, part.height}, {x, part.y});
        x += width;
    }
}

} // namespace

// -- Lanes

void SXEditorView::updateLanes() {
    _gridCentOffset = centsToLaneBorder - _toneScale->getTuningOffset();
    _backgroundTileOffset = std::trunc(_pixelsPerCent * _gridCentOffset + 0.5F);

    const auto octaveHeight = static_cast<float>(_octaveHeight);
    const float firstCents = _toneScale->getCentsForNote(0);
    // Each height is measured from step 0 and rounded by itself, so rounding errors don't add up.
    // At 0.334 pixels per cent, steps at 100 and 200 cents come to 33 and 67 pixels, which makes
    // lanes of 33 and 34.
    const auto getHeight = [&](int32_t step) {
        return std::trunc((_toneScale->getCentsForNote(step) - firstCents) * _pixelsPerCent + 0.5F);
    };
    // There is one border more than there are lanes. Lane i lies between border i below and border
    // i + 1 above, and y grows downwards, so the values fall from the octave's height to 0.
    const auto laneCount = static_cast<int32_t>(_laneBorders.size()) - 1;
    const float top = getHeight(laneCount);
    // The two outer borders are set and not computed, so the lanes fill the tile exactly whatever
    // the rounding gives.
    _laneBorders.front() = octaveHeight;
    for (int32_t lane = 1; lane < laneCount; ++lane) // whatever the scale says, lanes lie above each other
        _laneBorders[static_cast<size_t>(lane)] =
            std::clamp(top - getHeight(lane), 0.0F, _laneBorders[static_cast<size_t>(lane) - 1]);
    _laneBorders.back() = 0;
}

const SXEditorView::LaneBorders& SXEditorView::getLaneBorders() {
    // Worked out anew at each call, so the borders fit the present zoom and scale even if nothing
    // has been drawn since.
    updateLanes();
    return _laneBorders;
}

// The lane images are made to this height, so that every lane can be cut out of them.
float SXEditorView::getHighestLane() const {
    float highest = 0;
    for (size_t lane = 1; lane < _laneBorders.size(); ++lane)
        highest = std::max(highest, _laneBorders[lane - 1] - _laneBorders[lane]);
    return highest;
}

void SXEditorView::drawBackground(ZKRect rect) { drawTimeColumns(rect); }

void SXEditorView::drawColumn(const TimeColumn& column, ZKRect rect) {
    ZKImage* tile = _backgroundImages[column.beatInBar == 0 ? 0 : 1];
    for (float top = getTileTop(rect.y); top < rect.y + rect.height; top += _backgroundTileSize.height)
        drawOctave(tile, {column.x, top, column.endX - column.x, _backgroundTileSize.height}, rect,
                   showsBeatLine(column));
}

// -- Images

void SXEditorView::prepareForDrawing() {
    // Cleared first, so that no images of an earlier state remain if there is no arrangement.
    _backgroundImages.removeAll();
    SXArrangement* arrangement = getArrangement();
    if (!arrangement)
        return;
    updateLanes();
    // Columns of clock time last one second each.
    const double columnDuration = isClockTimeBackground() ? 1 : arrangement->getTimeTrack()->getLongestBeatDuration();
    // The additional pixel is for columns without a beat line, which are read from the second
    // pixel on: half a second at 100 pixels per second needs 51.
    const float width = std::trunc(static_cast<float>(columnDuration) * _pixelsPerSecond) + 1;
    _backgroundTileSize = {std::min(width, widestTile), static_cast<float>(_octaveHeight)};
    try {
        // The order matters, as drawColumn takes image 0 for columns that begin a bar and image 1
        // for the others.
        for (const bool isSubdued : {false, true})
            _backgroundImages.add(drawOctaveTile(isSubdued));
    } catch (ZKException*) { // no room for them now
        return _backgroundImages.removeAll();
    }
    Inherited::prepareForDrawing();
}

ZKRef<ZKImage> SXEditorView::drawOctaveTile(bool isSubdued) {
    const SXAppearance::LaneMode mode = getLaneMode(this, _tool);
    const ZKSize laneSize{_backgroundTileSize.width, getHighestLane() + 2};
    const ZKRef<ZKImage> lightLane = drawLane(laneSize, SXAppearance::LightShade, isSubdued, mode);
    const ZKRef<ZKImage> darkLane = drawLane(laneSize, SXAppearance::DarkShade, isSubdued, mode);
    return makeImage(_backgroundTileSize, [&] {
        for (size_t lane = 0; lane + 1 < _laneBorders.size(); ++lane) {
            const float top = _laneBorders[lane + 1];
            // Cut from the top of the lane image, so each lane keeps its grid line there and loses
            // only what is too high at the bottom.
            const ZKRect part{0, 0, laneSize.width, _laneBorders[lane] - top};
            if (part.height > 0)
                (isBlackKeyLane(static_cast<int32_t>(lane)) ? darkLane : lightLane)
                    ->compositeRectToPoint(part, {0, top});
        }
        // Drawn last, as the lanes would otherwise cover it.
        SXAppearance::getSharedAppearance()->drawOctaveLine(0, 0, _backgroundTileSize.width, 0);
    });
}
