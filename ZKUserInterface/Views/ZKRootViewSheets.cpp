// What a root view shows beside its views: sheets, the pointer, tool tips.

#include "Platform/Clock.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKCursor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKToolTip.h"
#include "ZKUserInterface/Windows/ZKViewController.h"

#include <cmath>

namespace {

/// Stands behind the views of a sheet, which hides what lies below it.
class ZKSheetBackground : public ZKView {
    ZK_OBJECT(ZKSheetBackground, ZKView)
public:
    void drawRect(ZKRect rect) override {
        ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
        getAppearance()->drawWindowBackground(context, getBounds(), rect);
        getAppearance()->drawBorder(context, ZKAppearance::BlackBorder, getBounds());
    }
    bool isOpaque() override { return true; }

    void viewWillLeaveRootView() override {
        // Emptying the field first means that the keyboard is given back once at most, even if
        // this is called again meanwhile.
        const ZKRef<ZKView> keyView = std::exchange(formerKeyView, nullptr);
        ZKRootView* rootView = getRootView();
        // The former view may have been removed while the sheet was up, so it gets the keyboard
        // only if it still stands in this root view.
        if (rootView->getPlatformWindow() && keyView && keyView->getRootView() == rootView)
            rootView->makeFirstResponder(keyView);
        Inherited::viewWillLeaveRootView();
    }
    void breakResponderChain() override {
        formerKeyView = nullptr;
        Inherited::breakResponderChain();
    }

    ZKRef<ZKView> formerKeyView; ///< had the keyboard before the sheet, and gets it back
};

ZK_DESCRIBE(ZKSheetBackground);

// Draws the view into an image of its own size: first the view itself, then its subviews above it.
ZKRef<ZKImage> makePicture(ZKView* view) {
    const ZKRect bounds = view->getBounds();
    ZKRef<ZKImage> picture = ZKNew<ZKImage>();
    picture->initOpaqueWithSize(bounds.width, bounds.height);
    picture->lockFocus();
    const ZKScopeExit end([&] { picture->unlockFocus(); });
    view->drawRect(bounds);
    view->drawSubviewsInRect(bounds);
    return picture;
}

/// Draws a sheet that is only partly there: its lower rows, at the upper edge of the window.
void showRows(ZKGraphicsContext* context, ZKImage* sheet, ZKPoint place, float rowCount, ZKImage* behind = nullptr) {
    constexpr platform::Milliseconds pause{3};
    const ZKSize size = sheet->getSize();
    context->lockFocus();
    // While a sheet goes away, the strip it has just left must show the views again. While it
    // comes in, each step covers the one before, so nothing needs restoring.
    if (behind)
        behind->compositeRectToPointWithOperation({place.x, place.y, size.width, size.height}, place, ZKImage::Copy);
    // With a sheet 100 high and a rowCount of 10, the rows from 90 on land at place, so the sheet
    // seems to come down from behind the edge.
    if (rowCount > 0)
        sheet->compositeRectToPointWithOperation({0, size.height - rowCount, size.width, rowCount}, place,
                                                 ZKImage::Copy);
    context->unlockFocus();
    platform::sleepFor(pause);
}

} // namespace

// -- Sheets

ZKView* ZKRootView::getSheetView() { return _sheetController ? _sheetController->getView() : nullptr; }

// Centres the sheet at the top: a width of 301 in 800 gives 249.5, floored to x = 249. Only one
// sheet can be up, so endSheet must come before the next.
void ZKRootView::beginSheet(ZKViewController* controller) {
    ZKAssertNamed(!_sheetController, "_sheetController == 0");
    _sheetController = controller;
    ZKView* sheet = controller->getView();
    const ZKRect bounds = sheet->getBounds();
    const ZKRef<ZKSheetBackground> background = ZKNew<ZKSheetBackground>();
    background->setFrame(bounds);
    background->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    // Must be in place before slideSheetIn, which draws the sheet with its subviews into the
    // picture that it moves.
    sheet->insertSubview(background, AtBottom, nullptr);
    const float x = std::floor((getBounds().width - bounds.width) * 0.5f);
    slideSheetIn(sheet, x);
    controller->installViewInView(this, {x, 0, bounds.width, bounds.height});
    // Has to be read before makeFirstResponder puts the sheet there. If the first responder is no
    // view, nothing is kept.
    background->formerKeyView = ZKCast<ZKView>(_firstResponder);
    makeFirstResponder(sheet); // keys, too, are for what lies in front
}

void ZKRootView::slideSheetIn(ZKView* sheet, float x) {
    constexpr float step = 6;
    if (!_platformWindow || !_platformWindow->isVisible())
        return;
    const ZKRef<ZKImage> picture = makePicture(sheet);
    const float height = std::trunc(picture->getSize().height);
    // For a height of 100, fmod(95, 6) is 5 and the first step shows 10 rows; then come 16, 22 and
    // so on up to exactly 100.
    const float rest = std::fmod(height - 5, step) + 5; // the last step ends with the whole sheet
    for (float rowCount = std::min(height, rest); rowCount <= height; rowCount += step)
        showRows(_graphicsContext, picture, {x, 0}, rowCount);
}

void ZKRootView::slideSheetOut(ZKView* sheet, float x) {
    constexpr float step = 20;
    if (!_platformWindow || !_platformWindow->isVisible())
        return;
    _needsFullDisplay = true;
    // endSheet has already taken the sheet out of this view, so the picture holds only what lay
    // below it.
    const ZKRef<ZKImage> behind = makePicture(this);
    const ZKRef<ZKImage> picture = makePicture(sheet);
    // A height of 100 gives 100, 80, 60, 40 and 20 rows. The remainder goes with the redraw that
    // endSheet asks for.
    for (float rowCount = std::trunc(picture->getSize().height); rowCount > 9; rowCount -= step)
        showRows(_graphicsContext, picture, {x, 0}, rowCount, behind);
}

void ZKRootView::endSheet(ZKViewController*) {
    ZKAssert(_sheetController);
    // Keeps the controller for the rest of the function, also after _sheetController is cleared.
    const ZKRef<ZKViewController> controller = _sheetController;
    const float x = controller->getView()->getFrame().x;
    controller->removeViewFromSuperview();
    slideSheetOut(controller->getView(), x);
    // Goes only after the slide, whose picture needs it. beginSheet adds a new one each time, so
    // they would pile up in a sheet that is shown again.
    ZKView* background = controller->getView()->getSubviews()->getFirstObject<ZKSheetBackground>();
    if (background)
        background->removeFromSuperview();
    _sheetController = nullptr;
    setNeedsDisplay();
}

// -- The pointer

namespace {

// One cursor for all root views. It is made on first use and never deleted, so it outlasts the
// destruction of statics when the program ends.
ZKRef<ZKCursor>& currentCursor() {
    static ZKRef<ZKCursor>& cursor = *new ZKRef<ZKCursor>;
    return cursor;
}

} // namespace

ZKCursor* ZKRootView::getCursorAtPoint(ZKPoint point) {
    ZKView* view = hitTest(point);
    // Asking the root view itself would lead straight back here, so the inherited answer is used
    // for it, and also when the view that was hit has no cursor.
    ZKCursor* cursor = view != this ? view->getCursorAtPoint(convertPointToView(point, view)) : nullptr;
    return cursor ? cursor : Inherited::getCursorAtPoint(point);
}

void ZKRootView::setCurrentCursor(ZKCursor* cursor) {
    // Stored before the return below, so getCurrentCursor gives the newest cursor even without a
    // window or while the application is busy.
    currentCursor() = cursor;
    const ZKApplication* application = ZKApplication::getApplication();
    if (!_platformWindow || (application && application->isBusy()))
        return;
    const ZKImage* image = cursor ? cursor->getImage() : nullptr;
    if (image && image->getSurface())
        _platformWindow->setPointer(*image->getSurface(),
                                    {ZKTruncate(cursor->getHotSpot().x), ZKTruncate(cursor->getHotSpot().y)});
    else
        _platformWindow->setPointer(platform::PointerShape::Arrow);
}

ZKCursor* ZKRootView::getCurrentCursor() { return currentCursor(); }

// -- Tool tips: one at a time

void ZKRootView::showToolTip(ZKString* text, int32_t location, ZKRect rect) {
    // Adding the origin turns rect into screen positions: with an origin of (100, 50) and a rect
    // of 40 by 10 at (10, 20), AtCenter gives (130, 75) and AtBottomRight (150, 84).
    const ZKPoint origin = getScreenOrigin();
    ZKPoint place = ZKEvent::getLastMouseLocation();
    switch (location) {
    case AtCenter: place = {origin.x + rect.x + rect.width * 0.5f, origin.y + rect.y + rect.height * 0.5f}; break;
    case AtTopLeft: place = {origin.x + rect.x, origin.y + rect.y}; break;
    case AtBottomRight: place = {origin.x + rect.x + rect.width, origin.y + rect.y + rect.height + 4}; break;
    default: place.y += 20;
    }
    ZKToolTip::show(text, this, rect, place);
}

void ZKRootView::hideToolTip() { ZKToolTip::hide(); }
void ZKRootView::hideAnyToolTip() { ZKToolTip::hide(); }
