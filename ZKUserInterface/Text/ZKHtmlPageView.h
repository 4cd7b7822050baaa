#pragma once

#include "ZKUserInterface/Text/ZKHtmlText.h"
#include "ZKUserInterface/Text/ZKTextView.h"

#include <functional>

/// An HTML page as text that is read, with links that are clicked. Its pictures are made smaller where the view is too
/// narrow for them.
class ZKHtmlPageView : public ZKTextView {
    ZK_OBJECT(ZKHtmlPageView, ZKTextView)
public:
    void initObject() override;

    void showPage(ZKHtmlText page);
    /// False when the page has no such place.
    bool scrollToAnchor(const std::string& name);
    /// Called with what the link says, which may be relative to the page.
    void setLinkHandler(std::function<void(const std::string&)> handler) { _linkHandler = std::move(handler); }

    void updateLayout() override;
    void drawRect(ZKRect rect) override;
    void handleEvent(ZKEvent* event) override;
    bool handleKeySequence(ZKString* keySequence, int32_t keyFlags) override;
    ZKMenu* getContextMenuAtPoint(ZKPoint point) override { return nullptr; }

private:
    void formatText();
    ZKCharacterFormat* createFormat(const ZKHtmlText::Span& span);
    const std::string* findLink(ZKPoint point);

    ZKHtmlText _page;
    std::function<void(const std::string&)> _linkHandler;
};
