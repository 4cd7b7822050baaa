#include "ZKUserInterface/Views/ZKMenuBar.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(ZKMenuBar);

void ZKMenuBar::installInWindow(ZKWindow* window) {
    ZKApplication* application = ZKApplication::getApplication();
    if (!application || application->getMainMenu()->getNumberOfItems() == 0 || findInWindow(window))
        return;
    const ZKRef<ZKMenuBar> bar = ZKNew<ZKMenuBar>();
    bar->setMenu(application->getMainMenu());
    bar->installInRootView(window->getRootView());
}

void ZKMenuBar::removeFromWindow(ZKWindow* window) {
    if (ZKMenuBar* bar = findInWindow(window))
        bar->removeFromRootView();
}

float ZKMenuBar::getMenuWidth(ZKWindow* window) {
    ZKMenuBar* bar = findInWindow(window);
    return bar ? bar->getFittingSize().width : 0;
}

ZKMenuBar* ZKMenuBar::findInWindow(ZKWindow* window) {
    for (ZKMenuBar* bar : ZKEach<ZKMenuBar>(window->getRootView()->getSubviews()))
        return bar;
    return nullptr;
}

float ZKMenuBar::getContentTop(ZKWindow* window) {
    float top = 0;
    for (ZKToolbar* bar : ZKEach<ZKToolbar>(window->getRootView()->getSubviews()))
        top = std::max(top, bar->getFrame().y + bar->getFrame().height);
    return top;
}

// -- Places

ZKSize ZKMenuBar::getFittingSize() {
    ZKSize size;
    for (int32_t index = 0; index < _menu->getNumberOfItems(); ++index) {
        const ZKRect rect = getItemRect(index);
        size = {rect.x + rect.width, std::max(size.height, rect.height)};
    }
    return size;
}

ZKRect ZKMenuBar::getItemRect(int32_t wantedIndex) {
    ZKRect rect;
    for (int32_t index = 0; index <= wantedIndex; ++index) {
        const ZKSize size = getAppearance()->getMenuItemSize(_menu->getItemAtIndex(index)->getTitle(), nullptr, false);
        rect = {rect.x + rect.width, 0, std::ceil(size.width), std::ceil(size.height)};
    }
    return rect;
}

int32_t ZKMenuBar::getItemIndexAtPoint(ZKPoint point) {
    for (int32_t index = 0; index < _menu->getNumberOfItems(); ++index)
        if (ZKPointInRect(point, getItemRect(index)))
            return index;
    return -1;
}

// -- Drawing

void ZKMenuBar::drawRect(ZKRect rect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    ZKAppearance* appearance = getAppearance();
    appearance->drawWindowBackground(context, getBounds(), rect);
    for (int32_t index = 0; index < _menu->getNumberOfItems(); ++index) {
        ZKMenuItem* item = _menu->getItemAtIndex(index);
        // Closed again, while what was chosen may still ask the user something.
        const bool isOpen = index == _openIndex && item->getSubmenu()->isOpen();
        appearance->drawMenuItem(context, getItemRect(index), item->getTitle(), nullptr, ZKGraphicsContext::AlignCenter,
                                 false, true, isOpen, false, false, ZKAppearance::Right);
    }
}

// -- Opening menus: once one is open, the pointer and the arrow keys go from one to the next

void ZKMenuBar::handleEvent(ZKEvent* event) {
    if (event->getType() != ZKEvent::MouseDown || event->getMouseButton() != ZKEvent::LeftButton)
        return Inherited::handleEvent(event);
    openMenus(getItemIndexAtPoint(convertPointFromScreen(event->getMouseLocation())));
}

bool ZKMenuBar::openWithKey(ZKWindow* window, ZKEvent* event) {
    constexpr int32_t number = 10;
    const bool isKey = event->getType() == ZKEvent::KeyDown && event->getKeyFlags() == ZKEvent::FunctionKey &&
                       event->getKeyTitleCharacter() == number;
    const ZKRef<ZKMenuBar> bar = isKey ? findInWindow(window) : nullptr;
    if (!bar)
        return false;
    ZKResponder* writer = window->getFirstResponder();
    if (writer && writer->getResignsFirstResponderASAP())
        window->makeFirstResponder(window->getDefaultFirstResponder()); // as a click does
    bar->openMenus(0);
    return true;
}

void ZKMenuBar::openMenus(int32_t firstIndex) {
    for (int32_t index = firstIndex; index != -1 && getRootView();)
        index = openMenu(index);
}

int32_t ZKMenuBar::openMenu(int32_t index) {
    const ZKRef<ZKMenuItem> item = _menu->getItemAtIndex(index);
    if (!item->hasSubmenu()) {
        item->update();
        if (item->isEnabled())
            item->performAction();
        return -1;
    }
    _openIndex = index;
    setNeedsDisplay();
    int32_t next = -1;
    ZKPopUpOptions options;
    options.view = this;
    options.showsKeys = true;
    options.titleHeight = getItemRect(index).height;
    options.closesWith = [&](ZKEvent* event) {
        const int32_t count = _menu->getNumberOfItems();
        if (!getRootView())
            return true;
        if (event->isMouseEvent())
            next = getItemIndexAtPoint(convertPointFromScreen(event->getMouseLocation()));
        else if (event->getKeyFlags() & ZKEvent::LeftKey)
            next = (index + count - 1) % count;
        else if (event->getKeyFlags() & ZKEvent::RightKey)
            next = (index + 1) % count;
        if (next == index)
            next = -1;
        return next != -1;
    };
    const ZKRect rect = getItemRect(index);
    item->getSubmenu()->popUp(convertPointToScreen({rect.x, rect.y + rect.height}), options);
    _openIndex = -1;
    setNeedsDisplay();
    return next;
}
