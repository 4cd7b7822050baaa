/*
 * A scroller is a slider whose knob also has a length, with two buttons that step it. Left presses
 * are sorted here: one on a button runs a loop of its own until the press ends, and one anywhere
 * else goes to the slider's knob tracking. Both ways change the stored value and send the action,
 * which falls to the clip view when no other responder is set. Drawing and hit testing take their
 * places from the same rectangles, so they agree.
 */
#include "ZKUserInterface/Controls/ZKScroller.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>

ZK_DESCRIBE(ZKScroller)
    .field<&ZKScroller::_knobProportion>("_knobProportion")
    .toOne<&ZKScroller::_clipView>("_clipView", "ZKClipView");

ZKScroller::ZKScroller() { setControlType(ZKAppearance::Scroller); }

void ZKScroller::setKnobProportion(float proportion) {
    // The proportion also sets the page step. With 0.25 visible, the value's whole range covers
    // the other 0.75, so a page is 0.25 / 0.75, a third of the range.
    if (proportion != _knobProportion)
        setNeedsDisplay();
    _knobProportion = proportion;
}

ZKResponder* ZKScroller::getResponder() {
    ZKResponder* responder = Inherited::getResponder();
    return responder ? responder : _clipView;
}

// -- Places

ZKRect ZKScroller::getKnobRect() {
    // Takes the stored value, before any scaling function turns it back, because that one runs
    // evenly along the track.
    return getAppearance()->getKnobRect(ZKAppearance::Scroller, getScrollingBounds(), getStoredValue(),
                                        _knobProportion);
}

ZKRect ZKScroller::getTrackRect() {
    return getAppearance()->getContentRect(ZKAppearance::Scroller, getScrollingBounds());
}

// Both buttons stand at the far end.
ZKRect ZKScroller::getButtonRect(int32_t placeFromEnd) {
    // An empty rectangle stands for no button.
    if (!getAppearance()->hasScrollerButtons())
        return {};
    const ZKRect bounds = getScrollingBounds();
    const auto place = static_cast<float>(placeFromEnd);
    // The buttons are squares as long as the scroller is thick. In horizontal bounds of 200 by 16,
    // place 1 begins at 184 and place 2 at 168.
    return isHorizontal() ? ZKRect{bounds.width - place * bounds.height, 0, bounds.height, bounds.height}
                          : ZKRect{0, bounds.height - place * bounds.width, bounds.width, bounds.width};
}

ZKRect ZKScroller::getIncrementButtonRect() { return getButtonRect(1); }
ZKRect ZKScroller::getDecrementButtonRect() { return getButtonRect(2); }

bool ZKScroller::isScrollable() {
    const ZKRect knob = getKnobRect();
    const ZKRect track = getTrackRect();
    // A knob as long as its track has nowhere to go, even where the proportion is below 1.
    const bool fillsTrack = isHorizontal() ? knob.width == track.width : knob.height == track.height;
    return _knobProportion < 1 && !fillsTrack && getIsEnabled();
}

// -- Drawing

void ZKScroller::drawRect(ZKRect rect) {
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    // A held button's number wins over the plain pressed state, so the appearance can tell which
    // part is down.
    const int32_t pressed = _pressedButton ? _pressedButton : getIsPressed();
    context->saveGraphicsState();
    if (appearance->hasScrollerButtons())
        context->clipToRect(rect);
    appearance->drawControl(context, ZKAppearance::Scroller, getScrollingBounds(), 0, 0, isScrollable(), pressed,
                            false);
    if (isScrollable())
        appearance->drawPart(context, ZKAppearance::Scroller, getScrollingBounds(), getStoredValue(), _knobProportion,
                             getIsEnabled(), pressed, false);
    context->restoreGraphicsState();
}

// -- The pointer

void ZKScroller::handleEvent(ZKEvent* event) {
    if (event->getType() != ZKEvent::MouseDown || event->getMouseButton() != ZKEvent::LeftButton)
        return Inherited::handleEvent(event);
    // The press ends here, so a scroller with nothing to scroll does not track its knob either.
    if (!isScrollable())
        return;
    const ZKPoint point = convertPointFromScreen(event->getMouseLocation());
    const bool hasButtons = getAppearance()->hasScrollerButtons();
    _pressedButton = hasButtons && ZKPointInRect(point, getIncrementButtonRect())   ? ZKAppearance::LastButtonPressed
                     : hasButtons && ZKPointInRect(point, getDecrementButtonRect()) ? ZKAppearance::FirstButtonPressed
                                                                                    : 0;
    if (!_pressedButton)
        return Inherited::handleEvent(event);
    constexpr double timeBeforeRepeating = 0.3;
    constexpr double timeBetweenSteps = 0.02;
    // The first step comes at once, so a short click moves too. The next waits 0.3 seconds, and
    // later ones follow every 0.02 seconds, at most about 50 a second.
    stepWhileButtonPressed();
    double timeout = timeBeforeRepeating;
    while (const ZKRef<ZKRootView> rootView = getRootView()) {
        // A returned event ends the repeating, and a timeout lets it go on. The root view is asked
        // for again because the scroller may have left it during the wait or in a step's action.
        const bool isOver = rootView->getNextEvent(timeout) || !getRootView();
        if (isOver || !rootView->getPlatformWindow() || !rootView->getPlatformWindow()->holdsPointer())
            break;
        stepWhileButtonPressed();
        timeout = timeBetweenSteps;
    }
    _pressedButton = 0;
    setNeedsDisplay();
}

void ZKScroller::stepWhileButtonPressed() {
    // A tenth of the visible part: 0.25 gives steps of 0.025. A proportion of 0 would give no
    // movement at all, so 0.1 takes its place.
    const float step = _knobProportion == 0 ? 0.1f : _knobProportion / 10;
    const float value = getFloatValue();
    if (_pressedButton == ZKAppearance::LastButtonPressed)
        setFloatValue(std::min(value + step, getMaxFloatValue()));
    else if (_pressedButton == ZKAppearance::FirstButtonPressed)
        setFloatValue(std::max(value - step, getMinFloatValue()));
    // Sent at the ends as well, where the value no longer changes.
    sendAction();
    setNeedsDisplay();
}

void ZKScroller::performAction(ZKAction* action) {
    if (action->getName() && action->getName()->isEqual("ZKScrollerButtonPressedAction"_zk))
        stepWhileButtonPressed();
    else
        Inherited::performAction(action);
}
