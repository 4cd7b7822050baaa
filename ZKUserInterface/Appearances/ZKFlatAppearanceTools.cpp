// The signs on the buttons of a tool box.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKFlatAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <cmath>

namespace {

/// The light inside of a pointer's picture, in one colour.
struct Sign {
    ZKRef<ZKImage> image;
    ZKRect inside; ///< as far as there is anything to see
};

// A pointer has a dark outline, to be seen on any ground. A button has a ground of its own.
Sign createSign(const ZKImage* pointer, const ZKColor* color) {
    constexpr platform::Color half = 128;
    const platform::Color paint = color->getPixelColor() & 0xFFFFFF;
    Sign sign{ZKNew<ZKImage>(), {}};
    sign.image->initWithSize(pointer->getSize().width, pointer->getSize().height);
    platform::Surface& picture = *sign.image->getSurface();
    picture.copy(*pointer->getSurface(), picture.bounds(), {});
    picture.recolor([paint](platform::Color pixel) {
        const platform::Color light = (pixel >> 24) * (pixel & 0xFF) / 255;
        return light << 24 | paint;
    });
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            if (picture.pixel(x, y) >> 24 >= half)
                sign.inside = ZKUnionRect(sign.inside, {static_cast<float>(x), static_cast<float>(y), 1, 1});
    return sign;
}

/// A small corner at the bottom right of a tool that stands for several.
void drawCorner(ZKGraphicsContext* context, ZKRect cell) {
    constexpr float size = 3;
    constexpr float margin = 2;
    for (float row = 1; row <= size; ++row)
        context->fillRect({cell.x + cell.width - margin - row, cell.y + cell.height - margin - size + row - 1, row, 1});
}

} // namespace

void ZKFlatAppearance::drawToolImage(ZKGraphicsContext* context, ZKRect button, ZKImage* image, bool isEnabled,
                                     bool isSelected, bool hasVariants) {
    const auto choose = [&](ZKColor* usual) {
        return !isEnabled ? _colors.track.get() : isSelected ? getWhiteColor() : usual;
    };
    const auto [sign, inside] = createSign(image, choose(getBlackColor()));
    const ZKRect place = ZKCenterSizeInRect(button, {inside.width, inside.height});
    sign->drawAtPoint({std::floor(place.x) - inside.x, std::floor(place.y) - inside.y});
    context->setColor(choose(getDarkGrayColor()));
    if (hasVariants)
        drawCorner(context, button);
}
