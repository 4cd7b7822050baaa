/*
 * Draws the slider through its appearance in two steps, first the control itself and then the part
 * that shows the value.
 */
#include "ZKUserInterface/Controls/ZKCustomSlider.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

ZK_DESCRIBE(ZKCustomSlider);

void ZKCustomSlider::drawRect(ZKRect) {
    constexpr int32_t kind = ZKAppearance::VolumeSlider;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    // A vertical slider counts from the opposite end: a normalized value of 0.25 is drawn at 0.75.
    const float position = isVertical() ? 1 - getNormalizedValue() : getNormalizedValue();
    appearance->drawControl(context, kind, getBounds(), 0, 0, getIsEnabled(), getIsPressed(), false);
    appearance->drawPart(context, kind, getBounds(), position, 1, getIsEnabled(), getIsPressed(), false);
}
