/*
 * Draws a separator at the left edge of each subview but the first, taking the subviews as the
 * strips.
 */
#include "ZKAudio/UserInterface/Mixer/Controls/ZKAudioMixerStripsView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

ZK_DESCRIBE(ZKAudioMixerStripsView);

void ZKAudioMixerStripsView::drawRect(ZKRect) {
    constexpr float margin = 4;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = getAppearance();
    // Starts at 1 so that no line stands before the first strip: three strips get two lines, and
    // one or none gets no line.
    for (int32_t index = 1; index < getSubviews()->getCount(); ++index) {
        const ZKRect strip = getSubviews()->getObjectAtIndex<ZKView>(index)->getFrame();
        appearance->drawControl(context, ZKAppearance::Separator,
                                {strip.x, strip.y + margin, 1, strip.height - 2 * margin}, 0, ZKAppearance::Off, true,
                                false, false);
    }
}
