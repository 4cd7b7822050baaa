#include "ZKUserInterface/Graphics/ZKColorGradient.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <cmath>
#include <numbers>

ZK_DESCRIBE(ZKColorGradient)
    .toMany<&ZKColorGradient::_colors>("_colors", "ZKColor")
    .toMany<&ZKColorGradient::_positions>("_positions", "ZKNumber")
    .field<&ZKColorGradient::_angle>("_angle");

ZK_DESCRIBE(ZKRadialColorGradient);

void ZKColorGradient::addColorsAndPositions(std::initializer_list<std::pair<ZKColor*, double>> colors) {
    for (const auto& [color, position] : colors) {
        _colors.add(color);
        _positions.add(ZKNumber::createWithFloat(static_cast<float>(position)));
    }
}

void ZKColorGradient::setColorAtIndex(ZKColor* color, int32_t index) { _colors->setObjectAtIndex(color, index); }

void ZKColorGradient::addColorsFromGradient(ZKColorGradient* gradient) {
    _colors->addObjectsFromList(gradient->_colors);
    _positions->addObjectsFromList(gradient->_positions);
    _angle = gradient->_angle;
}

// Null beyond the two halves of three or four colours: an odd last line stays as it is.
ZKColor* ZKColorGradient::getColorOfLine(int32_t line, int32_t lineCount) {
    if (_colors.getCount() == 2)
        return interpolateScratchColor(_colors[0], _colors[1],
                                       static_cast<float>(line) / static_cast<float>(lineCount));
    const int32_t half = lineCount / 2;
    if (line >= 2 * half)
        return nullptr;
    const bool isFirstHalf = line < half;
    const int32_t last = _colors.getCount() - 1;
    const auto position = static_cast<float>(isFirstHalf ? line : line - half) / static_cast<float>(half);
    return isFirstHalf ? interpolateScratchColor(_colors[0], _colors[1], position)
                       : interpolateScratchColor(_colors[last - 1], _colors[last], position);
}

void ZKColorGradient::fillRectWithColor(ZKRect rect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    ZKAssert(context != 0);
    context->setLineWidth(1);
    if (_colors.getCount() == 1) {
        context->setColor(_colors[0]);
        context->fillRect(rect);
        return;
    }
    if (_colors.getCount() < 2 || _colors.getCount() > 4)
        return;

    constexpr double eighth = std::numbers::pi / 4;
    const bool startsAtTop = _angle >= -eighth && _angle <= eighth;
    const bool startsAtRight = _angle > eighth && _angle <= 3 * eighth;
    const bool startsAtLeft = _angle >= -3 * eighth && _angle < -eighth;
    const bool isVertical = startsAtRight || startsAtLeft;
    const float right = rect.x + rect.width - 1;
    const float bottom = rect.y + rect.height - 1;
    const int32_t lineCount = ZKTruncate(isVertical ? rect.width : rect.height);
    for (int32_t line = 0; line < lineCount; ++line) {
        ZKColor* color = getColorOfLine(line, lineCount);
        if (!color)
            return;
        context->setColor(color);
        const auto distance = static_cast<float>(line);
        if (isVertical) {
            const float x = startsAtLeft ? rect.x + distance : right - distance;
            context->drawLine(x, rect.y, x, bottom);
        } else {
            const float y = startsAtTop ? rect.y + distance : bottom - distance;
            context->drawLine(rect.x, y, right, y);
        }
    }
}

ZKColor* ZKColorGradient::colorWithHalfAlpha() {
    ZKRef<ZKColorGradient> gradient = ZKNew<ZKColorGradient>();
    for (ZKColor* color : _colors)
        gradient->_colors.add(color->colorWithHalfAlpha());
    gradient->_positions->addObjectsFromList(_positions);
    gradient->_angle = _angle;
    return gradient.autorelease();
}

bool ZKColorGradient::isEqual(ZKObject* object) {
    auto* other = ZKCast<ZKColorGradient>(object);
    return other == this || (other && isMemberOfClassOfObject(other) && _colors->isEqual(other->_colors) &&
                             _positions->isEqual(other->_positions) && _angle == other->_angle);
}

void ZKColorGradient::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_colors);
    coder->encodeObject(_positions);
    coder->encodeFloat(_angle);
}

void ZKColorGradient::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _colors = coder->decodeObjectOfKind<ZKList>();
    _positions = coder->decodeObjectOfKind<ZKList>();
    _angle = coder->decodeFloat();
}

// Circles from the outside to the inside, each over the last.
void ZKRadialColorGradient::fillRectWithColor(ZKRect rect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    ZKAssert(context != 0);
    context->setLineWidth(1);
    if (getColorCount() == 1) {
        context->setColor(getColorAtIndex(0));
        context->fillRect(rect);
        return;
    }
    if (getColorCount() != 4)
        return;
    const ZKPoint center{rect.x + rect.width * 0.5f, rect.y + rect.height * 0.5f};
    const int32_t circleCount = ZKTruncate(std::hypot(rect.width * 0.5f, rect.height * 0.5f) * 0.5);
    for (const int32_t firstColor : {2, 0})
        for (int32_t circle = circleCount; circle-- > 0;) {
            context->setColor(interpolateScratchColor(getColorAtIndex(firstColor), getColorAtIndex(firstColor + 1),
                                                      static_cast<float>(circle) / static_cast<float>(circleCount)));
            context->fillCircle(center, static_cast<float>(firstColor == 2 ? circleCount + circle : circle));
        }
}
