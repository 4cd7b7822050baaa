/*
 * Paints metal-looking controls and windows by adding to what the inherited appearance draws. The
 * colour getters hand out gradients for enabled buttons, sliders and progress bars and pass other
 * cases on. drawControl and drawPart call the inherited drawing and then add a glow or a groove,
 * while the circular slider is drawn wholly here. Glow, window shading and texture are fetched or
 * painted at first use and kept in the object, so later calls only scale and place them.
 */
#include "ZKUserInterface/Appearances/ZKMetalAppearance.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

ZK_DESCRIBE(ZKMetalAppearance);

namespace {

ZKColor* mix(ZKColor* from, ZKColor* to, float share) { return ZKColor::colorByInterpolating(from, to, share); }

} // namespace

void ZKMetalAppearance::initObject() {
    // Contrast is the share by which the top moves to white and the bottom to dark grey. With
    // greys of 0.85 and 0.4 and white at 1, 0.4 runs from 0.91 to 0.67 and 0.2 from 0.88 to 0.76,
    // so a highlighted button looks flatter.
    const auto makeGradient = [&](float contrast) {
        ZKRef<ZKColorGradient> gradient = ZKNew<ZKColorGradient>();
        gradient->addColorsAndPositions({{mix(getLightGrayColor(), getWhiteColor(), contrast), 0},
                                         {mix(getLightGrayColor(), getDarkGrayColor(), contrast), 1}});
        return gradient;
    };
    _gradient = makeGradient(0.4f);
    _highlightedGradient = makeGradient(0.2f);
    // Comes last, so the gradients are already there should inherited set-up ask for a control
    // colour.
    Inherited::initObject();
}

ZKString* ZKMetalAppearance::getTitle() { return "Metal"_zk; }
ZKString* ZKMetalAppearance::getIdentifier() { return "MetalAppearance"_zk; }

// -- Colours

ZKColor* ZKMetalAppearance::getDarkGrayColor() {
    static ZKColor* const color = ZKColor::colorWithClampedRGB(0.4f, 0.4f, 0.4f);
    return color;
}

ZKColor* ZKMetalAppearance::getLightGrayColor() {
    static ZKColor* const color = ZKColor::colorWithClampedRGB(0.85f, 0.85f, 0.85f);
    return color;
}

ZKColor* ZKMetalAppearance::getControlBackgroundColor(int32_t kind, bool isEnabled, bool isHighlighted) {
    // The range relies on the order of the kinds: one inserted between PushButton and
    // PullDownButton gets the gradient too.
    const bool isButton = (kind >= PushButton && kind <= PullDownButton) || kind == DefaultButton;
    if (isEnabled && isButton)
        return isHighlighted ? _highlightedGradient : _gradient;
    return Inherited::getControlBackgroundColor(kind, isEnabled, isHighlighted);
}

ZKColor* ZKMetalAppearance::getControlWidgetColor(int32_t kind, bool isEnabled, bool isHighlighted) {
    if (isEnabled && (kind == ProgressBar || kind == Slider || kind == VolumeSlider))
        return _gradient;
    return Inherited::getControlWidgetColor(kind, isEnabled, isHighlighted);
}

// -- Controls

void ZKMetalAppearance::drawControl(ZKGraphicsContext* context, int32_t kind, ZKRect rect, int32_t style, int32_t state,
                                    bool isEnabled, int32_t highlighted, bool isFocused) {
    if (kind == CircularSlider)
        return drawBall(context, rect);
    if (kind == VolumeSlider) {
        constexpr float thickness = 6;
        // Centres the narrow track: in a width of 20 it starts 7 to the right. drawPart still gets
        // the full rectangle for the knob.
        rect = {rect.x + (rect.width - thickness) / 2, rect.y, thickness, rect.height};
    }
    Inherited::drawControl(context, kind, rect, style, state, isEnabled, highlighted, isFocused);
    // Follows the inherited drawing, so the glow lands on top of the button's face.
    if (kind == PushButton && state == On)
        drawGlow(ZKGrowRect(rect, -1));
}

// Circles that grow smaller, lighter, and up to the left.
void ZKMetalAppearance::drawBall(ZKGraphicsContext* context, ZKRect rect) {
    const ZKPoint middle{rect.x + rect.height / 2, rect.y + rect.height / 2};
    const float radius = rect.height / 2 - 2;
    const auto fill = [&](ZKColor* color, float dx, float dy, float size) {
        context->setColor(color);
        context->fillCircle({middle.x + dx, middle.y + dy}, size);
    };
    // Three dark discs and a black one, each shifted by one pixel, leave a rim around the ball
    // that is darkest at the lower right.
    fill(getDarkGrayColor(), -1, 1, radius);
    fill(getDarkGrayColor(), 1, -1, radius);
    fill(getDarkGrayColor(), -1, -1, radius);
    fill(getBlackColor(), 1, 1, radius);
    ZKColor* base = mix(getDarkGrayColor(), getLightGrayColor(), 0.75f);
    // A radius below 1 gives no circles, so the division by radius in the loop never meets zero.
    const int32_t circleCount = ZKTruncate(radius);
    for (int32_t circle = 0; circle < circleCount; ++circle) {
        const auto inset = static_cast<float>(circle);
        // For a height of 20 the radius is 8: the first circle has size 8 and the full base
        // colour, the last has size 1, seven eighths white, and sits 4.2 up and left.
        fill(mix(getWhiteColor(), base, static_cast<float>(circleCount - circle) / radius), -0.6f * inset,
             -0.6f * inset, radius - inset);
    }
}

void ZKMetalAppearance::drawGlow(ZKRect rect) {
    if (!_glow) {
        constexpr int32_t circleCount = 21;
        _glow = ZKNew<ZKImage>();
        _glow->initWithSize(41, 41);
        _glow->lockFocus();
        ZKGraphicsContext* context = _glow->getGraphicsContext();
        // Largest first, since each circle covers the middle of the one before: the colour goes
        // from blue at size 42 to nearly white at size 2.
        for (int32_t circle = circleCount; circle > 0; --circle) {
            const auto place = static_cast<float>(circle);
            context->setColor(mix(getWhiteColor(), ZKColor::colorWithRGB(0.5f, 0.6f, 1), place / circleCount));
            context->fillCircle({20.5f, 20.5f}, 2 * place);
        }
        _glow->unlockFocus();
    }
    // One picture serves buttons of all sizes, so its drawing size must be set before each use.
    _glow->setDrawingSize({rect.width, rect.height});
    _glow->drawAtPoint({rect.x, rect.y});
}

void ZKMetalAppearance::drawPart(ZKGraphicsContext* context, int32_t kind, ZKRect rect, float value, float proportion,
                                 bool isEnabled, int32_t highlighted, bool isFocused) {
    Inherited::drawPart(context, kind, rect, value, proportion, isEnabled, highlighted, isFocused);
    if (kind != VolumeSlider)
        return;
    const ZKRect grip = ZKGrowRect(getKnobRect(kind, rect, value, proportion), -3);
    // A knob from 10 to 30 gives a grip from 13 to 27 and y = 19: the dark line at 19 and the
    // white one at 20 form a groove in its middle.
    const float y = grip.y - 1 + grip.height / 2;
    context->setColor(getDarkGrayColor());
    context->drawLine(grip.x, y, grip.x + grip.width - 1, y);
    context->setColor(getWhiteColor());
    context->drawLine(grip.x, y + 1, grip.x + grip.width - 1, y + 1);
}

// -- Windows

ZKImage* ZKMetalAppearance::getShading() {
    if (_shading)
        return _shading;
    constexpr float width = 512;
    constexpr float height = 128;
    _shading = ZKNew<ZKImage>();
    _shading->initWithSize(width, height);
    _shading->lockFocus();
    ZKGraphicsContext* context = _shading->getGraphicsContext();
    // Paints one column from each side, so the halves mirror each other. The last step has a share
    // of 256 / 259, just short of light grey.
    for (float x = 0; x <= width / 2; ++x) {
        context->setColor(mix(getDarkGrayColor(), getLightGrayColor(), x / 259));
        context->fillRect({x, 0, 1, height});
        context->fillRect({width - 1 - x, 0, 1, height});
    }
    _shading->unlockFocus();
    return _shading;
}

void ZKMetalAppearance::drawWindowBackground(ZKGraphicsContext*, ZKRect rect, ZKRect updateRect) {
    // The flag is set even when no image is found, so a missing texture is looked up only once.
    if (!std::exchange(_isTextureSought, true))
        _texture = ZKImage::imageNamed("MetalBG"_zk);
    if (_texture)
        _texture->drawTiles({rect.width, rect.height}, updateRect);
    getShading()->setDrawingSize({rect.width, rect.height});
    getShading()->compositeToPoint({rect.x, rect.y}, _texture ? ZKImage::HalfTransparent : ZKImage::SourceOver);
}
