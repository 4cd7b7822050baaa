#pragma once

#include "ZKUserInterface/Controls/ZKControl.h"

/// Decides about the links of a page, so that some of them can do something in the program.
class ZKHtmlViewDelegate {
public:
    virtual ~ZKHtmlViewDelegate() = default;

    /// False when the delegate has taken care of the link; then the page stays, unless the delegate has set another
    /// one.
    virtual bool htmlViewWillHandleLink(ZKHtmlView* view, ZKURL* url) { return true; }
    virtual void htmlViewDidHandleLink(ZKHtmlView* view, ZKURL* url) {}
};

/// Shows local HTML pages as text, from link to link, back and forward. Other pages are left to the desktop's browser.
///
/// It shows them while it is in a window. The first page since then is its home.
class ZKHtmlView : public ZKControl {
    ZK_OBJECT(ZKHtmlView, ZKControl)
public:
    void initObject() override;
    void releaseObjects() override;

    /// The same one again loads it anew. Null forgets it and leaves what is shown.
    void setURL(ZKURL* url);
    void goHome();
    void goBack();
    void goForward();
    /// Not retained.
    void setDelegate(ZKHtmlViewDelegate* delegate) { _delegate = delegate; }
    /// Scrolls by keys while it is the first responder.
    ZKView* getPageView() const;

    void viewDidMoveToRootView() override;
    void viewWillLeaveRootView() override;
    void drawRect(ZKRect rect) override {}

private:
    void followLink(const std::string& link);
    ZKURL* resolveLink(const std::string& link) const;
    void navigate(ZKURL* url);
    void moveInHistory(int32_t distance);
    bool showPage(ZKURL* url);

    ZKRef<ZKScrollView> _scrollView;
    ZKRef<ZKHtmlPageView> _pageView;
    ZKRef<ZKURL> _url;
    ZKRef<ZKURL> _homeURL;
    ZKListOf<ZKURL> _history;
    int32_t _historyPlace = -1;
    ZKHtmlViewDelegate* _delegate = nullptr;
    bool _isDecidingAboutLink = false;
};
