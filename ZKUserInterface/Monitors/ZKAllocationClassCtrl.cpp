#include "ZKUserInterface/Monitors/ZKAllocationClassCtrl.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Tables/ZKOutlineView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(ZKAllocationClassCtrl);

void ZKAllocationClassCtrl::openWindow() {
    constexpr ZKRect frame{0, 0, 400, 200};
    Inherited::openWindow();
    getWindow()->setTitle(_monitoredClass ? _monitoredClass->getClassname() : nullptr);
    getWindow()->setContentSize({frame.width, frame.height});
    getWindow()->setClosesWindowControllerWhenPerformingClose(true);

    const ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    scrollView->setFrame(frame);
    scrollView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    scrollView->setHasHorizontalScroller(true);
    scrollView->setHasVerticalScroller(true);
    getWindow()->addSubview(scrollView);

    const ZKRef<ZKOutlineView> outlineView = ZKNew<ZKOutlineView>();
    outlineView->setFrame(frame);
    outlineView->setRowHeight(18);
    scrollView->setDocumentView(outlineView);
    outlineView->setShowsHeaderView(true);
    outlineView->addColumnWithTitle("Address"_zk, 100);
    outlineView->getColumnAtIndex(0)->setSortingAllowed(true);
    outlineView->getColumnAtIndex(0)->setEditable(true);
    outlineView->addColumnWithTitle("Retains"_zk, 50);
    outlineView->getColumnAtIndex(1)->setMinWidth(50);
    outlineView->getColumnAtIndex(1)->setMaxWidth(50);
    outlineView->setOutlineViewDataSource(this);
    outlineView->reloadData();
    outlineView->sizeColumnsToFit();
}
