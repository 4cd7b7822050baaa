/*
 * Draws the curve low + (high - low) * x^exponent over the width of the view, and changes its
 * three numbers with the mouse. A press picks a handle by its height, and each move until the
 * release goes through drag, which changes one number and asks for a redraw. Actions are sent
 * during the drag or once at its end, and getMapValues gives the result.
 */
#include "Common/Application/Inspectors/SXValueMapView.h"

#include "Common/UserInterface/Appearances/SXFrame.h"
#include "Common/UserInterface/Appearances/SXSkinColor.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(SXValueMapView);

void SXValueMapView::setMap(double lowLimit, double highLimit, double exponent) {
    _lowLimit = lowLimit;
    _highLimit = highLimit;
    _exponent = exponent;
    setNeedsDisplay();
}

ZKList* SXValueMapView::getMapValues() const {
    ZKList* values = ZKNew<ZKList>().autorelease();
    for (const double value : {_lowLimit, _highLimit, _exponent})
        values->addObject(ZKNumber::createWithFloat(static_cast<float>(value)));
    return values;
}

void SXValueMapView::drawRect(ZKRect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    ZKAppearance* appearance = ZKAppearance::getCurrentAppearance();
    const ZKRect bounds = getBounds();
    // Values grow upwards while y grows downwards: 1 lies at y = 0, and 0 at the full height.
    const auto getY = [&](double value) { return bounds.height - bounds.height * static_cast<float>(value); };
    context->setColor(appearance->getWhiteColor());
    context->fillRect(bounds);
    context->setColor(SXGetSkinColor("wave"_zk, appearance->getDarkGrayColor()));
    context->moveTo(0, bounds.height);
    // With limits 0.2 and 0.8 and exponent 2, the middle of the width gives 0.2 + 0.6 * 0.25 =
    // 0.35. Exponent 1 gives a straight line.
    for (float x = 0; x <= bounds.width; ++x)
        context->lineTo(x, getY(_lowLimit + (_highLimit - _lowLimit) * std::pow(x / bounds.width, _exponent)));
    // Back to the bottom, so that the area under the curve is filled.
    context->lineTo(bounds.width, bounds.height);
    context->fillPath();
    context->setColor(appearance->getBlackColor());
    context->setLineWidth(1);
    for (const double limit : {_highLimit, _lowLimit}) {
        // A limit of 0 would lie at y = height, just outside; the clamp puts its line on the last
        // row.
        const float y = std::clamp(std::round(getY(limit)), 0.0f, bounds.height - 1);
        context->drawLine(0, y, bounds.width - 1, y);
    }
    ZKColor* edge = SXGetSkinColor("edge"_zk, nullptr);
    if (!edge)
        return drawFrameInRect(0, 0, bounds.width, bounds.height, SXSunkenFrame);
    context->setColor(edge);
    context->strokeRect(bounds);
}

// -- Dragging

void SXValueMapView::handleEvent(ZKEvent* event) {
    if (event->getType() != ZKEvent::MouseDown || !getIsEnabled())
        return Inherited::handleEvent(event);
    ZKPoint last = convertPointFromScreen(event->getMouseLocation());
    // The handle is chosen once, so a drag keeps it even when the mouse passes over another.
    const Handle handle = findHandle(last.y);
    // Keeps taking events until the button is released. The root view is asked for each time, as
    // an action may have taken this view out of it.
    while (const ZKRef<ZKEvent> next = getRootView() ? getRootView()->getNextEvent(-1) : nullptr) {
        if (next->getType() == ZKEvent::MouseUp)
            break;
        if (next->getType() != ZKEvent::MouseMoved)
            continue;
        const ZKPoint point = convertPointFromScreen(next->getMouseLocation());
        drag(handle, point.y - last.y);
        last = point;
        if (getIsContinuous())
            sendAction();
    }
    // Sent once after the loop, even if the mouse hasn't moved.
    if (!getIsContinuous())
        sendAction();
}

// A limit can be grabbed wherever it lies, also at the very edge.
SXValueMapView::Handle SXValueMapView::findHandle(float y) {
    constexpr float reach = 3;
    const float height = getBounds().height;
    // At a height of 100, a high limit of 0.9 can be grabbed above y = 13. A limit of 1 would
    // leave 3 pixels, so there are at least 7.
    const float highBorder = std::max((1 - static_cast<float>(_highLimit)) * height + reach, 7.0f);
    const float lowBorder = std::min(height - height * static_cast<float>(_lowLimit) - reach, height - 5);
    // The high limit is tested first and wins where the two zones overlap. With both limits at 0.5
    // and a height of 100 the borders are 53 and 47, so a press at 50 takes the high one.
    return y < highBorder ? Handle::HighLimit : y > lowBorder ? Handle::LowLimit : Handle::Curve;
}

void SXValueMapView::drag(Handle handle, float dy) {
    constexpr double bendPerPixel = 1.03;
    const double change = dy / getBounds().height;
    switch (handle) {
    // Moving down lowers a limit. Neither limit can pass the other or leave the range from 0 to 1.
    case Handle::HighLimit: _highLimit = std::min(std::max(_highLimit - change, _lowLimit), 1.0); break;
    case Handle::LowLimit: _lowLimit = std::max(std::min(_lowLimit - change, _highLimit), 0.0); break;
    // A factor keeps the exponent above 0, and the same way back undoes it. 10 pixels down
    // multiply it by about 1.34, which makes the curve sag after the mouse.
    case Handle::Curve: _exponent *= std::pow(bendPerPixel, dy); break;
    }
    setNeedsDisplay();
}
