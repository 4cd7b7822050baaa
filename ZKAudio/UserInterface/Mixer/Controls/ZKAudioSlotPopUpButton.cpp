/*
 * Draws a free slot with its purpose, and a taken one as an ordinary pop-up button; ZKIsFreeSlot
 * decides at each drawing.
 */
#include "ZKAudio/UserInterface/Mixer/Controls/ZKAudioSlotPopUpButton.h"

#include "ZKAudio/UserInterface/Mixer/Controls/ZKAudioFreeSlot.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKAudioSlotPopUpButton).field<&ZKAudioSlotPopUpButton::_purpose>("_purpose");

void ZKAudioSlotPopUpButton::drawRect(ZKRect rect) {
    if (ZKIsFreeSlot(this))
        ZKDrawFreeSlot(this, _purpose);
    else
        Inherited::drawRect(rect);
}
