/*
 * Lays a small picture of the melody over the track of a scroller, and lets the user zoom by
 * dragging an end of the knob. drawRect calls updatePicture, which follows the current melody and
 * has the subclass draw a new picture only if the old one is gone or its extent has changed.
 * Changes of the melody come in through MelodyRep and wait for a run loop observer, which drops
 * the picture and asks for a redraw. A press on an end of the knob runs its own event loop, which
 * turns mouse places into zoom factors for the view.
 */
#include "Common/Application/Overviews/SXScrollerOverview.h"

#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Representations/ZTDisplayRep.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(SXScrollerOverview);

/// Draws nothing: it is there to hear of the melody's changes.
class SXScrollerOverview::MelodyRep : public ZTDisplayRep {
public:
    explicit MelodyRep(SXScrollerOverview* overview) : _overview(overview) {}

    void invalidate(int32_t, int32_t) override { _overview->melodyDidChange(); }

private:
    // A plain pointer, as the overview already holds the representation and the two would keep
    // each other alive. The overview therefore has to detach it before it goes.
    SXScrollerOverview* _overview;
};

void SXScrollerOverview::releaseObjects() {
    // The representation and the waiting observer both point back here, so both are let go before
    // the base class releases its objects.
    followMelody(nullptr);
    stopWaiting();
    Inherited::releaseObjects();
}

void SXScrollerOverview::breakResponderChain() {
    followMelody(nullptr);
    stopWaiting();
    Inherited::breakResponderChain();
}

// -- Its surroundings

ZKScroller* SXScrollerOverview::getScroller() { return ZKCast<ZKScroller>(getSuperview()); }

SXZoroView* SXScrollerOverview::getZoroView() {
    const ZKScrollView* scrollView = getEnclosingScrollView();
    // Null as well when the scroll view shows another kind of view.
    return scrollView ? ZKCast<SXZoroView>(scrollView->getDocumentView()) : nullptr;
}

void SXScrollerOverview::fitToScroller() {
    ZKScroller* scroller = getScroller();
    if (!scroller)
        return;
    // The track's rectangle is in the scroller's coordinates, which are those of a subview's
    // frame. The mask then lets the overview grow along with the scroller.
    setFrame(scroller->getTrackRect());
    setAutoresizingMask(isHorizontal() ? ZKViewWidthSizable : ZKViewHeightSizable);
    scroller->setAutoresizesSubviews(true);
}

ZKRect SXScrollerOverview::toOwnCoordinates(ZKRect rectInScroller) {
    const ZKPoint origin = convertPointFromView({rectInScroller.x, rectInScroller.y}, getSuperview());
    // Only the origin is converted; the size is taken over as it is.
    return {origin.x, origin.y, rectInScroller.width, rectInScroller.height};
}

ZKRect SXScrollerOverview::getTrackRect() {
    return getScroller() ? toOwnCoordinates(getScroller()->getTrackRect()) : ZKRect{};
}

ZKRect SXScrollerOverview::getKnobRect() {
    return getScroller() ? toOwnCoordinates(getScroller()->getKnobRect()) : ZKRect{};
}

// -- The melody and its changes

void SXScrollerOverview::followMelody(SXMelody* melody) {
    // Called at each drawing, so the same melody must keep its representation and its picture. Two
    // nulls are equal too.
    if (melody == (_melodyRep ? _melodyRep->getDisplayedItem() : nullptr))
        return;
    // The member is cleared before the representation is removed, and the local reference keeps
    // the former one alive until that is done.
    if (const ZKRef<MelodyRep> former = std::exchange(_melodyRep, nullptr))
        former->removeRepresentation();
    _picture = nullptr;
    if (!melody)
        return;
    _melodyRep = ZKRef<MelodyRep>::adopt(new MelodyRep(this));
    _melodyRep->setDisplayedItem(melody);
}

// Many changes make one new picture, at the end of the user's action.
void SXScrollerOverview::melodyDidChange() {
    if (!_observer) {
        _observer = ZKNew<ZKRunLoopObserver>();
        _observer->setOrder(4);
    }
    // One change is already waiting, and the picture to come will show this one too.
    if (_observer->isRegistered())
        return;
    _observer->setDelegate(this);
    _observer->registerObserver();
}

void SXScrollerOverview::runLoopObserverDidFire(ZKRunLoopObserver*, int32_t) {
    // While the mouse moves nothing is redrawn. The observer stays registered, so the change isn't
    // lost and is taken up when it fires after another event.
    if (ZKEvent::getCurrentEventType() == ZKEvent::MouseMoved)
        return;
    const ZKRef<SXScrollerOverview> self = this; // the observer holds it
    stopWaiting();
    // Without a picture isOutdated is true, so the next drawing makes a new one even if the extent
    // is the same.
    _picture = nullptr;
    setNeedsDisplay();
}

void SXScrollerOverview::stopWaiting() {
    if (!_observer || !_observer->isRegistered())
        return;
    _observer->unregister();
    _observer->setDelegate(nullptr);
}

// -- The picture

bool SXScrollerOverview::isOutdated(const Extent& extent) const {
    constexpr float pixel = 1;
    const double tolerance = getTolerance();
    // Small differences are let pass, so that rounding doesn't cost a new picture at each drawing.
    // The size has to match exactly, as the picture is drawn unscaled.
    return !_picture || std::abs(extent.start - _extent.start) > tolerance ||
           std::abs(extent.length - _extent.length) > tolerance || extent.size != _extent.size ||
           std::abs(extent.firstVisible - _extent.firstVisible) > pixel ||
           std::abs(extent.lastVisible - _extent.lastVisible) > pixel;
}

void SXScrollerOverview::updatePicture() {
    SXZoroView* view = getZoroView();
    SXMelody* melody = view ? view->getCurrentMelody() : nullptr;
    // Also called with null, to let go of a melody that is no longer shown, together with its
    // picture.
    followMelody(melody);
    if (!melody)
        return;
    Extent extent = getExtent(view);
    const ZKRect track = getTrackRect();
    // The size is filled in here for every subclass, and must be there before the comparison.
    extent.size = {track.width, track.height};
    if (!isOutdated(extent))
        return;
    _picture = nullptr;
    _extent = extent;
    // Written with a negation so that a length that is not a number is refused as well. Subclasses
    // can then divide by the length and the size.
    if (!(extent.length > 0) || extent.size.width < 1 || extent.size.height < 1)
        return;
    _picture = ZKImage::createWithSize(extent.size.width, extent.size.height);
    _picture->lockFocus();
    // Gives the focus back however the drawing ends, or later drawing would go on into the
    // picture.
    const ZKScopeExit end([&] { _picture->unlockFocus(); });
    drawMelody(ZKGraphicsContext::getCurrentContext(), view, melody, extent);
}

void SXScrollerOverview::drawRect(ZKRect) {
    if (!getScroller())
        return;
    // This comes before the context is fetched, because making a picture changes the current
    // context for a while.
    updatePicture();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRect track = getTrackRect();
    context->saveGraphicsState();
    context->clipToRect(getBounds());
    context->setColor(getAppearance()->getWhiteColor());
    context->fillRect(track);
    SXAppearance* appearance = SXAppearance::getSharedAppearance();
    appearance->fillOverviewFrame(getKnobRect());
    // Drawn between the knob's filling and its outline, so the melody stays visible on the knob
    // and the outline lies on top.
    if (_picture)
        _picture->drawAtPoint({track.x, track.y});
    appearance->strokeOverviewFrame(getKnobRect());
    context->restoreGraphicsState();
}

// -- Dragging an end of the knob

SXScrollerOverview::Span SXScrollerOverview::getSpan(ZKRect rect) const {
    // The part along the scroller's direction, so that the code for the knob needn't know which
    // way it lies.
    return isHorizontal() ? Span{rect.x, rect.width} : Span{rect.y, rect.height};
}

/// A small knob keeps room in its middle, where it is dragged as a whole.
SXScrollerOverview::KnobEnd SXScrollerOverview::getEndAtPoint(ZKPoint point) {
    const ZKRect rect = getKnobRect();
    if (!ZKPointInRect(point, rect))
        return NoEnd;
    const Span knob = getSpan(rect);
    const float thickness = isHorizontal() ? rect.height : rect.width;
    // At a thickness of 16, a knob of 40 has ends of 16 and a middle of 8. A knob of 24 is shorter
    // than 32, so its ends shrink to 4 and leave 16.
    const float endLength = knob.length < 2 * thickness ? thickness / 4 : thickness;
    const float place = isHorizontal() ? point.x : point.y;
    return place < knob.start + endLength ? NearEnd : place >= knob.end() - endLength ? FarEnd : NoEnd;
}

ZKCursor* SXScrollerOverview::getCursorAtPoint(ZKPoint point) {
    return SXZoroView::getCursorForTool(getEndAtPoint(point) == NoEnd ? SXSelectTool : SXZoomTool);
}

void SXScrollerOverview::handleEvent(ZKEvent* event) {
    const bool isPress = event->getType() == ZKEvent::MouseDown && event->getMouseButton() == ZKEvent::LeftButton;
    const KnobEnd end = isPress ? getEndAtPoint(convertPointFromScreen(event->getMouseLocation())) : NoEnd;
    // Everything else, such as a press in the middle of the knob, is left to the base class.
    if (end != NoEnd && getZoroView())
        dragEnd(end, event);
    else
        Inherited::handleEvent(event);
}

float SXScrollerOverview::getPlace(ZKEvent* event) {
    const ZKPoint point = convertPointFromScreen(event->getMouseLocation());
    return isHorizontal() ? point.x : point.y;
}

/// Follows a line through two places: where the end was grabbed, and the end of the track or, where it was there
/// already, the place at which the knob is as short as it gets.
class SXScrollerOverview::EndDrag {
public:
    // The two places give a straight line from place to part. With a track from 0 to 200, a knob
    // from 50 to 100 and a quarter seen, the far end starts at 100 and has its limit at 200, where
    // the knob would be 150 long: a part of 0.75. At 150 the part is 0.5, and a knob from 50 to
    // 150 is just that.
    EndDrag(KnobEnd end, Span knob, Span track, float thickness, float seenPart) : _seenPart(seenPart) {
        const bool isNear = end == NearEnd;
        _start = isNear ? knob.start : knob.end();
        _limit = isNear ? track.start : track.end();
        float length = isNear ? knob.end() - track.start : track.end() - knob.start;
        // The end already touches the track's end, so the line would have no length. It is drawn
        // inwards instead, to where the knob is as long as it is thick.
        if (std::abs(_limit - _start) < 1) {
            _limit = isNear ? knob.end() - thickness : knob.start + thickness;
            length = thickness;
        }
        _partAtLimit = length / track.length;
        // A part already smaller than that stays allowed, so that a very short knob doesn't jump
        // when it is grabbed.
        _smallestPart = std::min(seenPart, thickness / track.length);
    }

    float getStart() const { return _start; }
    float getPartAt(float place) const {
        // Still possible when the knob at the track's end is exactly as long as it is thick. There
        // is no line to follow then, and the part stays as it is.
        if (_limit == _start)
            return _seenPart;
        const float part = _seenPart + (_partAtLimit - _seenPart) * (place - _start) / (_limit - _start);
        return std::clamp(part, _smallestPart, 1.0F);
    }

private:
    float _start;
    float _limit;
    float _seenPart;
    float _partAtLimit;
    float _smallestPart;
};

void SXScrollerOverview::dragEnd(KnobEnd end, ZKEvent* event) {
    // Events handled during the loop may release the overview, so it holds itself until the end.
    const ZKRef<SXScrollerOverview> self = this;
    const ZKRect knob = getKnobRect();
    SXZoroView* view = getZoroView();
    // Made once from the knob as it was grabbed. The knob moves with each zoom, and measuring it
    // again would feed that back into the drag.
    const EndDrag drag(end, getSpan(knob), getSpan(getTrackRect()), isHorizontal() ? knob.height : knob.width,
                       getSpan(view->getVisibleRect()).length / getSpan(view->getBounds()).length);
    // The distance from the mouse to the end it grabbed. Grabbed at 97, an end at 100 gives 3,
    // which is added to each later place so that the end doesn't jump.
    const float offset = drag.getStart() - getPlace(event);
    while (const ZKRef<ZKEvent> next = getRootView() ? waitForNextEvent() : nullptr) {
        // The view is looked up again for each event, as it may be gone by then.
        if (next->getType() == ZKEvent::MouseUp || !getZoroView())
            break;
        if (next->getType() == ZKEvent::MouseMoved)
            showPartOfMelody(drag.getPartAt(getPlace(next) + offset), end);
    }
    if (getZoroView())
        getZoroView()->updateFrameToContent();
}

/// The other end of what is seen stays where it is.
void SXScrollerOverview::showPartOfMelody(float part, KnobEnd movedEnd) {
    SXZoroView* view = getZoroView();
    // The content should be as long as the visible length divided by the part. With 500 of 2000
    // visible and a part of 0.5 that is 1000, so the factor is 0.5.
    const float factor = getSpan(view->getVisibleRect()).length / part / getSpan(view->getBounds()).length;
    const bool isNear = movedEnd == NearEnd;
    if (factor == 1)
        return;
    // The zoom starts from the side opposite to the moved end: the right or the bottom for the
    // near end, the left or the top for the far one.
    if (isHorizontal())
        view->zoomBy(factor, 1,
                     SXZoroView::ZoomsHorizontally | (isNear ? SXZoroView::ZoomsFromRight : SXZoroView::ZoomsFromLeft));
    else
        view->zoomBy(1, factor,
                     SXZoroView::ZoomsVertically | (isNear ? SXZoroView::ZoomsFromBottom : SXZoroView::ZoomsFromTop));
}
