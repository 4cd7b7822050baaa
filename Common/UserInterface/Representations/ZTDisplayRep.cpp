/*
 * Keeps the tree of representations for a view and redraws only what has changed. invalidate sets
 * flags, and announceChange marks the way up and tells the view at the root. collectChangedAreas
 * gives the rectangles to refresh, markSubRepresentationsToDraw flags the parts that touch one,
 * and drawChangedSubRepresentations draws the flagged ones. Layout waits until bounds are asked
 * for or the part is drawn. Removal goes from the leaves up, and leaves the vacated area behind
 * for the next refresh.
 */
#include "Common/UserInterface/Representations/ZTDisplayRep.h"

#include "Common/UserInterface/Views/ZTRepresentationView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <algorithm>

ZK_DESCRIBE(ZTDisplayRep);

ZTDisplayRep::ZTDisplayRep(ZTRepresentationType type) : _repType(type) {}

void ZTDisplayRep::releaseObjects() {
    // A child may still be held elsewhere, so its way up is cut before the lists are cleared.
    for (ZTDisplayRep* representation : _subReps)
        representation->_parentRep = nullptr;
    _selectedSubReps.clear();
    _subReps.clear();
    Inherited::releaseObjects();
}

void ZTDisplayRep::setDisplayedItem(ZTDisplayedItem* item) {
    const ZKRef<ZTDisplayRep> guard = this; // its item may be all that holds it
    if (item)
        item->addItemRepresentation(this);
    if (_displayedItem)
        _displayedItem->removeItemRepresentation(this);
    _displayedItem = item;
}

// -- The tree

ZTDisplayRep* ZTDisplayRep::getRootRepresentation() {
    ZTDisplayRep* representation = this;
    while (representation->_parentRep)
        representation = representation->_parentRep;
    return representation;
}

// The view is read at the root, so a part has to ask for it before its parent pointer is cleared.
ZTRepresentationView* ZTDisplayRep::getRepresentationView() const {
    const ZTDisplayRep* representation = this;
    while (representation->_parentRep)
        representation = representation->_parentRep;
    return representation->_view;
}

// A representation contains itself, and null is contained in none.
bool ZTDisplayRep::containsRepresentation(ZTDisplayRep* representation) const {
    while (representation && representation != this)
        representation = representation->_parentRep;
    return representation;
}

ZTDisplayRep* ZTDisplayRep::findSubRepresentation(ZTDisplayedItem* item, ZTRepresentationType type) const {
    if (!item)
        return nullptr;
    // Goes through the representations of the item, not the children. The same item may be shown
    // in other places, hence the check of the parent.
    for (ZKObject* candidate : *item->getItemRepresentations())
        if (ZTDisplayRep* representation = ZKCast<ZTDisplayRep>(candidate))
            if (representation->_parentRep == this && representation->_repType == type)
                return representation;
    return nullptr;
}

void ZTDisplayRep::removeSubRepresentation(ZTDisplayRep* representation) {
    // The part can no longer be asked once it is gone, so the area it was drawn in is kept for
    // collectChangedAreas.
    _vacatedRects.push_back(representation->getDrawnBounds());
    std::erase(_selectedSubReps, representation);
    representation->_parentRep = nullptr;
    std::erase(_subReps, representation);
}

void ZTDisplayRep::removeRepresentation() {
    const ZKRef<ZTDisplayRep> guard = this;
    // The view is told while the part and its children are still in the tree.
    if (ZTRepresentationView* view = getRepresentationView())
        view->representationWillGo(this);
    // Each child takes itself out of _subReps through removeSubRepresentation, which is what ends
    // the loop.
    while (!_subReps.empty())
        _subReps.back()->removeRepresentation();
    if (_parentRep)
        _parentRep->removeSubRepresentation(this);
    if (_view)
        _view->removeRepresentation(this);
    setDisplayedItem(nullptr);
}

// -- Changes

void ZTDisplayRep::announceChange() {
    // Marks this part and those above it, but not the root. For a root with a note that has a
    // handle, a change of the handle marks handle and note, and the view gets the note as the
    // part. For the root itself the part is null.
    ZTDisplayRep* part = nullptr;
    ZTDisplayRep* root = this;
    for (; root->_parentRep; root = root->_parentRep) {
        root->_hasChanged = true;
        part = root;
    }
    if (root->_view)
        root->_view->representationDidChange(root, part);
}

// The two bits of the mode are independent. OnlyThis tells the view; SilentlyAll hands the flags
// down and marks all descendants without a call to the view for each. The flags of this part are
// set in either case.
void ZTDisplayRep::invalidate(int32_t flags, int32_t mode) {
    _invalidFlags |= flags;
    if (mode & OnlyThis)
        announceChange();
    if (mode & SilentlyAll)
        for (ZTDisplayRep* representation : _subReps) {
            representation->invalidate(flags, SilentlyAll);
            representation->_hasChanged = true;
        }
}

void ZTDisplayRep::invalidateRepresentationsOfType(int32_t flags, ZTRepresentationType type) {
    // A type that is not listed in _repTypes leaves everything as it is.
    if (std::ranges::find(_repTypes, type) == _repTypes.end())
        return;
    // This part is laid out anew as well, because its bounds take in those of its children.
    _invalidFlags |= flags;
    announceChange();
    for (ZTDisplayRep* representation : _subReps)
        if (representation->_repType == type) {
            representation->invalidate(flags, SilentlyAll);
            representation->_hasChanged = true;
        }
}

// -- Places

void ZTDisplayRep::layout() { _bounds = _hitRect = _extendedBounds = {}; }

void ZTDisplayRep::updateLayout() {
    if (!(_invalidFlags & (Geometry | Shape)))
        return;
    layout();
    _invalidFlags &= ~(Geometry | Shape);
    // Tells collectChangedAreas that the new place has to be refreshed besides the old one.
    _hasNewBounds = true;
}

ZKRect ZTDisplayRep::getBounds() {
    updateLayout();
    // The union is stored, so the bounds can grow from call to call; it is layout that sets them
    // back.
    for (ZTDisplayRep* representation : _subReps)
        _bounds = ZKUnionRect(_bounds, representation->getBounds());
    return _bounds;
}

ZKRect ZTDisplayRep::getHitRect() {
    updateLayout();
    for (ZTDisplayRep* representation : _subReps)
        _hitRect = ZKUnionRect(_hitRect, representation->getHitRect());
    return _hitRect;
}

ZKRect ZTDisplayRep::getExtendedBounds() {
    updateLayout();
    for (ZTDisplayRep* representation : _subReps)
        _extendedBounds = ZKUnionRect(_extendedBounds, representation->getExtendedBounds());
    return _extendedBounds;
}

// Does no layout: it answers where the part was last drawn, which must be refreshed even when the
// part has moved away.
ZKRect ZTDisplayRep::getDrawnBounds() {
    for (ZTDisplayRep* representation : _subReps)
        _drawnBounds = ZKUnionRect(_drawnBounds, representation->getDrawnBounds());
    return _drawnBounds;
}

// -- Drawing

bool ZTDisplayRep::isDrawnByParts() const {
    // One unchanged child is enough to make drawing by parts worthwhile. With no children, or with
    // all of them changed, the part is drawn as a whole.
    return std::ranges::any_of(_subReps, [](ZTDisplayRep* representation) { return !representation->_hasChanged; });
}

void ZTDisplayRep::collectChangedAreas(std::vector<ZKRect>& areas, ZKRect visibleRect) {
    const auto add = [&](ZKRect rect) {
        const ZKRect visible = ZKIntersectionRect(rect, visibleRect);
        if (visible.width > 0 && visible.height > 0)
            areas.push_back(visible);
    };
    for (ZTDisplayRep* representation : _subReps) {
        if (!representation->_hasChanged)
            continue;
        if (representation->isDrawnByParts()) {
            representation->collectChangedAreas(areas, visibleRect);
            continue;
        }
        // The old place comes first, so that nothing of the part stays behind there.
        add(representation->getDrawnBounds());
        if (representation->isOutOfSightDuringDrag(visibleRect))
            continue;
        // Has to come before _hasNewBounds is read, since it may do the layout that sets it.
        const ZKRect bounds = representation->getExtendedBounds();
        if (representation->_hasNewBounds)
            add(bounds);
    }
    // The areas of removed children are handed out once and then forgotten.
    std::ranges::for_each(_vacatedRects, add);
    _vacatedRects.clear();
}

// Spares a layout that is still due while the view is being dragged, going by mayTouchRect
// instead. With the layout up to date the answer is false, as the real bounds are at hand.
bool ZTDisplayRep::isOutOfSightDuringDrag(ZKRect rect) {
    if (!(_invalidFlags & (Geometry | Shape)))
        return false;
    const ZTRepresentationView* view = getRepresentationView();
    return view && view->isDragging() && !mayTouchRect(rect);
}

bool ZTDisplayRep::touchesRect(ZKRect rect) {
    const ZKRect drawnBounds = getDrawnBounds();
    // Even out of sight, a part still counts if its old place touches the rectangle.
    if (isOutOfSightDuringDrag(rect) && !ZKRectsIntersect(drawnBounds, rect))
        return false;
    const ZKRect bounds = getExtendedBounds();
    return ZKRectsIntersect(bounds, rect) || (drawnBounds != bounds && ZKRectsIntersect(drawnBounds, rect));
}

bool ZTDisplayRep::markSubRepresentationsToDraw(ZKRect rect) {
    bool isAnyMarked = false;
    for (ZTDisplayRep* representation : _subReps) {
        const bool isMarked = representation->isDrawnByParts() ? representation->markSubRepresentationsToDraw(rect)
                                                               : representation->touchesRect(rect);
        // Adds to the flag rather than setting it, so a second rectangle that misses the part does
        // not undo the first.
        representation->_mustBeDrawn |= isMarked;
        isAnyMarked |= isMarked;
    }
    return isAnyMarked;
}

// Returns how many parts were drawn whole; one drawn by parts adds the count of its children
// instead of itself.
int32_t ZTDisplayRep::drawChangedSubRepresentations(ZKRect rect) {
    ZTRepresentationView* view = getRepresentationView();
    // With three passes, 0 and 1 leave _mustBeDrawn set and 2 clears it. Without a view the call
    // counts as the last pass.
    const bool isLastPass = !view || view->getDrawingPass() == view->getNumberOfDrawingPasses() - 1;
    int32_t count = 0;
    for (ZTDisplayRep* representation : _subReps) {
        if (!representation->_mustBeDrawn)
            continue;
        if (representation->isDrawnByParts()) {
            count += representation->drawChangedSubRepresentations(rect);
        } else {
            representation->draw(rect);
            ++count;
        }
        if (isLastPass)
            representation->_mustBeDrawn = representation->_hasChanged = false;
    }
    return count;
}

void ZTDisplayRep::draw(ZKRect rect) {
    updateLayout();
    drawItem(ZKGraphicsContext::getCurrentContext(), rect);
    // Children are drawn over the item, and later ones over earlier ones, which is why hitTest
    // goes through them backwards.
    for (ZTDisplayRep* representation : _subReps)
        if (ZKRectsIntersect(representation->getBounds(), rect)) {
            representation->_hasChanged = false;
            representation->draw(rect);
        }
    // From now on this is the old place, to be refreshed when the part next changes.
    _drawnBounds = _extendedBounds;
    _hasNewBounds = false;
    _invalidFlags = 0;
}

// -- What the pointer hits

ZTDisplayRep* ZTDisplayRep::hitTest(ZKPoint point) {
    // Where the children are tested, only they can be hit: a point between them gives null, even
    // inside this part's own rectangle.
    if (!_repTypes.empty() && hitTestsSubRepresentations()) {
        for (auto representation = _subReps.rbegin(); representation != _subReps.rend(); ++representation)
            if (ZTDisplayRep* hit = (*representation)->hitTest(point))
                return hit;
        return nullptr;
    }
    if (_hitRect.width <= 0 || _hitRect.height <= 0 || !ZKPointInRect(point, _hitRect))
        return nullptr;
    if (recordsHitPosition()) {
        // Kept as a fraction, so it does not depend on the size of the rectangle: x 25 in one from
        // 20 with width 10 gives 0.5. The check above rules out a division by zero.
        _hitFraction = {(point.x - _hitRect.x) / _hitRect.width, (point.y - _hitRect.y) / _hitRect.height};
    }
    return this;
}

// The types filter the direct children only. A part whose children are not tested is tried itself,
// whatever its type.
ZTDisplayRep* ZTDisplayRep::hitTestForTypes(const ZTRepresentationTypes& types, ZKPoint point) {
    if (_repTypes.empty() || !hitTestsSubRepresentations())
        return hitTest(point);
    for (auto representation = _subReps.rbegin(); representation != _subReps.rend(); ++representation)
        if (std::ranges::find(types, (*representation)->_repType) != types.end())
            if (ZTDisplayRep* hit = (*representation)->hitTest(point))
                return hit;
    return nullptr;
}

// -- For the item

ZKObject* ZTDisplayRep::getView() { return getRepresentationView(); }

// Does nothing while the root has no view, like the other calls to the view here.
void ZTDisplayRep::setViewShowsLiveEdits(bool showsLiveEdits) {
    if (ZTRepresentationView* view = getRepresentationView())
        view->setShowsLiveEdits(showsLiveEdits);
}

void ZTDisplayRep::setViewHasPendingEditRedraw(bool hasPendingEditRedraw) {
    if (ZTRepresentationView* view = getRepresentationView())
        view->setHasPendingEditRedraw(hasPendingEditRedraw);
}

void ZTDisplayRep::redisplayView() {
    if (ZTRepresentationView* view = getRepresentationView())
        view->setNeedsDisplay();
}
