/*
 * Keeps a list of representations, draws them in passes and redraws only what has changed. A
 * change comes in through representationDidChange, which notes it and registers a run loop
 * observer; when that fires, or displayIfNeeded is called, the changed areas are invalidated, and
 * drawRect paints them and clears the notes. Three flags replace the areas by the whole view:
 * _needsFullRedisplay, _displayIsValid and _isPreparedForDrawing. Where bounds are tracked, the
 * frame also grows to hold what sticks out. The order of the list is the order of drawing, so the
 * last one lies on top.
 */
#include "Common/UserInterface/Views/ZTRepresentationView.h"

#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"

#include <algorithm>

ZK_DESCRIBE(ZTRepresentationView);

namespace {

constexpr size_t mostChangedAreas = 40; // beyond, they are drawn as one
constexpr float growthMargin = 100;     // so that what grows slowly doesn't change the frame each time

} // namespace

void ZTRepresentationView::releaseObjects() {
    // The observer goes first, so that it can't call a view that is being taken apart.
    if (_displayObserver) {
        _displayObserver->unregister();
        _displayObserver->setDelegate(nullptr);
        _displayObserver = nullptr;
    }
    // The loop ends only because each representation takes itself out of the list.
    while (ZTDisplayRep* representation = _representations.getLast())
        representation->removeRepresentation();
    _backgroundImages.removeAll();
    Inherited::releaseObjects();
}

// -- Representations

void ZTRepresentationView::addRepresentation(ZTDisplayRep* representation) {
    representation->setRepresentationView(this);
    _representations.add(representation);
}

void ZTRepresentationView::representationWillGo(ZTDisplayRep* representation) {
    // Both pointers are given up before the representation leaves. Giving up the current one also
    // deselects it.
    if (_mouseRepresentation == representation)
        _mouseRepresentation = nullptr;
    if (_currentRepresentation == representation)
        setCurrentRepresentation(nullptr);
}

void ZTRepresentationView::removeRepresentation(ZTDisplayRep* representation) {
    representationWillGo(representation);
    _showsLiveEdits = true; // its item can no longer tell when the edit ends
    // The vector holds plain pointers, and invalidateChangedAreas would otherwise call one that
    // may be gone.
    std::erase(_changedRepresentations, representation);
    representation->setRepresentationView(nullptr);
    // Comes last, as the list may hold the last reference.
    _representations.remove(representation);
}

ZTDisplayRep* ZTRepresentationView::getRepresentationForItem(ZTDisplayedItem* item) const {
    // Where several show the same item, the one drawn first is found.
    for (ZTDisplayRep* representation : _representations)
        if (representation->getDisplayedItem() == item)
            return representation;
    return nullptr;
}

bool ZTRepresentationView::setCurrentRepresentation(ZTDisplayRep* representation) {
    // The result tells whether anything changed; choosing the current one again touches neither
    // selection nor order.
    if (representation == _currentRepresentation)
        return false;
    // Deselects whatever is selected, not just the former current one, so at most the new one
    // remains.
    for (int32_t index = _representations.getCount() - 1; index >= 0; --index)
        if (ZTDisplayRep* other = _representations[index]; other->isSelected()) {
            other->setIsSelected(false);
            other->deselectAllSubRepresentations();
            other->invalidate(ZTDisplayRep::Appearance, ZTDisplayRep::All);
        }
    _currentRepresentation = representation;
    if (representation) {
        representation->setIsSelected(true);
        representation->invalidate(ZTDisplayRep::Appearance, ZTDisplayRep::All);
        if (linksItemToCurrentRepresentation() && representation->getDisplayedItem())
            representation->getDisplayedItem()->setCurrentRepresentation(representation);
        // The reference keeps it alive between leaving the list and coming back at its end, where
        // it is drawn above the others.
        const ZKRef<ZTDisplayRep> moved = representation;
        _representations.remove(moved);
        _representations.add(moved);
    }
    // Areas of single changes wouldn't cover the new order of drawing.
    _needsFullRedisplay = true;
    return true;
}

void ZTRepresentationView::linkItemsToRepresentations() {
    // Goes backwards, so of several representations of one item the first in the list is linked
    // last and stays.
    for (int32_t index = _representations.getCount() - 1; index >= 0; --index)
        if (ZTDisplayedItem* item = _representations[index]->getDisplayedItem())
            item->setCurrentRepresentation(_representations[index]);
}

// -- What has changed

void ZTRepresentationView::invalidateRepresentations(int32_t flags, int32_t mode) {
    for (int32_t index = _representations.getCount() - 1; index >= 0; --index)
        _representations[index]->invalidate(flags, mode);
}

void ZTRepresentationView::invalidateAllRepresentations() {
    // Only notes the need; the view is invalidated when the observer fires or displayIfNeeded
    // runs.
    _needsFullRedisplay = true;
    invalidateRepresentations(ZTDisplayRep::Everything, ZTDisplayRep::SilentlyAll);
}

void ZTRepresentationView::redrawAll() {
    // Until drawRect has run to its end, further changes invalidate the whole view and not single
    // areas.
    _displayIsValid = false;
    setNeedsDisplay();
}

void ZTRepresentationView::discardDrawing() {
    // Makes the next drawRect call prepareForDrawing again.
    _isPreparedForDrawing = false;
    redrawAll();
}

void ZTRepresentationView::representationDidChange(ZTDisplayRep* representation, ZTDisplayRep* part) {
    // Each one is noted once, however often it changes before the next drawing.
    if (std::ranges::find(_changedRepresentations, representation) == _changedRepresentations.end())
        _changedRepresentations.push_back(representation);
    _hasNewChanges = true;
    displayLater();
    // Empty bounds have nothing to grow from, so the frame stays as it is.
    if (!_tracksRepresentationBounds || _representationBounds.width <= 0 || _representationBounds.height <= 0)
        return;
    // Measuring waits while live edits are hidden. During a drag, it also waits unless a part is
    // named that may touch the visible area, so the frame doesn't grow for what nobody sees.
    if (!_showsLiveEdits || (_isDragging && !(part && part->mayTouchRect(getVisibleRect())))) {
        _hasUnseenChanges = true;
        return;
    }
    _representationBounds = ZKUnionRect(_representationBounds, (part ? part : representation)->getBounds());
    growFrameToFitRepresentations();
}

// Also when the drag has failed: what may raise waits for the next update.
void ZTRepresentationView::endDrag() {
    _isDragging = false;
    if (_hasUnseenChanges)
        displayLater();
}

void ZTRepresentationView::setShowsLiveEdits(bool showsLiveEdits) {
    _showsLiveEdits = showsLiveEdits;
    // Catches up on what was put off while the edits were hidden.
    if (showsLiveEdits)
        measureUnseenChanges();
}

void ZTRepresentationView::measureUnseenChanges() {
    // The flag is cleared before measuring, so a change reported meanwhile sets it again. It is
    // cleared even where bounds aren't tracked.
    if (!std::exchange(_hasUnseenChanges, false) || !_tracksRepresentationBounds)
        return;
    for (ZTDisplayRep* representation : _representations)
        _representationBounds = ZKUnionRect(_representationBounds, representation->getBounds());
    growFrameToFitRepresentations();
}

void ZTRepresentationView::displayLater() {
    if (!_displayObserver) {
        _displayObserver = ZKNew<ZKRunLoopObserver>();
        _displayObserver->setOrder(5);
        _displayObserver->setRepeats(false);
    }
    // Several changes in one turn of the run loop share one registration. The observer fires once,
    // so the next change registers it again. A view without a superview registers nothing.
    if (!_displayObserver->isRegistered() && getSuperview()) {
        _displayObserver->setDelegate(this);
        _displayObserver->registerObserver();
    }
}

void ZTRepresentationView::runLoopObserverDidFire(ZKRunLoopObserver* observer, int32_t order) {
    invalidateChangedRepresentations();
}

void ZTRepresentationView::invalidateChangedRepresentations() {
    // Leaves all flags and noted changes alone, so nothing is lost before the view can show them.
    if (!getSuperview() || !_showsLiveEdits)
        return;
    // May grow the frame and set _needsFullRedisplay, so it must come before the check below.
    if (!_isDragging)
        measureUnseenChanges();
    if (_needsFullRedisplay || !_displayIsValid || !_isPreparedForDrawing) {
        setNeedsDisplay();
        _needsFullRedisplay = false;
        _changedRepresentations.clear();
        return;
    }
    invalidateChangedAreas();
}

void ZTRepresentationView::invalidateChangedAreas() {
    // The noted representations stay until drawRect clears them; the flag keeps a second call
    // without new changes from collecting the same areas again.
    if (!std::exchange(_hasNewChanges, false))
        return;
    std::vector<ZKRect> areas;
    const ZKRect visibleRect = getVisibleRect();
    for (ZTDisplayRep* representation : _changedRepresentations)
        representation->collectChangedAreas(areas, visibleRect);
    // With 41 areas or more, one rectangle around them all is invalidated instead, which costs
    // more painting but fewer calls.
    if (areas.size() > mostChangedAreas) {
        ZKRect all;
        for (const ZKRect& area : areas)
            all = ZKUnionRect(all, area);
        areas = {all};
    }
    for (const ZKRect& area : areas)
        setNeedsDisplayInRect(area);
}

void ZTRepresentationView::displayIfNeeded() {
    // Changes made just before go into this pass and don't wait for the observer.
    invalidateChangedRepresentations();
    Inherited::displayIfNeeded();
}

// -- The frame

void ZTRepresentationView::updateRepresentationBounds() {
    // Starts from nothing, so the bounds can shrink here, while representationDidChange and
    // measureUnseenChanges only widen them.
    _representationBounds = {};
    for (ZTDisplayRep* representation : _representations)
        _representationBounds = ZKUnionRect(_representationBounds, representation->getBounds());
}

void ZTRepresentationView::growFrameToFitRepresentations() {
    const ZKRect bounds = getBounds();
    if (ZKRectContainsRect(bounds, _representationBounds))
        return;
    const ZKRect all = ZKUnionRect(bounds, _representationBounds);
    // A side without overflow gets no margin. If something reaches 30 beyond the left edge, left
    // becomes 130: the width and _originX grow by 130, and the visible rectangle moves by as much,
    // so the user still sees the same notes.
    const auto getMargin = [](float overflow) { return overflow > 0 ? ZKWholePixels(overflow) + growthMargin : 0; };
    const float left = getMargin(bounds.x - all.x);
    const float right = getMargin(ZKGetEndX(all) - ZKGetEndX(bounds));
    const float top = getMargin(bounds.y - all.y);
    const float bottom = getMargin(ZKGetEndY(all) - ZKGetEndY(bounds));

    // Taken before the frame changes, as it must describe what was seen until now.
    ZKRect visibleRect = getVisibleRect();
    setFrameSize({bounds.width + left + right, bounds.height + top + bottom});
    _originX += left;
    _originY += top;
    visibleRect.x = ZKWholePixels(visibleRect.x + left);
    visibleRect.y = ZKWholePixels(visibleRect.y + top);
    scrollRectToVisible(visibleRect);
    // Positions were worked out from the old origin. They are discarded first and the bounds
    // measured again afterwards, or these would still be in the old coordinates.
    invalidateRepresentations(ZTDisplayRep::Geometry, ZTDisplayRep::SilentlyAll);
    _needsFullRedisplay = true;
    updateRepresentationBounds();
}

void ZTRepresentationView::scrollToTimeOrigin() {
    ZKRect visibleRect = getVisibleRect();
    // Only the horizontal position goes to the origin; the height at which the user looks is kept.
    visibleRect.x = ZKWholePixels(_originX);
    visibleRect.y = ZKWholePixels(visibleRect.y);
    scrollRectToVisible(visibleRect);
}

// -- Drawing

void ZTRepresentationView::drawBackground(ZKRect rect) {
    ZKGraphicsContext* context = getGraphicsContext();
    context->setColor(SXAppearance::getSharedAppearance()->getCanvasColor());
    context->fillRect(rect);
}

void ZTRepresentationView::drawRect(ZKRect rect) {
    ZKGraphicsContext* context = getGraphicsContext();
    context->saveGraphicsState();
    // Runs on every way out, also when drawing raises, so no pass seems to be under way and the
    // graphics state is balanced.
    const ZKScopeExit end([&] {
        _drawingPass = -1;
        context->restoreGraphicsState();
    });
    context->clipToRect(rect);
    rect.y = ZKWholePixels(rect.y);
    if (!_isPreparedForDrawing)
        prepareForDrawing();
    else if (_showsLiveEdits && !ZKRectContainsRect(rect, getVisibleRect()))
        invalidateChangedAreas(); // what this pass shows only a part of counts as drawn after it
    willDrawRect(rect);
    // Marking is finished for all representations before the first pass, since each pass draws
    // from these marks.
    for (int32_t index = _representations.getCount() - 1; index >= 0; --index)
        _representations[index]->markSubRepresentationsToDraw(rect);
    drawBackground(rect);
    const ZKRect visibleRect = getVisibleRect();
    const int32_t passCount = getNumberOfDrawingPasses();
    // Passes are the outer loop: whatever any representation draws in pass 0 lies below all that
    // is drawn in pass 1, even by one that stands earlier in the list.
    for (_drawingPass = 0; _drawingPass < passCount; ++_drawingPass)
        for (ZTDisplayRep* representation : _representations)
            representation->drawChangedSubRepresentations(visibleRect);
    didDrawRect(rect);
    // Reached only when all passes have succeeded. If one raises, the noted changes are kept, and
    // a display that was invalid stays so.
    _displayIsValid = true;
    _changedRepresentations.clear();
}
