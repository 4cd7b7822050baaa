/*
 * Holds the one appearance that views share and supplies its colours. A style name leads to a
 * class name, and selectAppearanceStyle makes an object of that class, puts it in place of the old
 * one, moves the observing of preferences over to it and announces the change. The colours of the
 * table are computed late: a changed preference only marks them as invalid, and the next call of
 * getTableColor works them out again.
 */
#include "Common/UserInterface/Appearances/SXAppearance.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(SXAppearance);

namespace {

// The class is kept by name, so a style can be listed here without its class being known to this
// code; it is looked up when the style is selected.
struct Style {
    ZKRef<ZKString> name;
    ZKRef<ZKString> className;
};

std::vector<Style>& getStyles() {
    // Allocated and never destroyed, so the list can still be used while other static objects are
    // being destroyed at exit.
    static auto& styles = *new std::vector<Style>{{"Gray"_zk, "SXAppearance"_zk},
                                                  {"Blue"_zk, "SXAppearanceBlue"_zk},
                                                  {"Custom"_zk, "SXAppearanceX"_zk},
                                                  {"Flat"_zk, "SXFlatAppearance"_zk}};
    return styles;
}

std::vector<Style>::iterator findStyle(ZKString* name) {
    return std::ranges::find_if(getStyles(), [&](const Style& style) { return style.name->isEqual(name); });
}

/// The one that all views draw with, or null.
ZKRef<SXAppearance>& getShared() {
    static auto& appearance = *new ZKRef<SXAppearance>;
    return appearance;
}

ZKString* getPreferencesDidChangeName() { return ZKPreferences::getDidChangeNotificationName(); }

} // namespace

void SXAppearance::initObject() {
    Inherited::initObject();
    // getTableColor and handleNotification use the table without a test for null, so it has to
    // exist before either is called.
    _colorTable = ZKNew<ZTColorTable>();
    _colorTable->initDefault();
}

// -- Styles

void SXAppearance::registerAppearanceStyle(ZKString* className, ZKString* styleName) {
    // A known name gets the new class but keeps its place in the list. An appearance already in
    // use is not replaced until a style is selected again.
    if (const auto known = findStyle(styleName); known != getStyles().end())
        known->className = className;
    else
        getStyles().push_back({styleName, className});
}

ZKList* SXAppearance::getAppearanceStyleNames() {
    const ZKRef<ZKList> names = ZKNew<ZKList>();
    for (const Style& style : getStyles())
        names->addObject(style.name);
    return ZKRef<ZKList>(names).autorelease();
}

// Both names have to stay in the list of styles, as getSharedAppearance falls back on them.
ZKString* SXAppearance::getDefaultStyleName() {
    return ZKAppearance::getCurrentAppearance()->isFlat() ? "Flat"_zk : "Gray"_zk;
}

void SXAppearance::selectAppearanceStyle(ZKString* styleName) {
    // An unknown name, a class that cannot be found and a class that is no SXAppearance all end
    // without a change, so the appearance in use stays.
    const auto style = findStyle(styleName);
    ZKClassDescription* description =
        style == getStyles().end() ? nullptr : ZKClassDescription::getClassDescriptionForClassname(style->className);
    const ZKRef<ZKObject> object = description ? ZKRef<ZKObject>::adopt(description->createNewObject()) : nullptr;
    SXAppearance* appearance = ZKCast<SXAppearance>(object);
    if (!appearance)
        return;
    appearance->init();
    // The new appearance is in place before the change is announced, so whoever asks for the
    // shared one in response already gets it. The old one is held here until it has stopped
    // observing.
    const ZKRef<SXAppearance> previous = std::exchange(getShared(), appearance);
    appearance->startObservingPreferences();
    // At the first selection there is nothing to replace, so no change is announced.
    if (previous) {
        previous->stopObservingPreferences();
        appearance->tellOfChange();
    }
}

SXAppearance* SXAppearance::getSharedAppearance() {
    if (getShared())
        return getShared();
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        selectAppearanceStyle(ZKCast<ZKString>(preferences->getObjectForKey("SXAppearanceStyle"_zk)));
    // Also reached when a style was preferred but could not be selected.
    if (!getShared())
        selectAppearanceStyle(getDefaultStyleName());
    return getShared();
}

// -- Changes

void SXAppearance::tellOfChange() {
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKAppearanceDidChangeNotification"_zk, this);
}

void SXAppearance::startObservingPreferences() {
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, getPreferencesDidChangeName());
}

void SXAppearance::stopObservingPreferences() { ZKNotificationCenter::getDefaultCenter()->removeObserver(this); }

bool SXAppearance::isAppearancePreference(ZKString* key) { return key->isEqual("SXUnselectedNoteLightness"_zk); }

// The fallback serves three cases: no preferences, no value for the key, and a value that is not a
// number.
float SXAppearance::getPreferredNumber(ZKString* key, float otherwise) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    const auto* number = preferences ? ZKCast<ZKNumber>(preferences->getObjectForKey(key)) : nullptr;
    return number ? number->getFloatValue() : otherwise;
}

void SXAppearance::handleNotification(ZKNotification* notification) {
    // Only a change of preferences that names a key known to isAppearancePreference is handled
    // here; everything else goes on to the inherited method.
    auto* userInfo = ZKCast<ZKDictionary>(notification->getUserInfo());
    ZKString* key = userInfo ? userInfo->getObjectForKey<ZKString>("key"_zk) : nullptr;
    if (!key || !notification->getName()->isEqual(getPreferencesDidChangeName()) || !isAppearancePreference(key)) {
        Inherited::handleNotification(notification);
        return;
    }
    // Marked before the change is announced, so that a view which redraws at once does not get the
    // old colours.
    _colorTable->setColorsValid(false);
    tellOfChange();
}

// -- Colours: from dark red at the edge over orange to a pale yellow in the middle

void SXAppearance::updateColorTable() {
    // Just under half of pi, so the angle below runs from near 0 to about 1 as the depth does.
    constexpr double quarterTurn = 1.570795;
    const auto count = static_cast<float>(_colorTable->getNumberOfColors());
    for (int32_t index = 0; index < _colorTable->getNumberOfColors(); ++index) {
        float depth = (1 - static_cast<float>(index) / count) - 0.02F;
        // With 100 colours the last depth is 1 - 0.99 - 0.02 = -0.01. A negative angle would have
        // no square root, so a small positive depth takes its place.
        if (depth <= 0)
            depth = 0.001F;
        const auto angle = static_cast<float>(std::asin(depth) / quarterTurn);
        // Runs past 1 on purpose and is wrapped below: an angle of 0 gives 1.2 and so hue 0.2, a
        // yellow, while an angle of 0.5 gives 1, which is red.
        const float hue = 1.2F - 0.4F * angle;
        // These values remain for index 0 alone, the dark red at the edge; for the others
        // convertHSBToRGB replaces them.
        float red = 0.5F, green = 0, blue = 0;
        if (index > 0)
            ZKColor::convertHSBToRGB(hue > 1 ? hue - 1 : hue, std::sqrt(angle), std::pow(1 - 0.9F * angle, 0.3F), &red,
                                     &green, &blue);
        _colorTable->setColorAtIndex(ZKColor::colorWithRGB(red, green, blue), index);
    }
    _colorTable->setColorsValid(true);
}

ZKColor* SXAppearance::getCanvasColor() { return ZKColor::colorWithRGB(1, 1, 1); }

ZKColor* SXAppearance::getRulerTextColor() { return getPencilColor(0); }

// Equal parts of red, green and blue make a grey, from black at 0 to white at 1.
ZKColor* SXAppearance::getPencilColor(float lightness) {
    return ZKColor::colorWithRGB(lightness, lightness, lightness);
}

ZKColor* SXAppearance::getHighlightColor() { return ZKColor::colorWithRGB(1, 0, 0); }

ZKColor* SXAppearance::getPlayPositionColor() { return ZKColor::colorWithRGB(0.666F, 0, 0); }

ZKColor* SXAppearance::getTableColor(float fraction) {
    if (!_colorTable->areColorsValid())
        updateColorTable();
    return _colorTable->getColorAtFraction(fraction);
}
