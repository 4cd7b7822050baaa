/*
 * Opens a menu below the button, and can also act as a plain button when it is clicked quickly.
 * handleEvent tells the two apart by waiting briefly for the mouse to come up, then either sends
 * the action or calls popUpMenu. While the menu is open, getCurrentPullDownButton names the button
 * it belongs to. Unlike a choice that sticks, nothing here records which item was picked.
 */
#include "ZKUserInterface/Controls/ZKPullDownButton.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKRootView.h"

ZK_DESCRIBE(ZKPullDownButton)
    .toOne<&ZKPullDownButton::_menu>("_menu", "ZKMenu")
    .field<&ZKPullDownButton::_sendsActionOnClick>("_sendsActionOnClick");

namespace {

// Set only while popUpMenu runs. It owns nothing; the reference that popUpMenu holds keeps the
// button alive meanwhile.
ZKPullDownButton* currentPullDownButton = nullptr;

} // namespace

ZKPullDownButton* ZKPullDownButton::getCurrentPullDownButton() { return currentPullDownButton; }

ZKPullDownButton::ZKPullDownButton() {
    setControlType(ZKAppearance::PullDownButton);
    setTextAlignment(ZKGraphicsContext::AlignLeft);
}

void ZKPullDownButton::setMenu(ZKMenu* menu) {
    ZKAssertNamed(menu, "menu != 0");
    _menu = menu;
}

void ZKPullDownButton::setObjectValue(ZKObject* object) {
    if (object && object->isMemberOfClassWithName("ZKString"_zk))
        setStringValue(static_cast<ZKString*>(object));
    else
        Inherited::setObjectValue(object);
}

// -- The menu

void ZKPullDownButton::popUpMenu() {
    const ZKRef<ZKPullDownButton> self = this; // what is chosen may remove it
    // Held because breakResponderChain or setMenu may drop _menu while it is open.
    const ZKRef<ZKMenu> menu = _menu;
    const ZKRect bounds = getBounds();
    currentPullDownButton = this;
    // Declared after self and therefore destroyed before it, so the pointer is cleared before the
    // button can go away, on whichever way out.
    const ZKScopeExit end([] { currentPullDownButton = nullptr; });
    if (menu)
        menu->popUp(convertPointToScreen({bounds.x, bounds.y + bounds.height - 1}),
                    {.minimumSize = {bounds.width, 0}, .font = getAppearance()->getSystemFont(), .view = this});
}

void ZKPullDownButton::handleEvent(ZKEvent* event) {
    // Begins as the event itself, so that a plain key press reaches the key handling below.
    ZKRef<ZKEvent> next = event;
    if (event->getType() == ZKEvent::MouseDown && event->getMouseButton() == ZKEvent::LeftButton) {
        if (!getIsEnabled() || !getRootView())
            return;
        constexpr double quickClickTime = 0.5;
        // Without _sendsActionOnClick there is no wait, and the menu opens at once. Otherwise a
        // mouse-up within the time counts as a click, while a timeout or another event opens the
        // menu.
        next = _sendsActionOnClick ? getRootView()->getNextEvent(quickClickTime) : nullptr;
        if (next && next->getType() == ZKEvent::MouseUp)
            return sendAction();
        // Asked again, because the button may have left its root view during the wait.
        if (getRootView())
            popUpMenu();
    }
    // The wait may have taken a key press out of the queue; it is handled here instead of being
    // lost.
    if (!next || next->getType() != ZKEvent::KeyDown)
        return;
    if (next->getKeyFlags() & (ZKEvent::UpKey | ZKEvent::DownKey) && getIsEnabled() && getRootView())
        popUpMenu();
    else if (next->getKeySequence() && next->getKeySequence()->isEqual("\t"_zk))
        Inherited::handleEvent(next);
}

// -- Drawing

void ZKPullDownButton::drawRect(ZKRect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    if (getIsBordered())
        appearance->drawControl(context, ZKAppearance::PullDownButton, getBounds(), getBorderStyle(), 0, getIsEnabled(),
                                getIsPressed(), isFocused());
    // An image takes the place of the title.
    if (getImage())
        drawImage();
    else
        appearance->drawTitle(context, ZKAppearance::PullDownButton, getBounds(),
                              getCroppedTitle(ZKAppearance::PullDownButton), getFont(), getTextAlignment(),
                              getIsEnabled(), getIsPressed(), isFocused());
}

// -- Every object's

void ZKPullDownButton::applyToSubviews(ZKLocale* locale, ZKString* table) {
    // The menu is no subview, so it has to be localized separately.
    if (_menu)
        _menu->localize(locale, getLocalizationTable(table));
    Inherited::applyToSubviews(locale, table);
}

void ZKPullDownButton::breakResponderChain() {
    _menu = nullptr;
    Inherited::breakResponderChain();
}

void ZKPullDownButton::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_menu);
}

void ZKPullDownButton::initWithCoder(ZKCoder* coder) {
    // The order must match encodeWithCoder: the inherited part, then the menu.
    Inherited::initWithCoder(coder);
    _menu = coder->decodeObjectOfKind<ZKMenu>();
}
