// How a view makes room among its subviews when one of them changes its size.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKView.h"

#include <algorithm>

namespace {

// One direction of a rectangle, so that rows and columns are treated alike.
struct Extent {
    float start;
    float size;

    Extent(ZKRect rect, bool isVertical)
        : start(isVertical ? rect.y : rect.x), size(isVertical ? rect.height : rect.width) {}
    // The end is the last unit inside: start 10 and size 5 end at 14.
    float getEnd() const { return start + size - 1; }
    // The comparisons are strict, so two extents sharing just one unit do not overlap. With size
    // 10 each, starts of 0 and 9 pass as neighbours.
    bool overlaps(const Extent& other) const { return start < other.getEnd() && other.start < getEnd(); }
};

ZKRect changeRect(ZKRect rect, bool isVertical, float move, float growth) {
    (isVertical ? rect.y : rect.x) += move;
    (isVertical ? rect.height : rect.width) += growth;
    return rect;
}

ZKString* describe(const std::vector<ZKView*>& views) {
    ZKRef<ZKList> list = ZKNew<ZKList>();
    for (ZKView* view : views)
        list->addObject(view);
    return list->getObjectDescription();
}

} // namespace

/// What becomes of the other subviews.
struct ZKView::Neighbours {
    // These shift by the change, and also shrink by it if the view keeps its height.
    std::vector<ZKView*> moving;
    // These lie beside the subview and change their size along with it.
    std::vector<ZKView*> stretching;
    // These lie beside it but may neither move nor stretch; a single one makes the resize fail.
    std::vector<ZKView*> conflicting;
    bool canGiveUpRoom = true; ///< whether those beyond may become smaller instead of moving
};

// The question climbs to the topmost view, which has nobody left to ask. The view that started it
// is passed along unchanged.
bool ZKView::canResizeBy(float dw, float dh) { return !_superview || _superview->canResizeSubview(this, dw, dh, this); }

bool ZKView::canResizeSubview(ZKView* subview, float dw, float dh, ZKView* originView) {
    // The superviews are asked first, with this view as the one that changes, because its own
    // growth may need room there.
    if (_superview && !_superview->canResizeSubview(this, dw, dh, originView))
        return false;
    const auto isFree = [&](float delta, bool isVertical, int32_t sizable) {
        const Extent extent(subview->getFrame(), isVertical);
        // No change in a direction is always possible. Otherwise each sibling that overlaps the
        // subview in that direction has to be sizable in it; those entirely before or after do not
        // matter.
        return delta == 0 || std::ranges::all_of(_subviews.begin(), _subviews.end(), [&](ZKView* view) {
                   return view == subview || !extent.overlaps(Extent(view->getFrame(), isVertical)) ||
                          view->getAutoresizingMask() & sizable;
               });
    };
    return isFree(dh, true, ZKViewHeightSizable) && isFree(dw, false, ZKViewWidthSizable);
}

ZKView::Neighbours ZKView::sortNeighbours(ZKView* subview, float delta, bool isVertical) {
    // A flexible margin before a view lets it move towards the end; one after it lets it stay
    // where it is.
    const int32_t atEnd = isVertical ? ZKViewMinYMargin : ZKViewMinXMargin;
    const int32_t atStart = isVertical ? ZKViewMaxYMargin : ZKViewMaxXMargin;
    const int32_t sizable = isVertical ? ZKViewHeightSizable : ZKViewWidthSizable;
    const Extent extent(subview->getFrame(), isVertical);
    Neighbours neighbours;
    for (ZKView* view : _subviews) {
        const Extent other(view->getFrame(), isVertical);
        const int32_t mask = view->getAutoresizingMask();
        // Views that end before the subview starts are unaffected.
        if (view == subview || extent.start >= other.getEnd())
            continue;
        if (other.start >= extent.getEnd()) {
            neighbours.moving.push_back(view);
            const ZKSize smallest = view->getMinimumSize();
            // One view beyond that is not sizable, or would fall below its minimum, rules out
            // shrinking for all of them. With size 50, minimum 40 and a change of 20, only 30
            // would be left.
            if (!(mask & sizable) || other.size - delta < (isVertical ? smallest.height : smallest.width))
                neighbours.canGiveUpRoom = false;
        } else if (mask & atEnd) {
            // The order of these tests decides for views with several flags: a flexible margin
            // takes precedence over a flexible size.
            neighbours.moving.push_back(view);
        } else if (mask & atStart) {
            continue;
        } else if (mask & sizable) {
            neighbours.stretching.push_back(view);
        } else {
            neighbours.conflicting.push_back(view);
        }
    }
    return neighbours;
}

void ZKView::makeRoom(ZKView* subview, float delta, bool isVertical, ZKView* originView) {
    const Neighbours neighbours = sortNeighbours(subview, delta, isVertical);
    // Conflicts are raised before a frame is changed. As the superview is also asked before the
    // changes below, a conflict farther up leaves the frames at this level as they were for this
    // direction.
    if (!neighbours.conflicting.empty())
        ZKRaiseException("ZKViewGeometryException", "%s is not able to resize %s due to conflicting views: %s",
                         getObjectDescription(), subview->getObjectDescription(), describe(neighbours.conflicting));
    // Width is always passed on to this view's own frame. Height is passed on only if nothing lies
    // beyond the subview or the views there cannot shrink. Otherwise a view at y 50 with height 60
    // and a change of 20 goes to y 70 with height 40, its end stays put, and this view keeps its
    // size.
    const bool grows = !isVertical || neighbours.moving.empty() || !neighbours.canGiveUpRoom;
    if (grows && _superview)
        _superview->resizeToFitSubview(this, isVertical ? 0 : delta, isVertical ? delta : 0, originView);

    const bool autoresizesSubviews = getAutoresizesSubviews();
    // The subviews are placed by hand below. Automatic resizing would react to the new frame and
    // change them a second time.
    setAutoresizesSubviews(false);
    const ZKScopeExit end([&] { setAutoresizesSubviews(autoresizesSubviews); });
    if (grows)
        changeFrame(changeRect(_frame, isVertical, 0, delta));
    // The subview that asked is in none of the lists, so its own new size is left to the caller.
    for (ZKView* view : neighbours.moving)
        view->changeFrame(changeRect(view->getFrame(), isVertical, delta, grows ? 0 : -delta));
    for (ZKView* view : neighbours.stretching)
        view->changeFrame(changeRect(view->getFrame(), isVertical, 0, delta));
}

void ZKView::resizeToFitSubview(ZKView* subview, float dw, float dh, ZKView* originView) {
    // Stops when the change is zero or too small to alter the float, such as 0.0000001 added to a
    // width of 100.
    if (_frame.width + dw == _frame.width && _frame.height + dh == _frame.height)
        return;
    if (dh != 0)
        makeRoom(subview, dh, true, originView);
    // The neighbours are sorted anew for the width, using the frames as the height change left
    // them.
    if (dw != 0)
        makeRoom(subview, dw, false, originView);
}

void ZKView::sizeToFitSubviews(float horizontalMargin, float verticalMargin) {
    if (_subviews.isEmpty())
        return;
    // The union starts with a real frame, since an empty rectangle at the origin could stretch the
    // result towards 0, 0.
    ZKRect all = _subviews.getFirst()->getFrame();
    for (ZKView* view : _subviews)
        all = ZKUnionRect(all, view->getFrame());
    // Frames that together cover {10, 20, 100, 50} with margins of 5 give {5, 15, 110, 60}. The
    // subviews move by -5, -15 and then begin at 5, 5, and this view becomes 110 by 60.
    all = {all.x - horizontalMargin, all.y - verticalMargin, all.width + 2 * horizontalMargin,
           all.height + 2 * verticalMargin};
    const bool autoresizesSubviews = _autoresizesSubviews;
    // Otherwise the new size at the end would resize the subviews that have just been placed.
    _autoresizesSubviews = false;
    const ZKScopeExit end([&] { _autoresizesSubviews = autoresizesSubviews; });
    for (ZKView* view : _subviews)
        view->moveFrameBy(-all.x, -all.y);
    setFrameSize({all.width, all.height});
}
