/*
 * Opens and lets go the platform window of a root view, and carries sizes between the two. When
 * the desktop resizes the window, the view follows; when a subview needs room, the view measures
 * the new size on itself and then asks its window for it. The overrides that change the frame or
 * the subviews work out anew where the background can be seen, which drawing relies on.
 * releaseObjects undoes what initObject and openPlatformWindow began.
 */
#include "ZKUserInterface/Views/ZKRootView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Views/ZKRootViewHandler.h"
#include "ZKUserInterface/Windows/ZKToolTipTracker.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(ZKRootView).toOne<&ZKRootView::_defaultFirstResponder>("_defaultFirstResponder", "ZKResponder").notOwned();

ZKRootView::ZKRootView() { _autoresizesSubviews = true; }
ZKRootView::~ZKRootView() = default;

void ZKRootView::initObject() {
    Inherited::initObject();
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKAppearanceChangedNotification"_zk);
    _definesViewGrid = true;
    _viewLayersEnabled = true;
    _viewLayers = ZKNew<ZKList>();
}

void ZKRootView::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    detachWindow();
    Inherited::releaseObjects();
}

void ZKRootView::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_defaultFirstResponder);
}

void ZKRootView::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _defaultFirstResponder = coder->decodeObjectOfKind<ZKResponder>();
}

void ZKRootView::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqual("ZKAppearanceChangedNotification"_zk)) {
        // getBackgroundImage makes a new image only when there is none or the size differs, so the
        // old look would stay without this.
        _backgroundImage = nullptr;
        setNeedsDisplay();
    }
    Inherited::handleNotification(notification);
}

// -- Its window

bool ZKRootView::openPlatformWindow(const platform::WindowOptions& options) {
    platform::WindowSystem* desktop = platform::WindowSystem::current();
    if (!desktop)
        return false;
    // The window is created with a reference to the handler, so the handler has to exist first.
    _handler = std::make_unique<Handler>(*this);
    _platformWindow = desktop->createWindow(options, *_handler);
    if (!_platformWindow)
        return false;
    _graphicsContext = ZKGraphicsContext::createWithWindow(_platformWindow.get());
    _platformWindow->acceptDrops(true);
    // Comes after the context is set: displayIfNeeded takes rectangles off the list even when
    // displayRects has no context to draw them with.
    setNeedsDisplay();
    return true;
}

// The responders go first, also for a view without a platform window. After that the order counts:
// the context forgets the window before that is destroyed, as displayRects may still hold the
// context. A second call stops early.
void ZKRootView::detachWindow() {
    _firstResponder = nullptr; // it may be the root view itself, or keep it
    _defaultFirstResponder = nullptr;
    _restingResponder = nullptr;
    if (!_platformWindow)
        return;
    ZKForgetToolTip(this);
    if (_graphicsContext)
        _graphicsContext->forgetWindow(); // somebody may be drawing
    _graphicsContext = nullptr;
    _platformWindow = nullptr;
}

// A window may have been resized by the desktop before the view knows.
void ZKRootView::platformWindowDidResize() {
    setNeedsDisplay();
    if (_window)
        return _window->platformWindowDidResize();
    if (_platformWindow)
        setFrame({0, 0, static_cast<float>(_platformWindow->frame().width),
                  static_cast<float>(_platformWindow->frame().height)});
    displayIfNeeded();
}

void ZKRootView::setFrame(ZKRect frame) {
    Inherited::setFrame(frame);
    updateBackgroundRect();
}

void ZKRootView::setFrameSize(ZKSize size) {
    Inherited::setFrameSize(size);
    updateBackgroundRect();
}

void ZKRootView::addSubview(ZKView* view) {
    Inherited::addSubview(view);
    updateBackgroundRect();
}

void ZKRootView::insertSubview(ZKView* view, int32_t position, ZKView* relativeView) {
    Inherited::insertSubview(view, position, relativeView);
    updateBackgroundRect();
}

void ZKRootView::removeSubview(ZKView* view) {
    Inherited::removeSubview(view);
    updateBackgroundRect();
}

// -- Making room: the window grows

bool ZKRootView::resizesWindow(float dw, float dh) {
    // Needs _window, which both callers check first. A direction counts only if it changes and is
    // sizable: with a smallest width of 200 and a present one of 300, a dw of -120 gives 180 and
    // is refused.
    const ZKSize smallest = _window->getMinContentSize();
    const ZKRect bounds = getBounds();
    return !(dh != 0 && _window->isHeightSizable() && bounds.height + dh < smallest.height) &&
           !(dw != 0 && _window->isWidthSizable() && bounds.width + dw < smallest.width);
}

bool ZKRootView::canResizeSubview(ZKView*, float dw, float dh, ZKView*) { return _window && resizesWindow(dw, dh); }

// The inherited method changes the view's own frame, just to learn the new size: from 300 by 200
// to 300 by 240 makes a difference of 0 and 40. The old frame comes back before the checks, so a
// refusal leaves it in place. Subviews are not autoresized until the method ends, by exception or
// not.
void ZKRootView::resizeToFitSubview(ZKView* subview, float dw, float dh, ZKView* originView) {
    const bool autoresizesSubviews = getAutoresizesSubviews();
    setAutoresizesSubviews(false);
    const ZKScopeExit end([&] { setAutoresizesSubviews(autoresizesSubviews); });
    const ZKRect before = getFrame();
    Inherited::resizeToFitSubview(subview, dw, dh, originView);
    const ZKRect after = getFrame();
    Inherited::setFrame(before);
    if (!_window)
        ZKRaiseException("ZKViewGeometryException", "%s is not able to be resized", getObjectDescription());
    if (!resizesWindow(after.width - before.width, after.height - before.height))
        ZKRaiseException("ZKViewGeometryException", "%s is not able to be resized due to the windows min content size.",
                         getObjectDescription());
    if (isDesignerResizing())
        _window->_editContentSize({after.width, after.height});
    else
        _window->setContentSize({after.width, after.height});
}

ZKObject* ZKRootView::getGeometryValue() {
    return _window ? ZKValue::createWithRect(_window->getUsualFrame()) : nullptr;
}

void ZKRootView::setGeometryValue(ZKObject* value) {
    if (!_window)
        return;
    ZKRect frame = ZKRectFromObject(value);
    const ZKSize smallest = _window->getMinContentSize();
    // Sizes below the smallest are raised to it, while the position stays: 150 becomes 200 where
    // 200 is the smallest.
    frame.width = std::max(frame.width, smallest.width);
    frame.height = std::max(frame.height, smallest.height);
    _window->setContentRect(frame);
}
