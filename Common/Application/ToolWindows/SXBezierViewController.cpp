/*
 * Builds a window in which an SXBezierView scrolls beside its two rulers, and keeps the view in a
 * field so that others can reach it.
 */
#include "Common/Application/ToolWindows/SXBezierViewController.h"

#include "Common/Application/ToolWindows/SXBezierHorizRulerView.h"
#include "Common/Application/ToolWindows/SXBezierVertiRulerView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKMenuBar.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(SXBezierViewController);

SXBezierViewController* SXBezierViewController::getSharedController() {
    // Made at the first call and then kept for the rest of the run.
    static SXBezierViewController* const controller = ZKNew<SXBezierViewController>().detach();
    return controller;
}

void SXBezierViewController::openWindow() {
    Inherited::openWindow();
    getWindow()->setContentSize({800, 800});
    getWindow()->setFrameOrigin({420, 190});
    getWindow()->setTitle("Bezier"_zk);

    // Read after the content size is set, because the scroll view fills what lies below the top:
    // with a top of 20 it gets 800 by 780.
    const ZKSize size = getWindow()->getContentSize();
    const float top = ZKMenuBar::getContentTop(getWindow());
    const ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    scrollView->setFrame({0, top, size.width, size.height - top});
    scrollView->setKeepsSpaceForWindowResizeButton(true);
    scrollView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    scrollView->setHasHorizontalScroller(true);
    scrollView->setHasVerticalScroller(true);
    scrollView->addZoomButtons();
    scrollView->setHorizontalRulerView(ZKNew<SXBezierHorizRulerView>());
    scrollView->setVerticalRulerView(ZKNew<SXBezierVertiRulerView>());
    // From here on getBezierView returns this view and no longer that of an earlier opening.
    _bezierView = ZKNew<SXBezierView>();
    _bezierView->setFrame({0, 0, 700, 700});
    scrollView->setDocumentView(_bezierView);
    getWindow()->addSubview(scrollView);
}
