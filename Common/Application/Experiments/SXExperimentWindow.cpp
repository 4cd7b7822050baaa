/*
 * Enlarges a window's content by the height its present bars take up and puts an empty view of the
 * wanted size below them.
 */
#include "Common/Application/Experiments/SXExperimentWindow.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

ZKView* SXAddContentView(ZKWindow* window, ZKSize size) {
    float top = 0;
    for (ZKView* bar : ZKEach<ZKView>(window->getRootView()->getSubviews()))
        top = std::max(top, bar->getFrame().y + bar->getFrame().height);
    // Done before the view is added, so that its autoresizing doesn't stretch it.
    window->setContentSize({size.width, size.height + top});
    const ZKRef<ZKView> view = ZKNew<ZKView>();
    view->setFrame({0, top, size.width, size.height});
    view->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    view->setAutoresizesSubviews(true);
    window->addSubview(view);
    return view;
}
