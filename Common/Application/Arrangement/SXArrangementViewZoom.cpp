// How wide a second is and how high the tracks are, how large the view is with them, and what lies behind the notes.

#include "Common/Application/Arrangement/SXArrangementMelodyRep.h"
#include "Common/Application/Arrangement/SXArrangementView.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Views/Melody/SXPlayPositionLine.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float fewestPixelsPerSecond = 10;
// Only zoomToRect may go this far down: at 0.1 pixels per second an hour takes 360 pixels.
constexpr float fewestFittedPixelsPerSecond = 0.1F; // some hours are seen at once
constexpr float mostPixelsPerSecond = 750;
// That is 16777216 pixels, which at 750 pixels per second is reached after about 6.2 hours.
constexpr float widestFrame = 1 << 24; // beyond, floats don't hold every pixel
constexpr float heightWithoutTracks = 100;
constexpr int32_t highestTile = 100;
constexpr float widestTile = 2048; // a longer beat is plain behind it

} // namespace

// -- Zooming

void SXArrangementView::normalizeTrackHeight() {
    // Odd heights go up to the next even one, so 81 becomes 82, before the limits apply.
    _trackHeight = std::clamp(_trackHeight + _trackHeight % 2, smallestTrackHeight, greatestTrackHeight);
}

/// As long as no track gets too low for its header.
bool SXArrangementView::canScaleTracksBy(float factor) {
    // One track that would get too low stops the scaling for all. Without tracks it is allowed.
    return std::ranges::all_of(_trackReps, [&](const SXArrangementMelodyRep* track) {
        return static_cast<float>(track->getTrackHeight()) * factor >= static_cast<float>(smallestTrackHeight);
    });
}

void SXArrangementView::zoomBy(float horizontalFactor, float verticalFactor, int32_t mode) {
    const auto height = static_cast<float>(_trackHeight);
    // Too large a factor is cut down to what reaches the greatest height, while one that makes
    // tracks too low is refused below.
    verticalFactor = std::min(verticalFactor, static_cast<float>(greatestTrackHeight) / height);
    // The refusal covers the whole zoom, so a horizontal factor passed along with it isn't applied
    // either.
    if (mode & ZoomsVertically && !canScaleTracksBy(verticalFactor))
        return;
    // The visible part, the play position and the time to hold are read before changeScales,
    // because afterwards the same coordinates mean other times.
    const ZKRect visibleRect = getVisibleRect();
    const float playPositionX = getPlayPositionX();
    const bool seesPlayPosition = playPositionX >= visibleRect.x && playPositionX < visibleRect.x + visibleRect.width;
    // The point whose time stays in place: the middle of the visible part or its left edge.
    const float offset = mode & ZoomsAroundCenter ? visibleRect.width / 2 : 0;
    const double time = getTimeAtX(visibleRect.x + offset);

    changeScales(std::clamp(_pixelsPerSecond * horizontalFactor, fewestPixelsPerSecond, mostPixelsPerSecond),
                 height * verticalFactor, mode);

    // The vertical place grows with the height actually reached after rounding and limits: from 80
    // to 120 pixels, a top at 200 goes to 300.
    ZKPoint position{ZKWholePixels(getXForTime(time)) - offset,
                     ZKWholePixels(visibleRect.y / height * getUsualHeight())};
    // The play position takes precedence over the held time. If it is kept in the middle, it stays
    // there; if it was merely visible, it keeps its distance from the left edge, say 100 pixels.
    if (_playPositionLine->isKeptInTheMiddle())
        position.x = getPlayPositionX() - ZKWholePixels(visibleRect.width / 2);
    else if (seesPlayPosition)
        position.x = getPlayPositionX() - (playPositionX - visibleRect.x);
    scrollToNewContent(position);
}

void SXArrangementView::zoomToRect(ZKRect rect, bool centers) {
    // Written this way, it turns away a width that isn't a number, too, besides zero and negative
    // ones. The width is a divisor below.
    if (!(rect.width > 0))
        return;
    const ZKRect visibleRect = getVisibleRect();
    const float offset = centers ? visibleRect.width / 2 : 0;
    const double time = getTimeAtX(centers ? rect.x + rect.width / 2 : rect.x);
    changeScales(
        std::clamp(_pixelsPerSecond * visibleRect.width / rect.width, fewestFittedPixelsPerSecond, mostPixelsPerSecond),
        getUsualHeight(), ZoomsHorizontally);
    scrollToNewContent({ZKWholePixels(getXForTime(time)) - offset, visibleRect.y});
}

void SXArrangementView::restoreFittedZoom() {
    // Goes back to the scales from before the last change. As changeScales stores the ones it
    // leaves, a second call returns again, within the limits of zoomBy.
    zoomBy(_storedPixelsPerSecond / _pixelsPerSecond, _storedTrackHeight / getUsualHeight(),
           ZoomsVertically | ZoomsHorizontally | ZoomsAroundCenter);
}

// The mode only says which rulers to redraw; both scales are set in any case. Whoever zooms in one
// direction passes the other scale unchanged.
void SXArrangementView::changeScales(float pixelsPerSecond, float trackHeight, int32_t mode) {
    _playPositionLine->forget();
    if (mode & ZoomsVertically)
        redrawVerticalRuler();
    if (mode & ZoomsHorizontally)
        redrawHorizontalRuler();
    _storedPixelsPerSecond = std::exchange(_pixelsPerSecond, pixelsPerSecond);
    // Must be stored before the next line overwrites the height.
    _storedTrackHeight = getUsualHeight();
    _trackHeight = ZKTruncate(trackHeight + 0.5F);
    normalizeTrackHeight();
    updateFrame();
    // updateFrame may find size and origin unchanged and invalidate nothing, but with new scales
    // the representations are outdated all the same.
    invalidateAllRepresentations();
}

// -- The frame

// What the user sees stays where it is.
void SXArrangementView::updateFrameToContent() {
    const float formerOriginX = _originX;
    const ZKRect visibleRect = getVisibleRect();
    if (!updateFrame() || _originX == formerOriginX)
        return;
    // The point of the press is a coordinate of the view, so it shifts with the origin; a drag
    // under way would otherwise jump. If the lead-in grows from 40 to 100 pixels, the point and
    // the scroll position both move by 60.
    _mouseDownLocation.x += _originX - formerOriginX;
    scrollToNewContent({visibleRect.x + _originX - formerOriginX, visibleRect.y});
}

/// True when it has changed.
bool SXArrangementView::updateFrame() {
    // The surrounding view sets the smallest size, so that a short arrangement still fills it.
    const ZKRect place = getSuperview() ? getSuperview()->getBounds() : ZKRect{};
    const ZKRect bounds = getBounds();
    const float leadIn = getLeadInWidth();
    const float width = leadIn + static_cast<float>(getShownEndTime()) * _pixelsPerSecond;
    const float height =
        _trackReps.isEmpty() ? heightWithoutTracks : static_cast<float>(getTrackBottom(_trackReps.getLast()));
    const ZKSize size{std::clamp(width, place.width, widestFrame), std::max(height, place.height)};

    // The origin is the width of the lead-in, so time zero lies to the right of it. The old value
    // is kept to notice a shift at equal size.
    const float formerOriginX = std::exchange(_originX, ZKWholePixels(leadIn));
    // Compared in whole pixels, so that differences in fractions don't cause a new layout.
    const bool hasNewSize = ZKWholePixels(size.width) != ZKWholePixels(bounds.width) ||
                            ZKWholePixels(size.height) != ZKWholePixels(bounds.height);
    if (!hasNewSize && formerOriginX == _originX)
        return false;
    invalidateRepresentations(ZTDisplayRep::Geometry, ZTDisplayRep::SilentlyAll);
    redrawAllLater();
    if (hasNewSize)
        setFrameSize(size);
    // After the frame has its new size, so that the bounds are computed for the new layout.
    updateRepresentationBounds();
    return true;
}

void SXArrangementView::growFrameToFitRepresentations() {
    // Grows the frame only when something reaches beyond it, so that changes inside cost just this
    // test.
    if (!ZKRectContainsRect(getBounds(), _representationBounds))
        updateFrameToContent();
}

// -- Behind the notes

void SXArrangementView::prepareForDrawing() {
    _backgroundImages.removeAll();
    if (!_arrangement)
        return;
    // A column lasts one second against clock time and otherwise as long as the longest beat, so
    // that the tile is wide enough for every beat.
    const double columnDuration = isClockTimeBackground() ? 1 : _arrangement->getTimeTrack()->getLongestBeatDuration();
    // One pixel more than the column: half a second at 100 pixels per second gives 51.
    const float width = ZKWholePixels(static_cast<float>(columnDuration) * _pixelsPerSecond) + 1;
    _backgroundTileSize = {std::min(width, widestTile), static_cast<float>(std::min(_trackHeight, highestTile))};
    SXAppearance* appearance = SXAppearance::getSharedAppearance();
    // The order fixes the places in the list: first the plain tile, then the subdued one.
    for (const bool isSubdued : {false, true}) {
        const ZKRef<ZKImage> tile = ZKNew<ZKImage>();
        tile->initOffscreenImage(_backgroundTileSize.width, _backgroundTileSize.height, -1,
                                 !appearance->drawsOpaqueBackgrounds());
        tile->lockFocus();
        appearance->drawLaneBackground(_backgroundTileSize.width, _backgroundTileSize.height, SXAppearance::MediumShade,
                                       isSubdued, SXAppearance::PlainLanes);
        tile->unlockFocus();
        _backgroundImages.add(tile);
    }
    Inherited::prepareForDrawing();
}

void SXArrangementView::drawBackground(ZKRect rect) {
    Inherited::drawBackground(rect);
    for (const SXArrangementMelodyRep* track : _trackReps) {
        const auto top = static_cast<float>(getTrackTop(track, false));
        // The last row of pixels in the track is its border line. The lane ends above it, so
        // dimming doesn't cover the line.
        const float y = static_cast<float>(getTrackBottom(track)) - 1;
        const ZKRect lane = ZKIntersectionRect({rect.x, top, rect.width, y - top}, rect);
        // All tracks but the current one are dimmed, which makes it stand out. Lanes outside the
        // redrawn part have no height left and are skipped.
        if (track != _currentRepresentation && lane.height > 0)
            SXAppearance::getSharedAppearance()->dimLane(lane);
        if (y >= rect.y && y < rect.y + rect.height)
            SXAppearance::getSharedAppearance()->drawGridLine(rect.x, y, rect.x + rect.width, y,
                                                              SXAppearance::PlainLanes);
    }
}
