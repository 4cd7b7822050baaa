// Which of the application's windows is in front, and waiting for the user's answer in one of them.

#include "Platform/UserInterface/WindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Views/ZKAtomicRootView.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

namespace {

bool isMenu(ZKWindow* window) { return window->getStyleMask() & ZKWindow::Menu; }
bool isPopUp(ZKWindow* window) { return window->getStyleMask() & (ZKWindow::Menu | ZKWindow::PopUp); }

} // namespace

// -- All of them

ZKList* ZKApplication::getWindows() { return ZKWindow::getOpenWindows(); }

ZKList* ZKApplication::getRootViews() {
    ZKRef<ZKList> rootViews = ZKNew<ZKList>();
    for (ZKWindow* window : ZKEach<ZKWindow>(getWindows()))
        if (window->getRootView())
            rootViews->addObject(window->getRootView());
    rootViews->addObjectsFromList(ZKAtomicRootView::getEmbeddedRootViews());
    return rootViews.autorelease();
}

// A view that is drawn may open or close a window.
void ZKApplication::updateWindows() {
    const ZKPoolScope pool;
    for (ZKRootView* rootView : ZKEach<ZKRootView>(getRootViews()))
        rootView->displayIfNeeded();
}

ZKWindow* ZKApplication::findWindowWithFrame(ZKRect frame, const ZKWindow* exception) {
    for (ZKWindow* window : ZKEach<ZKWindow>(ZKWindow::getOpenWindows()))
        if (window != exception && window->getFrame() == frame)
            return window;
    return nullptr;
}

// -- Key and main

void ZKApplication::setKeyWindow(ZKWindow* window) {
    if (window == _keyWindow || (window && isMenu(window)))
        return;
    const ZKRef<ZKWindow> former = _keyWindow;
    if (former)
        former->resignKeyWindow();
    _keyWindow = window;
    if (!window)
        return;
    window->becomeKeyWindow();
    ZKList* windows = getWindows();
    if (windows->containsObjectIdenticalTo(window))
        windows->moveObjectToFront(window);
    if (!window->isPanel())
        setMainWindow(window);
    else if (!_mainWindow)
        setMainWindow(findMainWindowFor(window));
}

// A question, or a panel at work, goes on with the document that it came up for, whatever is seen beside it.
void ZKApplication::userDidGoTo(ZKWindow* window) {
    if (keepsMainWindow(window))
        return;
    setKeyWindow(window);
    if (!window->isPanel() || window == getActivityWindow())
        return;
    ZKWindow* mainWindow = findMainWindowFor(window);
    if (!mainWindow || !keepsMainWindow(mainWindow))
        setMainWindow(mainWindow);
}

// A key may still reach the window behind a question. A panel goes on with what is seen beside it once nothing keeps it
// from that.
void ZKApplication::userDidUse(ZKWindow* window) {
    if (!hearsUser(window))
        return;
    if (keepsMainWindow(window))
        setKeyWindow(window);
    else if (window->isActive())
        userDidGoTo(window);
}

// A document that is seen, or else any, as the file browser has none to play; of several the one that was used last.
ZKWindow* ZKApplication::findMainWindowFor(const ZKWindow* panel) {
    ZKWindow* found = nullptr;
    int foundRank = -1;
    for (ZKWindow* window : ZKEach<ZKWindow>(getWindows())) {
        if (window->isPanel() || isMenu(window))
            continue;
        const int rank = (window->showsDocument() ? 2 : 0) + (window->isSeenWith(panel) ? 1 : 0);
        if (rank > foundRank) {
            found = window;
            foundRank = rank;
        }
    }
    return found;
}

ZKWindow* ZKApplication::findDocumentWindow() const {
    const auto isOfDocument = [](const ZKWindow* window) {
        return !window->isPanel() && window->showsDocument() &&
               window->getWindowController()->getDocument()->isWorkedOn();
    };
    if (_mainWindow && isOfDocument(_mainWindow))
        return _mainWindow;
    for (ZKWindow* window : ZKEach<ZKWindow>(ZKWindow::getOpenWindows()))
        if (isOfDocument(window))
            return window;
    return nullptr;
}

void ZKApplication::setMainWindow(ZKWindow* window) {
    if (window == _mainWindow || (window && isMenu(window)))
        return;
    const ZKRef<ZKWindow> former = std::exchange(_mainWindow, window);
    if (former)
        former->resignMainWindow();
    if (window)
        window->becomeMainWindow();
    _lastUndoFrame = this; // no step: the titles are made anew, also where nothing can be undone
    updateUndoMenuItems(); // before the next click, which may open the menu
}

// The user may go on in a panel, which works on the next window from now on.
void ZKApplication::windowDidClose(ZKWindow* window) {
    if (isMenu(window))
        return;
    if (window == _keyWindow)
        setKeyWindow(nullptr);
    if (window == _mainWindow) {
        const ZKRef<ZKWindow> heir = window->findHeir();
        setMainWindow(heir && !heir->isPanel() ? heir.get() : nullptr);
    }
    if (window == getModalWindow())
        abortModal();
}

ZKResponder* ZKApplication::getActionTarget() {
    ZKWindow* window = _keyWindow ? _keyWindow : _mainWindow;
    if (!window)
        return this;
    ZKResponder* firstResponder = window->getFirstResponder();
    return firstResponder ? firstResponder : window;
}

// -- Waiting for the user's answer

struct ZKApplication::ModalLoop {
    ZKRef<ZKWindow> window;
    const ZKObject* hostedEditor; ///< in which the question came up, or null
    int32_t result = 0;
    bool isOver = false;
};

int32_t ZKApplication::runModalForWindow(ZKWindow* window) {
    ZKAssert(window != 0);
    if (!window->isVisible())
        ZKLog("ZKApplication::runModalForWindow(): Window is not visible.");
    const ZKRef<ZKApplication> self = this; // a host may do anything meanwhile
    const ZKRef<ZKEvent> ownEvent = ZKEvent::getCurrentEvent();
    hideLaunchProgress();
    ModalLoop loop{window, _modalLoops.empty() ? ZKAtomicRootView::getEmbeddedRootViews()->getLastObject()
                                               : _modalLoops.back()->hostedEditor};
    _modalLoops.push_back(&loop);
    beginModalActivity(window);
    const ZKScopeExit end([this, &loop, &ownEvent] {
        endModalActivity(loop.window);
        _modalLoops.pop_back();
        ZKEvent::setCurrentEvent(ownEvent); // whose end is the end of the user's action, also for undo
    });
    for (ZKRootView* rootView : ZKEach<ZKRootView>(getRootViews()))
        rootView->endTracking(); // whoever held the button lets it go over the question
    window->callUser();
    while (!loop.isOver) {
        const ZKPoolScope pool;
        ZKEventLoop::getMainLoop().runOnce(std::numeric_limits<double>::infinity());
    }
    return loop.result;
}

void ZKApplication::stopModal(int32_t code) {
    if (_modalLoops.empty())
        return ZKLog("ZKApplication::stopModal(): Cannot stop because there is no modal window.");
    endModalLoop(*_modalLoops.back(), code);
}

void ZKApplication::endModalLoop(ModalLoop& loop, int32_t result) {
    loop.result = result;
    loop.isOver = true;
    if (platform::WindowSystem* desktop = platform::WindowSystem::current())
        desktop->wake();
}

void ZKApplication::endQuestionsOfHostedEditor(const ZKRootView* editor) {
    for (ModalLoop* loop : _modalLoops)
        if (loop->hostedEditor == editor)
            endModalLoop(*loop, noAnswer);
}

ZKWindow* ZKApplication::getModalWindow() const { return _modalLoops.empty() ? nullptr : _modalLoops.back()->window; }

// -- While the user has to do with one window

void ZKApplication::beginModalActivity(ZKWindow* window) {
    _modalActivities.emplace_back(window);
    if (platform::WindowSystem* desktop = platform::WindowSystem::current())
        desktop->endDrag(); // it would keep the pointer from what comes now
}

// Whoever went to a window on another workspace meanwhile goes on there.
void ZKApplication::endModalActivity(ZKWindow* window) {
    const auto place = std::find_if(_modalActivities.rbegin(), _modalActivities.rend(),
                                    [window](const ZKRef<ZKWindow>& other) { return other == window; });
    if (place != _modalActivities.rend())
        _modalActivities.erase(std::next(place).base());
    if (isRunningModally())
        return;
    for (ZKWindow* other : ZKEach<ZKWindow>(getWindows()))
        if (other->isActive() && !other->isKeyWindow())
            return other->keyboardDidChange(true);
}

bool ZKApplication::hearsUser(ZKWindow* window) const {
    return !isRunningModally() || (window && (window == getActivityWindow() || isPopUp(window)));
}

// A click brings its window to the front before we hear of it. Keys go on to where they were aimed at while a question
// waits, but disturb no work. An editor in a host would take them for itself, and on another workspace nobody sees what
// they answer.
bool ZKApplication::keepsInputFromWindow(ZKWindow* window, const platform::InputEvent& input) {
    using Kind = platform::InputEvent::Kind;
    if (hearsUser(window))
        return false;
    platform::WindowSystem* desktop = platform::WindowSystem::current();
    if (desktop && (input.kind == Kind::ButtonDown || input.kind == Kind::KeyDown))
        desktop->beep();
    ZKWindow* activityWindow = getActivityWindow();
    if (input.kind == Kind::ButtonDown && activityWindow)
        activityWindow->orderFront();
    const bool isKey = input.kind == Kind::KeyDown || input.kind == Kind::KeyUp;
    const bool isAsking = activityWindow && activityWindow == getModalWindow();
    return !isKey || !isAsking || !window || !window->sharesWorkspaceWith(activityWindow);
}
