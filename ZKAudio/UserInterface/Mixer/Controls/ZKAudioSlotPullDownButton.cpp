/*
 * Leaves the drawing to ZKPullDownButton while the slot is taken, and has ZKDrawFreeSlot draw it
 * with _purpose when free.
 */
#include "ZKAudio/UserInterface/Mixer/Controls/ZKAudioSlotPullDownButton.h"

#include "ZKAudio/UserInterface/Mixer/Controls/ZKAudioFreeSlot.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKAudioSlotPullDownButton).field<&ZKAudioSlotPullDownButton::_purpose>("_purpose");

void ZKAudioSlotPullDownButton::drawRect(ZKRect rect) {
    if (ZKIsFreeSlot(this))
        ZKDrawFreeSlot(this, _purpose);
    else
        Inherited::drawRect(rect);
}
