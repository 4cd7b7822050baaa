// What stands around a clip view: scrollers, zoom buttons, rulers, a client and a box.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKBoxView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRulerView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

namespace {

// Null is allowed. The temporary reference keeps the view alive while its superview lets go of it.
void takeAway(ZKView* view) {
    if (view)
        ZKRef<ZKView>(view)->detachFromSuperview();
}

} // namespace

void ZKClipView::setMaintainsGeometry(bool maintains) {
    _maintainsVerticalScrollerGeometry = maintains;
    _maintainsHorizontalScrollerGeometry = maintains;
    _maintainsVerticalRulerGeometry = maintains;
    _maintainsHorizontalRulerGeometry = maintains;
}

// -- Places

ZKRect ZKClipView::getLayoutArea() const {
    // Derived from the frame the box is going to get, not from the one it has, so the area is
    // right before tile has placed the box.
    return _boxView ? _boxView->getContentRectForFrame(_enclosingFrame) : _enclosingFrame;
}

ZKRect ZKClipView::getHorizontalScrollerRect() const {
    const ZKRect area = getLayoutArea();
    const float size = ZKScroller::getScrollerWidth();
    const int buttonCount = (_hZoomInButton != nullptr) + (_hZoomOutButton != nullptr);
    // A scroller whose geometry is not maintained stands elsewhere and takes no room. In an area
    // of 300 by 200 at the origin, with a scroller width of 15, one zoom button and a maintained
    // vertical scroller, the strip starts at y 185 and is 300 - 2 * 15 = 270 wide.
    const bool hasOther = _vScroller && _maintainsVerticalScrollerGeometry;
    return {area.x, area.y + area.height - size, area.width - size * static_cast<float>(buttonCount + hasOther), size};
}

ZKRect ZKClipView::getVerticalScrollerRect() const {
    const ZKRect area = getLayoutArea();
    const float size = ZKScroller::getScrollerWidth();
    const int buttonCount = (_vZoomInButton != nullptr) + (_vZoomOutButton != nullptr);
    const bool hasOther = _hScroller && _maintainsHorizontalScrollerGeometry;
    // Neighbours share a pixel, hence size - 1 for each. With a size of 15, two buttons and a
    // maintained horizontal scroller, 14 * 3 + 1 = 43 is taken, and an area 200 high leaves 157.
    // That is where placeZoomButtons puts the upper button when the view is window aligned.
    const float taken = (size - 1) * static_cast<float>(buttonCount + hasOther) + (_hScroller != nullptr ? 1 : 0);
    return {area.x + area.width - size, area.y, size, area.height - taken};
}

// The corner of a window that can be resized stays free.
void ZKClipView::placeZoomButtons() {
    const ZKRect area = getLayoutArea();
    const float size = ZKScroller::getScrollerWidth();
    ZKWindow* window = getWindow();
    const float right = area.x + area.width - size;
    const float bottom = area.y + area.height - size;
    // Without a window no corner is kept free. For an area 300 wide and a size of 15, right is
    // 285. In a resizable window, when aligned, the zoom-out button starts at 270 and the zoom-in
    // button at 255, each 16 wide so that they overlap by one pixel.
    const float outX = right - (window && window->isResizable() ? size : 0) - (_isWindowAligned ? 0 : 2);
    const float outY = bottom - size + 1 + (_isWindowAligned ? 1 : 0);
    if (_vZoomOutButton)
        _vZoomOutButton->setFrame({right, outY, size, size});
    if (_vZoomInButton)
        _vZoomInButton->setFrame({right, outY - size, size, size});
    if (_hZoomOutButton)
        _hZoomOutButton->setFrame({outX, bottom + 1, size + 1, size - 1});
    if (_hZoomInButton)
        _hZoomInButton->setFrame({outX - size, bottom + 1, size + 1, size - 1});
}

void ZKClipView::placeScrollers(ZKRect& area) {
    // The horizontal scroller goes first, because the table below is asked about the height that
    // remains after it.
    if (_hScroller && _maintainsHorizontalScrollerGeometry) {
        _hScroller->setFrame(getHorizontalScrollerRect());
        area.height = _hScroller->getFrame().y - area.y;
    }
    if (!_vScroller || !_maintainsVerticalScrollerGeometry)
        return;
    // The ruler is placed later, so its thickness is subtracted here already. A table that has no
    // use for the scroller at that height keeps the full width; the scroller remains a member and
    // is just moved out of sight.
    auto* list = ZKCast<ZKTableView>(_docView.get());
    if (list && list->leavesScrollerUnused(area.height - (_hRulerView ? _hRulerView->getRuleThickness() : 0)))
        return _vScroller->moveOutOfSight();
    const ZKRect strip = getVerticalScrollerRect();
    _vScroller->setFrame(strip);
    area.width = strip.x - area.x;
}

void ZKClipView::placeRulers(ZKRect& area) {
    ZKClipView* horizontalRuler = _maintainsHorizontalRulerGeometry ? getHorizontalRulerClipView() : nullptr;
    ZKClipView* verticalRuler = _maintainsVerticalRulerGeometry ? getVerticalRulerClipView() : nullptr;
    const float height = horizontalRuler ? _hRulerView->getRuleThickness() : 0;
    const float width = verticalRuler ? _vRulerView->getRuleThickness() : 0;
    // Taken before the area shrinks. With an area of 285 by 185 at the origin, a vertical ruler 20
    // wide and a horizontal one 16 high, the area becomes 265 by 169 at (20, 16), and the corner
    // is the 20 by 16 in front of it. A ruler without a clip view counts as 0 and moves nothing.
    const ZKRect corner = {area.x, area.y, width, height};
    area = {area.x + width, area.y + height, area.width - width, area.height - height};
    if (horizontalRuler)
        horizontalRuler->setFrame({area.x, corner.y, area.width, height});
    if (verticalRuler)
        verticalRuler->setFrame({corner.x, area.y, width, area.height});
    if (_cornerView && horizontalRuler && verticalRuler)
        _cornerView->setFrame(corner);
}

// Its own ruler, if it has one, stands at the top of ours.
void ZKClipView::placeHorizontalClient(ZKRect& area) {
    if (!_horizontalClient || !_maintainsVerticalRulerGeometry)
        return;
    // The enclosing frame keeps the height the client asked for, since a client's own tile does
    // nothing while it has a master.
    const float height = _horizontalClient->getEnclosingFrame().height;
    ZKClipView* ruler = getVerticalRulerClipView();
    ZKClipView* clientRuler = _horizontalClient->getVerticalRulerClipView();
    if (ruler && clientRuler) {
        const ZKRect frame = ruler->getFrame();
        // placeRulers has just given the ruler its full height, so repeated layouts do not shorten
        // it further. With a client 40 high, a ruler at y 16 and 169 high moves to y 56 and keeps
        // 129, and the client's ruler gets the 40 above it.
        ruler->setFrame({frame.x, frame.y + height, frame.width, frame.height - height});
        clientRuler->setFrame({frame.x, frame.y, frame.width, height});
    }
    _horizontalClient->setFrame({area.x, area.y, area.width, height});
    area.y += height;
    area.height -= height;
}

void ZKClipView::tile() {
    if (_master)
        return;
    ZKRect area = getLayoutArea();
    if (_boxView)
        _boxView->setFrame(_enclosingFrame);
    // The order counts, because each step takes its part from what the one before has left. The
    // zoom buttons work from the whole layout area and leave this one alone; the clip view itself
    // gets the rest.
    placeScrollers(area);
    placeRulers(area);
    placeZoomButtons();
    placeHorizontalClient(area);
    setFrame(area);
    if (_docView)
        _docView->updateLayout();
}

void ZKClipView::setEnclosingFrame(ZKRect frame) {
    _enclosingFrame = frame;
    tile();
}

void ZKClipView::moveFrameBy(float dx, float dy) {
    // The enclosing frame is what moves, since the view's own frame is derived from it and a
    // change there would be lost with the next layout.
    setEnclosingFrame({_enclosingFrame.x + dx, _enclosingFrame.y + dy, _enclosingFrame.width, _enclosingFrame.height});
}

void ZKClipView::resizeWithOldSuperviewSize(ZKSize oldSize, ZKSize newSize) {
    // Such a master places its followers in its own tile, so they do not resize themselves as
    // well.
    if (_master && (_master->_maintainsVerticalRulerGeometry || _master->_maintainsHorizontalRulerGeometry))
        return;
    setEnclosingFrame(getResizedFrame(_enclosingFrame, oldSize, newSize));
    reflectDocumentViewFrame();
}

// -- Scrollers

void ZKClipView::connectScroller(ZKScroller* scroller) {
    scroller->setClipView(this);
    scroller->setActionName("ZKClipViewScrollerAction"_zk);
}

void ZKClipView::setHasScroller(ZKRef<ZKScroller>& place, bool hasScroller) {
    if (hasScroller && !place) {
        // The place is one of the two members, and has to be filled before tile, which reads them
        // to share out the room. Without a superview the scroller is added later, by
        // enterSuperview.
        place = ZKNew<ZKScroller>();
        connectScroller(place);
        if (getSuperview())
            getSuperview()->addSubview(place);
    } else if (!hasScroller && place) {
        place->setClipView(nullptr);
        takeAway(place);
        place = nullptr;
    }
    tile();
    reflectDocumentViewFrame();
}

void ZKClipView::setHasHorizontalScroller(bool hasScroller) { setHasScroller(_hScroller, hasScroller); }
void ZKClipView::setHasVerticalScroller(bool hasScroller) { setHasScroller(_vScroller, hasScroller); }

void ZKClipView::replaceScroller(ZKRef<ZKScroller>& place, ZKScroller* scroller, bool isMaintained) {
    if (scroller == place)
        return;
    // The former scroller is held here while it is disconnected and taken away.
    const ZKRef<ZKScroller> former = std::exchange(place, scroller);
    const bool wasShown = former && isMaintained && former->getSuperview();
    if (former)
        former->setClipView(nullptr);
    if (wasShown)
        takeAway(former);
    if (!scroller)
        return;
    connectScroller(scroller);
    // The new scroller takes over the former one's standing: it enters the superview only if the
    // other was shown there. When the place was empty, it is connected but not added.
    if (wasShown && getSuperview()) {
        getSuperview()->addSubview(scroller);
        tile();
    }
}

void ZKClipView::setHorizontalScroller(ZKScroller* scroller) {
    replaceScroller(_hScroller, scroller, _maintainsHorizontalScrollerGeometry);
}

void ZKClipView::setVerticalScroller(ZKScroller* scroller) {
    replaceScroller(_vScroller, scroller, _maintainsVerticalScrollerGeometry);
}

// -- Rulers

ZKClipView* ZKClipView::getHorizontalRulerClipView() const {
    // The ruler is the document of its clip view, so the clip view is found through the ruler and
    // needs no member.
    return _hRulerView ? _hRulerView->getEnclosingClipView() : nullptr;
}

ZKClipView* ZKClipView::getVerticalRulerClipView() const {
    return _vRulerView ? _vRulerView->getEnclosingClipView() : nullptr;
}

void ZKClipView::makeRulerClipView(ZKRulerView* ruler) {
    // Needs a superview, which the callers have made sure of. A ruler that already stands in a
    // clip view keeps it.
    if (!ruler || ruler->getEnclosingClipView())
        return;
    const ZKRef<ZKClipView> clipView = ZKNew<ZKClipView>();
    // The master is set before the clip view is added: entering the superview makes it lay itself
    // out, and that does nothing only when there is a master.
    clipView->setMaster(this);
    clipView->setDocumentView(ruler);
    getSuperview()->addSubview(clipView);
}

void ZKClipView::removeRulerClipView(ZKClipView* rulerClipView) {
    if (!rulerClipView)
        return;
    const ZKRef<ZKClipView> clipView = rulerClipView;
    // Takes the ruler out first, so that it can be given a new clip view later. The reference
    // above keeps the clip view alive through all three steps.
    clipView->setDocumentView(nullptr);
    clipView->setMaster(nullptr);
    takeAway(clipView);
}

void ZKClipView::setHorizontalRulerView(ZKRulerView* ruler) {
    // Has to come before the member changes, as the clip view can be found only through the former
    // ruler. Setting the same ruler again keeps its clip view.
    if (_maintainsHorizontalRulerGeometry && _hRulerView != ruler)
        removeRulerClipView(getHorizontalRulerClipView());
    _hRulerView = ruler;
    if (getSuperview() && _maintainsHorizontalRulerGeometry) {
        makeRulerClipView(ruler);
        tile();
    }
}

void ZKClipView::setVerticalRulerView(ZKRulerView* ruler) {
    if (_maintainsVerticalRulerGeometry && _vRulerView != ruler)
        removeRulerClipView(getVerticalRulerClipView());
    _vRulerView = ruler;
    if (getSuperview() && _maintainsVerticalRulerGeometry) {
        makeRulerClipView(ruler);
        tile();
    }
}

// -- Client and box

void ZKClipView::setHorizontalClient(ZKClipView* client) {
    // A former client lays itself out again from now on. When it is the same client, it gets its
    // master back right below.
    if (_horizontalClient)
        _horizontalClient->setMaster(nullptr);
    _horizontalClient = client;
    if (client)
        client->setMaster(this);
    tile();
    reflectDocumentViewFrame();
    if (_docView)
        setNeedsDisplay();
}

void ZKClipView::setHasBox(bool hasBox) {
    if (hasBox == (_boxView != nullptr))
        return;
    if (hasBox) {
        _boxView = ZKNew<ZKBoxView>();
        _boxView->setBorderStyle(2);
        // Behind the clip view, so that the box does not cover it. Without a superview,
        // enterSuperview does this later.
        if (getSuperview())
            getSuperview()->insertSubview(_boxView, Below, this);
    } else {
        takeAway(_boxView);
        _boxView = nullptr;
    }
}

// -- Coming and going: what belongs to the clip view goes with it

std::vector<ZKButton*> ZKClipView::getZoomButtons() const {
    std::vector<ZKButton*> buttons;
    for (ZKButton* button : {_vZoomInButton.get(), _vZoomOutButton.get(), _hZoomInButton.get(), _hZoomOutButton.get()})
        if (button)
            buttons.push_back(button);
    return buttons;
}

void ZKClipView::setSuperview(ZKView* superview) {
    // Comes first, because making the ruler clip views asks getSuperview for the new one.
    Inherited::setSuperview(superview);
    if (superview)
        enterSuperview(superview);
    else
        leaveSuperview();
}

void ZKClipView::enterSuperview(ZKView* superview) {
    // A view that already has a superview stays where it is, so nothing is added twice.
    const auto add = [=](ZKView* view) {
        if (!view->getSuperview())
            superview->addSubview(view);
    };
    if (_boxView && !_boxView->getSuperview())
        superview->insertSubview(_boxView, Below, this);
    if (_hScroller && _maintainsHorizontalScrollerGeometry) {
        add(_hScroller);
        connectScroller(_hScroller);
    }
    if (_vScroller && _maintainsVerticalScrollerGeometry) {
        add(_vScroller);
        connectScroller(_vScroller);
    }
    for (ZKButton* button : getZoomButtons()) {
        add(button);
        button->setResponder(this);
    }
    if (_maintainsHorizontalRulerGeometry)
        makeRulerClipView(_hRulerView);
    if (_maintainsVerticalRulerGeometry)
        makeRulerClipView(_vRulerView);
    tile();
    reflectDocumentViewFrame();
}

void ZKClipView::leaveSuperview() {
    // The ruler clip views are given up and made anew on the next entry. Box, scrollers and
    // buttons are only detached; the members still hold them, and enterSuperview puts them back.
    // What is not maintained stays in the superview.
    if (_maintainsHorizontalRulerGeometry)
        removeRulerClipView(getHorizontalRulerClipView());
    if (_maintainsVerticalRulerGeometry)
        removeRulerClipView(getVerticalRulerClipView());
    takeAway(_boxView);
    if (_maintainsHorizontalScrollerGeometry)
        takeAway(_hScroller);
    if (_maintainsVerticalScrollerGeometry)
        takeAway(_vScroller);
    for (ZKButton* button : getZoomButtons()) {
        button->setResponder(nullptr);
        takeAway(button);
    }
}

void ZKClipView::releaseObjects() {
    for (ZKScroller* scroller : {_hScroller.get(), _vScroller.get()})
        if (scroller)
            scroller->setClipView(nullptr);
    // Followers may live on elsewhere, and their master is a bare pointer that would be left
    // dangling. One that has since got another master keeps it. This precedes the inherited
    // release because the followers are reached through the members.
    for (ZKClipView* follower : {getHorizontalRulerClipView(), getVerticalRulerClipView(), _horizontalClient.get()})
        if (follower && follower->getMaster() == this)
            follower->setMaster(nullptr);
    Inherited::releaseObjects();
}

// A document that stores only the frame means the enclosing one.
void ZKClipView::decodeAttributesWithCoder(ZKCoder* coder) {
    Inherited::decodeAttributesWithCoder(coder);
    if (_enclosingFrame == ZKRect{})
        _enclosingFrame = getFrame();
}
