/*
 * Skips all drawing while the switch is disabled, rather than dimming it.
 */
#include "ZKAudio/UserInterface/Mixer/Controls/ZKAudioSlotSwitch.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKAudioSlotSwitch);

void ZKAudioSlotSwitch::drawRect(ZKRect rect) {
    if (getIsEnabled())
        Inherited::drawRect(rect);
}
