/*
 * Adds the current value to the dial's tool tip and draws a disabled dial without its value.
 */
#include "ZKAudio/UserInterface/Mixer/Controls/ZKAudioSlotDial.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

ZK_DESCRIBE(ZKAudioSlotDial);

ZKString* ZKAudioSlotDial::getToolTip() {
    // Asks ZKView directly for the plain name, past the classes in between, whose own tool tip is
    // used only when the name, the formatter or the equalizer is missing.
    ZKString* name = ZKView::getToolTip();
    if (!name || !getToolTipFormatter() || !getIsEnabled())
        return Inherited::getToolTip();
    return ZKString::createWithFormat("%@: %@", name, getToolTipFormatter()->getStringForFloatValue(getFloatValue()));
}

void ZKAudioSlotDial::drawRect(ZKRect rect) {
    if (getIsEnabled())
        return Inherited::drawRect(rect);
    getAppearance()->drawControl(ZKGraphicsContext::getCurrentContext(), ZKAppearance::CircularSlider, getBounds(), 0,
                                 0, false, false, false);
}
