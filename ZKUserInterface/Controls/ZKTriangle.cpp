/*
 * Opens and closes a section below a control by moving views between a content window and the
 * control's superview. Opening enlarges the window, shifts what lies below and then brings the
 * views in; closing does the reverse. The list of moved views serves as the mark that the section
 * is open, separately from the control's value, which changes even without a section.
 */
#include "ZKUserInterface/Controls/ZKTriangle.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(ZKTriangle).toOne<&ZKTriangle::_contentWindow>("_contentWindow", "ZKWindow");

void ZKTriangle::openTriangle() {
    if (getIntValue() != 0)
        return;
    setIntValue(1);
    // The section is in place before the action is sent, so its target finds the views already
    // there.
    showSection();
    sendAction();
}

void ZKTriangle::closeTriangle() {
    if (getIntValue() == 0)
        return;
    setIntValue(0);
    hideSection();
    sendAction();
}

// -- The section

namespace {

/// While a window makes room, its views keep their places but for those that are told otherwise.
class StillScope {
public:
    explicit StillScope(ZKRootView* rootView)
        : _rootView(rootView), _autoresizesSubviews(rootView->getAutoresizesSubviews()) {
        // Otherwise the new content size would resize the subviews, and moveViewsBelow would then
        // shift them a second time.
        _rootView->setAutoresizesSubviews(false);
    }
    // Puts back the former setting, which may have been false already.
    ~StillScope() { _rootView->setAutoresizesSubviews(_autoresizesSubviews); }
    StillScope(const StillScope&) = delete;
    StillScope& operator=(const StillScope&) = delete;

private:
    ZKRef<ZKRootView> _rootView;
    bool _autoresizesSubviews;
};

// What lies below the band moves by its height, and what reaches across its edge changes its size.
void moveViewsBelow(ZKRootView* rootView, float edge, float top, float height) {
    for (ZKView* view : ZKEach<ZKView>(rootView->getSubviews())) {
        const ZKRect frame = view->getFrame();
        // What ends at the top of the band, or up to 1 below it, counts as above and stays. The
        // triangle itself ends exactly there.
        if (top >= frame.y + frame.height - 1)
            continue;
        // For a band of 50 inserted at 100, a view from 40 to 300 grows to end at 350, and one
        // that starts at 120 moves to 170.
        if (frame.y < edge)
            view->setFrame({frame.x, frame.y, frame.width, frame.height + height});
        else
            view->setFrame({frame.x, frame.y + height, frame.width, frame.height});
    }
}

void insertBand(ZKWindow* window, float y, float height) {
    const StillScope scope(window->getRootView());
    const ZKSize size = window->getContentSize();
    window->setContentSize({size.width, size.height + height});
    moveViewsBelow(window->getRootView(), y, y, height);
}

void removeBand(ZKWindow* window, float y, float height) {
    const StillScope scope(window->getRootView());
    // The edge is now the band's lower end, less 1 for rounding: with a band from 100 to 150, a
    // view at 170 moves back to 120, and one from 40 to 350 shrinks to end at 300.
    moveViewsBelow(window->getRootView(), y + height - 1, y, -height);
    const ZKSize size = window->getContentSize();
    window->setContentSize({size.width, size.height - height});
}

void changeMinContentHeight(ZKWindow* window, float change) {
    const ZKSize size = window->getMinContentSize();
    window->setMinContentSize({size.width, size.height + change});
}

} // namespace

ZKRect ZKTriangle::getSectionRect() {
    const ZKRect frame = getFrame();
    // Worked out anew on each call, because the triangle may have moved and its superview changed
    // its width while the section was open.
    return {0, frame.y + frame.height, getSuperview()->getBounds().width, _contentWindow->getContentSize().height};
}

void ZKTriangle::showSection() {
    ZKWindow* window = getWindow();
    if (_movedViews || !window || !_contentWindow || !_contentWindow->getRootView())
        return;
    const ZKRect section = getSectionRect();
    insertBand(window, section.y, section.height);
    // A copy, as moving the views takes them out of the very list that would be walked.
    _movedViews = ZKList::createWithList(_contentWindow->getRootView()->getSubviews());
    for (ZKView* view : ZKEach<ZKView>(_movedViews)) {
        view->moveToSuperview(getSuperview());
        // Turns places in the content window into places in the superview: with the section at
        // 120, a view at y = 10 comes to 130.
        view->moveFrameBy(section.x, section.y);
    }
    // Raised only after the window has grown, and lowered in hideSection before it shrinks, so
    // that the minimum doesn't get above the actual height on the way.
    changeMinContentHeight(window, section.height);
}

void ZKTriangle::hideSection() {
    ZKWindow* window = getWindow();
    if (!_movedViews || !window)
        return;
    // Clears the mark that the section is open, while the local reference keeps the list alive for
    // the loop.
    const ZKRef<ZKList> views = std::exchange(_movedViews, nullptr);
    const ZKRect section = getSectionRect();
    changeMinContentHeight(window, -section.height);
    // Gives the content window the section's present width while the moved views are still
    // outside, so that the change doesn't resize them.
    _contentWindow->setContentSize({section.width, section.height});
    for (ZKView* view : ZKEach<ZKView>(views)) {
        view->moveToSuperview(_contentWindow->getRootView());
        view->moveFrameBy(-section.x, -section.y);
    }
    // Comes last: the section's own views have left by now, and only those of the window are
    // shifted.
    removeBand(window, section.y, section.height);
}

// -- The pointer

void ZKTriangle::handleEvent(ZKEvent* event) {
    if (event->getType() != ZKEvent::MouseDown || event->getMouseButton() != ZKEvent::LeftButton)
        return Inherited::handleEvent(event);
    if (!getIsEnabled())
        return;
    ZKRef<ZKEvent> next = event;
    // Begins with the press itself, so the triangle looks pressed at once. Dragging out releases
    // it and dragging back presses it again; the state at the last event before the button goes up
    // decides.
    for (; next && next->getType() != ZKEvent::MouseUp && getRootView(); next = getRootView()->getNextEvent(-1))
        setIsPressed(ZKPointInRect(convertPointFromScreen(next->getMouseLocation()), getBounds()));
    const bool isClicked = next && getIsPressed(); // otherwise the window has gone out of sight, say
    setIsPressed(false);
    if (!isClicked)
        return;
    if (getIntValue() == 0)
        openTriangle();
    else
        closeTriangle();
}

void ZKTriangle::drawRect(ZKRect) {
    getAppearance()->drawControl(ZKGraphicsContext::getCurrentContext(), ZKAppearance::Triangle, getBounds(), 0,
                                 getIntValue() == 1, getIsEnabled(), getIsPressed(), false);
}
