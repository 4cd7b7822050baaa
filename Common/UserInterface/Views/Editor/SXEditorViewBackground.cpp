#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <algorithm>
#include <cmath>

// Behind the notes of an editor: a lane for each step of the scale. Lanes are cut out of four images, which are as wide
// as the longest beat and as high as the highest lane.

namespace {

constexpr float widestTile = 2048; // a longer beat goes on with the image's second half, which is plain

struct TileKind {
    SXAppearance::Shade shade;
    bool isSubdued; ///< in columns that don't begin a bar
};
constexpr TileKind tileKinds[] = {{SXAppearance::LightShade, true},
                                  {SXAppearance::DarkShade, true},
                                  {SXAppearance::LightShade, false},
                                  {SXAppearance::DarkShade, false}};

SXAppearance::LaneMode getLaneMode(SXEditorView* view, SXNoteTool tool) {
    if (view->getRepresentationMode() != SXEditorView::DefinitionMode)
        return SXAppearance::PlainLanes;
    return tool == SXEditPitchAssignmentTool ? SXAppearance::AssignmentLanes : SXAppearance::DefinitionLanes;
}

ZKRef<ZKImage> drawTile(ZKSize size, TileKind kind, SXAppearance::LaneMode mode) {
    SXAppearance* appearance = SXAppearance::getSharedAppearance();
    const ZKRef<ZKImage> tile = ZKNew<ZKImage>();
    tile->initOffscreenImage(size.width, size.height, -1, !appearance->drawsOpaqueBackgrounds());
    tile->lockFocus();
    const ZKScopeExit end([&] { tile->unlockFocus(); });
    appearance->drawLaneBackground(size.width, size.height, kind.shade, kind.isSubdued, mode);
    appearance->drawGridLine(0, 0, size.width, 0, mode);
    return tile;
}

/// A lane in one column.
void drawLane(ZKImage* tile, ZKRect lane, ZKRect rect) {
    const ZKRect part = ZKIntersectionRect(lane, rect);
    if (part.height <= 0)
        return;
    const float tileWidth = tile->getSize().width;
    const float plainWidth = std::ceil(tileWidth / 2);
    for (float x = part.x; x < part.x + part.width;) {
        float sourceX = x - lane.x;
        if (sourceX >= tileWidth)
            sourceX = tileWidth - plainWidth + std::fmod(sourceX - tileWidth, plainWidth);
        const float width = std::min(tileWidth - sourceX, part.x + part.width - x);
        tile->compositeRectToPoint({sourceX, part.y - lane.y, width, part.height}, {x, part.y});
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
    const auto getHeight = [&](int32_t step) {
        return std::trunc((_toneScale->getCentsForNote(step) - firstCents) * _pixelsPerCent + 0.5F);
    };
    const auto laneCount = static_cast<int32_t>(_laneBorders.size()) - 1;
    const float top = getHeight(laneCount);
    _laneBorders.front() = octaveHeight;
    for (int32_t lane = 1; lane < laneCount; ++lane) // whatever the scale says, lanes lie above each other
        _laneBorders[static_cast<size_t>(lane)] =
            std::clamp(top - getHeight(lane), 0.0F, _laneBorders[static_cast<size_t>(lane) - 1]);
    _laneBorders.back() = 0;
}

const SXEditorView::LaneBorders& SXEditorView::getLaneBorders() {
    updateLanes();
    return _laneBorders;
}

float SXEditorView::getHighestLane() const {
    float highest = 0;
    for (size_t lane = 1; lane < _laneBorders.size(); ++lane)
        highest = std::max(highest, _laneBorders[lane - 1] - _laneBorders[lane]);
    return highest;
}

void SXEditorView::drawBackground(ZKRect rect) { drawTimeColumns(rect); }

void SXEditorView::drawColumn(const TimeColumn& column, ZKRect rect) {
    const int32_t firstTile = column.beatInBar == 0 ? 2 : 0;
    for (float top = getTileTop(rect.y); top < rect.y + rect.height; top += _backgroundTileSize.height)
        for (size_t lane = 0; lane + 1 < _laneBorders.size(); ++lane) {
            const float laneTop = top + _laneBorders[lane + 1];
            drawLane(_backgroundImages[firstTile + isBlackKeyLane(static_cast<int32_t>(lane))],
                     {column.x, laneTop, column.endX - column.x, top + _laneBorders[lane] - laneTop}, rect);
        }
}

// -- Images

void SXEditorView::prepareForDrawing() {
    _backgroundImages.removeAll();
    SXArrangement* arrangement = getArrangement();
    if (!arrangement)
        return;
    updateLanes();
    const double columnDuration = isClockTimeBackground() ? 1 : arrangement->getTimeTrack()->getLongestBeatDuration();
    const float width = std::trunc(static_cast<float>(columnDuration) * _pixelsPerSecond) + 1;
    const ZKSize size{std::min(width, widestTile), getHighestLane() + 2};
    try {
        for (const TileKind& kind : tileKinds)
            _backgroundImages.add(drawTile(size, kind, getLaneMode(this, _tool)));
    } catch (ZKException*) { // no room for them now
        return _backgroundImages.removeAll();
    }
    _backgroundTileSize = {size.width, static_cast<float>(_octaveHeight)};
    _isPreparedForDrawing = true;
}
