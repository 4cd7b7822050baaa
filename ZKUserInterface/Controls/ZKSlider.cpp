/*
 * A slider keeps its value in stored units, which run evenly from the minimum to the maximum, and
 * lets the pointer and the wheel work on a normalized value from 0 to 1. A scaling function stands
 * only between the program's values and the stored ones, so dragging and drawing pass it by. A
 * press runs a loop that takes events until the button is let go, moving the knob and sending
 * actions with phases. Wheel turns close to each other are joined in the undo history.
 */
#include "ZKUserInterface/Controls/ZKSlider.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>
#include <cmath>
#include <utility>

// The archived number has a field of its own under the function's name, so that reading a document
// cannot put a number into the function pointer.
ZK_DESCRIBE(ZKSlider)
    .field<&ZKSlider::_minFloatValue>("_minFloatValue")
    .field<&ZKSlider::_maxFloatValue>("_maxFloatValue")
    .field<&ZKSlider::_archivedScalingFunction>("_scalingFunction");

namespace {

// Both masks are shared by all sliders of the program, so setting one changes every slider.
int32_t fineDragModifierMask = ZKEvent::ShiftKey;
int32_t resetModifierMask = ZKEvent::AltKey;

float limit(float value) { return std::clamp(value, 0.0f, 1.0f); }

// A slider without a range, or a track without room, has its knob at the beginning.
float divide(float value, float range) { return range > 0 ? value / range : 0; }

} // namespace

ZKSlider::ZKSlider() {
    setControlType(ZKAppearance::Slider);
    setIsContinuous(true);
}

void ZKSlider::setFineDragModifierMask(int32_t flags) {
    // A mask of 0 would match no key, and the gesture could not be reached.
    ZKAssert(flags != 0);
    fineDragModifierMask = flags;
}

void ZKSlider::setResetModifierMask(int32_t flags) {
    ZKAssert(flags != 0);
    resetModifierMask = flags;
}

int32_t ZKSlider::getFineDragModifierMask() { return fineDragModifierMask; }
int32_t ZKSlider::getResetModifierMask() { return resetModifierMask; }

// -- Value

void ZKSlider::setMinFloatValue(float value) {
    // The control's own limits are integers, so it gets the truncated value, while the exact one
    // stays here for the arithmetic.
    storeMinValue(ZKTruncate(value));
    _minFloatValue = value;
    setNeedsDisplay();
}

void ZKSlider::setMaxFloatValue(float value) {
    storeMaxValue(ZKTruncate(value));
    _maxFloatValue = value;
    setNeedsDisplay();
}

void ZKSlider::setMinValue(int32_t value) {
    Inherited::setMinValue(value);
    // The float limit has to follow, because the knob's place is worked out from it alone.
    _minFloatValue = static_cast<float>(value);
}

void ZKSlider::setMaxValue(int32_t value) {
    Inherited::setMaxValue(value);
    _maxFloatValue = static_cast<float>(value);
}

void ZKSlider::setFloatValue(float value) {
    // Direction 0 on the way in and 1 on the way out. The two must undo each other, or a value
    // that is read and set again would wander.
    Inherited::setFloatValue(_scalingFunction ? _scalingFunction(value, 0) : value);
}

float ZKSlider::getFloatValue() {
    const float value = Inherited::getFloatValue();
    return _scalingFunction ? _scalingFunction(value, 1) : value;
}

void ZKSlider::setNormalizedValue(float value) {
    // Goes straight to the control's value, without the scaling function. Between 0 and 200, a
    // normalized 0.25 is stored as 50. Nothing is limited here, so callers that add to a value
    // limit it first.
    Inherited::setFloatValue(_minFloatValue + value * (_maxFloatValue - _minFloatValue));
}

float ZKSlider::getNormalizedValue() {
    // The way back: 50 between 0 and 200 gives 0.25. Where the maximum is not above the minimum,
    // the result is 0.
    return divide(Inherited::getFloatValue() - _minFloatValue, _maxFloatValue - _minFloatValue);
}

void ZKSlider::setObjectValue(ZKObject* object) {
    if (object && object->isMemberOfClassWithName("ZKNumber"_zk))
        setFloatValue(static_cast<ZKNumber*>(object)->getFloatValue());
    else if (object && object->isMemberOfClassWithName("ZKString"_zk))
        setFloatValue(static_cast<ZKString*>(object)->getFloatValue());
    else
        setFloatValue(getMinFloatValue());
}

ZKObject* ZKSlider::getObjectValue() { return ZKNumber::createWithFloat(getFloatValue()); }

// -- Drawing

ZKRect ZKSlider::getKnobRect() {
    const float position = getNormalizedValue();
    // Appearances count from the beginning of the track, so with the minimum at the bottom a value
    // of 0.25 is placed at 0.75.
    return getAppearance()->getKnobRect(ZKAppearance::Slider, getBounds(), isReversed() ? 1 - position : position, 0);
}

ZKRect ZKSlider::getTrackRect() { return getAppearance()->getContentRect(ZKAppearance::Slider, getBounds()); }

void ZKSlider::drawRect(ZKRect) {
    const float position = getNormalizedValue();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    appearance->drawControl(context, ZKAppearance::Slider, getBounds(), 0, 0, getIsEnabled(), getIsPressed(), false);
    appearance->drawPart(context, ZKAppearance::Slider, getBounds(), isReversed() ? 1 - position : position, 1,
                         getIsEnabled(), getIsPressed(), false);
}

// -- The pointer

void ZKSlider::handleEvent(ZKEvent* event) {
    const bool isSideways = event->getWheelAxis() == 1;
    // A sideways turn over a vertical slider is left to the inherited handling. A horizontal
    // slider takes both axes.
    if (event->getType() == ZKEvent::ScrollWheel && !(isSideways && isVertical()))
        turnWheel(event);
    else if (event->getType() == ZKEvent::MouseDown && event->getMouseButton() == ZKEvent::LeftButton)
        trackKnob(event);
    else
        Inherited::handleEvent(event);
}

void ZKSlider::turnWheel(ZKEvent* event) {
    if (!getIsEnabled())
        return;
    // A delta of 5 moves the knob by 0.05 of the range, whatever the limits are.
    setNormalizedValue(limit(getNormalizedValue() + static_cast<float>(event->getWheelDelta()) / 100));
    setNeedsDisplay();
    sendAction();
    // Comes after the action, so that whatever the action has put into the undo history is there
    // to be joined.
    continueTurn();
}

// A touchpad tells of dozens of small turns, which would leave nothing else in the undo history.
void ZKSlider::continueTurn() {
    constexpr double longestRest = 0.5; // seconds
    const double now = ZKEventLoop::getMainLoop().getTime();
    // Each turn leaves its time for the next, so the rest counts from the last turn and not from
    // the first. Turns at 10.0, 10.3 and 10.7 belong together, and one at 11.3 begins anew.
    const bool isContinued = now - std::exchange(_lastTurnTime, now) < longestRest;
    if (ZKUndoManager* undoManager = ZKUndoManager::getCurrentUndoManager())
        _stateAfterTurn = undoManager->continueLastFrame(isContinued ? _stateAfterTurn : 0);
}

float ZKSlider::getRoom() {
    const ZKRect track = getTrackRect();
    const ZKRect knob = getKnobRect();
    // The way that the knob's beginning can travel: a track of 200 with a knob of 20 leaves 180.
    return isHorizontal() ? track.width - knob.width : track.height - knob.height;
}

float ZKSlider::getValueAtPosition(float position) {
    // With a room of 180, position 45 gives 0.25, or 0.75 when reversed. Positions beyond the ends
    // are limited to them.
    const float value = limit(divide(position, getRoom()));
    return isReversed() ? 1 - value : value;
}

// Towards a click beside the knob, as far as a page.
void ZKSlider::stepTowards(ZKPoint point) {
    const ZKRect knob = getKnobRect();
    const float start = isHorizontal() ? knob.x : knob.y;
    // The knob's last point, still part of it. A knob at 50 with a length of 20 ends at 69, so 70
    // steps forward, 49 steps back, and anything between stays.
    const float end = start + (isHorizontal() ? knob.width : knob.height) - 1;
    const float direction = getAlong(point) > end ? 1 : getAlong(point) < start ? -1 : 0;
    setNormalizedValue(limit(getNormalizedValue() + getPageStep() * (isReversed() ? -direction : direction)));
}

void ZKSlider::centerKnobAt(ZKPoint point) {
    const ZKRect knob = getKnobRect();
    const float length = isHorizontal() ? knob.width : knob.height;
    setNormalizedValue(getValueAtPosition(getAlong(point) - std::floor(length / 2)));
}

/// The pointer, while it has the knob.
struct ZKSlider::Grip {
    // The last place of the pointer. Fine moves are measured from it.
    ZKPoint point;
    float offset;        ///< from where the knob begins
    bool isFine = false; ///< from then on by distances: the knob does not jump when the key is let go
};

void ZKSlider::moveKnob(Grip& grip, ZKPoint point, bool isFineNow) {
    if (grip.isFine) {
        // With a room of 180, a way of 18 is 0.1 of the track, or 0.01 while the key is held.
        // Distances add to the limited value, so after running past an end the knob turns back at
        // once.
        const float way = divide(getAlong(point) - getAlong(grip.point), getRoom()) * (isReversed() ? -1 : 1);
        setNormalizedValue(limit(getNormalizedValue() + (isFineNow ? way / 10 : way)));
    } else {
        const ZKRect track = getTrackRect();
        // Without the key the knob follows the pointer itself: point 100, taken 8 into the knob on
        // a track that begins at 2, gives position 90.
        setNormalizedValue(getValueAtPosition(getAlong(point) - grip.offset - getAlong({track.x, track.y})));
    }
    grip.point = point;
}

void ZKSlider::trackKnob(ZKEvent* event) {
    if (!getIsEnabled())
        return;
    // Without a default value the key has no effect here, and the press goes on as usual.
    if (event->getKeyFlags() & resetModifierMask && getDefaultObjectValue()) {
        setObjectValue(getDefaultObjectValue());
        return sendAction();
    }
    const ZKPoint start = convertPointFromScreen(event->getMouseLocation());
    const bool isBesideKnob = !ZKPointInRect(start, getKnobRect());
    // The fine drag key has a second use: beside the knob it moves a page and starts no drag.
    if (isBesideKnob && event->getKeyFlags() & fineDragModifierMask) {
        stepTowards(start);
        return sendAction();
    }
    setIsPressed(true);
    // Taken before the knob is centered, so that a click which moves the knob and is not dragged
    // still counts as a change.
    const float oldValue = getNormalizedValue();
    if (isBesideKnob)
        centerKnobAt(start);
    const ZKRect knob = getKnobRect();
    // Measured after the centering, since that may have moved the knob. The drag then keeps the
    // pointer at the same place on it.
    Grip grip{.point = start, .offset = getAlong(start) - getAlong({knob.x, knob.y})};
    showValueToolTip();

    bool hasMoved = false;
    ZKActionPhase phase = ZKActionPhase::Began;
    while (const ZKRef<ZKEvent> next = getRootView() ? getRootView()->getNextEvent(-1) : nullptr) {
        // The slider may have been taken out of its root view while it waited.
        if (next->getType() == ZKEvent::MouseUp || !getRootView())
            break;
        const bool isFineNow = next->getKeyFlags() & fineDragModifierMask;
        // Looked at for each event and not just for moves, so pressing the key with the pointer at
        // rest is enough to change over for the remaining drag.
        grip.isFine = grip.isFine || isFineNow;
        if (next->getType() == ZKEvent::MouseMoved) {
            hasMoved = true;
            moveKnob(grip, convertPointFromScreen(next->getMouseLocation()), isFineNow);
            if (getIsContinuous())
                sendActionWithPhase(std::exchange(phase, ZKActionPhase::Continues));
        }
        showValueToolTip();
    }
    hideToolTip();
    setIsPressed(false);
    // A drag back to where it began still has to send its last action, because Began may already
    // be out. Ended closes such a series. A click, or a slider that is not continuous, sends a
    // single action without a phase.
    if (hasMoved || getNormalizedValue() != oldValue) // else there is nothing to undo
        sendActionWithPhase(phase == ZKActionPhase::Continues ? ZKActionPhase::Ended : ZKActionPhase::None);
}

// -- Archives

void ZKSlider::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    // The scaling function is not written, so the program has to set it again after reading. The
    // order here must match the one in initWithCoder.
    coder->encodeFloat(_minFloatValue);
    coder->encodeFloat(_maxFloatValue);
}

void ZKSlider::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _minFloatValue = coder->decodeFloat();
    _maxFloatValue = coder->decodeFloat();
}
