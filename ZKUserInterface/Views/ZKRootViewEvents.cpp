// How a root view gives events to its views, and keeps the first responder.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAccelerators.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKDeviceSteps.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Controls/ZKTextFieldOrder.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "ZKUserInterface/Views/ZKMenuBar.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKToolTipTracker.h"
#include "ZKUserInterface/Windows/ZKWindow.h"
#include "ZKUserInterface/Windows/ZKWindowInput.h"

#include <algorithm>

// -- From the desktop

// A host may play a note while a key is down that nobody wanted here. It hears when the key is let go, whatever that
// means here by now.
bool ZKRootView::handleInput(const platform::InputEvent& input) {
    using Kind = platform::InputEvent::Kind;
    const bool wasLeft = input.kind == Kind::KeyUp && _keysLeft.erase(input.key) > 0;
    const bool isHandled = followOrDispatchInput(input);
    if (input.kind == Kind::KeyDown && !isHandled)
        _keysLeft.insert(input.key);
    return isHandled && !wasLeft;
}

// While a view follows the pointer by itself, it takes the events out of the queue. What it leaves there comes after
// it.
bool ZKRootView::followOrDispatchInput(const platform::InputEvent& input) {
    if (_isTrackingOver)
        return dispatchInput(input);
    if (_isTracking) {
        if (!isAfterDrag())
            _trackedInput.push_back(input);
        return true;
    }
    const bool isHandled = dispatchInput(input);
    while (!_trackedInput.empty() && _platformWindow) {
        const platform::InputEvent next = std::move(_trackedInput.front());
        _trackedInput.pop_front();
        dispatchInput(next);
    }
    letPointerGo();
    return isHandled;
}

namespace {

bool holdsRelease(const std::deque<platform::InputEvent>& inputs) {
    return std::ranges::find(inputs, platform::InputEvent::Kind::ButtonUp, &platform::InputEvent::kind) != inputs.end();
}

} // namespace

// While an operation runs, the user may end the drag that he was at, and begins nothing else.
bool ZKRootView::isAfterDrag() const {
    const ZKApplication* application = ZKApplication::getApplication();
    return application && !application->hearsUser(_window) && holdsRelease(_trackedInput);
}

bool ZKRootView::awaitsPointer() const {
    return _platformWindow && (_platformWindow->holdsPointer() || (_isTracking && !holdsRelease(_trackedInput)));
}

void ZKRootView::letPointerGo() {
    _isTrackingOver = false;
    if (_platformWindow)
        _platformWindow->letPointerGo();
}

bool ZKRootView::dispatchInput(const platform::InputEvent& input) {
    _inputOrigin = {static_cast<float>(input.screenPosition.x - input.position.x),
                    static_cast<float>(input.screenPosition.y - input.position.y)};
    const ZKScopeExit end([this] { _inputOrigin.reset(); });
    ZKApplication* application = ZKApplication::getApplication();
    if (application && application->keepsInputFromWindow(_window, input))
        return true;
    const ZKRef<ZKEvent> event = ZKCreateEventFromInput(input);
    const ZKRef<ZKEvent> character = ZKCreateCharacterEventFromInput(input);
    bool isHandled = event && dispatchEvent(event);
    if (character && _platformWindow)
        isHandled = dispatchEvent(character) || isHandled;
    ZKTrackToolTip(this, input);
    return isHandled;
}

ZKPoint ZKRootView::getScreenOrigin() const {
    if (_inputOrigin)
        return *_inputOrigin;
    if (!_platformWindow)
        return {};
    const platform::PixelPoint origin = _platformWindow->screenOrigin();
    return {static_cast<float>(origin.x), static_cast<float>(origin.y)};
}

// -- To the views

namespace {

bool beginsAction(const ZKEvent* event) {
    const ZKEvent::Type type = event->getType();
    return type == ZKEvent::MouseDown || type == ZKEvent::KeyDown || type == ZKEvent::ScrollWheel;
}

} // namespace

// Another song may end its take first, or a text its writing. That can take long, and the button may be up by then: the
// view hears so after the press.
void ZKRootView::doBeforeEvent(const ZKEvent* event, const std::function<void()>& work) {
    const ZKScopedValue tracking(_isTracking, _isTracking || event->getType() == ZKEvent::MouseDown);
    work();
}

bool ZKRootView::dispatchEvent(ZKEvent* event) {
    if (!event || _isDrawingSuspended)
        return false;
    const ZKRef<ZKRootView> self = this;
    const ZKRef<ZKEvent> keptEvent = event;
    ZKApplication* application = ZKApplication::getApplication();
    if (application && application->raisesTestExceptionInEvents())
        ZKRaiseException("ZKTestException", "Event exception handling test.");
    if (beginsAction(event))
        ZKEndDeviceStep();
    _wantsCharacterEvent = false;
    ZKEvent::setCurrentEvent(event);
    if (application && _window && beginsAction(event) && event->getType() != ZKEvent::ScrollWheel)
        doBeforeEvent(event, [&] { application->userDidUse(_window); });
    bool isHandled = false;
    if (event->isMouseEvent())
        isHandled = dispatchMouseEvent(event);
    else if (event->isKeyEvent() && (event->getType() != ZKEvent::Character || _passesCharacterEvent))
        isHandled = dispatchKeyEvent(event);
    if (_undoManager)
        ZKUndoManager::setCurrentUndoManager(_undoManager);
    ZKRunPostEventProcessing(ZKEvent::getCurrentEvent()); // a later one, when the pointer was followed meanwhile
    return isHandled;
}

bool ZKRootView::dispatchMouseEvent(ZKEvent* event) {
    const ZKPoint point = convertPointFromScreen(event->getMouseLocation());
    const ZKRef<ZKView> view = hitTest(point);
    if (view == this && !ZKPointInRect(point, getBounds()))
        return false;
    if (_sheetController && !getSheetView()->isAncestorOf(view))
        return false;
    if (event->getType() == ZKEvent::MouseDown)
        _isInnerTextWritten = false;
    if (event->getType() == ZKEvent::MouseDown && _firstResponder && _firstResponder != view &&
        _firstResponder->getResignsFirstResponderASAP()) {
        doBeforeEvent(event, [this] { makeFirstResponder(getDefaultFirstResponder()); });
        if (view != this && !view->getSuperview())
            return true; // it went with what was being edited
    }
    if (view->interceptEvent(event))
        return false;
    const ZKScopedValue pressedView(_pressedView, event->getType() == ZKEvent::MouseDown ? view.get() : _pressedView);
    view->handleEvent(event);
    if (_platformWindow)
        setCurrentCursor(getCursorAtPoint(convertPointFromScreen(ZKEvent::getLastMouseLocation())));
    return true;
}

namespace {

// Ctrl with an arrow is a menu key, but not while somebody writes.
bool movesByWord(ZKResponder* responder, ZKEvent* event) {
    auto* text = ZKCast<ZKTextView>(responder);
    const int32_t flags = event->getKeyFlags();
    return text && text->isEditable() && flags & ZKEvent::CommandKey && flags & (ZKEvent::LeftKey | ZKEvent::RightKey);
}

// The key that has opened a text would type into it, or close it, as long as it is held. Tab goes on from field to
// field.
bool repeatsInText(ZKResponder* responder, ZKEvent* event) {
    auto* text = ZKCast<ZKTextView>(responder);
    ZKString* keys = event->getKeySequence();
    return event->getType() == ZKEvent::KeyRepeat && text && text->isEditable() && !(keys && keys->isEqual("\t"_zk));
}

bool worksOnText(ZKEvent* event) {
    constexpr std::u16string_view keys = u"ACVX";
    return event->getKeyFlags() == ZKEvent::CommandKey &&
           keys.find(static_cast<char16_t>(event->getKeyTitleCharacter())) != keys.npos;
}

} // namespace

// What nobody takes travels up to the application.
bool ZKRootView::dispatchKeyEvent(ZKEvent* event) {
    if (event->getType() == ZKEvent::KeyDown)
        _hasNewResponder = false;
    else if (_hasNewResponder && repeatsInText(_firstResponder, event))
        return true;
    if (_isInnerTextWritten && worksOnText(event))
        return false;
    if (!movesByWord(_firstResponder, event) && ZKPerformAccelerator(event))
        return true;
    ZKApplication* application = ZKApplication::getApplication();
    const ZKRef<ZKResponder> responder = _firstResponder ? _firstResponder.get() : getDefaultFirstResponder();
    if (responder->interceptEvent(event))
        return false;
    _isKeyEventUnhandled = false;
    if (application)
        application->clearKeyEventArrived();
    responder->handleEvent(event);
    _passesCharacterEvent = _wantsCharacterEvent && _acceptsCharacterEvents;
    return !_isKeyEventUnhandled;
}

// In a dialog, where else the mouse would be needed to write anything.
bool ZKRootView::beginWritingWithTab(ZKEvent* event) {
    ZKString* keys = event->getType() == ZKEvent::KeyDown ? event->getKeySequence() : nullptr;
    if (!keys || !keys->isEqual("\t"_zk) || !_window || !_window->isModalWindow())
        return false;
    const ZKRef<ZKTextField> field = ZKFindFirstFieldInReadingOrder(this);
    if (field)
        field->makeKeyView();
    return field;
}

// The end of the chain of views. Without a window controller it does not reach the application, and then nobody has
// taken the key either.
void ZKRootView::handleEvent(ZKEvent* event) {
    if (!event->isKeyEvent() || beginWritingWithTab(event))
        return;
    _isKeyEventUnhandled = true;
    ZKApplication* application = ZKApplication::getApplication();
    if (!application)
        return;
    application->clearKeyEventArrived();
    Inherited::handleEvent(event);
    const bool endsAtWindow = !_window || !_window->getWindowController();
    if (endsAtWindow)
        offerKeyToApplication(event);
    _isKeyEventUnhandled = application->hasKeyEventArrived() && !(_window && ZKMenuBar::openWithKey(_window, event));
}

void ZKRootView::offerKeyToApplication(ZKEvent* event) { ZKApplication::getApplication()->handleEvent(event); }

// -- Following the pointer

// That a key is let go is nothing to a view that follows the pointer. Whoever waits for it hears of it afterwards.
ZKEvent* ZKRootView::takeTrackedEvent() {
    const auto findNext = [this] { return std::ranges::find_if_not(_trackedInput, ZKIsKeyRelease); };
    for (auto next = findNext(); next != _trackedInput.end(); next = findNext()) {
        const platform::InputEvent input = std::move(*next);
        _trackedInput.erase(next);
        _inputOrigin = {static_cast<float>(input.screenPosition.x - input.position.x),
                        static_cast<float>(input.screenPosition.y - input.position.y)};
        if (ZKEvent* event = ZKCreateEventFromInput(input)) {
            ZKEvent::setCurrentEvent(event);
            return event;
        }
    }
    return nullptr;
}

bool ZKRootView::canFollowPointer() const { return _platformWindow && _platformWindow->isVisible() && !_isPointerLost; }

ZKEvent* ZKRootView::getNextEvent(double timeout, bool takesPointer) {
    const ZKRef<ZKRootView> self = this;
    const bool wasTracking = _isTracking;
    const ZKScopeExit stop([&] { _isTracking = wasTracking; });
    // Also while others work, who may begin before the pointer is held.
    _isTracking = wasTracking || takesPointer || (_platformWindow && _platformWindow->holdsPointer());
    if (ZKEvent* event = ZKEvent::getCurrentEvent())
        ZKRunPostEventProcessing(event, true);
    if (!_platformWindow || _isTrackingOver)
        return nullptr;
    ZKEventLoop& loop = ZKEventLoop::getMainLoop();
    const double end = timeout < 0 ? std::numeric_limits<double>::infinity() : loop.getTime() + timeout;
    _isTracking = true;
    if (!_platformWindow->holdsPointer()) {
        _isPointerLost = false;
        if (takesPointer && !holdsRelease(_trackedInput)) // after that it belongs to whatever is pressed next
            _platformWindow->holdPointer();
    }
    while (canFollowPointer()) {
        if (ZKEvent* event = takeTrackedEvent())
            return event;
        const double timeLeft = end - loop.getTime();
        if (timeLeft <= 0 && timeout != 0)
            return nullptr;
        loop.runOnce(std::max(0.0, timeLeft));
        if (timeout == 0)
            return takeTrackedEvent();
    }
    return nullptr;
}

void ZKRootView::cancelTracking() {
    _isPointerLost = true;
    if (platform::WindowSystem* desktop = platform::WindowSystem::current())
        desktop->wake();
}

void ZKRootView::endTracking() {
    if (!awaitsPointer())
        return;
    _isTrackingOver = true;
    _trackedInput.clear();
    cancelTracking();
    _platformWindow->letPointerGo();
    if (_pressedView)
        _pressedView->pointerWasTaken();
}

void ZKRootView::setWantsCharacterEvent(bool wants) {
    if (_acceptsCharacterEvents)
        _wantsCharacterEvent = wants;
}

// -- Actions

void ZKRootView::sendActionToFirstResponder(ZKAction* action) {
    if (!action)
        return;
    ZKResponder* responder = _firstResponder ? _firstResponder.get()
                             : _window       ? static_cast<ZKResponder*>(_window)
                                             : ZKApplication::getApplication();
    if (responder && responder->validateAction(action->getName()))
        ZKRef<ZKResponder>(responder)->performAction(action);
}

ZKResponder* ZKRootView::getNextResponder() { return _window; }

void ZKRootView::breakResponderChain() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::breakResponderChain();
}

// -- The first responder

bool ZKRootView::makeFirstResponder(ZKResponder* responder) {
    if (responder == _firstResponder)
        return true;
    const ZKRef<ZKResponder> former = _firstResponder;
    const ZKRef<ZKResponder> kept = responder;
    if (former && !former->resignFirstResponder())
        return false;
    _firstResponder = responder;
    _hasNewResponder = true;
    if (!responder)
        return true;
    responder->becomeFirstResponder();
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKResponderDidBecomeFirst"_zk, responder);
    return true;
}

void ZKRootView::resignFirstResponderOnFocusLoss() {
    _isInnerTextWritten = false;
    const ZKRef<ZKView> view = ZKCast<ZKView>(_firstResponder);
    if (!view || view == getDefaultFirstResponder())
        return;
    _restingResponder = view;
    view->returnFirstResponderToDefault();
}

// Text fields that were being edited have let their editor go meanwhile, and stay as they are.
void ZKRootView::restoreFirstResponder() {
    const ZKRef<ZKView> view = std::exchange(_restingResponder, nullptr);
    const bool isFree = _firstResponder == this && !_defaultFirstResponder && !_sheetController;
    if (view && isFree && view->getRootView() == this)
        view->requestFirstResponder();
}

ZKTextView* ZKRootView::getFieldEditor() {
    if (!_fieldEditor) {
        _fieldEditor = ZKNew<ZKTextView>();
        _fieldEditor->setIsFieldEditor(true);
        _fieldEditor->setEditable(true);
        _fieldEditor->setSelectable(true);
        _fieldEditor->setHorizontallyResizable(true);
        _fieldEditor->setVerticallyResizable(false);
    }
    return _fieldEditor;
}

void ZKRootView::keyboardDidChange(bool hasKeyboard) {
    if (_window)
        _window->keyboardDidChange(hasKeyboard);
    else if (!hasKeyboard)
        resignFirstResponderOnFocusLoss();
}

// Where the window itself gets the keys, it asks its root view in turn.
bool ZKRootView::isEditing() {
    return _firstResponder && _firstResponder != this && _firstResponder != _window && _firstResponder->isEditing();
}

bool ZKRootView::canEndEditing() {
    return !_firstResponder || _firstResponder == this || _firstResponder == _window ||
           _firstResponder->canEndEditing();
}

void ZKRootView::setUndoManager(ZKUndoManager* undoManager) { _undoManager = undoManager; }
