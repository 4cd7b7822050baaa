#include "ZKUserInterface/Controls/ZKHtmlView.h"

#include "Platform/Shell.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKWorkspace.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Text/ZKHtmlPageView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

ZK_DESCRIBE(ZKHtmlView);

namespace {

constexpr std::string_view fileScheme = "file://";
constexpr std::string_view localHost = "localhost/";

/// A page and a place in it.
struct Place {
    std::string page;
    std::string anchor;
};

Place splitAtAnchor(const std::string& url) {
    const size_t mark = url.rfind('#');
    return mark == url.npos ? Place{url, {}} : Place{url.substr(0, mark), url.substr(mark + 1)};
}

std::string getText(ZKURL* url) { return url && url->getString() ? url->getString()->getUTF8String() : std::string(); }

// Empty for a page that does not lie on this machine.
std::string getLocalPath(std::string url) {
    if (!url.starts_with(fileScheme))
        return {};
    url.erase(0, fileScheme.size());
    return url.starts_with(localHost) ? url.substr(localHost.size() - 1) : url;
}

// Empty when there is no such file.
ZKHtmlText readPage(const std::string& path) {
    ZKFilePath* file = ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path));
    ZKData* data = file && file->isFile() ? ZKData::createWithContentsOfFile(file) : nullptr;
    if (!data)
        return {};
    const ZKLockedBytes bytes(data);
    const std::string folder = path.substr(0, path.rfind('/') + 1);
    return ZKHtmlText::read({reinterpret_cast<const char*>(bytes.data()), bytes.size()}, [&](const std::string& name) {
        return ZKImage::createWithResourceFilePath(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder + name)));
    });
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
    _pageView->setLinkHandler(nullptr);
    Inherited::releaseObjects();
}

void ZKHtmlView::viewDidMoveToRootView() {
    Inherited::viewDidMoveToRootView();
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
    if (url && !_isDecidingAboutLink)
        navigate(url);
}

void ZKHtmlView::navigate(ZKURL* url) {
    if (!getRootView())
        return;
    if (!_homeURL)
        _homeURL = url;
    if (!showPage(url)) {
        if (_historyPlace >= 0)
            _url = _history[_historyPlace];
        return;
    }
    while (_history.getCount() > _historyPlace + 1)
        _history.removeAtIndex(_history.getCount() - 1);
    _history.add(url);
    _historyPlace = _history.getCount() - 1;
}

void ZKHtmlView::goHome() {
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

// False for a page that was left to the desktop.
bool ZKHtmlView::showPage(ZKURL* url) {
    const auto [page, anchor] = splitAtAnchor(getText(url));
    const std::string path = getLocalPath(page);
    if (path.empty()) {
        ZKWorkspace::getSharedWorkspace()->openPage(getText(url));
        return false;
    }
    _pageView->showPage(readPage(path));
    if (!anchor.empty())
        _pageView->scrollToAnchor(anchor);
    return true;
}

// -- Links

ZKURL* ZKHtmlView::resolveLink(const std::string& link) const {
    if (platform::isPage(link))
        return ZKURL::createWithString(ZKString::createWithUTF8String(link)); // the browser decodes it
    const std::string page = splitAtAnchor(getText(_url)).page;
    const bool isComplete = link.find("://") != link.npos;
    const std::string folder = page.substr(0, page.rfind('/') + 1);
    const std::string url = isComplete ? link : link.starts_with('#') ? page + link : folder + link;
    return ZKURL::createWithCString(url.c_str());
}

void ZKHtmlView::followLink(const std::string& link) {
    if (link.starts_with("mailto:")) {
        ZKWorkspace::getSharedWorkspace()->openPage(link);
        return;
    }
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
            _url = url;
            if (_delegate)
                _delegate->htmlViewDidHandleLink(this, url);
        }
    }
    if (_url && _url != formerURL)
        navigate(_url);
}
