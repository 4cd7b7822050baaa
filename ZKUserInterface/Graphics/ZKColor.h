#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// A colour: red, green, blue and alpha from 0 to 1. A gradient is one too, and so any code may draw with it.
class ZKColor : public ZKObject {
    ZK_OBJECT(ZKColor, ZKObject)
public:
    /// Red, green and blue are limited to 0 and 1.
    static ZKColor* colorWithRGB(float red, float green, float blue);
    static ZKColor* colorWithRGBA(float red, float green, float blue, float alpha);
    /// Belongs to the caller.
    static ZKColor* colorWithClampedRGB(float red, float green, float blue);
    static ZKColor* colorByInterpolating(ZKColor* from, ZKColor* to, float position);
    static ZKColor* blackColor();
    /// All from 0 to 1.
    static void convertHSBToRGB(float hue, float saturation, float brightness, float* red, float* green, float* blue);

    float getRed() const { return _red; }
    float getGreen() const { return _green; }
    float getBlue() const { return _blue; }
    float getAlpha() const { return _alpha; }
    /// Alpha, red, green and blue in a byte each, as pixels are.
    uint32_t getPixelColor() const;
    void setRed(float red);
    void setGreen(float green);
    void setBlue(float blue);

    /// False for gradients, which fill rectangles by themselves.
    virtual bool isSolid() { return true; }
    virtual void fillRectWithColor(ZKRect rect);
    virtual ZKColor* colorWithHalfAlpha();
    /// Makes it the current context's colour, without its alpha.
    void set();

    /// Alpha is not compared.
    bool isEqual(ZKObject* object) override;
    uint32_t getHash() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

protected:
    /// For loops that draw line by line: the result is good until two more calls, and nothing is allocated.
    static ZKColor* interpolateScratchColor(ZKColor* from, ZKColor* to, float position);

private:
    void interpolate(const ZKColor& from, const ZKColor& to, float position);

    float _red = 0;
    float _green = 0;
    float _blue = 0;
    float _alpha = 1;
};
