#include "ZKUserInterface/Monitors/ZKProgressPanel.h"

#include "Platform/UserInterface/WindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKProgressBar.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(ZKProgressPanel);

namespace {

constexpr float margin = 12;
constexpr float width = 300;
constexpr float height = 72;
constexpr float heightWithHint = 108;
constexpr float smallestStep = 0.005f;

ZKString* launchingName() { return "ZKApplicationLaunchingNotification"_zk; }
ZKString* closeActionName() { return "ZKProgressPanelCloseAction"_zk; }

bool isEscape(ZKEvent* event) {
    return event->getType() == ZKEvent::KeyDown && event->getKeySequence() &&
           event->getKeySequence()->isEqual("\x1B"_zk);
}

} // namespace

ZKProgressPanel* ZKProgressPanel::getSharedProgressPanel() {
    static ZKProgressPanel* const panel = ZKNew<ZKProgressPanel>().detach();
    return panel;
}

void ZKProgressPanel::releaseObjects() {
    endRun();
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

// -- The window

void ZKProgressPanel::ensureWindow() {
    if (!getWindow())
        openWindow();
    ZKAssertNamed(getWindow(), "_window != 0");
}

void ZKProgressPanel::openWindow() {
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKCodingProgressNotification"_zk);
    openWindowWithStyleMask(ZKWindow::Panel | ZKWindow::Closable | ZKWindow::Floating);
    getWindow()->setClosesWindowControllerWhenPerformingClose(true);
    updateWindowSize();
    getWindow()->setWidthSizable(false);
    getWindow()->setHeightSizable(false);
    getWindow()->center();
    _messageLabel = addLabel(12, "Please wait.");
    addLabel(78, "Press esc to cancel.");
    _progressBar = ZKNew<ZKProgressBar>();
    _progressBar->setFrame({margin, 38, width - 2 * margin, 20});
    _progressBar->setMinValue(0);
    _progressBar->setMaxValue(1);
    getWindow()->addSubview(_progressBar);
}

ZKRef<ZKLabel> ZKProgressPanel::addLabel(float y, const char* title) {
    ZKRef<ZKLabel> label = ZKNew<ZKLabel>();
    label->setFrame({margin, y, width - 2 * margin, 21});
    label->setTextAlignment(0);
    label->setTitle(ZKLocalizedString(title, "ProgressPanel"));
    getWindow()->addSubview(label);
    return label;
}

// The hint how to cancel lies at the bottom.
void ZKProgressPanel::updateWindowSize() {
    getWindow()->setContentSize({width, _isCancelable ? heightWithHint : height});
}

bool ZKProgressPanel::isVisible() const { return getWindow() && getWindow()->isVisible(); }

// -- What it shows

void ZKProgressPanel::setTitle(ZKString* title) {
    ensureWindow();
    getWindow()->setTitle(title);
    processPendingMessages();
}

void ZKProgressPanel::setMessage(ZKString* message) {
    ensureWindow();
    _messageLabel->setTitle(message);
    processPendingMessages();
}

void ZKProgressPanel::setCancelable(bool isCancelable) {
    ensureWindow();
    _isCancelable = isCancelable;
    updateWindowSize();
}

void ZKProgressPanel::setProgress(float progress) {
    ensureWindow();
    ZKAssertNamed(_progressBar, "_progressBar != 0");
    if (std::abs(progress - _lastProgress) > smallestStep) {
        _progressBar->setFloatValue(progress);
        _lastProgress = progress;
    }
    processPendingMessages();
}

void ZKProgressPanel::handleNotification(ZKNotification* notification) {
    auto* userInfo = ZKCast<ZKDictionary>(notification->getUserInfo());
    const bool isLaunching = notification->getName()->isEqual(launchingName());
    if (!isLaunching && !notification->getName()->isEqual("ZKCodingProgressNotification"_zk))
        return Inherited::handleNotification(notification);
    if (isLaunching)
        setMessage(userInfo ? userInfo->getObjectForKey<ZKString>("message"_zk) : nullptr);
    if (ZKObject* progress = userInfo ? userInfo->getObjectForKey("progress"_zk) : nullptr)
        setProgress(ZKFloatFromObject(progress));
}

// -- From the beginning to the end

namespace {

/// Any window of ours.
bool hasKeyboard() {
    return std::ranges::any_of(*ZKWindow::getOpenWindows(),
                               [](ZKObject* window) { return static_cast<ZKWindow*>(window)->isActive(); });
}

} // namespace

void ZKProgressPanel::begin() {
    ensureWindow();
    cancelClosing();
    if (!std::exchange(_isRunning, true)) {
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, launchingName());
        ZKApplication::getApplication()->beginModalActivity(getWindow());
    }
    _isCancelled = false;
    if (!isVisible() || hasKeyboard()) // the user may have gone to another program since the last run
        getWindow()->makeKeyAndOrderFront();
    getWindow()->display();
    processPendingMessages();
}

void ZKProgressPanel::endRun() {
    if (!std::exchange(_isRunning, false))
        return;
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this, launchingName());
    ZKApplication::getApplication()->endModalActivity(getWindow());
}

void ZKProgressPanel::cancelClosing() {
    if (const ZKRef<ZKTimer> timer = std::exchange(_closeTimer, nullptr))
        timer->invalidate();
}

void ZKProgressPanel::endAfterDelay(double seconds) {
    endRun();
    cancelClosing();
    _closeTimer = ZKTimer::scheduledTimerWithActionName(closeActionName(), this, seconds, false);
}

void ZKProgressPanel::closeAndDetach() {
    endRun();
    cancelClosing();
    closeWindow();
}

// The user sees what goes on until it has ended.
bool ZKProgressPanel::windowShouldClose() {
    _isCancelled = _isCancelled || (_isRunning && _isCancelable);
    return !_isRunning;
}

void ZKProgressPanel::performAction(ZKAction* action) {
    ZKAssertNamed(action, "action != 0");
    if (!action->getName())
        return;
    if (action->getName()->isEqual("performCancel"_zk))
        _isCancelled = true;
    else if (action->getName()->isEqual(closeActionName()))
        closeAndDetach();
    else if (!_isRunning) // it only waits to be closed, and keeps nothing from the windows behind it
        Inherited::performAction(action);
}

// -- While the operation keeps the thread

void ZKProgressPanel::processPendingMessages() {
    if (_isRunning && isVisible())
        takeInput();
    if (isVisible())
        getWindow()->displayIfNeeded();
}

// Scrolling starts nothing: whoever waits may look around.
void ZKProgressPanel::passWheelOn(ZKEvent* event) {
    ZKApplication* application = ZKApplication::getApplication();
    const ZKWindow* modalWindow = application->getModalWindow();
    const ZKRef<ZKList> rootViews = application->getRootViews();
    for (ZKRootView* rootView : ZKEach<ZKRootView>(rootViews)) {
        const platform::Window* window = rootView->getPlatformWindow();
        if (!window || !window->isVisible() || (modalWindow && rootView->getAssignedWindow() != modalWindow))
            continue;
        if (!ZKPointInRect(rootView->convertPointFromScreen(event->getMouseLocation()), rootView->getBounds()))
            continue;
        rootView->dispatchEvent(event);
        return;
    }
}

namespace {

bool isPointerHeldOutside(ZKRootView* rootView) {
    for (ZKRootView* other : ZKEach<ZKRootView>(ZKApplication::getApplication()->getRootViews()))
        if (other != rootView && other->awaitsPointer())
            return true;
    return false;
}

} // namespace

// The panel follows the pointer and has the keyboard, so that no other window gets anything else. Only what the user
// holds already stays in his hand, such as a fader while a recording ends. The operation goes on with the event that it
// began with.
void ZKProgressPanel::takeInput() {
    const ZKRef<ZKEvent> ownEvent = ZKEvent::getCurrentEvent();
    const ZKRef<ZKRootView> rootView = getWindow()->getRootView();
    const bool takesPointer = !isPointerHeldOutside(rootView);
    while (const ZKRef<ZKEvent> event = rootView->getNextEvent(0, takesPointer))
        if (event->getType() == ZKEvent::ScrollWheel)
            passWheelOn(event);
        else if (_isCancelable && isEscape(event))
            _isCancelled = true;
    rootView->letPointerGo();
    ZKEvent::setCurrentEvent(ownEvent);
}
