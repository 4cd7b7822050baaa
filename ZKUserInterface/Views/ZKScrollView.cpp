/*
 * Holds together a document in a clip view with its scrollers, rulers, client, small edge views
 * and border. The document belongs to _clipView, and the setters for scrollers and rulers change
 * both a field here and the matching link there. They cut the old link before they make the new
 * one, and then call tile to lay the parts out again. Rulers stand in clip views of their own,
 * which follow _clipView as their master.
 */
#include "ZKUserInterface/Views/ZKScrollView.h"

#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRulerView.h"

// notOwned applies to the toOne just before it, so a new entry must not come between the two.
ZK_DESCRIBE(ZKScrollView)
    .toOne<&ZKScrollView::_clipView>("_clipView", "ZKClipView")
    .toOne<&ZKScrollView::_horizontalScroller>("_horizontalScroller", "ZKScroller")
    .toOne<&ZKScrollView::_verticalScroller>("_verticalScroller", "ZKScroller")
    .toOne<&ZKScrollView::_horizontalRulerClipView>("_horizontalRulerClipView", "ZKClipView")
    .toOne<&ZKScrollView::_verticalRulerClipView>("_verticalRulerClipView", "ZKClipView")
    .toOne<&ZKScrollView::_verticalClient>("_verticalClient", "ZKClipView")
    .toOne<&ZKScrollView::_horizontalClient>("_horizontalClient", "ZKClipView")
    .toOne<&ZKScrollView::_rulerAuxiliaryView>("_rulerAuxiliaryView", "ZKView")
    .toOne<&ZKScrollView::_verticalBottomAuxiliaryView>("_verticalBottomAuxiliaryView", "ZKView")
    .notOwned()
    .toOne<&ZKScrollView::_verticalTopAuxiliaryView>("_verticalTopAuxiliaryView", "ZKView")
    .notOwned()
    .toOne<&ZKScrollView::_horizontalRightAuxiliaryView>("_horizontalRightAuxiliaryView", "ZKView")
    .notOwned()
    .toOne<&ZKScrollView::_horizontalLeftAuxiliaryView>("_horizontalLeftAuxiliaryView", "ZKView")
    .notOwned()
    .field<&ZKScrollView::_borderStyle>("_borderStyle")
    .field<&ZKScrollView::_keepsSpaceForWindowResizeButton>("_keepsSpaceForWindowResizeButton")
    .method<&ZKScrollView::_editHasVerticalScroller>("_editHasVerticalScroller")
    .method<&ZKScrollView::_editHasHorizontalScroller>("_editHasHorizontalScroller")
    .method<&ZKScrollView::_editBorderStyle>("_editBorderStyle")
    .method<&ZKScrollView::_editKeepsSpaceForWindowResizeButton>("_editKeepsSpaceForWindowResizeButton")
    .method<&ZKScrollView::setDocumentView>("setDocumentView")
    .method<&ZKScrollView::setHasHorizontalScroller>("setHasHorizontalScroller")
    .method<&ZKScrollView::setHasVerticalScroller>("setHasVerticalScroller")
    .method<&ZKScrollView::hasVerticalScroller>("hasVerticalScroller")
    .method<&ZKScrollView::hasHorizontalScroller>("hasHorizontalScroller");

namespace {

void takeAway(ZKView* view) {
    // The reference lasts until the call returns, so a view that only its superview still held
    // does not vanish while it is being detached.
    if (view)
        ZKRef<ZKView>(view)->detachFromSuperview();
}

} // namespace

// -- Life

void ZKScrollView::initObject() {
    Inherited::initObject();
    _clipView = ZKNew<ZKClipView>();
    _clipView->setMaintainsGeometry(false);
    _clipView->setHasBox(false);
    _clipView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    addSubview(_clipView);
    setAutoresizesSubviews(true);
    // Comes last, since a new frame leads to tile by way of frameDidChange, and the clip view has
    // to be there by then.
    setFrame({0, 0, 200, 200});
}

void ZKScrollView::releaseObjects() {
    // A scroller may outlive this view if somebody else holds it, so its link to the clip view is
    // cut before the inherited code lets the objects go.
    for (ZKScroller* scroller : {_horizontalScroller.get(), _verticalScroller.get()})
        if (scroller)
            scroller->setClipView(nullptr);
    Inherited::releaseObjects();
}

void ZKScrollView::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    // initWithCoder reads by position alone: twelve objects, then an int and two bools. Absent
    // views are therefore written too, as null, and a change of the order has to be made in both
    // methods.
    for (ZKView* view :
         {static_cast<ZKView*>(_clipView), static_cast<ZKView*>(_horizontalScroller),
          static_cast<ZKView*>(_verticalScroller), static_cast<ZKView*>(_horizontalRulerClipView),
          static_cast<ZKView*>(_verticalRulerClipView), static_cast<ZKView*>(_verticalClient),
          static_cast<ZKView*>(_horizontalClient), _rulerAuxiliaryView.get(), _verticalBottomAuxiliaryView.get(),
          _verticalTopAuxiliaryView.get(), _horizontalRightAuxiliaryView.get(), _horizontalLeftAuxiliaryView.get()})
        coder->encodeObject(view);
    coder->encodeInt(_borderStyle);
    coder->encodeBool(_keepsSpaceForWindowResizeButton);
    coder->encodeBool(_spareFlag);
}

void ZKScrollView::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    // The fields are filled directly and not through the setters, so these lines add no subview,
    // link no scroller to the clip view and do not call tile.
    _clipView = coder->decodeObjectOfKind<ZKClipView>();
    _horizontalScroller = coder->decodeObjectOfKind<ZKScroller>();
    _verticalScroller = coder->decodeObjectOfKind<ZKScroller>();
    _horizontalRulerClipView = coder->decodeObjectOfKind<ZKClipView>();
    _verticalRulerClipView = coder->decodeObjectOfKind<ZKClipView>();
    _verticalClient = coder->decodeObjectOfKind<ZKClipView>();
    _horizontalClient = coder->decodeObjectOfKind<ZKClipView>();
    _rulerAuxiliaryView = coder->decodeObjectOfKind<ZKView>();
    _verticalBottomAuxiliaryView = coder->decodeObjectOfKind<ZKView>();
    _verticalTopAuxiliaryView = coder->decodeObjectOfKind<ZKView>();
    _horizontalRightAuxiliaryView = coder->decodeObjectOfKind<ZKView>();
    _horizontalLeftAuxiliaryView = coder->decodeObjectOfKind<ZKView>();
    _borderStyle = coder->decodeInt();
    _keepsSpaceForWindowResizeButton = coder->decodeBool();
    _spareFlag = coder->decodeBool();
}

void ZKScrollView::frameDidChange() {
    Inherited::frameDidChange();
    tile();
}

// -- The document

void ZKScrollView::setDocumentView(ZKView* view) {
    ZKAssert(_clipView);
    // The scroll view keeps no pointer of its own to the document; getDocumentView asks the clip
    // view as well.
    _clipView->setDocumentView(view);
}

ZKView* ZKScrollView::getDocumentView() const {
    ZKAssert(_clipView);
    return _clipView->getDocumentView();
}

// -- Scrollers

void ZKScrollView::setHorizontalScroller(ZKScroller* scroller) {
    ZKAssert(_clipView);
    // If the caller passes the scroller that is already set, clearing the links could drop its
    // last reference; this one keeps it until the end.
    const ZKRef<ZKScroller> kept = scroller;
    _clipView->setHorizontalScroller(nullptr);
    _horizontalScroller = scroller;
    if (scroller) {
        scroller->setAutoresizingMask(ZKViewWidthSizable | ZKViewMinYMargin);
        _clipView->setHorizontalScroller(scroller);
    }
    tile();
}

// Works like setHorizontalScroller, but the scroller grows in height and keeps to the right edge.
// Neither method adds the scroller as a subview: the caller has to do that, as setHasScroller
// does.
void ZKScrollView::setVerticalScroller(ZKScroller* scroller) {
    ZKAssert(_clipView);
    const ZKRef<ZKScroller> kept = scroller;
    _clipView->setVerticalScroller(nullptr);
    _verticalScroller = scroller;
    if (scroller) {
        scroller->setAutoresizingMask(ZKViewHeightSizable | ZKViewMinXMargin);
        _clipView->setVerticalScroller(scroller);
    }
    tile();
}

// Does the work for both directions: scroller is what the field holds now, setScroller the setter
// for that field. If the present state is the wanted one, only tile runs.
void ZKScrollView::setHasScroller(ZKScroller* scroller, bool hasScroller,
                                  void (ZKScrollView::*setScroller)(ZKScroller*)) {
    if (scroller && !hasScroller) {
        const ZKRef<ZKScroller> former = scroller;
        if (shows(former))
            removeSubview(former);
        (this->*setScroller)(nullptr);
    } else if (!scroller && hasScroller) {
        const ZKRef<ZKScroller> created = ZKNew<ZKScroller>();
        (this->*setScroller)(created);
        // The setter called tile before the scroller was a subview, so tile runs once more below.
        addSubview(created);
    }
    tile();
}

void ZKScrollView::setHasHorizontalScroller(bool hasScroller) {
    setHasScroller(_horizontalScroller, hasScroller, &ZKScrollView::setHorizontalScroller);
}

void ZKScrollView::setHasVerticalScroller(bool hasScroller) {
    setHasScroller(_verticalScroller, hasScroller, &ZKScrollView::setVerticalScroller);
}

// -- Rulers: each stands in a clip view that follows ours

void ZKScrollView::removeRulerClipView(ZKRef<ZKClipView>& place) {
    // The field is emptied first, so whatever runs during the removal no longer finds the old clip
    // view there.
    const ZKRef<ZKClipView> former = std::exchange(place, nullptr);
    if (!former)
        return;
    // Without a master the old clip view stops following _clipView, even if somebody still holds
    // it.
    former->setMaster(nullptr);
    takeAway(former);
}

ZKRef<ZKClipView> ZKScrollView::createRulerClipView(ZKRulerView* ruler, int32_t autoresizingMask) {
    ZKRef<ZKClipView> clipView = ZKNew<ZKClipView>();
    clipView->setDocumentView(ruler);
    // Through this link the ruler finds what it measures: its getClipView asks the enclosing clip
    // view for the master.
    clipView->setMaster(_clipView);
    clipView->setFrame(ruler->getFrame());
    clipView->setEnclosingFrame(ruler->getFrame());
    clipView->setAutoresizingMask(autoresizingMask);
    addSubview(clipView);
    return clipView;
}

void ZKScrollView::setHorizontalRulerView(ZKRulerView* ruler) {
    ZKAssert(_clipView);
    // When the same ruler is set again, the old clip view may hold the last reference to it, and
    // that clip view goes in the next line.
    const ZKRef<ZKRulerView> kept = ruler;
    removeRulerClipView(_horizontalRulerClipView);
    _clipView->setHorizontalRulerView(nullptr);
    if (ruler) {
        _horizontalRulerClipView = createRulerClipView(ruler, ZKViewWidthSizable);
        _clipView->setHorizontalRulerView(ruler);
    }
    tile();
}

void ZKScrollView::setVerticalRulerView(ZKRulerView* ruler) {
    ZKAssert(_clipView);
    const ZKRef<ZKRulerView> kept = ruler;
    removeRulerClipView(_verticalRulerClipView);
    _clipView->setVerticalRulerView(nullptr);
    if (ruler) {
        _verticalRulerClipView = createRulerClipView(ruler, ZKViewHeightSizable);
        _clipView->setVerticalRulerView(ruler);
    }
    tile();
}

ZKView* ZKScrollView::getHorizontalRulerView() const {
    return _horizontalRulerClipView ? _horizontalRulerClipView->getDocumentView() : nullptr;
}

ZKView* ZKScrollView::getVerticalRulerView() const {
    return _verticalRulerClipView ? _verticalRulerClipView->getDocumentView() : nullptr;
}

// A client may have a ruler of its own, which stands beside it.
void ZKScrollView::setHorizontalClient(ZKClipView* client) {
    ZKAssert(_clipView);
    ZKRef<ZKClipView> former = std::exchange(_horizontalClient, client);
    if (former) {
        // The clip view of the client's ruler is a subview of this view and not of the client, so
        // it has to be taken away separately.
        takeAway(former->getVerticalRulerClipView());
        takeAway(former);
        former.autorelease(); // it may be at work
    }
    _clipView->setHorizontalClient(client); // which keeps its frame from now on
    if (client) {
        client->setMaintainsGeometry(false);
        addSubview(client);
        ZKRulerView* ruler = client->getVerticalRulerView();
        ZKRef<ZKClipView> rulerClipView = client->getVerticalRulerClipView();
        // A client that has a ruler but no clip view for it gets one here. Its master is the
        // client and not _clipView, so the ruler follows the client.
        if (ruler && !rulerClipView) {
            rulerClipView = ZKNew<ZKClipView>();
            rulerClipView->setFrame(ruler->getBounds());
            rulerClipView->setDocumentView(ruler);
            rulerClipView->setMaintainsGeometry(false);
            rulerClipView->setMaster(client);
        }
        if (rulerClipView && !shows(rulerClipView))
            rulerClipView->moveToSuperview(this);
    }
    tile();
}

// -- Small views at the edges

void ZKScrollView::replaceAuxiliaryView(ZKRef<ZKView>& place, ZKView* view, int32_t autoresizingMask) {
    // Setting the view that is already there works too: it is taken away and added again, while
    // place holds it. Null just clears the place.
    const ZKRef<ZKView> former = std::exchange(place, view);
    takeAway(former);
    if (view) {
        addSubview(view);
        view->setAutoresizingMask(autoresizingMask);
    }
    tile();
}

void ZKScrollView::setRulerAuxiliaryView(ZKView* view) { replaceAuxiliaryView(_rulerAuxiliaryView, view, 0); }

// The margins on the left and above give, so the view keeps to the lower right corner.
void ZKScrollView::setVerticalBottomAuxiliaryView(ZKView* view) {
    replaceAuxiliaryView(_verticalBottomAuxiliaryView, view, ZKViewMinXMargin | ZKViewMinYMargin);
}

void ZKScrollView::setVerticalTopAuxiliaryView(ZKView* view) {
    replaceAuxiliaryView(_verticalTopAuxiliaryView, view, ZKViewMinXMargin);
}

void ZKScrollView::setHorizontalRightAuxiliaryView(ZKView* view) {
    replaceAuxiliaryView(_horizontalRightAuxiliaryView, view, ZKViewMinXMargin | ZKViewMinYMargin);
}

// Only the margin above gives, so the view keeps to the lower left corner.
void ZKScrollView::setHorizontalLeftAuxiliaryView(ZKView* view) {
    replaceAuxiliaryView(_horizontalLeftAuxiliaryView, view, ZKViewMinYMargin);
}

// -- Border

void ZKScrollView::setBorderStyle(int32_t style) {
    _borderStyle = style;
    tile();
    setNeedsDisplay();
}

void ZKScrollView::setHasBorder(bool hasBorder) {
    // Acts only when a border appears or goes: with true, a style of 1 stays 1, while 0 becomes 2.
    if (hasBorder != (_borderStyle != 0))
        setBorderStyle(hasBorder ? 2 : 0);
}

void ZKScrollView::setKeepsSpaceForWindowResizeButton(bool keepsSpace) {
    _keepsSpaceForWindowResizeButton = keepsSpace;
    tile();
}

void ZKScrollView::setMarksInvalidValue(bool marks) {
    if (marks == _marksInvalidValue)
        return;
    _marksInvalidValue = marks;
    // The area is larger than the bounds, so that what the badge covers at the very edge is
    // redrawn too.
    setNeedsDisplayInRect(ZKGrowRect(getBounds(), 4));
}

void ZKScrollView::drawRect(ZKRect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const auto* list = ZKCast<ZKTableView>(getDocumentView());
    // White is needed only behind a table that fills the view, and only if the clip view has no
    // background to draw. The border comes afterwards, so that the fill does not cover it.
    if (list && list->fillsScrollView() && !_clipView->hasBackgroundToDraw()) {
        context->setColor(getAppearance()->getWhiteColor());
        context->fillRect(getBounds());
    }
    if (_borderStyle != 0)
        getAppearance()->drawBorder(context, _borderStyle, getBounds());
}

void ZKScrollView::drawSubviewsInRect(ZKRect rect) {
    Inherited::drawSubviewsInRect(rect);
    // Drawn after the subviews, because in drawRect the badge would lie below them.
    if (_marksInvalidValue)
        getAppearance()->drawAlertBadge(ZKGraphicsContext::getCurrentContext(), ZKAppearance::TextField,
                                        getVisibleRect());
}

// -- The keyboard belongs to the document

bool ZKScrollView::canBecomeKeyView() {
    // Without a document, or with one that the keyboard cannot reach, the scroll view is passed
    // over as well.
    return Inherited::canBecomeKeyView() && getDocumentView() && getDocumentView()->isKeyboardNavigable();
}

void ZKScrollView::makeKeyView() {
    Inherited::makeKeyView();
    if (ZKView* document = getDocumentView())
        document->makeKeyView();
}

// -- For the designer

void ZKScrollView::_editBorderStyle(int32_t style) {
    // Notes the old style before it changes. Undo calls this same method, which notes the newer
    // style in turn, so redo works as well: after a change from 0 to 2, undo brings 0 and redo 2.
    registerUndo<&ZKScrollView::_editBorderStyle>(_borderStyle);
    setBorderStyle(style);
}

void ZKScrollView::_editKeepsSpaceForWindowResizeButton(bool keepsSpace) {
    registerUndo<&ZKScrollView::_editKeepsSpaceForWindowResizeButton>(_keepsSpaceForWindowResizeButton);
    setKeepsSpaceForWindowResizeButton(keepsSpace);
}

void ZKScrollView::_editHasHorizontalScroller(bool hasScroller) {
    recordChange();
    // The state has to be asked before the change, or undo would only set the new one again.
    registerUndo<&ZKScrollView::_editHasHorizontalScroller>(hasHorizontalScroller());
    setHasHorizontalScroller(hasScroller);
}

void ZKScrollView::_editHasVerticalScroller(bool hasScroller) {
    recordChange();
    registerUndo<&ZKScrollView::_editHasVerticalScroller>(hasVerticalScroller());
    setHasVerticalScroller(hasScroller);
}
