/*
 * Draws the bar's frame and then the done part over it, both through the appearance.
 */
#include "ZKUserInterface/Controls/ZKProgressBar.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

ZK_DESCRIBE(ZKProgressBar).field<&ZKProgressBar::_isIndetermined>("_isIndetermined");

void ZKProgressBar::drawRect(ZKRect) {
    constexpr int32_t kind = ZKAppearance::ProgressBar;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    appearance->drawControl(context, kind, getBounds(), 0, 0, true, false, false);
    // The float value is passed on unclamped, so whoever sets it should keep it from 0 to 1.
    appearance->drawPart(context, kind, getBounds(), getFloatValue(), 1, true, false, false);
}

// The appearance paints the whole bar, so it also decides whether anything behind shows through.
bool ZKProgressBar::isOpaque() { return getAppearance()->isOpaqueControl(ZKAppearance::ProgressBar, getBounds()); }
