/*
 * Keeps a desktop window, its root view and the content size in step, and answers actions as part
 * of the responder chain. A window comes from initWithStyleMask() or from a coder, and both ways
 * lead to realize(), which opens the platform window through the root view; for decoded windows a
 * shared flag can turn that off. Size changes by the program and by the desktop meet in
 * setContentSize(), which passes them on to the limits, the platform window, the root view and the
 * controller in that order. Without a platform window, size and title are still kept here.
 */
#include "ZKUserInterface/Windows/ZKWindow.h"

#include "Platform/UserInterface/WindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"
#include "ZKUserInterface/Views/ZKAtomicRootView.h"
#include "ZKUserInterface/Windows/ZKViewController.h"

ZK_DESCRIBE(ZKWindow)
    .toOne<&ZKWindow::_rootView>("_rootView", "ZKRootView")
    .toOne<&ZKWindow::_windowController>("_windowController", "ZKViewController")
    .toOne<&ZKWindow::_initialFirstResponder>("_initialFirstResponder", "ZKResponder")
    .field<&ZKWindow::_isWidthSizable>("_isWidthSizable")
    .field<&ZKWindow::_isHeightSizable>("_isHeightSizable")
    .field<&ZKWindow::_closesWindowControllerWhenPerformingClose>("_closesWindowControllerWhenPerformingClose")
    .field<&ZKWindow::_styleMask>("_styleMask")
    .field<&ZKWindow::_minContentSize>("_minContentSize")
    .field<&ZKWindow::_title>("_title")
    .field<&ZKWindow::_cascadeWindows>("_cascadeWindows")
    .field<&ZKWindow::_localizationHint>("_localizationHint")
    .field<&ZKWindow::_propagatesChangesOnClose>("_propagatesChangesOnClose")
    .field<&ZKWindow::_contentSize>("_contentSize")
    .method<&ZKWindow::getTitle>("getTitle")
    .method<&ZKWindow::setTitle>("setTitle")
    .unannouncedMethod<&ZKWindow::getStyleMask>("getStyleMask")
    .unannouncedMethod<&ZKWindow::setContentSize>("setContentSize")
    .unannouncedMethod<&ZKWindow::_editTitle>("_editTitle")
    .unannouncedMethod<&ZKWindow::_editStyleMask>("_editStyleMask")
    .unannouncedMethod<&ZKWindow::_editContentSize>("_editContentSize");

namespace {

// Shared by all windows, and read only when one awakes from a coder: initWithStyleMask() opens its
// window whatever this says.
bool areWindowsRealized = true;

// PopUp and Menu are tested first because initWithStyleMask() adds Floating to both. A mask of
// 264, which is Menu and Floating, therefore gives a pop-up and not a floating window.
platform::WindowKind getKind(int32_t styleMask) {
    if (styleMask & (ZKWindow::PopUp | ZKWindow::Menu))
        return platform::WindowKind::PopUp;
    return styleMask & ZKWindow::Floating ? platform::WindowKind::Floating : platform::WindowKind::Document;
}

// Limits, frames and comparisons all go through this, so that a width of 200.7 is 200 in each of
// them and doesn't look like a change.
platform::PixelPoint toPixels(ZKSize size) { return {ZKTruncate(size.width), ZKTruncate(size.height)}; }

} // namespace

void ZKWindow::setRealizesWindows(bool realizes) { areWindowsRealized = realizes; }
bool ZKWindow::realizesWindows() { return areWindowsRealized; }

// -- Life

void ZKWindow::initObject() {
    Inherited::initObject();
    _title = ""_zk;
}

void ZKWindow::initWithStyleMask(int32_t styleMask) {
    ZKAssertNamed(!_rootView, "_private == 0");
    // A mask of 256 is kept as 264, and getStyleMask() returns it so. A decoded window keeps its
    // mask as it was stored.
    _styleMask = styleMask & (PopUp | Menu) ? styleMask | Floating : styleMask;
    realize();
}

// What a panel stands in front of: another panel that waits for the user, or an editor in a host. Else it stands in
// front of all documents.
ZKRootView* ZKWindow::findOwner() {
    const ZKApplication* application = ZKApplication::getApplication();
    if (ZKWindow* modalWindow = application ? application->getModalWindow() : nullptr)
        return modalWindow->_rootView;
    // When this gives null, realize() sets no parent for the panel.
    return ZKAtomicRootView::getEmbeddedRootViews()->getLastObject<ZKRootView>();
}

void ZKWindow::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    // With the flag off, no platform window is opened and the root view isn't told of this window;
    // it just carries the decoded subviews until they are moved elsewhere.
    if (areWindowsRealized)
        realize();
}

void ZKWindow::realize() {
    // A decoded window brings its root view with its subviews along, and that one must be kept.
    if (!_rootView)
        _rootView = ZKNew<ZKRootView>();
    _rootView->setWindow(this);
    platform::WindowOptions options;
    options.kind = getKind(_styleMask);
    options.frame = {0, 0, ZKTruncate(_contentSize.width), ZKTruncate(_contentSize.height)};
    options.title = _title ? _title->getUTF8String() : "";
    options.isResizable = isResizable();
    options.hasCloseButton = _styleMask & Closable;
    options.isPanel = _styleMask & Panel;
    // Pop-ups get no parent here although their mask may contain Floating, as the kind decides and
    // not the mask.
    const ZKRootView* owner = options.kind == platform::WindowKind::Floating ? findOwner() : nullptr;
    if (owner && owner->getPlatformWindow())
        options.parent = owner->getPlatformWindow()->handle();
    // A failure is only logged. The window goes on without a platform window, which is why
    // getPlatformWindow() is checked for null elsewhere.
    if (!_rootView->openPlatformWindow(options))
        ZKLog("There is no desktop to open the window %@ on.", _title);
    _rootView->setFrame({0, 0, _contentSize.width, _contentSize.height});
    // Has to follow the opening, since it does nothing while there is no platform window.
    updateSizeLimits();
}

void ZKWindow::releaseObjects() {
    // The root view may live longer than this window if someone else holds it, so its pointer back
    // is cleared before the reference is given up.
    if (_rootView) {
        _rootView->breakResponderChain();
        _rootView->setWindow(nullptr);
        _rootView->detachWindow();
    }
    Inherited::releaseObjects();
}

// -- Content

void ZKWindow::addSubview(ZKView* view) {
    ZKAssert(view);
    // The root view exists once the window has been initialised or decoded, so views can't be
    // added before that.
    ZKAssert(_rootView);
    _rootView->addSubview(view);
}

void ZKWindow::removeSubview(ZKView* view) {
    ZKAssert(view);
    ZKAssert(_rootView);
    _rootView->removeSubview(view);
}

ZKView* ZKWindow::getViewAtPoint(ZKPoint point) {
    ZKAssert(_rootView);
    return _rootView->hitTest(point);
}

ZKResponder* ZKWindow::getFirstResponder() { return _rootView ? _rootView->getFirstResponder() : nullptr; }

bool ZKWindow::makeFirstResponder(ZKResponder* responder) {
    ZKAssert(_rootView);
    return _rootView->makeFirstResponder(responder);
}

ZKResponder* ZKWindow::getDefaultFirstResponder() {
    ZKAssert(_rootView);
    return _rootView->getDefaultFirstResponder();
}

void ZKWindow::setDefaultFirstResponder(ZKResponder* responder) {
    ZKAssert(_rootView);
    _rootView->setDefaultFirstResponder(responder);
}

void ZKWindow::setClosesWindowControllerWhenPerformingClose(bool closes) {
    _closesWindowControllerWhenPerformingClose = closes;
}

// -- Size

void ZKWindow::updateSizeLimits() {
    platform::Window* window = _rootView ? _rootView->getPlatformWindow() : nullptr;
    if (!window)
        return;
    const platform::PixelPoint size = toPixels(_contentSize);
    const platform::PixelPoint smallest = toPixels(_minContentSize);
    const platform::PixelPoint largest = toPixels(_maxContentSize);
    // A direction that isn't sizable gets the current size as both limits. With a content of 200
    // by 100 that is sizable only in width, and the default limits, the smallest size is 16 by 100
    // and the largest 20000 by 100.
    window->setSizeLimits({_isWidthSizable ? smallest.x : size.x, _isHeightSizable ? smallest.y : size.y},
                          {_isWidthSizable ? largest.x : size.x, _isHeightSizable ? largest.y : size.y});
}

void ZKWindow::setContentSize(ZKSize newSize) {
    ZKAssertNamed(newSize.width > 0, "newSize.width > 0");
    ZKAssertNamed(newSize.height > 0, "newSize.height > 0");
    // The controller may change the size before anything is stored. The assertions above cover
    // what the caller asked for, not the controller's answer.
    if (_windowController)
        newSize = _windowController->windowWillResize(newSize);
    const bool hasNewSize = newSize != _contentSize;
    _contentSize = newSize;
    updateSizeLimits(); // they hold a window that can't be resized by hand at its size
    // Compared in whole pixels and against the real frame, not the old content size. Going from
    // 200.2 to 200.7 leaves the platform window alone but still resizes the root view below.
    if (platform::Window* window = _rootView ? _rootView->getPlatformWindow() : nullptr) {
        const platform::PixelPoint size = toPixels(newSize);
        const platform::PixelRect frame = window->frame();
        if (frame.width != size.x || frame.height != size.y)
            window->setFrame({frame.x, frame.y, size.x, size.y});
    }
    if (!hasNewSize || !_rootView)
        return;
    _rootView->setFrame({0, 0, newSize.width, newSize.height});
    // The image was tiled for the old size, and getBackgroundImage() makes a new one when it is
    // next needed. Without a pattern it couldn't be made again, so it is kept.
    if (_backgroundPattern)
        _backgroundImage = nullptr;
    // Comes after the root view has its new frame, so that the controller lays out for the new
    // size.
    if (_windowController)
        _windowController->updateLayout();
    setNeedsDisplay();
}

// By the user's hand, or the desktop's: what the program does to the size has been said already.
void ZKWindow::platformWindowDidResize() {
    const platform::PixelRect frame = _rootView->getPlatformWindow()->frame();
    const platform::PixelPoint size = toPixels(_contentSize);
    // Also ends the circle when setContentSize() has moved the frame itself: it stores the size
    // first, so the two agree here. A content width of 200.7 agrees with a frame of 200 and keeps
    // its fraction.
    if (_isClosing || (frame.width == size.x && frame.height == size.y))
        return;
    setContentSize({static_cast<float>(frame.width), static_cast<float>(frame.height)});
    displayIfNeeded();
}

void ZKWindow::setMinContentSize(ZKSize size) {
    _minContentSize = size;
    updateSizeLimits();
    // The content grows only where it is too small: with 200 by 100, a minimum of 300 by 50 gives
    // 300 by 100. The limits are set first, and setContentSize() then lets the controller have its
    // say.
    const ZKSize larger{std::max(_contentSize.width, ZKWholePixels(size.width)),
                        std::max(_contentSize.height, ZKWholePixels(size.height))};
    if (larger != _contentSize)
        setContentSize(larger);
}

void ZKWindow::setMaxContentSize(ZKSize size) {
    _maxContentSize = size;
    updateSizeLimits();
    // The reverse of the minimum: with 200 by 100, a maximum of 150 by 400 gives 150 by 100.
    const ZKSize smaller{std::min(_contentSize.width, ZKWholePixels(size.width)),
                         std::min(_contentSize.height, ZKWholePixels(size.height))};
    if (smaller != _contentSize)
        setContentSize(smaller);
}

void ZKWindow::setWidthSizable(bool isSizable) {
    _isWidthSizable = isSizable;
    updateSizeLimits();
}

void ZKWindow::setHeightSizable(bool isSizable) {
    _isHeightSizable = isSizable;
    updateSizeLimits();
}

// -- Title

void ZKWindow::setTitle(ZKString* title) {
    // The first comparison covers two nulls and the same object, the second equal texts. Only a
    // real change goes on to the platform window and the menu.
    if (title == _title || (title && _title && title->isEqual(_title)))
        return;
    _title = title;
    if (platform::Window* window = _rootView ? _rootView->getPlatformWindow() : nullptr)
        window->setTitle(title ? title->getUTF8String() : "");
    ZKApplication* application = ZKApplication::getApplication();
    // Looks for this very object, so that only a window that is open has the menu updated.
    if (application && getOpenWindows()->containsObjectIdenticalTo(this))
        application->updateWindowMenu();
}

void ZKWindow::setDefaultTitle(ZKFilePath* path) {
    setTitle(path ? path->getLastPathComponent() : ZKLocalizedString("Untitled", "Default Window Title"));
}

void ZKWindow::localizeWithTable(ZKLocale* locale, ZKString* table) {
    // The window's own hint replaces the table for the title alone; the subviews get the table as
    // it was passed. Without a locale the title stays, but the subviews are still visited.
    if (_title && locale)
        setTitle(locale->getLocalizedString(_title, _localizationHint ? _localizationHint.get() : table));
    if (_rootView)
        _rootView->applyToSubviews(locale, table);
}

// -- Drawing

void ZKWindow::display() {
    if (isVisible())
        _rootView->displayRect(_rootView->getBounds());
}

void ZKWindow::displayIfNeeded() {
    if (_rootView)
        _rootView->displayIfNeeded();
}

void ZKWindow::setNeedsDisplay() {
    if (_rootView)
        _rootView->setNeedsDisplay();
}

void ZKWindow::setNeedsDisplayInRect(ZKRect rect) {
    ZKAssertNamed(rect.width > 0, "rect.size.width > 0");
    ZKAssertNamed(rect.height > 0, "rect.size.height > 0");
    if (_rootView)
        _rootView->setNeedsDisplayInRect(rect);
}

void ZKWindow::setBackgroundPattern(ZKImage* pattern) {
    _backgroundPattern = pattern;
    _backgroundImage = nullptr;
    setNeedsDisplay();
}

ZKImage* ZKWindow::getBackgroundImage() {
    // Gives the image made earlier, or null when there is no pattern to make one from.
    if (_backgroundImage || !_backgroundPattern)
        return _backgroundImage;
    const ZKSize tile = _backgroundPattern->getSize();
    _backgroundImage = ZKNew<ZKImage>();
    _backgroundImage->initOpaqueWithSize(_contentSize.width, _contentSize.height);
    _backgroundImage->lockFocus();
    // Starts at the origin and lets the last tiles run over the edge. A tile of 64 by 64 on 200 by
    // 100 is drawn at x 0, 64, 128 and 192 and y 0 and 64. Both sides of the tile must be above
    // zero for the loops to advance.
    for (float y = 0; y < _contentSize.height; y += tile.height)
        for (float x = 0; x < _contentSize.width; x += tile.width)
            _backgroundPattern->compositeToPoint({x, y}, ZKImage::Copy);
    _backgroundImage->unlockFocus();
    return _backgroundImage;
}

void ZKWindow::drawBackgroundInRect(ZKRect rect, ZKView* view) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // Moves the origin to that of the window, so that the pattern runs on unbroken from view to
    // view. For a view at 30, 20 the rectangle at 0, 0 becomes one at 30, 20, which lands on the
    // same spot but takes the matching piece of the image.
    const ZKRect frame = view ? view->getFrame() : ZKRect{};
    context->translate(-frame.x, -frame.y);
    rect.x += frame.x;
    rect.y += frame.y;
    context->fillRectWithSystemColor(rect);
    if (ZKImage* image = getBackgroundImage())
        image->compositeRectToPointWithOperation(rect, {rect.x, rect.y}, ZKImage::Copy);
    else
        context->fillRect(rect);
    // Undoes the shift above, as the caller goes on drawing in the same context.
    context->translate(frame.x, frame.y);
}

// -- The responder chain

ZKList* ZKWindow::getPreviousResponders() {
    // Without a root view the list is empty, not null.
    return _rootView ? ZKList::createWithObjects(_rootView.get()) : ZKNew<ZKList>().autorelease();
}

ZKResponder* ZKWindow::getNextResponder() { return _windowController; }

namespace {

/// Else its controller closes it, or the answer to its question.
bool closesByItself(ZKWindow* window, ZKString* actionName) {
    return actionName->isEqual("ZKCloseWindow"_zk) && !window->getWindowController() &&
           (window->getStyleMask() & ZKWindow::Closable) && !window->isModalWindow();
}

/// One that knows by itself whom it answers.
ZKButton* findButton(ZKView* view, ZKString* actionName) {
    // Searches depth first, the view before its subviews, and takes the first match. A disabled
    // button is passed over, but its subviews are still searched.
    auto* button = ZKCast<ZKButton>(view);
    if (button && button->getResponder() && button->getIsEnabled() && actionName->isEqual(button->getActionName()))
        return button;
    for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
        if (ZKButton* below = findButton(subview, actionName))
            return below;
    return nullptr;
}

/// A question whose controller does not take answers from devices is answered by the button that the user would click.
ZKButton* findAnswerButton(ZKWindow* window, ZKString* actionName) {
    const bool isAnswer = actionName->isEqual("performOK"_zk) || actionName->isEqual("performCancel"_zk);
    // A controller that accepts the action gets it by the usual way, so no button is looked for. A
    // modal window without a controller always relies on its buttons.
    ZKViewController* controller = window->getWindowController();
    if (!isAnswer || !window->isModalWindow() || (controller && controller->validateAction(actionName)))
        return nullptr;
    return findButton(window->getRootView(), actionName);
}

} // namespace

void ZKWindow::performAction(ZKAction* action) {
    ZKAssert(action);
    ZKString* name = action->getName();
    if (name && name->isEqual("ZKMiniaturizeWindow"_zk)) {
        // On a window that is already minimised the action ends here, and isn't passed on.
        if (!isMiniaturized())
            miniaturize();
    } else if (name && closesByItself(this, name)) {
        performClose();
    } else if (const ZKRef<ZKButton> button = name ? findAnswerButton(this, name) : nullptr) {
        // The reference keeps the button alive during the call, since its action may close the
        // window and let go of the views.
        button->sendAction();
    } else {
        Inherited::performAction(action);
    }
}

bool ZKWindow::validateAction(ZKString* actionName) {
    ZKAssert(actionName);
    // Follows the same order of cases as performAction(), so that what is offered and what is done
    // agree. A change to one needs the same change in the other.
    return actionName->isEqual("ZKMiniaturizeWindow"_zk)
               ? (_styleMask & Miniaturizable) != 0
               : closesByItself(this, actionName) || findAnswerButton(this, actionName) ||
                     Inherited::validateAction(actionName);
}

bool ZKWindow::isEditing() { return _rootView && _rootView->isEditing(); }
// With no root view nothing can be in the middle of an edit, so there is nothing to hold up the
// end.
bool ZKWindow::canEndEditing() { return !_rootView || _rootView->canEndEditing(); }

// -- For the designer

void ZKWindow::_editTitle(ZKString* title) {
    // Has to come before the change, while _title is still the old one. Undoing calls this method
    // again, which records the way back.
    registerUndo<&ZKWindow::_editTitle>(_title);
    setTitle(title);
}

void ZKWindow::_editStyleMask(int32_t styleMask) {
    recordValueEdit(ZKNumber::createWithInt(styleMask), "styleMask"_zk);
    // Only the stored value changes. An open platform window keeps its look, as realize() is what
    // reads the mask for it.
    _styleMask = styleMask;
}

void ZKWindow::_editContentSize(ZKSize size) {
    registerUndo<&ZKWindow::_editContentSize>(_contentSize);
    setContentSize(size);
}

// -- Every object's

ZKString* ZKWindow::getObjectDescription() {
    if (_windowController)
        return ZKString::createWithFormat("%s of %s", Inherited::getObjectDescription(),
                                          _windowController->getObjectDescription());
    return ZKString::createWithFormat("Window (%@)", _title && _title->getLength() > 0 ? _title.get() : "Untitled"_zk);
}

void ZKWindow::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->setVersionForClassname("ZKWindow"_zk, 2);
    // The order from here on is the format: initWithCoder() has to read the same values in the
    // same order. The maximum size isn't among them, so a decoded window starts with the default
    // of 20000 by 20000.
    coder->encodeObject(_rootView);
    coder->encodeObjectReference(_windowController);
    coder->encodeSize(_contentSize);
    coder->encodeObjectReference(_initialFirstResponder);
    coder->encodeBool(_isWidthSizable);
    coder->encodeBool(_isHeightSizable);
    coder->encodeInt(_styleMask);
    coder->encodeBool(_closesWindowControllerWhenPerformingClose);
    coder->encodeSize(_minContentSize);
    // Holds the place of the background image, which can be made again from the pattern.
    coder->encodeObject(nullptr);
    coder->encodeObject(_backgroundPattern);
    coder->encodeObject(_title);
}

void ZKWindow::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _rootView = coder->decodeObjectOfKind<ZKRootView>();
    _windowController = coder->decodeObjectOfKind<ZKViewController>();
    _contentSize = coder->decodeSize();
    _initialFirstResponder = coder->decodeObjectOfKind<ZKResponder>();
    _isWidthSizable = coder->decodeBool();
    _isHeightSizable = coder->decodeBool();
    _styleMask = coder->decodeInt();
    _closesWindowControllerWhenPerformingClose = coder->decodeBool();
    // Version 1 has one more object at this point. It is read and dropped so that the minimum size
    // and all after it are found in their places.
    if (coder->getVersionForClassname("ZKWindow"_zk) == 1)
        coder->decodeObject();
    _minContentSize = coder->decodeSize();
    // Null in what encodeWithCoder() writes. An image found here is used until a new pattern is
    // set, or until a resize if there is a pattern too.
    _backgroundImage = coder->decodeObjectOfKind<ZKImage>();
    _backgroundPattern = coder->decodeObjectOfKind<ZKImage>();
    _title = coder->decodeObjectOfKind<ZKString>();
}
