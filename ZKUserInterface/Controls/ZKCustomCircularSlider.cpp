/*
 * Draws a knob and follows the mouse from press to release in an event loop of its own. A left
 * press either restores the default value at once, when the reset modifier is held, or enters
 * turn, which feeds each movement to turnBy and reports the changes as actions with phases.
 */
#include "ZKUserInterface/Controls/ZKCustomCircularSlider.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(ZKCustomCircularSlider);

// A range with zero in its middle is drawn from there.
void ZKCustomCircularSlider::drawRect(ZKRect) {
    constexpr int32_t kind = ZKAppearance::CircularSlider;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    // A range of -1 to 1 gives 0, and a range of 0 to 1 gives 1.
    const float proportion = std::abs(getMinFloatValue()) == std::abs(getMaxFloatValue()) ? 0 : 1;
    appearance->drawControl(context, kind, getBounds(), 0, 0, getIsEnabled(), getIsPressed(), false);
    appearance->drawPart(context, kind, getBounds(), getNormalizedValue(), proportion, getIsEnabled(), getIsPressed(),
                         false);
}

void ZKCustomCircularSlider::handleEvent(ZKEvent* event) {
    if (event->getType() != ZKEvent::MouseDown || event->getMouseButton() != ZKEvent::LeftButton)
        return Inherited::handleEvent(event);
    if (!getIsEnabled())
        return;
    if (event->getKeyFlags() != getResetModifierMask() || !getDefaultObjectValue())
        return turn(event);
    setObjectValue(getDefaultObjectValue());
    sendAction();
}

void ZKCustomCircularSlider::turn(ZKEvent* event) {
    setIsPressed(true);
    bool hasTurned = false;
    ZKPoint lastPoint = convertPointFromScreen(event->getMouseLocation());
    showValueToolTip();
    ZKActionPhase phase = ZKActionPhase::Began;
    // An action may take the knob out of its window, so the root view is asked for anew each time.
    while (const ZKRef<ZKEvent> next = getRootView() ? getRootView()->getNextEvent(-1) : nullptr) {
        if (next->getType() == ZKEvent::MouseUp || !getRootView())
            break;
        const bool isMove = next->getType() == ZKEvent::MouseMoved;
        const bool resets = (isMove || next->getType() == ZKEvent::FlagsChanged) &&
                            next->getKeyFlags() == getResetModifierMask() && getDefaultObjectValue();
        // Other events keep the last point, so a modifier key alone never turns the knob.
        const ZKPoint point = isMove ? convertPointFromScreen(next->getMouseLocation()) : lastPoint;
        if (resets)
            setObjectValue(getDefaultObjectValue());
        else if (isMove)
            turnBy((point.x - lastPoint.x) - (point.y - lastPoint.y), next->getKeyFlags() == getFineDragModifierMask());
        lastPoint = point;
        hasTurned = hasTurned || resets || isMove;
        // The first action carries Began and the later ones Continues. If none was sent, phase is
        // still Began after the loop, and the single closing action carries None instead of Ended.
        if ((resets || isMove) && getIsContinuous())
            sendActionWithPhase(std::exchange(phase, ZKActionPhase::Continues));
        showValueToolTip();
    }
    hideToolTip();
    setIsPressed(false);
    if (hasTurned) // else there is nothing to undo
        sendActionWithPhase(phase == ZKActionPhase::Continues ? ZKActionPhase::Ended : ZKActionPhase::None);
}

void ZKCustomCircularSlider::turnBy(float distance, bool isFine) {
    const float pixelsForAll = isFine ? 1000 : 100;
    const float smallest = getMinFloatValue();
    const float largest = getMaxFloatValue();
    // The range is covered in 100 pixels, or 1000 when fine: with 0 to 10, a distance of 20 adds 2
    // or 0.2. The result stays within the limits.
    setFloatValue(
        std::min(std::max(getFloatValue() + distance / pixelsForAll * (largest - smallest), smallest), largest));
}
