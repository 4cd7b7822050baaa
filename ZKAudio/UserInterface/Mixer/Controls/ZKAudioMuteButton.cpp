/*
 * Draws a mute button that is on in the appearance's "mute" colour and leaves its other states to
 * the base class. The ground is a static method that needs no button, and drawRect adds the title
 * on top of it.
 */
#include "ZKAudio/UserInterface/Mixer/Controls/ZKAudioMuteButton.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKShapes.h"

ZK_DESCRIBE(ZKAudioMuteButton);

// Appearances without a colour for what is silent show the button as any other that is on.
void ZKAudioMuteButton::drawMutedButton(ZKGraphicsContext* context, ZKRect rect, int32_t style, bool isFocused) {
    constexpr float corner = 2;
    const ZKRef<ZKAppearance> appearance = ZKAppearance::getCurrentAppearance();
    ZKColor* color = appearance->getColorForKey("mute"_zk);
    // With a colour the button is drawn as off, since the colour is laid over it and shows the
    // state instead.
    appearance->drawControl(context, ZKAppearance::PushButton, rect, style,
                            color ? ZKAppearance::Off : ZKAppearance::On, true, false, isFocused);
    if (!color)
        return;
    context->setColor(color);
    // One unit smaller on each side when focused, so that the fill does not cover the edge of the
    // button drawn beneath.
    ZKFillRoundedRect(context, isFocused ? ZKGrowRect(rect, -1) : rect, corner);
}

void ZKAudioMuteButton::drawRect(ZKRect rect) {
    // A button that is off, pressed or disabled looks like any other.
    if (getIntValue() == 0 || getIsPressed() || !getIsEnabled())
        return Inherited::drawRect(rect);
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    drawMutedButton(context, getBounds(), getBorderStyle(), isFocused());
    appearance->setTitleColor(appearance->getColorForKey("ground"_zk));
    // The title colour is set on the appearance, not on this button, so it has to be reset on
    // leaving or later titles would be drawn in it too.
    const ZKScopeExit end([&] { appearance->setTitleColor(nullptr); });
    appearance->drawTitle(context, ZKAppearance::PushButton, getBounds(), getTitle(), getFont(), getTextAlignment(),
                          true, false, isFocused());
}
