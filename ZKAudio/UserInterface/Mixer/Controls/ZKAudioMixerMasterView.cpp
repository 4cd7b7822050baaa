/*
 * Fills its whole bounds with the appearance's "ground" colour, whichever part is to be redrawn,
 * and draws nothing if the appearance has no such colour.
 */
#include "ZKAudio/UserInterface/Mixer/Controls/ZKAudioMixerMasterView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

ZK_DESCRIBE(ZKAudioMixerMasterView);

void ZKAudioMixerMasterView::drawRect(ZKRect) {
    ZKColor* ground = getAppearance()->getColorForKey("ground"_zk);
    if (!ground)
        return; // it lies on the window's own
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(ground);
    context->fillRect(getBounds());
}
