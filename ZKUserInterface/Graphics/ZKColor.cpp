#include "ZKUserInterface/Graphics/ZKColor.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <algorithm>
#include <array>

ZK_DESCRIBE(ZKColor)
    .field<&ZKColor::_red>("_red")
    .field<&ZKColor::_green>("_green")
    .field<&ZKColor::_blue>("_blue")
    .field<&ZKColor::_alpha>("_alpha");

namespace {

float limit(float value) { return std::clamp(value, 0.0f, 1.0f); }

} // namespace

ZKColor* ZKColor::colorWithClampedRGB(float red, float green, float blue) {
    ZKRef<ZKColor> color = ZKNew<ZKColor>();
    color->_red = limit(red);
    color->_green = limit(green);
    color->_blue = limit(blue);
    return color.detach();
}

ZKColor* ZKColor::colorWithRGB(float red, float green, float blue) {
    return ZKRef<ZKColor>::adopt(colorWithClampedRGB(red, green, blue)).autorelease();
}

ZKColor* ZKColor::colorWithRGBA(float red, float green, float blue, float alpha) {
    ZKColor* color = colorWithRGB(red, green, blue);
    color->_alpha = alpha;
    return color;
}

ZKColor* ZKColor::blackColor() {
    static ZKColor* const black = colorWithClampedRGB(0, 0, 0);
    return black;
}

void ZKColor::interpolate(const ZKColor& from, const ZKColor& to, float position) {
    _red = from._red + (to._red - from._red) * position;
    _green = from._green + (to._green - from._green) * position;
    _blue = from._blue + (to._blue - from._blue) * position;
    _alpha = from._alpha + (to._alpha - from._alpha) * position;
}

ZKColor* ZKColor::colorByInterpolating(ZKColor* from, ZKColor* to, float position) {
    ZKRef<ZKColor> color = ZKNew<ZKColor>();
    color->interpolate(*from, *to, position);
    color->setRed(color->_red);
    color->setGreen(color->_green);
    color->setBlue(color->_blue);
    return color.autorelease();
}

ZKColor* ZKColor::interpolateScratchColor(ZKColor* from, ZKColor* to, float position) {
    static const std::array<ZKColor*, 2> colors = {colorWithClampedRGB(0, 0, 0), colorWithClampedRGB(0, 0, 0)};
    static size_t index = 0;
    index = 1 - index;
    colors[index]->interpolate(*from, *to, position);
    return colors[index];
}

// In whole numbers, of which 32760 stands for 1, so that every machine makes the same colours.
void ZKColor::convertHSBToRGB(float hue, float saturation, float brightness, float* red, float* green, float* blue) {
    constexpr int32_t one = 32760;
    const auto toFixed = [](double value) { return ZKTruncate((value + 0.5 / one) * one); };
    if (saturation == 0) {
        *red = *green = *blue = brightness;
        return;
    }
    const int32_t s = toFixed(saturation);
    const int32_t v = toFixed(brightness);
    const int32_t sector = ZKTruncate(hue * 6.0);
    const int32_t f = toFixed(hue * 6.0 - sector);
    const int32_t p = (one - s) * v / one;
    const int32_t q = (one - f * s / one) * v / one;
    const int32_t t = v - q + p;
    const auto answer = [&](int32_t r, int32_t g, int32_t b) {
        *red = static_cast<float>(r / double(one));
        *green = static_cast<float>(g / double(one));
        *blue = static_cast<float>(b / double(one));
    };
    switch (sector) {
    case 1: return answer(q, v, p);
    case 2: return answer(p, v, t);
    case 3: return answer(p, q, v);
    case 4: return answer(t, p, v);
    case 5: return answer(v, p, q);
    default: return answer(v, t, p);
    }
}

uint32_t ZKColor::getPixelColor() const {
    const auto channel = [](float value) {
        return static_cast<uint32_t>(std::clamp(ZKTruncate(value * 255.0), 0, 255));
    };
    return channel(_alpha) << 24 | channel(_red) << 16 | channel(_green) << 8 | channel(_blue);
}

void ZKColor::setRed(float red) { _red = limit(red); }
void ZKColor::setGreen(float green) { _green = limit(green); }
void ZKColor::setBlue(float blue) { _blue = limit(blue); }

// -- Drawing

void ZKColor::fillRectWithColor(ZKRect rect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    ZKAssert(context != 0);
    context->setColor(this);
    context->fillRect(rect);
}

void ZKColor::set() {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    ZKAssert(context != 0);
    context->setColor(colorWithRGB(_red, _green, _blue));
}

ZKColor* ZKColor::colorWithHalfAlpha() { return colorWithRGBA(_red, _green, _blue, 0.5f); }

// -- Every object's

bool ZKColor::isEqual(ZKObject* object) {
    if (object == this)
        return true;
    auto* other = ZKCast<ZKColor>(object);
    return other && other->isKindOfClassOfObject(this) && _red == other->_red && _green == other->_green &&
           _blue == other->_blue;
}

uint32_t ZKColor::getHash() {
    return static_cast<uint32_t>(ZKTruncate(_red * 255 + _green * 65280 + _blue * 16711680.0));
}

void ZKColor::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->setVersionForClassname("ZKColor"_zk, 1);
    coder->encodeFloat(_red);
    coder->encodeFloat(_green);
    coder->encodeFloat(_blue);
    coder->encodeFloat(_alpha);
}

void ZKColor::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _red = coder->decodeFloat();
    _green = coder->decodeFloat();
    _blue = coder->decodeFloat();
    if (coder->getVersionForClassname("ZKColor"_zk) >= 1)
        _alpha = coder->decodeFloat();
}
