/*
 * Supplies the fonts and colours of the plain appearance, which controls ask for by kind and
 * state. Four kept colours are the base, and a control gets one of them or the middle between two.
 * The mixing goes through the virtual getters, so a subclass that overrides getLightGrayColor also
 * changes the backgrounds and knobs made from it. Colours set by key live apart, in a dictionary
 * that initObject has to create first.
 */
#include "ZKUserInterface/Appearances/ZKAppearance.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"

ZK_DESCRIBE(ZKAppearance);

namespace {

// Kept for good, since they are asked for at every drawing.
template <int red, int green, int blue>
ZKColor* keptColor() {
    // Each set of numbers is an instance of the template with a static of its own, so a colour is
    // made once, at its first use. The numbers are thousandths: 600, 625, 650 become 0.6, 0.625,
    // 0.65.
    static ZKColor* const color = ZKColor::colorWithClampedRGB(red / 1000.0f, green / 1000.0f, blue / 1000.0f);
    return color;
}

ZKColor* getMiddle(ZKColor* a, ZKColor* b) { return ZKColor::colorByInterpolating(a, b, 0.5f); }

// Counts on the four scroller buttons standing next to each other in Kind, from left to down.
bool isScrollerButton(int32_t kind) {
    return kind >= ZKAppearance::ScrollerLeftButton && kind <= ZKAppearance::ScrollerDownButton;
}

} // namespace

void ZKAppearance::initObject() {
    // Comes before the inherited call, so that the dictionary exists whatever that call sets off.
    // The two accessors by key use it without a check.
    _colors = ZKNew<ZKDictionary>();
    Inherited::initObject();
}

ZKString* ZKAppearance::getTitle() { return "Simple Appearance"_zk; }
ZKString* ZKAppearance::getIdentifier() { return "SimpleAppearance"_zk; }

// -- Fonts

ZKFont* ZKAppearance::getSystemFont() { return ZKAppearance::getUserFont(); }

ZKFont* ZKAppearance::getSmallSystemFont() {
    return ZKFont::fontWithNameStyleHeight("MS Sans Serif"_zk, ZKFont::Plain, 10);
}

// getSystemFont calls this one by its qualified name, so overriding getUserFont alone leaves the
// system font as it is.
ZKFont* ZKAppearance::getUserFont() { return ZKFont::fontWithNameStyleHeight("MS Sans Serif"_zk, ZKFont::Plain, 12); }

ZKFont* ZKAppearance::getFixedWidthFont() { return ZKFont::fontWithNameStyleHeight("Courier"_zk, ZKFont::Plain, 12); }

// -- Colours

ZKColor* ZKAppearance::getBlackColor() { return keptColor<0, 0, 0>(); }
ZKColor* ZKAppearance::getWhiteColor() { return keptColor<1000, 1000, 1000>(); }
ZKColor* ZKAppearance::getDarkGrayColor() { return keptColor<600, 625, 650>(); }
ZKColor* ZKAppearance::getLightGrayColor() { return keptColor<825, 850, 800>(); }

ZKColor* ZKAppearance::getColorForKey(ZKString* key) { return key ? _colors->getObjectForKey<ZKColor>(key) : nullptr; }

void ZKAppearance::setColorForKey(ZKColor* color, ZKString* key) {
    ZKAssert(color);
    ZKAssert(key);
    _colors->setObjectForKey(color, key);
}

ZKColor* ZKAppearance::getControlBackgroundColor(int32_t kind, bool isEnabled, bool isHighlighted) {
    if (kind == LevelMeter)
        return getMiddle(getLightGrayColor(), getDarkGrayColor());
    // Asked before isEnabled, so a pressed scroller button is dark even when it is disabled. The
    // level meter above heeds neither flag.
    if (isScrollerButton(kind) && isHighlighted)
        return getDarkGrayColor();
    if (!isEnabled)
        return getLightGrayColor();
    switch (kind) {
    case Slider:
    case VolumeSlider:
    case Scroller: return getMiddle(getLightGrayColor(), getDarkGrayColor());
    case PushButton:
    case DefaultButton:
    case PopUpButton:
    case PullDownButton:
    case ScrollerLeftButton:
    case ScrollerRightButton:
    case ScrollerUpButton:
    case ScrollerDownButton:
    case ComboBoxButton: return getMiddle(getLightGrayColor(), getWhiteColor());
    case TextField:
    case DataField:
    case ComboBox: return getWhiteColor();
    default: return getLightGrayColor();
    }
}

// Highlighting only matters for triangles and level meters. For a meter it doesn't mean pressed:
// drawLevel passes true for the mark of the peak and false for the level itself.
ZKColor* ZKAppearance::getControlWidgetColor(int32_t kind, bool isEnabled, bool isHighlighted) {
    if (!isEnabled)
        return getLightGrayColor();
    switch (kind) {
    case Slider:
    case VolumeSlider:
    case Scroller:
    case RadioButton:
    case SwitchButton:
    case CircularSlider: return getMiddle(getLightGrayColor(), getWhiteColor());
    case ProgressBar: return getMiddle(getLightGrayColor(), getDarkGrayColor());
    case Triangle: return isHighlighted ? getDarkGrayColor() : getBlackColor();
    case LevelMeter: return isHighlighted ? getBlackColor() : getWhiteColor();
    default: return getLightGrayColor();
    }
}

ZKColor* ZKAppearance::getSelectedTextBackgroundColor(int32_t, bool) {
    return getMiddle(getLightGrayColor(), getWhiteColor());
}

ZKColor* ZKAppearance::getInactiveSelectedTextBackgroundColor(int32_t kind, bool isEnabled) {
    return getSelectedTextBackgroundColor(kind, isEnabled);
}

ZKColor* ZKAppearance::getTextFieldBackgroundColor() { return getMiddle(getLightGrayColor(), getWhiteColor()); }
