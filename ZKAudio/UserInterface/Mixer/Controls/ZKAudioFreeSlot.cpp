/*
 * Recognises the button of an empty slot by its title and draws it as an outline with a word and,
 * if it is enabled, an arrow. Both functions work on any control, so different kinds of buttons
 * can share the look.
 */
#include "ZKAudio/UserInterface/Mixer/Controls/ZKAudioFreeSlot.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKShapes.h"

// The menu of equalizers has a blank for none.
bool ZKIsFreeSlot(ZKControl* button) {
    // Null, an empty title and a single blank count as free; two blanks do not.
    ZKString* title = button->getTitle();
    return !title || title->getLength() == 0 || title->isEqual(" "_zk);
}

void ZKDrawFreeSlot(ZKControl* button, ZKString* purpose) {
    constexpr float arrowInset = 7;
    constexpr int32_t noStyle = 0;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRef<ZKAppearance> appearance = button->getAppearance();
    const ZKRect bounds = button->getBounds();
    appearance->drawControl(context, ZKAppearance::PushButton, bounds, noStyle, ZKAppearance::Off, false, false,
                            button->isFirstResponder());
    ZKLocale* locale = ZKLocale::getCurrentLocale();
    // Without a locale the untranslated word is shown.
    ZKString* word = locale ? locale->getLocalizedString(purpose, "AudioMixer"_zk) : purpose;
    appearance->drawTitle(context, ZKAppearance::PullDownButton, bounds, word, button->getFont(),
                          ZKGraphicsContext::AlignLeft, false, false, false);
    // A disabled button keeps its outline and word but gets no arrow, as there is no menu to open.
    if (!button->getIsEnabled())
        return;
    ZKColor* arrowColor = appearance->getColorForKey("track"_zk);
    context->setColor(arrowColor ? arrowColor : appearance->getDarkGrayColor());
    // In a button 80 wide and 20 high at the origin the arrow is placed at 73, 9.
    ZKFillChevron(context, {bounds.x + bounds.width - arrowInset, bounds.y + bounds.height / 2 - 1}, true);
}
