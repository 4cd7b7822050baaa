/*
 * Draws a short mark at each side of the fader at the height of its value 1, and then the slider
 * itself over them.
 */
#include "ZKAudio/UserInterface/Mixer/Controls/ZKAudioFader.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <cmath>

ZK_DESCRIBE(ZKAudioFader);

void ZKAudioFader::drawRect(ZKRect rect) {
    constexpr float unityGain = 1;
    constexpr float markWidth = 4;
    constexpr float margin = 1;
    const ZKRef<ZKAppearance> appearance = getAppearance();
    const ZKRect bounds = getBounds();
    // The distance of value 1 from the maximum, as a share of the whole range: for 0 to 1.3 it is
    // 0.3 / 1.3, about 0.23. The maximum has to differ from the minimum.
    const float position = (getMaxFloatValue() - unityGain) / (getMaxFloatValue() - getMinFloatValue());
    // Asking the appearance where the knob would be keeps the marks level with the real knob.
    const ZKRect knob = appearance->getKnobRect(ZKAppearance::VolumeSlider, bounds, position, 1);
    const float y = knob.y + std::floor(knob.height / 2);
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(appearance->getDarkGrayColor());
    context->fillRect({bounds.x + margin, y, markWidth, 1});
    context->fillRect({bounds.x + bounds.width - margin - markWidth, y, markWidth, 1});
    Inherited::drawRect(rect);
}
