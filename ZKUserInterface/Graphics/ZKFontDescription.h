#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// A font as it is stored: the name that was asked for, its height in pixels and its style.
class ZKFontDescription : public ZKObject {
    ZK_OBJECT(ZKFontDescription, ZKObject)
public:
    void setName(ZKString* name) { _name = name; }
    ZKString* getName() const { return _name; }
    void setHeight(float height) { _height = height; }
    float getHeight() const { return _height; }
    void setStyle(int32_t style) { _style = style; }
    int32_t getStyle() const { return _style; }
    /// Null while the name or the height is missing.
    ZKFont* getFont();

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    ZKRef<ZKString> _name;
    float _height = 0;
    int32_t _style = 0;
};
