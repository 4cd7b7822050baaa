// What the windows of note views have in common while they are made.

#include "Common/Application/Windows/SXZoroViewController.h"
#include "Common/Application/Windows/SXZoroViewControllerLogic.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Views/ZKMenuBar.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKRulerView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

// The content proper starts this far below the top of the window: openDocumentWindow() adds it to
// heights, and createScrollView() adds it to the offset it is given.
float SXZoroViewController::getContentTop() const { return ZKMenuBar::getContentTop(getWindow()); }

// Both sizes are meant without the space at the top. With a size of 600 by 400 and a content top
// of 20, the window's content becomes 600 by 420, and the smallest height grows by the same 20.
void SXZoroViewController::openDocumentWindow(ZKSize size, ZKPoint origin, ZKSize smallestSize) {
    openWindowWithStyleMask(ZKWindow::DocumentStyle);
    ZKWindow* window = getWindow();
    const float top = getContentTop();
    window->setContentSize({size.width, size.height + top});
    window->setFrameOrigin(origin);
    window->setCascadeWindows(true);
    window->show();
    window->setMinContentSize({smallestSize.width, smallestSize.height + top});
}

void SXZoroViewController::finishOpening() {
    updateInspectors(true);
    layoutViews();
    // openDocumentWindow() has already shown the window, so it can be main before its views are
    // laid out. The handler is then run by hand, after the layout.
    if (getWindow()->isMainWindow())
        windowDidBecomeMain();
}

// The top is counted from below the menu bar, and the view fills what is left. With a top of 30, a
// content top of 20 and a content height of 500, the frame starts at 50 and is 450 high. It is not
// in the window until showZoroView() puts it there.
ZKRef<ZKScrollView> SXZoroViewController::createScrollView(float top, ZKRulerView* horizontalRuler,
                                                           ZKRulerView* verticalRuler) {
    constexpr int32_t thinBorder = 2;
    ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    top += getContentTop();
    const ZKSize content = getWindow()->getContentSize();
    scrollView->setFrame({0, top, content.width, content.height - top});
    scrollView->setKeepsSpaceForWindowResizeButton(true);
    // The frame is computed only once, so the view has to follow the window's size by itself.
    scrollView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    scrollView->setHasHorizontalScroller(true);
    scrollView->setHasVerticalScroller(true);
    scrollView->setHorizontalRulerView(horizontalRuler);
    scrollView->setVerticalRulerView(verticalRuler);
    scrollView->setHasBorder(true);
    scrollView->setBorderStyle(thinBorder);
    return scrollView;
}

// Comes before createQuantizePullDown(), which hands _zoroView to the grid items as their
// responder.
void SXZoroViewController::showZoroView(SXZoroView* view, ZKScrollView* scrollView) {
    _zoroView = view;
    scrollView->setDocumentView(view);
    getWindow()->addSubview(scrollView);
}

void SXZoroViewController::createQuantizePullDown(ZKScrollView* scrollView, const char* table, bool hasAutostretch) {
    ZKAssertNamed(_logic, "_logic != 0");
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    const auto addGrid = [&](ZKString* title) {
        menu->addItemWithResponder(title, "SXTakeQuantizeSizeAction"_zk, nullptr, _zoroView);
    };
    addGrid(ZKLocalizedString("Bar", table));
    for (ZKString* title : {"1/4"_zk, "1/4 T"_zk, "1/8"_zk, "1/8 T"_zk, "1/16"_zk, "1/16 T"_zk, "1/32"_zk, "1/32 T"_zk})
        addGrid(title);
    addGrid(ZKLocalizedString("Seconds", table));
    addGrid("SMPTE"_zk);
    if (hasAutostretch) {
        menu->addSeparatorItem();
        // This action goes to the controller, while those of the grids go to the view.
        menu->addItemWithResponder(ZKLocalizedString("Autostretch", table),
                                   "SXToggleIsNoteAdaptionToTempoActiveAction"_zk, nullptr, this);
    }
    // Tags follow from the order of the items: Bar is 1, the note sizes from 1/4 to 1/32 T are 2
    // to 9, Seconds is 10 and SMPTE 11. An item put between them would shift the tags after it;
    // Autostretch stands at the end, so the grids keep theirs with or without it.
    for (int32_t index = 0; index < menu->getNumberOfItems(); ++index)
        menu->getItemAtIndex(index)->setTag(index + 1);
    _logic->createQuantizePullDown(scrollView, menu);
}

ZKRef<ZKButton> SXZoroViewController::createScoreNotesButton(ZKScrollView* scrollView, const char* table) {
    constexpr int32_t scoreNotesImage = 2028;
    constexpr int32_t flatBorder = 4;
    ZKRef<ZKButton> button = ZKNew<ZKButton>();
    button->setImage(ZKImage::imageWithLegacyResourceId(scoreNotesImage));
    button->setActionName("SXToggleShowScoreNotesAction"_zk);
    button->setToolTip(ZKLocalizedString("Show Score Notes", table));
    button->setResponder(this);
    button->setBorderStyle(flatBorder);
    scrollView->setRulerAuxiliaryView(button);
    return button;
}
