#pragma once

#include "ZKUserInterface/Controls/ZKControl.h"

/// Where a colour is chosen by eye: a field with every saturation and brightness, a strip with every hue, the chosen
/// colour beside the former one, and below them the colours that were kept.
class ZKColorPicker : public ZKControl {
    ZK_OBJECT(ZKColorPicker, ZKControl)
public:
    static constexpr ZKSize size{276, 168};
    static constexpr int32_t keptColorCount = 16;

    /// Both are rounded to 255 steps a channel.
    void setColor(ZKColor* color);
    void setFormerColor(ZKColor* color);
    ZKColor* getColor() const { return _color; }
    /// In the place of the oldest one.
    void keepColor();

    void drawRect(ZKRect rect) override;
    bool tracksMouse() override { return true; }
    void mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) override;
    void mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) override;
    bool handleKeySequence(ZKString* keySequence, int32_t keyFlags) override;

private:
    enum class Part { None, Field, HueStrip };

    void pickAtPoint(ZKPoint point);
    void useComponents();
    void drawField();
    void drawHueStrip();
    void drawKeptColors();

    ZKRef<ZKColor> _color;
    ZKRef<ZKColor> _formerColor;
    // They are kept, since grey has no hue and black no saturation.
    float _hue = 0;
    float _saturation = 0;
    float _brightness = 0;
    Part _draggedPart = Part::None;
    ZKRef<ZKImage> _fieldImage; ///< of the present hue
    ZKRef<ZKImage> _hueImage;
};
