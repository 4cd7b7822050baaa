/*
 * Shows and edits a colour as hue, saturation and brightness, kept beside the rounded colour
 * itself. A press or drag in the field or the strip changes these components, from which
 * useComponents derives the colour and sends the action. A press on the former or a kept colour
 * goes the other way, through setColor. The field image belongs to one hue, so it is dropped when
 * the hue changes and made again at the next drawing. Both setters have to be called before the
 * first drawing, which uses the two colours without a null check.
 */
#include "ZKUserInterface/Panels/ZKColorPicker.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"

#include <algorithm>
#include <array>
#include <cmath>

ZK_DESCRIBE(ZKColorPicker);

namespace {

constexpr ZKRect fieldRect{0, 0, 180, 124};
constexpr ZKRect hueRect{188, 0, 16, 124};
constexpr ZKRect colorRect{212, 0, 32, 40};
constexpr ZKRect formerColorRect{244, 0, 32, 40};
constexpr float keptSize = 18;
constexpr int32_t keptInRow = 8;

struct KeptColors {
    std::array<ZKRef<ZKColor>, ZKColorPicker::keptColorCount> colors;
    size_t next = 0;
};

// One set for all pickers of the process. It is allocated once and not freed, so no colour is
// released while the process exits.
KeptColors& getKeptColors() {
    static KeptColors& colors = *new KeptColors;
    return colors;
}

ZKRect getKeptRect(int32_t index) {
    // Index 9 is column 1 of row 1, at x 22 and y 152. The second row ends at 168, the height of
    // the picker.
    return {static_cast<float>(index % keptInRow) * (keptSize + 4), 132 + static_cast<float>(index / keptInRow) * 20,
            keptSize, 16};
}

ZKColor* makeColor(float hue, float saturation, float brightness) {
    float red, green, blue;
    ZKColor::convertHSBToRGB(hue, saturation, brightness, &red, &green, &blue);
    return ZKColor::colorWithRGB(red, green, blue);
}

ZKColor* roundColor(ZKColor* color) {
    const auto round = [](float channel) { return ZKWholePixels(channel * 255.0) / 255; };
    return color ? ZKColor::colorWithRGB(round(color->getRed()), round(color->getGreen()), round(color->getBlue()))
                 : ZKColor::blackColor();
}

template <class GetColor>
ZKRef<ZKImage> makeImage(ZKRect rect, const GetColor& getColor) {
    ZKRef<ZKImage> image = ZKNew<ZKImage>();
    image->initOpaqueWithSize(rect.width, rect.height);
    const auto channel = [](float value) { return static_cast<platform::Color>(ZKTruncate(value * 255.0)); };
    for (int y = 0; y < image->getSurface()->height(); ++y)
        for (int x = 0; x < image->getSurface()->width(); ++x) {
            float red, green, blue;
            // Dividing by the size less one lets the last pixel reach exactly 1: in the field, x
            // 179 gives 179 / 179.
            getColor(static_cast<float>(x) / (rect.width - 1), static_cast<float>(y) / (rect.height - 1), &red, &green,
                     &blue);
            image->getSurface()->setPixel(x, y, 0xFF000000 | channel(red) << 16 | channel(green) << 8 | channel(blue));
        }
    return image;
}

} // namespace

// -- Colours

void ZKColorPicker::setColor(ZKColor* color) {
    _color = roundColor(color);
    const float red = _color->getRed();
    const float green = _color->getGreen();
    const float blue = _color->getBlue();
    const float range = std::max({red, green, blue}) - std::min({red, green, blue});
    _brightness = std::max({red, green, blue});
    if (_brightness > 0)
        _saturation = range / _brightness;
    if (range > 0) {
        // The leading channel picks the third of the circle, and the other two the place in it.
        // Red 1, green 0 and blue 0.2 give -0.2 sixths, which wraps to 5.8 and a hue of about
        // 0.967.
        const float sixths = _brightness == red     ? (green - blue) / range
                             : _brightness == green ? 2 + (blue - red) / range
                                                    : 4 + (red - green) / range;
        _hue = (sixths < 0 ? sixths + 6 : sixths) / 6;
        _fieldImage = nullptr;
    }
    setNeedsDisplay();
}

void ZKColorPicker::setFormerColor(ZKColor* color) {
    _formerColor = roundColor(color);
    setNeedsDisplay();
}

void ZKColorPicker::keepColor() {
    KeptColors& kept = getKeptColors();
    kept.colors[kept.next] = _color;
    // Slots are filled in turn, and after slot 15 comes slot 0 again, which then holds the oldest
    // colour.
    kept.next = (kept.next + 1) % kept.colors.size();
    setNeedsDisplay();
}

void ZKColorPicker::useComponents() {
    // The components are not read back from the rounded colour. Near black few steps are left, and
    // the hue would jump about during a drag.
    _color = roundColor(makeColor(_hue, _saturation, _brightness));
    setNeedsDisplay();
    sendAction();
}

// -- The pointer

void ZKColorPicker::mouseDown(ZKPoint point, int32_t, int32_t) {
    // The part is settled by the press, so a drag that leaves the field or the strip goes on
    // changing the same one.
    _draggedPart = ZKPointInRect(point, fieldRect) ? Part::Field
                   : ZKPointInRect(point, hueRect) ? Part::HueStrip
                                                   : Part::None;
    pickAtPoint(point);
    if (_draggedPart != Part::None)
        return;
    ZKRef<ZKColor> picked = ZKPointInRect(point, formerColorRect) ? _formerColor : nullptr;
    for (int32_t index = 0; index < keptColorCount; ++index)
        if (ZKPointInRect(point, getKeptRect(index)))
            picked = getKeptColors().colors[static_cast<size_t>(index)];
    // An empty slot, or a press beside everything, changes nothing and sends no action.
    if (!picked)
        return;
    setColor(picked);
    sendAction();
}

void ZKColorPicker::mouseDragged(ZKPoint point, ZKPoint, int32_t) { pickAtPoint(point); }

void ZKColorPicker::pickAtPoint(ZKPoint point) {
    // Places outside are clamped: x 200 in the field is beyond 179 and gives a saturation of 1.
    // The top row gives the full brightness.
    const auto getPart = [](float place, float length) { return std::clamp(place / (length - 1), 0.0f, 1.0f); };
    if (_draggedPart == Part::Field) {
        _saturation = getPart(point.x - fieldRect.x, fieldRect.width);
        _brightness = 1 - getPart(point.y - fieldRect.y, fieldRect.height);
        useComponents();
    } else if (_draggedPart == Part::HueStrip) {
        _hue = getPart(point.y - hueRect.y, hueRect.height);
        _fieldImage = nullptr;
        useComponents();
    }
}

bool ZKColorPicker::handleKeySequence(ZKString* keySequence, int32_t) {
    const bool isReturn = keySequence && keySequence->isEqual("\r"_zk);
    const bool isEscape = keySequence && keySequence->isEqual("\x1b"_zk);
    if (!isReturn && !isEscape)
        return false;
    // The action goes to the same responder as a picked colour, only under another name.
    setActionName(isReturn ? "performOK"_zk : "performCancel"_zk);
    sendAction();
    return true;
}

// -- Drawing

void ZKColorPicker::drawRect(ZKRect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    drawField();
    drawHueStrip();
    _color->fillRectWithColor(colorRect);
    _formerColor->fillRectWithColor(formerColorRect);
    getAppearance()->drawBorder(context, ZKAppearance::GrayBorder,
                                ZKGrowRect(ZKUnionRect(colorRect, formerColorRect), 1));
    drawKeptColors();
}

void ZKColorPicker::drawField() {
    if (!_fieldImage)
        _fieldImage = makeImage(fieldRect, [this](float x, float y, float* red, float* green, float* blue) {
            ZKColor::convertHSBToRGB(_hue, x, 1 - y, red, green, blue);
        });
    _fieldImage->drawAtPoint({fieldRect.x, fieldRect.y});
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // The reverse of what pickAtPoint does: a saturation of 0.5 gives 89.5, rounded to x 90.
    const ZKPoint mark{fieldRect.x + std::round(_saturation * (fieldRect.width - 1)),
                       fieldRect.y + std::round((1 - _brightness) * (fieldRect.height - 1))};
    // Pale colours get a black mark and the others a white one, so that it stands out.
    const bool isBright = _brightness > 0.6f && _saturation < 0.6f;
    context->saveGraphicsState();
    // Near an edge the circle would otherwise be drawn over the strip or outside the picker.
    context->clipToRect(fieldRect);
    context->setLineWidth(2);
    context->setColor(isBright ? ZKColor::blackColor() : ZKColor::colorWithRGB(1, 1, 1));
    context->strokeCircle(mark, 5);
    context->restoreGraphicsState();
}

void ZKColorPicker::drawHueStrip() {
    if (!_hueImage)
        _hueImage = makeImage(hueRect, [](float, float y, float* red, float* green, float* blue) {
            ZKColor::convertHSBToRGB(y, 1, 1, red, green, blue);
        });
    _hueImage->drawAtPoint({hueRect.x, hueRect.y});
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // The mark is 5 high, and its black part begins at y - 1. Hue 0 covers 0 to 5 and hue 1 covers
    // 119 to 124, so it stays within the strip.
    const float y = hueRect.y + 1 + std::round(_hue * (hueRect.height - 5));
    context->setColor(ZKColor::blackColor());
    context->fillRect({hueRect.x, y - 1, hueRect.width, 5});
    context->setColor(ZKColor::colorWithRGB(1, 1, 1));
    context->fillRect({hueRect.x, y, hueRect.width, 3});
}

void ZKColorPicker::drawKeptColors() {
    for (int32_t index = 0; index < keptColorCount; ++index) {
        if (ZKColor* color = getKeptColors().colors[static_cast<size_t>(index)])
            color->fillRectWithColor(getKeptRect(index));
        getAppearance()->drawBorder(ZKGraphicsContext::getCurrentContext(), ZKAppearance::GrayBorder,
                                    getKeptRect(index));
    }
}
