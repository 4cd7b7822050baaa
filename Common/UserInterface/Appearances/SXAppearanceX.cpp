/*
 * Puts the user's colours into the lanes and into the colour table with which notes are drawn.
 * Each colour or number is read from the preferences when it is needed and has a fallback. The
 * table is filled between border and inside colour, while lanes ask for their colour at each
 * drawing. isGray() is left as it is, so inherited parts keep their gray variant.
 */
#include "Common/UserInterface/Appearances/SXAppearanceX.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <cmath>

ZK_DESCRIBE(SXAppearanceX);

namespace {

ZKColor* getPreferredColor(ZKString* key, ZKColor* other) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKColor* color = preferences ? ZKCast<ZKColor>(preferences->getObjectForKey(key)) : nullptr;
    return color ? color : other;
}

} // namespace

bool SXAppearanceX::isAppearancePreference(ZKString* key) {
    // A key that is read in this class must be listed here too, or its change is not recognized as
    // one of the appearance.
    for (ZKString* own : {"SXBackgroundColor"_zk, "SXNoteColor"_zk, "SXNoteBorderColor"_zk, "SXNoteBrightness"_zk})
        if (key->isEqual(own))
            return true;
    return Inherited::isAppearancePreference(key);
}

void SXAppearanceX::updateColorTable() {
    const ZKRef<ZKColor> border = getPreferredColor("SXNoteBorderColor"_zk, ZKColor::blackColor());
    const ZKRef<ZKColor> inside = getPreferredColor("SXNoteColor"_zk, ZKColor::colorWithRGB(0.9F, 0.9F, 1));
    const float brightness = getPreferredNumber("SXNoteBrightness"_zk, 1);
    ZTColorTable* table = getColorTable();
    const auto count = static_cast<float>(table->getNumberOfColors());
    for (int32_t index = 0; index < table->getNumberOfColors(); ++index) {
        const float way = static_cast<float>(index) / count;
        // A brightness above 1 moves the notes towards the inside colour sooner: with 2, a way of
        // 0.25 becomes 0.5. Zero or less would break the division or turn the curve round, so the
        // way is then used unchanged.
        table->setColorAtIndex(
            ZKColor::colorByInterpolating(border, inside, brightness > 0 ? std::pow(way, 1 / brightness) : way), index);
    }
    table->setColorsValid(true);
}

void SXAppearanceX::drawLaneBackground(float width, float height, Shade shade, bool isSubdued, LaneMode mode) {
    ZKColor* edge = mode == PlainLanes ? getPreferredColor("SXBackgroundColor"_zk,
                                                           ZKColor::colorWithRGB(0.5607843F, 0.6196079F, 0.8047619F))
                                       : ZKColor::colorWithRGB(0.8047619F, 0.6196079F, 0.5607843F);
    if (!isSubdued)
        edge = ZKColor::colorWithRGB(edge->getRed() - 0.14F, edge->getGreen() - 0.15F, edge->getBlue() - 0.17F);
    ZKColor* white = ZKColor::colorWithRGB(1, 1, 1);
    // The smaller the exponent, the faster the colour turns white. One pixel into a width of 100,
    // 0.125 has gone 56 percent of the way, 0.25 only 32.
    const float steepness = shade == DarkShade ? 0.25F : 0.125F;
    fillColumns({0, 0, width, height},
                [&](float x) { return ZKColor::colorByInterpolating(edge, white, std::pow(x / width, steepness)); });
    if (mode == AssignmentLanes && shade == LightShade)
        drawStripes(width, 0.1F * height, 0.8F * height, [](float way) { return way * 0.2F + 0.8F; });
}

void SXAppearanceX::drawGridLine(float x1, float y1, float x2, float y2, LaneMode mode) {
    drawThinLine(x1, y1, x2, y2,
                 mode == DefinitionLanes ? ZKColor::colorWithRGB(1, 0.8F, 0.8F)
                                         : ZKColor::colorWithRGB(0.76F, 0.8F, 0.9F));
}
