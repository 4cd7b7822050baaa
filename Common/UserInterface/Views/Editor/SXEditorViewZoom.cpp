/*
 * Converts between time, pitch and pixels through two scales and an origin, and keeps frame and
 * scroll position in step with them. A zoom notes which time and pitch lie at a point of the
 * visible rectangle, changes the scales, and scrolls until they lie there again. The frame is then
 * refitted to the bounds of the representations, which must be recomputed whenever scale or origin
 * has changed. As growth at the top shifts the origin, scroll position and mouse location are
 * shifted with it. The scales from before the last change are kept, both to stretch the frame and
 * to go back to them.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/Melody/SXPlayPositionLine.h"
#include "Common/UserInterface/Views/SXSecondaryView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRulerView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

#include <algorithm>
#include <cmath>
#include <utility>

// How large things are in the editor, and how large the editor is.

namespace {

constexpr float fewestPixelsPerSecond = 10;
constexpr float fewestFittedPixelsPerSecond = 0.1F; // some hours are seen at once
constexpr float mostPixelsPerSecond = 750;
constexpr float mostPixelsPerCent = 1.5F;
// Equals 0.03 pixels per cent.
constexpr int32_t smallestOctaveHeight = 36;
constexpr float octavesPerCent = 0.000833333F;

constexpr float verticalMargin = 500;   // free above and below the notes
constexpr float verticalGrowth = 200;   // more than is needed, so that the frame grows seldom
constexpr float horizontalMargin = 100; // behind notes that lie beyond the last second
// At 750 pixels per second this is reached after 22369 seconds, a little over six hours.
constexpr float widestFrame = 1 << 24;  // beyond, floats don't hold every pixel
constexpr float heightWithoutNotes = 200;
constexpr float centsSeenAroundNotes = 400; // at first
constexpr float centsAroundNotes = 1200;
constexpr float scoreHeight = 65; // of the staves that may lie over the notes
constexpr float scoreMargin = 32;

// When zooming from the left or right edge, the space before the first bar is stretched like the
// rest instead of being set to its own width.
constexpr int32_t keepsLeadInModes = SXZoroView::ZoomsFromLeft | SXZoroView::ZoomsFromRight;
// With these modes changeScales leaves the frame merely stretched and doesn't refit it to the
// content.
constexpr int32_t keepsFrameModes = keepsLeadInModes | SXZoroView::ZoomsFromTop | SXZoroView::ZoomsFromBottom;

} // namespace

// -- The axis of pitch

float SXEditorView::getCentsAtY(float y) const {
    // Y grows downwards and pitch upwards, hence the origin minus y. The anchors below leave out
    // the cents of note 0, as they need just a distance from the origin that can be turned back.
    return (_originY - y) / _pixelsPerCent - _toneScale->getCentsForNote(0);
}

void SXEditorView::alignPitchScale() {
    // An octave is made a whole number of pixels and the scale derived from it again, so that
    // lines don't drift from octave to octave. A scale of 0.1234 gives 148.58, thus 148 pixels,
    // and becomes 0.12333. Whoever sets _pixelsPerCent must call this before using it.
    _octaveHeight = std::max(ZKTruncate(1200 * _pixelsPerCent + 0.5F), smallestOctaveHeight);
    _pixelsPerCent = static_cast<float>(_octaveHeight) * octavesPerCent;
    _backgroundTileOffset = ZKWholePixels(_pixelsPerCent * _gridCentOffset + 0.5F);
}

// -- Zooming

/// A time and a pitch, and where in the visible rectangle they are seen.
struct SXEditorView::ZoomAnchor {
    double time;
    float cents;
    ZKPoint offset;
};

// Without a mode for an edge, the anchor is at the left and at half the height. ZoomsFromRight
// wins over ZoomsAroundCenter, and so does ZoomsFromLeft.
void SXEditorView::zoomBy(float horizontalFactor, float verticalFactor, int32_t mode) {
    // Read before the scales change, to be compared with the rectangle that is visible now.
    const float playPositionX = getPlayPositionX();
    const ZKRect visibleRect = getVisibleRect();
    ZKPoint offset;
    if (mode & ZoomsFromRight)
        offset.x = visibleRect.width;
    else if (mode & ZoomsAroundCenter && !(mode & ZoomsFromLeft))
        offset.x = visibleRect.width / 2;
    if (!(mode & ZoomsFromTop))
        offset.y = mode & ZoomsFromBottom ? visibleRect.height : visibleRect.height / 2;
    const ZoomAnchor anchor{getTimeAtX(visibleRect.x + offset.x),
                            (_originY - visibleRect.y - offset.y) / _pixelsPerCent, offset};

    changeScales(std::clamp(_pixelsPerSecond * horizontalFactor, fewestPixelsPerSecond, mostPixelsPerSecond),
                 std::clamp(_pixelsPerCent * verticalFactor, getSmallestPixelsPerCent(), mostPixelsPerCent), mode);

    ZKPoint position = getScrollPositionForAnchor(anchor);
    // Unless an edge is held, a visible play position wins over the anchor and keeps its place. If
    // the view starts at 1000 and the line is at 1300, and zooming takes the line to 2600, the
    // view scrolls to 2300.
    if (!(mode & keepsLeadInModes)) {
        if (_playPositionLine->isKeptInTheMiddle())
            position.x = getPlayPositionX() - visibleRect.width / 2;
        else if (playPositionX >= visibleRect.x && playPositionX <= ZKGetLastX(visibleRect))
            position.x = getPlayPositionX() - (playPositionX - visibleRect.x);
    }
    scrollToNewContent(position);
}

void SXEditorView::zoomToRect(ZKRect rect, bool centers) {
    // Also turns away a width that is not a number; the width is a divisor below.
    if (!(rect.width > 0))
        return;
    const ZKRect visibleRect = getVisibleRect();
    const ZKPoint offset{centers ? visibleRect.width / 2 : 0, visibleRect.height / 2};
    const ZoomAnchor anchor{getTimeAtX(centers ? rect.x + rect.width / 2 : rect.x),
                            (_originY - visibleRect.y - offset.y) / _pixelsPerCent, offset};
    // A rectangle of 250 pixels in a view of 1000 makes the scale four times as large. The lower
    // limit is smaller than in zoomBy, so that a long piece can fit.
    changeScales(
        std::clamp(_pixelsPerSecond * visibleRect.width / rect.width, fewestFittedPixelsPerSecond, mostPixelsPerSecond),
        _pixelsPerCent, ZoomsHorizontally);
    scrollToNewContent(getScrollPositionForAnchor(anchor));
}

void SXEditorView::revealAllPitches() {
    constexpr float usedPart = 0.9F;
    updateRepresentationBounds();
    const ZKRect visibleRect = getVisibleRect();
    const float top = _representationBounds.y;
    if (!(_representationBounds.height > 0) ||
        (top >= visibleRect.y && ZKGetEndY(_representationBounds) <= ZKGetEndY(visibleRect)))
        return;
    // Zooms out but not in: notes 900 pixels high in a view of 600 get the factor 540 / 900 = 0.6.
    if (_representationBounds.height > usedPart * visibleRect.height)
        zoomBy(1, usedPart * visibleRect.height / _representationBounds.height, ZoomsVertically);
    updateFrameToContent();
    // The call before may have moved the origin, which makes the former bounds useless for
    // centering.
    updateRepresentationBounds();
    const float y = _representationBounds.y + (_representationBounds.height - visibleRect.height) / 2;
    scrollToNewContent({getVisibleRect().x, ZKWholePixels(y)}); // there may be another bar before the notes
}

// changeScales stores the scales it replaces, so a second call goes back to where the first one
// started, within the limits of zoomBy.
void SXEditorView::restoreFittedZoom() {
    zoomBy(_storedPixelsPerSecond / _pixelsPerSecond, _storedPixelsPerCent / _pixelsPerCent,
           ZoomsVertically | ZoomsHorizontally | ZoomsAroundCenter);
}

void SXEditorView::changeScales(float pixelsPerSecond, float pixelsPerCent, int32_t mode) {
    _playPositionLine->forget();
    if (mode & ZoomsVertically)
        redrawVerticalRuler();
    if (mode & ZoomsHorizontally) {
        redrawHorizontalRuler();
        if (_secondaryView)
            _secondaryView->invalidateAllRepresentations();
    }
    // Must come before the new scales are set, because the factors below are measured against the
    // stored ones.
    storeScales();
    _pixelsPerSecond = pixelsPerSecond;
    _pixelsPerCent = pixelsPerCent;
    // Comes before the factors, so that origin and frame are stretched by the rounded scale that
    // is really in use.
    alignPitchScale();

    const float widthFactor = _pixelsPerSecond / _storedPixelsPerSecond;
    const float heightFactor = _pixelsPerCent / _storedPixelsPerCent;
    _originX = mode & keepsLeadInModes ? _originX * widthFactor : getLeadInWidth();
    _originY *= heightFactor;
    const ZKRect bounds = getBounds();
    setFrameSize({bounds.width * widthFactor, bounds.height * heightFactor});
    invalidateAllRepresentations();
    if (!(mode & keepsFrameModes))
        updateFrameToContent();
}

void SXEditorView::storeScales() {
    _storedPixelsPerSecond = _pixelsPerSecond;
    _storedPixelsPerCent = _pixelsPerCent;
}

// Turns an anchor back into a scroll position. Scales and origin must be the new ones already,
// while the anchor must have been taken with the old ones.
ZKPoint SXEditorView::getScrollPositionForAnchor(const ZoomAnchor& anchor) const {
    return {ZKWholePixels(getXForTime(anchor.time)) - anchor.offset.x,
            ZKWholePixels(_originY - anchor.cents * _pixelsPerCent) - anchor.offset.y};
}

void SXEditorView::redrawSecondaryView() {
    if (!_secondaryView)
        return;
    _secondaryView->setNeedsDisplay();
    ZKClipView* clipView = _secondaryView->getEnclosingClipView();
    if (ZKRulerView* ruler = clipView ? clipView->getVerticalRulerView() : nullptr)
        ruler->setNeedsDisplay();
}

// -- The frame

// What the user sees stays where it is.
void SXEditorView::updateFrameToContent() {
    const ZKPoint oldOrigin{_originX, _originY};
    const ZKRect visibleRect = getVisibleRect();
    updateFrameForContent({});
    // If 200 pixels were added at the top, the origin went down by 200, and the view and the place
    // of the mouse click follow by the same amount. Growth at the right or bottom moves nothing.
    const ZKPoint moved{_originX - oldOrigin.x, _originY - oldOrigin.y};
    if (moved == ZKPoint{})
        return;
    _mouseDownLocation = {_mouseDownLocation.x + moved.x, _mouseDownLocation.y + moved.y};
    scrollToNewContent({visibleRect.x + moved.x, visibleRect.y + moved.y});
}

// In a maximised window there may be room for nearly all pitches, so that it can't be scrolled to where it was.
void SXEditorView::updateLayout() {
    ZKClipView* clipView = getEnclosingClipView();
    const float height = clipView ? clipView->getBounds().height : 0;
    const float formerHeight = std::exchange(_seenHeight, height);
    if (_representations.isEmpty() || height == formerHeight || !(height > 0))
        return updateFrameToContent();
    const float position = clipView->getScrollPosition().y;
    // The pitch at the middle is taken anew only after someone else has scrolled. With origin
    // 1000, position 400, height 600 and scale 0.5 it is 600 cents; at a new height of 400 the
    // position becomes 500. Keeping it over several resizes prevents drifting.
    if (position != _layoutPosition) // it was scrolled since
        _layoutPitch = (_originY - position - formerHeight / 2) / _pixelsPerCent;
    updateFrameToContent();
    clipView->scrollToPoint(
        {clipView->getScrollPosition().x, std::round(_originY - _layoutPitch * _pixelsPerCent - height / 2)});
    // Read back instead of using the requested position, as the clip view may have stopped
    // earlier. Otherwise the next call would take that for scrolling by the user.
    _layoutPosition = clipView->getScrollPosition().y;
}

// Answers whether the frame or the horizontal origin had to change. The height grows but doesn't
// shrink here, as nothing is subtracted from it; an empty extra rectangle is ignored.
bool SXEditorView::updateFrameForContent(ZKRect extra) {
    if (_representations.isEmpty())
        return false;
    updateRepresentationBounds();
    ZKRect content = _representationBounds;
    if (extra.width > 0 && extra.height > 0)
        content = ZKUnionRect(content, extra);
    content.y -= verticalMargin;
    content.height += 2 * verticalMargin;

    const ZKRect bounds = getBounds();
    const ZKRect place = getSuperview() ? getSuperview()->getBounds() : ZKRect{};
    const float leadIn = getLeadInWidth();
    float width = leadIn + static_cast<float>(getShownEndTime()) * _pixelsPerSecond;
    if (width < ZKGetLastX(content))
        width = ZKGetLastX(content) + horizontalMargin;
    // The frame fills at least its superview. The clamp requires that the superview is no wider
    // than the widest frame.
    width = std::clamp(width, place.width, widestFrame);

    // Content that starts at -30, margin included, adds 230 pixels at the top; the surplus spares
    // the next small overflows a new frame.
    const auto getGrowth = [](float overflow) { return overflow > 0 ? ZKWholePixels(overflow) + verticalGrowth : 0; };
    // What is missing to fill the superview is split between top and bottom: 800 against 600 gives
    // 100 each.
    const float missingHeight = std::max(place.height - bounds.height, 0.0F);
    const float top = getGrowth(-content.y) + missingHeight / 2;
    const float bottom = getGrowth(ZKGetEndY(content) - bounds.height) + missingHeight / 2;
    const float height = bounds.height + top + bottom;

    const float formerOriginX = std::exchange(_originX, ZKWholePixels(leadIn));
    // Space added at the top pushes the content down, so the origin moves by as much.
    _originY = ZKWholePixels(_originY + top);
    if (_originX == formerOriginX && ZKWholePixels(width) == ZKWholePixels(bounds.width) &&
        ZKWholePixels(height) == ZKWholePixels(bounds.height))
        return false;
    invalidateRepresentations(ZTDisplayRep::Geometry, ZTDisplayRep::SilentlyAll);
    redrawAllLater();
    setFrameSize({width, height});
    updateRepresentationBounds();
    return true;
}

// Tests the bounds as last computed; the caller must have brought them up to date.
void SXEditorView::growFrameToFitRepresentations() {
    if (!ZKRectContainsRect(getBounds(), _representationBounds))
        updateFrameToContent();
}

void SXEditorView::fitPitchRangeToView() {
    const bool showsScore = SXSettings::showsScoreNotes.get();
    const auto getNotesHeight = [this] {
        return std::abs(_representationBounds.height) < 1 ? heightWithoutNotes : _representationBounds.height;
    };
    // With the origin at 0 the bounds give the pitch directly: a top of -700 and a height of 200
    // at 0.1 pixels per cent have their middle at 6000 cents.
    _originY = 0;
    invalidateRepresentations(ZTDisplayRep::Geometry, ZTDisplayRep::SilentlyAll);
    updateRepresentationBounds();
    const float middleCents = -(_representationBounds.y + _representationBounds.height / 2) / _pixelsPerCent;

    float visibleHeight = getBounds().height;
    if (ZKScrollView* scrollView = getEnclosingScrollView()) // an empty melody that was shown has made the frame higher
        visibleHeight = std::min(visibleHeight, scrollView->getFrame().height);
    if (showsScore)
        visibleHeight -= scoreHeight;
    // Notes of 300 pixels at 0.1 pixels per cent need 380 with the space around them. In a view of
    // 760 the scale doubles to 0.2, and 600 + 160 fill it.
    _pixelsPerCent *= visibleHeight / (getNotesHeight() + 2 * centsSeenAroundNotes * _pixelsPerCent);
    alignPitchScale();
    // Stored after the rounding, so that restoreFittedZoom can come back to exactly this scale
    // after one zoom.
    storeScales();
    invalidateRepresentations(ZTDisplayRep::Everything, ZTDisplayRep::SilentlyAll);
    // getNotesHeight reads these bounds again below and must find them in the new scale.
    updateRepresentationBounds();

    const float leadIn = getLeadInWidth();
    const float height = getNotesHeight() + 2 * centsAroundNotes * _pixelsPerCent;
    _originX = ZKWholePixels(leadIn);
    // Puts the middle pitch at half the height of the new frame.
    _originY = ZKWholePixels(middleCents * _pixelsPerCent + height / 2);
    setFrameSize({leadIn + _playedExtent * _pixelsPerSecond, height});
    invalidateAllRepresentations();
    updateRepresentationBounds();
    if (ZKView* superview = getSuperview()) {
        // updateLayout then sees an unchanged height and doesn't scroll away from the position set
        // here.
        _seenHeight = superview->getBounds().height;
        // With the score shown, the view starts 32 pixels higher, which moves the notes down, away
        // from the staves.
        scrollToNewContent({_originX, ZKWholePixels(_originY - middleCents * _pixelsPerCent - _seenHeight / 2 -
                                                    (showsScore ? scoreMargin : 0))});
    }
    redrawVerticalRuler();
    redrawHorizontalRuler();
    redrawSecondaryView();
}
