/*
 * Draws two stacked arrows and turns a left press on one of them into steps of the attached text
 * field. The press is followed to its end inside handleEvent(): one step at once, then another
 * whenever a wait for the next event runs out. _pressedArrow links that loop with drawRect(),
 * which shows the held arrow as pressed.
 */
#include "ZKUserInterface/Controls/ZKTextFieldArrows.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKHeldRepeats.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <cmath>

ZK_DESCRIBE(ZKTextFieldArrows);

ZKRect ZKTextFieldArrows::getArrowRect(Arrow arrow) const {
    const ZKRect bounds = getBounds();
    // An odd height leaves no gap: of 21 pixels, Up gets 10 and Down the other 11.
    const float middle = std::floor(bounds.height / 2);
    return arrow == Up ? ZKRect{0, 0, bounds.width, middle} : ZKRect{0, middle, bounds.width, bounds.height - middle};
}

void ZKTextFieldArrows::step(Arrow arrow) {
    // The enumerator itself is the distance, +1 or -1, and each step starts from the title the
    // last one left.
    _textField->setTitleByDragging(_textField->getTitle(), arrow);
    _textField->sendAction();
}

void ZKTextFieldArrows::handleEvent(ZKEvent* event) {
    const bool isPress = event->getType() == ZKEvent::MouseDown && event->getMouseButton() == ZKEvent::LeftButton;
    if (!isPress || !_textField || !_textField->getIsEnabled() || !_textField->isEditable())
        return Inherited::handleEvent(event);
    const ZKPoint point = convertPointFromScreen(event->getMouseLocation());
    _pressedArrow = ZKPointInRect(point, getArrowRect(Up)) ? Up : Down;
    // Runs on every way out of the loop, so no arrow stays drawn as pressed.
    const ZKScopeExit release([this] {
        _pressedArrow = None;
        setNeedsDisplay();
    });
    setNeedsDisplay();
    step(_pressedArrow);
    for (double delay = ZKHeldRepeats::first; const ZKRef<ZKRootView> rootView = getRootView();
         delay = ZKHeldRepeats::next) {
        const ZKRef<ZKEvent> next = rootView->getNextEvent(delay);
        const bool isHeld = rootView->getPlatformWindow() && rootView->getPlatformWindow()->holdsPointer();
        // Tested anew each round, since the action sent by a step can run code that detaches the
        // field.
        if (!isHeld || !_textField || (next && next->getType() == ZKEvent::MouseUp))
            return;
        if (!next)
            step(_pressedArrow);
    }
}

void ZKTextFieldArrows::drawRect(ZKRect) {
    const bool isEnabled = _textField && _textField->getIsEnabled();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    getAppearance()->drawControl(context, ZKAppearance::TextFieldArrowUp, getArrowRect(Up), 0, ZKAppearance::Off,
                                 isEnabled, _pressedArrow == Up, false);
    getAppearance()->drawControl(context, ZKAppearance::TextFieldArrowDown, getArrowRect(Down), 0, ZKAppearance::Off,
                                 isEnabled, _pressedArrow == Down, false);
}
