/*
 * Turns URLs into pages on screen and keeps a trail of them. setURL and followed links lead to
 * navigate, which has showPage display the page and adds it to the history only if that returns
 * true; back and forward call showPage directly and leave the entries alone. _historyPlace is the
 * index of the current entry, or -1 when there is none. Nothing is loaded outside a root view, and
 * leaving one clears the history and the home page but keeps _url, which is loaded again on
 * return.
 */
#include "ZKUserInterface/Controls/ZKHtmlView.h"

#include "Platform/Shell.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKWorkspace.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Text/ZKHtmlPageView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

#include <algorithm>

ZK_DESCRIBE(ZKHtmlView);

namespace {

constexpr std::string_view fileScheme = "file://";
constexpr std::string_view localHost = "localhost/";

/// A page and a place in it.
struct Place {
    std::string page;
    std::string anchor;
};

std::string getText(ZKURL* url) { return url && url->getString() ? url->getString()->getUTF8String() : std::string(); }

// Empty for a page that does not lie on this machine.
std::string getLocalPath(std::string url) {
    if (!url.starts_with(fileScheme))
        return {};
    url.erase(0, fileScheme.size());
    return url.starts_with(localHost) ? url.substr(localHost.size() - 1) : url;
}

// Null when there is no such file.
ZKFilePath* findFile(const std::string& path) {
    ZKFilePath* file = path.empty() ? nullptr : ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path));
    return file && file->isFile() ? file : nullptr;
}

// A "#" may also belong to the name of the page or of its folder: the longest name that a file has holds.
Place splitAtAnchor(const std::string& url) {
    for (size_t end = url.size(); end != url.npos && end > 0; end = url.rfind('#', end - 1))
        if (findFile(getLocalPath(url.substr(0, end))))
            return {url.substr(0, end), url.substr(std::min(end + 1, url.size()))};
    return {url, {}};
}

// The name of the file that a link or a picture means. Parameters mean nothing to a file.
std::string decodeLink(std::string link) {
    // "c.html?x=1#top" becomes "c.html#top". A "?" after the "#" is part of the anchor and stays.
    if (const size_t mark = link.find_first_of("?#"); mark != link.npos && link[mark] == '?')
        link.erase(mark, link.find('#', mark) - mark);
    // The scheme is there only for the way through ZKURL and is taken off again.
    link.insert(0, fileScheme);
    return ZKURL::createWithCString(link.c_str())->getStringWithoutScheme()->getUTF8String();
}

// Empty when there is no such file.
ZKHtmlText readPage(const std::string& path) {
    ZKFilePath* file = findFile(path);
    ZKData* data = file ? ZKData::createWithContentsOfFile(file) : nullptr;
    if (!data)
        return {};
    const ZKLockedBytes bytes(data);
    // Keeps the final slash, so that the names of pictures can be appended directly.
    const std::string folder = path.substr(0, path.rfind('/') + 1);
    return ZKHtmlText::read({reinterpret_cast<const char*>(bytes.data()), bytes.size()}, [&](const std::string& name) {
        return ZKImage::createWithResourceFilePath(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder + decodeLink(name))));
    });
}

/// What the program opens in windows of its own, such as songs. Scripts aren't: the page may be a stranger's.
bool isDocument(ZKFilePath* file) {
    const ZKRef<ZKFileType> type = file->getFileType();
    // HTML and XML are ruled out first, so such files are shown in this view even if the program
    // counts them among its documents.
    return !type->isEqual(ZKApplication::getHTMLFileType()) && !type->isEqual(ZKApplication::getXMLFileType()) &&
           ZKApplication::getApplication()->getDocumentFileTypes()->containsObject(type);
}

} // namespace

void ZKHtmlView::initObject() {
    Inherited::initObject();
    _pageView = ZKNew<ZKHtmlPageView>();
    _pageView->setLinkHandler([this](const std::string& link) { followLink(link); });
    _scrollView = ZKNew<ZKScrollView>();
    _scrollView->setFrame(getBounds());
    _scrollView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    _scrollView->setBorderStyle(ZKAppearance::BlackBorder);
    _scrollView->setHasVerticalScroller(true);
    _scrollView->setDocumentView(_pageView);
    setAutoresizesSubviews(true);
    addSubview(_scrollView);
}

void ZKHtmlView::releaseObjects() {
    // The handler holds a bare pointer to this view, which must not be called once the view is
    // gone.
    _pageView->setLinkHandler(nullptr);
    Inherited::releaseObjects();
}

ZKView* ZKHtmlView::getPageView() const { return _pageView; }

void ZKHtmlView::viewDidMoveToRootView() {
    Inherited::viewDidMoveToRootView();
    // A URL that was set before there was a window is loaded now.
    if (_url)
        navigate(_url);
}

void ZKHtmlView::viewWillLeaveRootView() {
    _homeURL = nullptr;
    _history.removeAll();
    _historyPlace = -1;
    Inherited::viewWillLeaveRootView();
}

// -- From page to page

void ZKHtmlView::setURL(ZKURL* url) {
    _url = url;
    // While a delegate decides about a link, the URL is only stored; followLink navigates to it
    // afterwards.
    if (url && !_isDecidingAboutLink)
        navigate(url);
}

void ZKHtmlView::navigate(ZKURL* url) {
    if (!getRootView())
        return;
    if (!_homeURL)
        _homeURL = url;
    if (!showPage(url)) {
        // The former page is still on screen, so _url returns to it. Otherwise relative links
        // would be resolved against a page that isn't shown.
        if (_historyPlace >= 0)
            _url = _history[_historyPlace];
        return;
    }
    // A new page replaces all that lay ahead: with A, B and C in the history and B shown, going to
    // D leaves A, B and D.
    while (_history.getCount() > _historyPlace + 1)
        _history.removeAtIndex(_history.getCount() - 1);
    _history.add(url);
    _historyPlace = _history.getCount() - 1;
}

void ZKHtmlView::goHome() {
    // Home is visited like any other page and becomes a new entry in the history.
    if (const ZKRef<ZKURL> home = _homeURL)
        setURL(home);
}

void ZKHtmlView::goBack() { moveInHistory(-1); }
void ZKHtmlView::goForward() { moveInHistory(1); }

void ZKHtmlView::moveInHistory(int32_t distance) {
    const int32_t place = _historyPlace + distance;
    if (place < 0 || place >= _history.getCount())
        return;
    _historyPlace = place;
    _url = _history[place];
    showPage(_url);
}

// False for a page that was left to the desktop, and for a document.
bool ZKHtmlView::showPage(ZKURL* url) {
    const auto [page, anchor] = splitAtAnchor(getText(url));
    const std::string path = getLocalPath(page);
    if (path.empty()) {
        ZKWorkspace::getSharedWorkspace()->openPage(getText(url));
        return false;
    }
    if (const ZKRef<ZKFilePath> file = findFile(path); file && isDocument(file)) {
        ZKApplication::getApplication()->openDocumentWithFilePath(file);
        return false;
    }
    // A local file that is missing comes here too: it is shown as an empty page and counts as
    // shown.
    _pageView->showPage(readPage(path));
    // The anchor is looked up in the new text, so the page must be set first.
    if (!anchor.empty())
        _pageView->scrollToAnchor(anchor);
    return true;
}

// -- Links

// Links are percent-encoded, and the URL of a local page has the plain name of its file.
ZKURL* ZKHtmlView::resolveLink(const std::string& link) const {
    if (platform::isPage(link))
        return ZKURL::createWithString(ZKString::createWithUTF8String(link)); // the browser decodes it
    const bool isFileURL = link.starts_with(fileScheme);
    if (!isFileURL && link.find("://") != link.npos)
        return ZKURL::createWithCString(link.c_str());

    std::string start(fileScheme);
    if (!isFileURL && !link.starts_with('/')) {
        const std::string page = splitAtAnchor(getText(_url)).page;
        const bool isSamePage = link.starts_with('#') || link.starts_with('?');
        start = isSamePage ? page : page.substr(0, page.rfind('/') + 1);
    }
    const std::string target = decodeLink(isFileURL ? link.substr(fileScheme.size()) : link);
    return ZKURL::createWithString(ZKString::createWithUTF8String(start + target));
}

void ZKHtmlView::followLink(const std::string& link) {
    if (link.starts_with("mailto:")) {
        ZKWorkspace::getSharedWorkspace()->openPage(link);
        return;
    }
    // The delegate may let go of this view while it handles the link.
    const ZKRef<ZKHtmlView> self = this;
    const ZKRef<ZKURL> url = resolveLink(link);
    if (!url)
        return;
    const ZKRef<ZKURL> formerURL = _url;
    bool isFollowed = true;
    {
        _isDecidingAboutLink = true;
        const ZKScopeExit end([this] { _isDecidingAboutLink = false; });
        isFollowed = !_delegate || _delegate->htmlViewWillHandleLink(this, url);
        if (isFollowed) {
            // Set before the delegate is told, so that a URL it sets in reply is the one that
            // holds.
            _url = url;
            if (_delegate)
                _delegate->htmlViewDidHandleLink(this, url);
        }
    }
    // If the delegate refused the link and set nothing else, _url is unchanged and nothing is
    // loaded.
    if (_url && _url != formerURL)
        navigate(_url);
}
