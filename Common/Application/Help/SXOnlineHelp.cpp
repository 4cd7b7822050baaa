/*
 * Shows HTML help in a window with buttons to go home, back and forward, and carries out links in
 * its pages that begin with "action". Such a link becomes an action whose user info holds the
 * link's parameters. Its documents are opened first, then the phrase and the transport are
 * changed, and finally the named action is performed; if the documents cannot be opened as the
 * link asks, the later steps are left out. The home path may be set before or after the window is
 * opened.
 */
#include "Common/Application/Help/SXOnlineHelp.h"

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Windows/SXZoroViewController.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Views/ZKMenuBar.h"
#include "ZKUserInterface/Windows/ZKWindow.h"
#include "ZKUserInterface/Windows/ZKWindowPlace.h"

#include <algorithm>
#include <cmath>
#include <string>

ZK_DESCRIBE(SXOnlineHelp);

SXOnlineHelp* SXOnlineHelp::getSharedOnlineHelp() {
    // Created at the first call and detached from its reference, so it is never released and lives
    // as long as the process.
    static SXOnlineHelp* const help = ZKNew<SXOnlineHelp>().detach();
    return help;
}

// -- Pages

void SXOnlineHelp::setHomePath(ZKFilePath* path) {
    // The same page is not loaded again, which would take the reader away from where he is. The
    // first comparison also covers null on both sides.
    if (path == _homePath || (path && path->isEqual(_homePath)))
        return;
    _homePath = path;
    // Without a view the path just waits; openWindow loads it later.
    if (_htmlView)
        _htmlView->setURL(getHomeURL());
}

ZKURL* SXOnlineHelp::getHomeURL() {
    return _homePath ? ZKURL::createWithString(ZKString::createWithFormat("file://%@", _homePath->getPosixPath()))
                     : nullptr;
}

// Pages in one language lie in a folder of their own.
ZKFilePath* SXOnlineHelp::getHelpRootDirectory() {
    // Both Help/en.lproj/index.html and Help/index.html lead to Help, so files that the pages
    // share are found from each language.
    ZKFilePath* folder = _homePath ? _homePath->getDirectory() : nullptr;
    const bool isLanguage = folder && folder->getPosixPath()->getPathExtension() &&
                            folder->getPosixPath()->getPathExtension()->isEqualToCString("lproj");
    return isLanguage ? folder->getDirectory() : folder;
}

// -- The window

void SXOnlineHelp::openWindow() {
    constexpr float barHeight = 45;
    constexpr const char* buttons[][2] = {
        {"Home", "ZKActionGoHome"}, {"Back", "ZKActionGoBack"}, {"Forward", "ZKActionGoForward"}};
    openWindowWithStyleMask(ZKWindow::DocumentStyle);
    ZKWindow* window = getWindow();
    window->setContentRect({0, 0, 300, 1000});
    window->setMinContentSize({200, 200});
    window->setTitle(ZKLocalizedString("Help", "Application"));
    const float top = ZKMenuBar::getContentTop(window);
    // The buttons start at 16, 112 and 208; the last ends at 288, within the initial width of 300.
    float x = 16;
    for (const auto& [title, actionName] : buttons) {
        const ZKRef<ZKButton> button = ZKNew<ZKButton>();
        button->setFrame({x, top + 12, 80, 20});
        button->setTitle(ZKLocalizedString(title, "Application"));
        button->setActionName(ZKString::createStaticWithConstCString(actionName));
        button->setResponder(this);
        window->addSubview(button);
        x += 96;
    }
    const ZKSize size = window->getContentSize();
    _htmlView = ZKNew<ZKHtmlView>();
    // The page begins beneath the bar of buttons and takes the rest of the content, which is why
    // the size is read after the window has got its own.
    _htmlView->setFrame({0, top + barHeight, size.width, size.height - top - barHeight});
    _htmlView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    _htmlView->setDelegate(this);
    _htmlView->setURL(getHomeURL());
    window->addSubview(_htmlView);
    window->setDefaultFirstResponder(_htmlView->getPageView()); // also after a look at another window
    window->makeFirstResponder(_htmlView->getPageView());
}

void SXOnlineHelp::showWindowWithRect(ZKRect rect) {
    // Asked before the window may be opened below. A window that is already visible stays where it
    // is; otherwise it gets the wanted rectangle, moved into the work area of its monitor.
    const bool isSeen = isWindowVisible();
    if (!getWindow())
        openWindow();
    // Widened so that the menu fits. This needs the window, and so comes after openWindow.
    rect.width = std::max(rect.width, ZKMenuBar::getMenuWidth(getWindow()));
    if (!isSeen) {
        getWindow()->setContentRect(rect);
        getWindow()->fitIntoArea(getWindow()->getMonitorWorkArea());
    }
    showWindow();
}

void SXOnlineHelp::moveOtherWindowsAside(ZKList* formerWindows) {
    if (!isWindowVisible())
        return;
    const ZKRect help = getWindow()->getFrame();
    for (ZKWindow* window : ZKEach<ZKWindow>(ZKWindow::getOpenWindows())) {
        const ZKRect frame = window->getFrame();
        // Left alone are the help window itself, windows from the given list, those that the user
        // has put over the help, and those that do not touch it.
        if (window == getWindow() || formerWindows->containsObjectIdenticalTo(window) ||
            ZKIsWindowPlacedByUserOver(window, help) || !ZKRectsIntersect(frame, help))
            continue;
        ZKMoveWindowBeside(window, getWindow());
    }
}

void SXOnlineHelp::performAction(ZKAction* action) {
    // An action may have no name; like an unknown one it goes on to the base class.
    ZKString* name = action->getName();
    if (name && name->isEqualToCString("ZKActionGoHome"))
        _htmlView->goHome();
    else if (name && name->isEqualToCString("ZKActionGoBack"))
        _htmlView->goBack();
    else if (name && name->isEqualToCString("ZKActionGoForward"))
        _htmlView->goForward();
    else
        Inherited::performAction(action);
}

// -- Links that do something

bool SXOnlineHelp::htmlViewWillHandleLink(ZKHtmlView* view, ZKURL* url) {
    const std::string text = url->getString()->getUTF8String();
    // True leaves an ordinary link to the view. A link that begins with "action" is answered with
    // false in either case, even if it cannot be read, so the view does not try to load it.
    if (!text.starts_with("action"))
        return true;
    const size_t scheme = text.find("://");
    if (scheme == std::string::npos) {
        ZKLog("SXOnlineHelp::htmlViewWillHandleLink() cannot get path");
        return false;
    }
    std::string name = text.substr(scheme + 3);
    if (const size_t path = name.find("//"); path != std::string::npos)
        name.erase(0, path + 1);
    // Without a question mark find gives npos, and min makes it the full length. "Name/?play=1"
    // becomes "Name/" here and "Name" below; the parameters have to go first, or the slash would
    // not be at the end.
    name.resize(std::min(name.find('?'), name.size()));
    if (name.ends_with('/'))
        name.pop_back();
    ZKAction* action = ZKAction::actionWithName(ZKString::createWithUTF8String(name));
    if (ZKDictionary* parameters = url->getParameters())
        action->getUserInfo()->addEntriesFromDictionary(parameters);
    performLinkAction(action);
    return false;
}

namespace {

/// A value of the link, or null.
ZKString* getText(ZKDictionary* parameters, ZKString* key) { return parameters->getObjectForKey<ZKString>(key); }

// Calls apply only if the link has the key, so that a link changes nothing it does not mention.
template <class Apply>
void withNumber(ZKDictionary* parameters, ZKString* key, Apply apply) {
    if (ZKString* text = getText(parameters, key))
        apply(ZKNew<ZKNumber>()->initWithString(text)->getDoubleValue());
}

// Lets through names of entries directly in a folder. Both kinds of slash are refused on every
// platform, as are the names for the folder itself and its parent.
bool isPlainFileName(ZKString* name) {
    return name->getLength() > 0 && !name->isEqualToCString(".") && !name->isEqualToCString("..") &&
           !name->containsCharacter('/') && !name->containsCharacter('\\');
}

// An octave has 1200 cents: 1200 gives 2, 0 gives 1, and -1200 gives 0.5.
float getRatio(double cents) { return static_cast<float>(std::exp2(cents / 1200)); }

} // namespace

void SXOnlineHelp::performLinkAction(ZKAction* action) {
    SXSonopticApplication* application = SXSonopticApplication::getApplication();
    ZKDictionary* parameters = action->getUserInfo();
    if (!application || !openDocuments(*application, parameters))
        return;
    ZKList* permittedActions = application->getOnlineHelpActionNames();
    // This entry in the list of permitted names does not stand for an action to perform, but
    // allows the parameters that change the phrase. The transport does not depend on it.
    if (permittedActions->containsObject("SXAtelierEditionOnlineHelpActionsSet"_zk))
        changePhrase(*application, parameters);
    changeTransport(*application, parameters);
    // With SXNullAction a link works through its parameters alone. Other names must be in the
    // list.
    if (action->getName()->isEqualToCString("SXNullAction") || !permittedActions->containsObject(action->getName()))
        return;
    // The current controller gets the action if there is one, otherwise the application passes it
    // on.
    if (const ZKRef<SXZoroViewController> controller = application->getCurrentController())
        controller->performAction(action);
    else
        application->sendAction(action);
}

bool SXOnlineHelp::openDocuments(SXSonopticApplication& application, ZKDictionary* parameters) {
    ZKRef<ZKDocument> document;
    if (ZKString* name = getText(parameters, "arrangementName"_zk)) {
        ZKFilePath* folder = getHelpRootDirectory();
        if (!folder || !folder->isDirectory() || !isPlainFileName(name))
            return false;
        // The page may be a stranger's, who must not choose a script.
        ZKFilePath* path = folder->getPathToFileWithName(name);
        if (!path->getFileType()->isEqual(SXSonopticApplication::getArrangementFileType()))
            return false;
        // Looked up before anything is opened, to tell a document that was already open from one
        // that the link opens.
        const ZKRef<ZKDocument> present = application.getDocumentWithFilePath(path);
        // If the document is already the current one, there is nothing to open or to bring
        // forward.
        if (!present || present != application.getCurrentDocument()) {
            if (!application.openDocumentWithFilePath(path)) // one that is open comes to the front
                return false;
            if (present) // which of its windows, or none if it has only editors
                application.showArrangementControllerOfDocument(present);
        }
        document = application.getCurrentDocument();
        if (!document || (present && document != present)) // what the link changes is not meant for another song
            return false;
    }
    // If the link names no arrangement, document is null here, and the result below is true.
    if (parameters->containsKey("closeDocuments"_zk))
        application.closeOtherArrangementDocuments(document);
    return !document || document == application.getCurrentDocument(); // a script that waited may go on with another one
}

void SXOnlineHelp::changePhrase(SXSonopticApplication& application, ZKDictionary* parameters) {
    // Sent after a change of pitch, formant or tempo; selecting, opening an editor and scrolling
    // do without it.
    const auto tellOthers = [this] {
        ZKNotificationCenter::getDefaultCenter()->postNotification("SXChangesMadeByRemoteControlNotification"_zk, this);
    };
    // Links count tracks and markers from 1, the application from 0: selectTrack=1 selects index
    // 0.
    withNumber(parameters, "selectTrack"_zk,
               [&](double track) { application.selectTrackInArrangementWindow(ZKTruncate(track) - 1); });
    withNumber(parameters, "openEditorForTrack"_zk, [&](double track) {
        application.openEditorForTrack(ZKTruncate(track) - 1, getText(parameters, "displayPosition"_zk));
    });
    withNumber(parameters, "globalPitchCent"_zk, [&](double cents) {
        application.setArrangementPitch(getRatio(cents));
        tellOthers();
    });
    withNumber(parameters, "globalFormantCent"_zk, [&](double cents) {
        application.setArrangementFormant(getRatio(cents));
        tellOthers();
    });
    withNumber(parameters, "globalTempoBpm"_zk, [&](double tempo) {
        application.setPlayTempoFromBPM(tempo);
        tellOthers();
    });
    withNumber(parameters, "markerNumber"_zk,
               [&](double marker) { application.scrollToMarkerAtIndex(ZKTruncate(marker) - 1); });
}

// The range, the loop and the position are set before play, so playback starts with what the same
// link asks for.
void SXOnlineHelp::changeTransport(SXSonopticApplication& application, ZKDictionary* parameters) {
    withNumber(parameters, "leftLocator"_zk, [&](double time) { application.setPlayRangeStart(time); });
    withNumber(parameters, "rightLocator"_zk, [&](double time) { application.setPlayRangeEnd(time); });
    // The number is cut to a whole one before the test, so 1 switches on, while 0 and 0.5 switch
    // off. The same holds for play.
    withNumber(parameters, "cycle"_zk, [&](double loops) { application.setLoopMode(ZKTruncate(loops) != 0); });
    withNumber(parameters, "playPosition"_zk, [&](double time) { application.setPositionFromTimeTrackStart(time); });
    withNumber(parameters, "play"_zk, [&](double plays) { application.setPlaying(ZKTruncate(plays) != 0); });
}
