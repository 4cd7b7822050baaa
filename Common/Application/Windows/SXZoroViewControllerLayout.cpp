// Above the note view stand the inspectors that the user has chosen, in rows, and below them the tool bar.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Windows/SXZoroViewController.h"
#include "Common/UserInterface/Inspectors/SXInspector.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKToolBoxView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float margin = 12;
constexpr float toolBarHeight = 20;
// 20 and 12 make 32, which layoutViews adds to the top of the bar to get that of the note view.
constexpr float toolBarDistance = toolBarHeight + margin; ///< from its top to the note view

void storeChoice(ZKString* key, bool shows) {
    ZKPreferences::getDefaultPreferences()->setObjectForKey(ZKNumber::createWithBool(shows), key);
}

} // namespace

/// Lives while the room for the note view changes.
class SXZoroViewController::LayoutChange {
public:
    // Has to be made before anything moves, since the visible part is saved here. Whether to keep
    // the lower edge is asked once, so finish restores only what was saved, even if the controller
    // would answer otherwise by then.
    explicit LayoutChange(SXZoroViewController* controller)
        : _controller(controller), _keepsBottom(controller->_zoroView && controller->keepsVisibleBottomOnLayout()) {
        if (_keepsBottom)
            controller->_zoroView->saveVisibleRect();
    }
    // To be called once the change is made, as there is no destructor that would do it. The layout
    // comes first, because the lower edge can only be restored in the new frame.
    void finish() {
        _controller->layoutViews();
        if (_keepsBottom)
            _controller->_zoroView->restoreSavedVisibleBottom();
    }

private:
    const ZKRef<SXZoroViewController> _controller;
    const bool _keepsBottom;
};

// -- Tool bar

void SXZoroViewController::createToolBarViews() {
    // Needs _zoroView, whose tools fill the box. The two views are in no window until
    // setShowsToolBar adds them, and layoutToolBar then gives them their places.
    _toolBoxView = ZKNew<ZKToolBoxView>();
    _toolBoxView->setFrame({margin, 38, 120, toolBarHeight});
    _toolBoxView->setToolBox(_zoroView->getToolBox());
    _toolBoxView->sizeToFit();
    _toolBarView = ZKNew<ZKView>();
    _toolBarView->setAutoresizingMask(ZKViewWidthSizable);
}

void SXZoroViewController::setShowsToolBar(bool shows) {
    if (_showsToolBar == shows)
        return;
    LayoutChange change(this);
    // Set before finish, because layoutViews reads it to decide whether the bar takes up room.
    _showsToolBar = shows;
    // A window that has not made its tool bar views has null here, and they are skipped.
    for (ZKView* view : {static_cast<ZKView*>(_toolBoxView), _toolBarView.get()})
        if (view && shows)
            getWindow()->addSubview(view);
        else if (view)
            view->removeFromSuperview();
    _zoroView->setShowsInspector(shows);
    change.finish();
    storeChoice("SXShowsToolBar"_zk, shows);
}

ZKRect SXZoroViewController::getInspectorFrame() {
    if (!_toolBarView)
        ZKNotImplemented();
    return _toolBarView->getFrame();
}

// -- View controllers

ZKString* SXZoroViewController::getShowsPreferenceKey(ZKString* classname) {
    // The key begins with the class of this very object, so windows of different classes remember
    // their choices apart. An SXZoroViewController with the inspector SXInspectorMidiSend gets
    // SXZoroViewController_Shows_SXInspectorMidiSend.
    return ZKString::createWithFormat("%@_Shows_%@", getClassDescription()->getClassname(), classname);
}

// Looks into the dictionary first and otherwise makes the controller through the class table. The
// dictionary holds it from then on, shown or hidden, until closeAndDetach empties it.
ZKViewController* SXZoroViewController::getViewController(ZKString* classname) {
    if (auto* viewController = _viewControllers->getObjectForKey<ZKViewController>(classname))
        return viewController;
    const ZKClassTable* table = ZKClassTable::find(classname->getCString());
    // A name gives null if it belongs to no class, to one without a factory or to one that is no
    // view controller. The static_cast below relies on the last test.
    if (!table || !table->getFactory() || !table->isSubclassOf(*ZKTableOfClass<ZKViewController>))
        return nullptr;
    const ZKRef<ZKObject> object = ZKRef<ZKObject>::adopt(table->getFactory()());
    object->init();
    auto* viewController = static_cast<ZKViewController*>(object.get());
    if (auto* inspector = ZKCast<SXInspector>(viewController))
        inspector->setOwnerView(_zoroView);
    ZKView* view = viewController->getView();
    view->setAutoresizesSubviews(true);
    view->setAutoresizingMask(ZKViewWidthSizable);
    _viewControllers->setObjectForKey(viewController, classname);
    return viewController;
}

// Asks the list of what is shown and not the dictionary, which keeps hidden controllers as well.
bool SXZoroViewController::isShowingViewController(ZKString* classname) {
    return std::ranges::any_of(_shownViewControllers, [classname](ZKViewController* viewController) {
        return viewController->isMemberOfClassWithName(classname);
    });
}

void SXZoroViewController::setShowsViewController(ZKString* classname, bool shows) {
    const ZKRef<ZKViewController> viewController = getViewController(classname);
    if (!viewController)
        return;
    LayoutChange change(this);
    // Looking at isViewInstalled keeps a repeated call with the same choice from adding the
    // controller to the list twice.
    if (shows && !viewController->isViewInstalled()) {
        viewController->installViewInView(getWindow()->getRootView(), viewController->getView()->getBounds());
        _shownViewControllers.add(viewController);
    } else if (!shows && viewController->isViewInstalled()) {
        viewController->removeViewFromSuperview();
        _shownViewControllers.remove(viewController);
    }
    ZKString* key = getShowsPreferenceKey(classname);
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    // A missing key is asked about separately, so that a first choice of false is stored too. An
    // equal choice is not written again.
    if (!preferences->getObjectForKey(key) || preferences->getBoolForKey(key) != shows)
        storeChoice(key, shows);
    change.finish();
    updateInspectors(true);
}

// The order of the names becomes the order in which the views stand. Each name goes through
// setShowsViewController, so its controller is made even if it stays hidden.
void SXZoroViewController::restoreShownViewControllers(ZKList* classnames) {
    for (ZKString* classname : ZKEach<ZKString>(classnames))
        setShowsViewController(classname,
                               ZKPreferences::getDefaultPreferences()->getBoolForKey(getShowsPreferenceKey(classname)));
}

// -- Layout

// The height of a row is that of the highest view so far.
ZKRect SXZoroViewController::getFrameForViewController(ZKViewController* viewController) {
    // Places the shown views one after the other until it comes to the one asked for. Only their
    // sizes are read, so layoutViews may move them meanwhile. With a width of 600, views of 300
    // and 280 share a row: after the first, 600 - 312 = 288 remain, which is more than 280. After
    // the second it is -4, and a third view begins a new row.
    const float width = getWindow()->getContentSize().width - 2 * margin;
    ZKPoint place{margin, getContentTop() + margin};
    float remainingWidth = width;
    float rowHeight = 0;
    for (ZKViewController* shown : _shownViewControllers) {
        const ZKRect frame = shown->getView()->getFrame();
        if (remainingWidth <= frame.width) {
            place = {margin, place.y + rowHeight + margin};
            remainingWidth = width;
        }
        if (shown == viewController)
            return {place.x, place.y, frame.width, frame.height};
        rowHeight = std::max(rowHeight, frame.height);
        place.x += frame.width + margin;
        remainingWidth -= frame.width + margin;
    }
    ZKRaiseException("ZKInternalInconsistencyException", "getFrameForViewController(): controller not installed");
}

void SXZoroViewController::layoutViews() {
    if (!getWindow())
        return;
    willLayoutViews();
    const bool hasViewsAbove = _showsToolBar || !_shownViewControllers.isEmpty();
    float top = getContentTop() + (hasViewsAbove ? margin : 0);
    for (ZKViewController* shown : _shownViewControllers) {
        const ZKRect frame = getFrameForViewController(shown);
        shown->getView()->setFrame(frame);
        // The next layout reads the width again, so a view that had grown with the window would
        // upset its row.
        shown->getView()->setAutoresizingMask(0);
        // The maximum counts, since a later view may be lower than one beside it. With content
        // that begins at 0, a view of height 50 stands at 12 and gives 12 + 50 - 1 + 12 = 73. The
        // tool bar goes there, and the note view to 73 + 32 = 105.
        top = std::max(top, frame.y + frame.height - 1 + margin);
    }
    if (_showsToolBar) {
        layoutToolBar(top);
        top += toolBarDistance;
    }
    // The frame of the note view lies outside the window, but for its upper edge.
    const ZKSize content = getWindow()->getContentSize();
    // With a content of 800 by 600 and a top of 105, the frame runs from -1 to 801 across and from
    // 105 to 601 down.
    if (ZKScrollView* scrollView = _zoroView ? _zoroView->getEnclosingScrollView() : nullptr)
        scrollView->setFrame({-1, top, content.width + 2, content.height - top + 1});
    // Has to follow layoutToolBar, because it reads the frame of the strip.
    layoutToolInspector();
    getWindow()->getRootView()->setNeedsDisplay();
    SXSonopticApplication::getApplication()->updateInspectorMenuItems();
}

void SXZoroViewController::layoutToolBar(float top) {
    float left = margin;
    if (_toolBoxView) {
        const ZKRect frame = _toolBoxView->getFrame();
        _toolBoxView->setFrame({left, top, frame.width, frame.height});
        left += frame.width + margin;
    }
    // In a window 800 wide, with a box of 120 and nothing reserved, the strip begins at 12 + 120 +
    // 12 = 144 and ends at 788, which makes 644. Where the window is too narrow, the width is 0
    // and not negative.
    const float right = getWindow()->getContentSize().width - margin - getToolBarReservedWidth();
    if (_toolBarView)
        _toolBarView->setFrame({left, top, std::max(0.F, right - left), toolBarHeight});
}

void SXZoroViewController::layoutToolInspector() {
    auto* inspector = _zoroView ? ZKCast<SXInspector>(_zoroView->getInspectorPanel()) : nullptr;
    if (!inspector || !_toolBarView || !inspector->isViewInstalled())
        return;
    ZKRect frame = _toolBarView->getFrame();
    const float height = inspector->getView()->getFrame().height;
    // A higher inspector is centered on the strip: with 27 against 20 it begins trunc(3.5) = 3
    // further up. A lower one gets the strip's height.
    if (height > frame.height) {
        frame.y -= std::trunc((height - frame.height) / 2);
        frame.height = height;
    }
    inspector->getView()->setFrame(frame);
}
