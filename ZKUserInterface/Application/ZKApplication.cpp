/*
 * The first application constructed becomes the shared one and installs the hooks through which
 * errors, lack of memory and memory warnings come in; its destructor takes them out again. Actions
 * and events go to the root view of the key window, or to the application itself when there is
 * none. Title and version are read from the info dictionary, which a subclass supplies, and fall
 * back on fixed texts without it.
 */
#include "ZKUserInterface/Application/ZKApplication.h"

#include "Platform/Memory.h"
#include "Platform/Processes.h"
#include "ZKFoundation/Runtime/ZKMemoryWarning.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKAccelerators.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Application/ZKProvisionalCopies.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(ZKApplication);

namespace {

ZKApplication* sharedApplication = nullptr;

} // namespace

ZKApplication* ZKApplication::getApplication() { return sharedApplication; }

namespace {

// An error may come on any thread; the user is asked on his own.
bool canAskUser() { return sharedApplication && ZKThread::getCurrentThread()->isMainThread(); }

void reportError(const char* message) {
    if (canAskUser())
        ZKEnter([=] { sharedApplication->reportFatalError(ZKString::createWithUTF8String(message)); });
}

bool tellOfLackOfMemory(ZKString* reason) {
    static bool isTelling = false; // what the alert lets be drawn may lack it, too
    // This also guards the flag below: only the main thread gets past it, so the flag needs no
    // lock.
    if (!canAskUser())
        return false;
    // The exchange gives the old value: the first call gets false and shows the alert, a call from
    // within that alert gets true, skips it and still answers true.
    if (!std::exchange(isTelling, true)) {
        const ZKScopeExit end([] { isTelling = false; });
        ZKEnter([=] { sharedApplication->reportOutOfMemory(reason); });
    }
    return true;
}

} // namespace

ZKApplication::ZKApplication() : _provisionalCopies(std::make_unique<ZKProvisionalCopies>()) {
    // A further application leaves the pointer and the hooks to the first one.
    if (sharedApplication)
        return;
    sharedApplication = this;
    ZKSetErrorHook(reportError);
    ZKSetOutOfMemoryHook(tellOfLackOfMemory);
    ZKSetMemoryWarningHook(ZKNoteLackOfMemory);
}

ZKApplication::~ZKApplication() {
    // Without this check, the end of a second application would cut the first one off from its
    // hooks.
    if (sharedApplication != this)
        return;
    // Cleared before the hooks go, so that a report in between finds canAskUser() false instead of
    // an object that is being destroyed.
    sharedApplication = nullptr;
    ZKSetErrorHook(nullptr);
    ZKSetOutOfMemoryHook(nullptr);
    ZKSetMemoryWarningHook(nullptr);
    ZKDestroyAcceleratorTable();
}

void ZKApplication::initObject() {
    Inherited::initObject();
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKApplicationLaunchingNotification"_zk);
    _resourceDirectories = ZKNew<ZKList>();
    _mainMenu = ZKNew<ZKMenu>();
    _documents = ZKNew<ZKList>();
}

void ZKApplication::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

// -- What the product says of itself

ZKString* ZKApplication::getCreatorTypeString() {
    ZKLog("ZKApplication::getCreatorTypeString() should be implemented by concrete subclasses.");
    return "APPL"_zk;
}

ZKList* ZKApplication::getDocumentFileTypes() { return ZKSharedList(); }

ZKDictionary* ZKApplication::getInfoDictionary() {
    ZKLog("ZKApplication::getInfoDictionary() should be implemented by a concrete subclass");
    return nullptr;
}

ZKString* ZKApplication::getInfoString(ZKString* key) {
    ZKDictionary* info = getInfoDictionary();
    return info ? info->getObjectForKey<ZKString>(key) : nullptr;
}

ZKString* ZKApplication::getTitle() {
    ZKString* title = getInfoString("ZKTitleInfo"_zk);
    // An empty title counts as a missing one, whereas getVersionString() replaces only a missing
    // entry.
    return title && title->getLength() > 0 ? title : "Application"_zk;
}

ZKString* ZKApplication::getVersionString() {
    ZKString* version = getInfoString("ZKVersionInfo"_zk);
    return version ? version : "1"_zk;
}

// -- Events and actions

void ZKApplication::sendAction(ZKAction* action) {
    ZKEndCommand(); // what the user has just done on the screen, if the device was quicker than its event's end
    // A key window without a root view counts as none. Only the way without a window validates
    // here, and a refused action is dropped silently.
    if (ZKRootView* rootView = _keyWindow ? _keyWindow->getRootView() : nullptr)
        rootView->sendActionToFirstResponder(action);
    else if (validateAction(action->getName()))
        performAction(action);
    ZKEndCommand();
}

void ZKApplication::sendEvent(ZKEvent* event) {
    if (ZKRootView* rootView = _keyWindow ? _keyWindow->getRootView() : nullptr)
        rootView->dispatchEvent(event);
    else
        handleEvent(event);
}

void ZKApplication::handleEvent(ZKEvent* event) {
    // Noted whether or not a shortcut takes the key afterwards.
    if (event->isKeyEvent())
        keyEventDidArrive();
    ZKShortCutHandler::getSharedShortCutHandler()->handleEvent(event);
}

// -- The machine

bool ZKApplication::isLowOnResources(int32_t kind) {
    constexpr int32_t drawingObjects = 1; // of which this system has no fixed number
    // Kind 1 is never low, and memory isn't even asked. For any other kind, a free share of 0.07
    // is low and 0.10 is not.
    return kind != drawingObjects && platform::freeMemoryShare() < 0.08;
}

ZKFilePath* ZKApplication::getExecutablePath() {
    const std::string path = platform::modulePath();
    return path.empty() ? nullptr : ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path));
}

ZKFilePath* ZKApplication::getApplicationDirectory() {
    ZKFilePath* program = getExecutablePath();
    return program ? program->getDirectory() : nullptr;
}
