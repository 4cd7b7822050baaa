// Showing a menu with its submenus, and following the pointer and the keys in them until something is chosen.

#include "Platform/UserInterface/WindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Views/ZKMenuView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <cmath>

namespace {

/// The open menus, each the submenu of an item in the one before.
class MenuTracker {
public:
    // The options are kept by reference and must outlive the tracker. From here on cancel() finds
    // it.
    explicit MenuTracker(const ZKPopUpOptions& options) : _options(options), _owner(findOwner(options)) {
        _running.push_back(this);
    }
    // Out of the list first, so that a cancel() while the windows close no longer meets this
    // tracker.
    ~MenuTracker() {
        std::erase(_running, this);
        closeDownTo(0);
    }
    MenuTracker(const MenuTracker&) = delete;
    MenuTracker& operator=(const MenuTracker&) = delete;

    /// Answers what was chosen.
    ZKRef<ZKMenuItem> run(ZKMenu* menu, ZKPoint place);
    static void cancel(const ZKRootView* owner);

private:
    // The view goes before the control. Without either the owner is null, and then only a cancel()
    // for all menus reaches the tracker.
    static const ZKRootView* findOwner(const ZKPopUpOptions& options) {
        ZKView* view = options.view ? options.view : static_cast<ZKView*>(options.control);
        return view ? view->getRootView() : nullptr;
    }

    // The place in _levels is the depth: 0 is the menu that was asked for, the last one is the
    // submenu opened latest.
    struct Level {
        ZKRef<ZKWindow> window;
        ZKRef<ZKMenuView> view;
    };
    // IsOver chooses the item highlighted in the last menu, IsCancelled chooses nothing.
    enum class Result { GoesOn, IsOver, IsCancelled };

    void open(ZKMenu* menu, ZKPoint place, int32_t selectedIndex, int32_t direction);
    void openSubmenu(bool highlightsFirstItem);
    void closeDownTo(size_t levelCount);
    // The direction comes in as the side that is wished for and goes out as the side that was
    // taken. The origin only helps to find the screen.
    ZKRect findPlace(ZKSize size, ZKPoint corner, ZKPoint origin, int32_t& direction) const;
    ZKEvent* waitForNextEvent();
    int32_t findArrow(size_t level, ZKPoint point) const;
    Result handlePointer(ZKEvent* event);
    Result handleWheel(ZKEvent* event);
    Result handleKey(ZKEvent* event);
    bool mayReturn(ZKPoint point);
    bool endsOpeningClick(ZKEvent* release) const;
    ZKMenuItem* findItemAtPoint(ZKPoint point);
    Result passOn(ZKEvent* event) const;
    ZKMenuView* getView() const { return _levels.back().view; }

    static std::vector<MenuTracker*> _running;

    const ZKPopUpOptions& _options;
    const ZKRootView* _owner; ///< only compared: it may go first
    std::vector<Level> _levels;
    // On the way from an item to its submenu the pointer passes other items, which must not close it.
    bool _hasTurnedBack = false;
    // Pointer events since the last menu was opened, counted by mayReturn() as long as the pointer
    // has not turned back.
    int _eventCount = 0;
    double _lastTime = 0;
    ZKPoint _lastPoint;
    bool _isPointerUsed = false; ///< rather than the keys
    // The click that has opened the menu, until another begins.
    bool _isInOpeningClick = true;
    // Place and time are taken as the tracker is made, before any window opens, for
    // endsOpeningClick() to compare with.
    const ZKPoint _openingPoint = ZKEvent::getLastMouseLocation();
    const double _openingTime = ZKEventLoop::getMainLoop().getTime();
};

std::vector<MenuTracker*> MenuTracker::_running;

// Closes no window itself. It ends the tracking in the root views, and the windows go with the
// tracker.
void MenuTracker::cancel(const ZKRootView* owner) {
    for (const MenuTracker* tracker : _running)
        for (const Level& level : tracker->_levels)
            if (!owner || tracker->_owner == owner)
                level.window->getRootView()->cancelTracking();
}

// -- Opening and closing

void MenuTracker::open(ZKMenu* menu, ZKPoint place, int32_t selectedIndex, int32_t direction) {
    // No level is added for an empty menu. run() and openSubmenu() both notice that and go no
    // further.
    if (menu->getNumberOfItems() == 0)
        return;
    // Before the view gets the menu, so that it starts with items enabled as they are now.
    menu->update();
    const ZKRef<ZKMenuView> view = ZKNew<ZKMenuView>();
    view->setMenu(menu, _options.font, _options.textAlignment, _options.showsKeys);
    ZKSize size = view->getContentSize();
    // Only the first menu has to be as large as what it hangs from; submenus are as large as their
    // items need.
    if (_levels.empty()) {
        size.width = std::max(size.width, _options.minimumSize.width);
        size.height = std::max(size.height, _options.minimumSize.height);
    }
    view->setFrame({0, 0, size.width, size.height});
    view->layoutItems();
    // With the place at y = 300.7 and the selected item 40 below the top of the view, the corner
    // is at 300 - 40 = 260, and the item stands at 300. The index 0 moves nothing.
    const bool isSelected = selectedIndex > 0 && selectedIndex < menu->getNumberOfItems();
    const ZKPoint corner{std::floor(place.x),
                         std::floor(place.y) - (isSelected ? view->getItemRect(selectedIndex).y : 0)};
    const ZKRect frame = findPlace(size, corner, place, direction);
    view->setFrame({0, 0, frame.width, frame.height});
    // If the screen begins at 280, the frame moves from 260 to 280. Scrolling by those 20 puts the
    // item back at 280 + 40 - 20 = 300.
    if (isSelected)
        view->scrollBy(frame.y - corner.y); // it still stands at the place
    // This menu is not among the levels yet, so their number is its depth. With the path {2, 0}
    // the first menu marks 2 and its submenu 0.
    view->setMarkedIndex(_levels.size() < _options.markedPath.size() ? _options.markedPath[_levels.size()] : -1);
    view->setDirection(direction);
    view->highlightItem(selectedIndex);
    view->scrollToItem(selectedIndex);

    const ZKRef<ZKWindow> window = ZKNew<ZKWindow>();
    window->initWithStyleMask(ZKWindow::Menu);
    window->setTitle("Menu"_zk);
    window->addSubview(view);
    window->setContentRect(frame);
    ZKRootView::hideAnyToolTip();
    window->makeKeyAndOrderFront();
    // Last, as findPlace() and the depth above count on finding only the menus before this one.
    _levels.push_back({window, view});
    _hasTurnedBack = false;
    _eventCount = 0;
}

// On the screen of the place where the menu was asked for, and no higher than that.
ZKRect MenuTracker::findPlace(ZKSize size, ZKPoint corner, ZKPoint origin, int32_t& direction) const {
    const platform::WindowSystem* desktop = platform::WindowSystem::current();
    // Without a window system there is no screen to fit into, and the wish is taken as it is.
    if (!desktop)
        return {corner.x, corner.y, size.width, size.height};
    // A submenu is looked up by its parent's left edge and not by its own corner, which may
    // already lie on the next screen.
    const ZKRect parent = _levels.empty() ? ZKRect{origin.x, 0, 0, 0} : _levels.back().window->getFrame();
    const platform::PixelRect area = desktop->workArea({ZKTruncate(parent.x), ZKTruncate(origin.y)});
    const auto left = static_cast<float>(area.x);
    const auto right = static_cast<float>(area.x + area.width);
    const auto top = static_cast<float>(area.y);
    const auto bottom = static_cast<float>(area.y + area.height);
    // What is higher than the screen is cut to its height; the rest is reached by scrolling.
    ZKRect frame{corner.x, corner.y, size.width, std::min(size.height, bottom - top)};
    if (!_levels.empty()) { // beside its menu, wherever there is room
        // If the screen ends at 1000, a parent at 700 with a width of 200 and a submenu 150 wide
        // would reach 1050. So it goes left, to 700 - 150 = 550, and the menus after it start out
        // leftwards too. The side is changed once at most; if neither has room, the limits below
        // push the submenu over its parent.
        if (direction == ZKAppearance::Right && frame.x + frame.width > right)
            direction = ZKAppearance::Left;
        else if (direction == ZKAppearance::Left && parent.x - frame.width < left)
            direction = ZKAppearance::Right;
        frame.x = direction == ZKAppearance::Left ? parent.x - frame.width : parent.x + parent.width;
    } else if (_options.titleHeight > 0 && frame.y + size.height > bottom) { // the title stays in sight
        // On a screen from 0 to 1000, a menu 300 high at 900 under a title of 20 has 880 above and
        // 100 below. It moves to 900 - 320 = 580 and ends at 880, where the title begins. A menu
        // higher than the screen takes the larger of the two rooms as its height instead, and
        // scrolls.
        const float roomAbove = frame.y - _options.titleHeight - top;
        const float roomBelow = bottom - frame.y;
        const bool isHigherThanScreen = size.height > bottom - top;
        if (isHigherThanScreen)
            frame.height = std::max(roomAbove, roomBelow);
        if (roomAbove >= frame.height && (!isHigherThanScreen || roomAbove > roomBelow))
            frame.y -= _options.titleHeight + frame.height;
    }
    // The left and upper limits are applied last, so that they win where the frame is larger than
    // the area.
    frame.x = std::max(left, std::min(frame.x, right - frame.width));
    frame.y = std::max(top, std::min(frame.y, bottom - frame.height));
    return frame;
}

void MenuTracker::openSubmenu(bool highlightsFirstItem) {
    ZKMenuView* view = getView();
    const ZKRef<ZKMenuItem> item = view->getHighlightedItem();
    if (!item || !item->hasSubmenu())
        return;
    const ZKRect rect = view->getItemRect(view->getHighlightedIndex());
    open(item->getSubmenu(), view->convertPointToScreen({rect.x + rect.width, rect.y}), -1, view->getDirection());
    // An empty submenu has opened nothing. Then the last view is still the old one, and its
    // highlight must not move on.
    if (highlightsFirstItem && getView() != view)
        getView()->highlightNextItem(1);
}

// The number is how many menus stay: level + 1 keeps that level and closes those after it.
void MenuTracker::closeDownTo(size_t levelCount) {
    while (_levels.size() > levelCount) {
        // Taken out of the list before it closes, so that whatever closing sets off finds only the
        // menus that stay. The local copy keeps the window until then.
        const Level level = std::move(_levels.back());
        _levels.pop_back();
        level.window->close();
    }
}

// -- What the user does

// True once the pointer has moved away from the submenu, or has rested.
bool MenuTracker::mayReturn(ZKPoint point) {
    constexpr int manyEvents = 35;
    constexpr double restingTime = 0.9;
    const double now = ZKEventLoop::getMainLoop().getTime();
    const float dx = point.x - _lastPoint.x;
    const float dy = point.y - _lastPoint.y;
    // The first event after opening has no former point to compare with. After that, 5 to the
    // right and 3 down still counts as on the way, 3 to the right and 5 down as turned back. It
    // stays so until open() resets it.
    if (_eventCount > 0 && (dx < 0 || dy < 0 || std::abs(dy) > std::abs(dx) || now - _lastTime > restingTime))
        _hasTurnedBack = true;
    _lastPoint = point;
    _lastTime = now;
    // The 36th event gives the pointer free in any case, so that a slow hand isn't held for ever.
    return _hasTurnedBack || ++_eventCount > manyEvents;
}

// While the pointer rests on an arrow, the menu moves on.
ZKEvent* MenuTracker::waitForNextEvent() {
    // At most 25 steps of 16 in a second, thus 400.
    constexpr double stepTime = 0.04;
    constexpr float distance = 16;
    for (;;) {
        const ZKRef<ZKRootView> rootView = getView()->getRootView();
        const int32_t arrow = _isPointerUsed ? findArrow(_levels.size() - 1, ZKEvent::getLastMouseLocation()) : -1;
        // Nothing has to move by itself, so the wait needs no time limit.
        if (arrow < 0 || !rootView)
            return getView()->waitForNextEvent();
        if (ZKEvent* event = rootView->getNextEvent(stepTime))
            return event;
        // No event means either that the step is over or that the tracking was ended. Null in the
        // second case makes run() end without a choice.
        if (!rootView->canFollowPointer())
            return nullptr;
        getView()->scrollBy(arrow == ZKAppearance::Up ? -distance : distance);
    }
}

int32_t MenuTracker::findArrow(size_t level, ZKPoint point) const {
    ZKMenuView* view = _levels[level].view;
    return view->getArrowAtPoint(view->convertPointFromScreen(point));
}

MenuTracker::Result MenuTracker::handleWheel(ZKEvent* event) {
    constexpr float pixelsPerStep = 10;
    if (event->getWheelAxis() != 0)
        return Result::GoesOn;
    // From the last menu back, as a submenu may lie over the one before it. The menu under the
    // pointer scrolls, even if a submenu of it is open.
    for (size_t level = _levels.size(); level-- > 0;) {
        ZKMenuView* view = _levels[level].view;
        if (!ZKPointInRect(view->convertPointFromScreen(event->getMouseLocation()), view->getBounds()))
            continue;
        const ZKRect formerPlace = view->getItemRect(0);
        view->scrollBy(-pixelsPerStep * static_cast<float>(event->getWheelDelta()));
        // Nothing has moved, as at the end of the items, so an open submenu still stands beside
        // its item.
        if (view->getItemRect(0) == formerPlace)
            return Result::GoesOn;
        closeDownTo(level + 1); // a submenu would stand beside another item now
        // The pointer has not moved, but another item lies under it now.
        return handlePointer(event);
    }
    return Result::GoesOn;
}

MenuTracker::Result MenuTracker::handlePointer(ZKEvent* event) {
    const ZKPoint point = event->getMouseLocation();
    const auto findItem = [&](const Level& level) {
        return level.view->getItemIndexAtPoint(level.view->convertPointFromScreen(point));
    };
    // Asked at every event, also inside the last menu, since it notes point and time for the next
    // comparison.
    const bool isReturning = mayReturn(point);
    const int32_t index = findItem(_levels.back());
    // Outside of the items the index is negative, which is passed on too and takes the highlight
    // away.
    if (index != getView()->getHighlightedIndex())
        getView()->highlightItem(index);
    if (index >= 0) {
        openSubmenu(false);
        return Result::GoesOn;
    }
    // Over an item of a menu before this one, other than that which has opened it.
    for (size_t level = _levels.size() - 1; level-- > 0;) {
        const int32_t otherIndex = findItem(_levels[level]);
        if (otherIndex < 0 && findArrow(level, point) < 0)
            continue;
        // With three menus open, the item in the second that has opened the third changes nothing.
        // The item in the first that has opened the second closes the third, as 0 + 2 < 3. After
        // closing, the same event is handled again with that menu as the last, which highlights
        // the item and opens its submenu. As menus only become fewer, this ends.
        if (isReturning && (otherIndex != _levels[level].view->getHighlightedIndex() || level + 2 < _levels.size())) {
            closeDownTo(level + 1);
            return handlePointer(event);
        }
        return Result::GoesOn;
    }
    return passOn(event);
}

// A hand trembles while it clicks. Who wants to choose in one go moves to an item, or rests on the first.
bool MenuTracker::endsOpeningClick(ZKEvent* release) const {
    constexpr float tremble = 6;
    constexpr double restingTime = 0.4;
    const ZKPoint point = release->getMouseLocation();
    // 4 across and 4 down is a distance of 5.7 and still trembling, 5 and 5 is 7.1 and a choice.
    // Near and soon must both hold: a longer rest on the same point chooses too.
    return _isInOpeningClick && std::hypot(point.x - _openingPoint.x, point.y - _openingPoint.y) < tremble &&
           ZKEventLoop::getMainLoop().getTime() - _openingTime < restingTime;
}

MenuTracker::Result MenuTracker::passOn(ZKEvent* event) const {
    return _options.closesWith && _options.closesWith(event) ? Result::IsCancelled : Result::GoesOn;
}

// Keys act on the last menu alone. Left in the first menu, or Right on an item without a submenu,
// finds no branch and goes to closesWith, which may close the menu for it.
MenuTracker::Result MenuTracker::handleKey(ZKEvent* event) {
    ZKMenuView* view = getView();
    const ZKMenuItem* item = view->getHighlightedItem();
    const int32_t flags = event->getKeyFlags();
    ZKString* keys = event->getKeySequence();
    const char16_t character = keys && keys->getLength() > 0 ? keys->getCharacterAtIndex(0) : u'\0';
    constexpr char16_t escape = 27;
    constexpr char16_t enter = 13;
    if (character == escape)
        return Result::IsCancelled;
    if (flags & ZKEvent::DownKey)
        view->highlightNextItem(1);
    else if (flags & ZKEvent::UpKey)
        view->highlightNextItem(-1);
    else if (flags & ZKEvent::LeftKey && _levels.size() > 1)
        closeDownTo(_levels.size() - 1);
    else if ((flags & ZKEvent::RightKey || character == enter) && item && item->hasSubmenu())
        openSubmenu(true);
    else if (character == enter)
        return Result::IsOver;
    else
        return passOn(event);
    // A pointer that still rests on an arrow would otherwise go on scrolling the menu away from
    // the item the keys have reached.
    _isPointerUsed = false;
    getView()->scrollToItem(getView()->getHighlightedIndex());
    return Result::GoesOn;
}

/// Also in a menu to which the pointer has jumped back, past the submenu that is still open.
ZKMenuItem* MenuTracker::findItemAtPoint(ZKPoint point) {
    for (size_t level = _levels.size(); level-- > 0;) {
        ZKMenuView* view = _levels[level].view;
        const int32_t index = view->getItemIndexAtPoint(view->convertPointFromScreen(point));
        if (index < 0)
            continue;
        // The menus after this one belong to another item. If it is the highlighted one, its
        // submenu may stay open.
        if (index != view->getHighlightedIndex())
            closeDownTo(level + 1);
        view->highlightItem(index);
        return view->getHighlightedItem();
    }
    return nullptr;
}

ZKRef<ZKMenuItem> MenuTracker::run(ZKMenu* menu, ZKPoint place) {
    open(menu, place, _options.selectedIndex, ZKAppearance::Right);
    Result result = _levels.empty() ? Result::IsCancelled : Result::GoesOn;
    // The release of the click that has opened the menu does not close it.
    for (bool isFirst = true; result == Result::GoesOn; isFirst = false) {
        // Held until the event has been handled.
        const ZKRef<ZKEvent> event = waitForNextEvent();
        if (!event)
            return nullptr;
        switch (event->getType()) {
        // A new press ends the opening click, so its release chooses even if it is near and soon.
        case ZKEvent::MouseDown: _isInOpeningClick = false; [[fallthrough]];
        case ZKEvent::MouseMoved:
            _isPointerUsed = true;
            result = handlePointer(event);
            break;
        case ZKEvent::ScrollWheel: result = handleWheel(event); break;
        case ZKEvent::KeyDown:
        case ZKEvent::KeyRepeat: result = handleKey(event); break;
        case ZKEvent::MouseUp:
            // A release on an arrow was meant for scrolling.
            if (isFirst || endsOpeningClick(event) || findArrow(_levels.size() - 1, event->getMouseLocation()) >= 0)
                break;
            // A release outside of all menus finds no item, and the null that is returned closes
            // them.
            if (ZKMenuItem* item = findItemAtPoint(event->getMouseLocation()); !item || !item->hasSubmenu())
                return item;
            openSubmenu(false); // that its title was clicked chooses nothing yet
            break;
        default: break;
        }
    }
    // Only Enter leads to IsOver; a choice with the pointer has returned above.
    return result == Result::IsOver ? getView()->getHighlightedItem() : nullptr;
}

} // namespace

void ZKMenu::cancelTracking(const ZKRootView* rootView) { MenuTracker::cancel(rootView); }

ZKMenuItem* ZKMenu::popUp(ZKPoint place, const ZKPopUpOptions& options) {
    // Events are handled while the menu is open, and they may release the menu or the control.
    const ZKRef<ZKMenu> self = this;
    const ZKRef<ZKControl> control = options.control;
    _isOpen = true;
    ZKRef<ZKMenuItem> item;
    {
        const ZKScopeExit end([this] { _isOpen = false; });
        // The tracker lives for this statement only. Its windows are closed and _isOpen is false
        // before the action is performed, which may itself open a menu.
        item = MenuTracker(options).run(this, place);
    }
    if (!item)
        return nullptr;
    // For this choice alone: performAction() clears it, also when the timer calls it later.
    item->setControl(control);
    if (_sendsActionsAsynchronously)
        item->performActionAsynchronously();
    else
        item->performAction();
    // The action may have removed the item from its menu, and this may be the last reference. The
    // caller still gets a valid pointer, but has to retain it to keep it.
    return item.autorelease();
}
