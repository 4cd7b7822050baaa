#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Values/ZKNumber.h"
#include "ZKUserInterface/Graphics/ZKColor.h"

/// Runs from one colour to others across a rectangle, in one of four directions.
class ZKColorGradient : public ZKColor {
    ZK_OBJECT(ZKColorGradient, ZKColor)
public:
    /// Colours with their positions, as far as the list goes.
    void addColorsAndPositions(std::initializer_list<std::pair<ZKColor*, double>> colors);
    int32_t getColorCount() const { return _colors.getCount(); }
    ZKColor* getColorAtIndex(int32_t index) const { return _colors[index]; }
    void setColorAtIndex(ZKColor* color, int32_t index);
    void addColorsFromGradient(ZKColorGradient* gradient);

    /// In radians: at 0 the first colour is at the top, a quarter of a circle further at the right.
    virtual float getAngle() { return _angle; }
    void setAngle(float angle) { _angle = angle; }
    virtual void rotate(float delta) { _angle += delta; }

    bool isSolid() override { return false; }
    void fillRectWithColor(ZKRect rect) override;
    ZKColor* colorWithHalfAlpha() override;
    bool isEqual(ZKObject* object) override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    ZKColor* getColorOfLine(int32_t line, int32_t lineCount);

    ZKListOf<ZKColor> _colors;
    ZKListOf<ZKNumber> _positions;
    float _angle = 0;
};

/// Runs from the middle of a rectangle to its corners.
class ZKRadialColorGradient : public ZKColorGradient {
    ZK_OBJECT(ZKRadialColorGradient, ZKColorGradient)
public:
    void fillRectWithColor(ZKRect rect) override;
};
