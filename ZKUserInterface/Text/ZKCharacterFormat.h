#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// How a run of text looks: its font and its colour. Archives hold the font's description, from which the font is made
/// again.
class ZKCharacterFormat : public ZKObject {
    ZK_OBJECT(ZKCharacterFormat, ZKObject)
public:
    void initObject() override;
    virtual void initWithFont(ZKFont* font);

    virtual void setFont(ZKFont* font);
    /// Null when none was set.
    virtual ZKFont* getFont();
    virtual void fontDidChange() {}
    virtual void setTextColor(ZKColor* color) { _textColor = color; }
    virtual ZKColor* getTextColor() { return _textColor; }
    virtual int32_t getRenderingStyle() { return _renderingStyle; }
    virtual void setRenderingStyle(int32_t style) { _renderingStyle = style; }

    /// The style that new formats take. Text is drawn in the same way whatever it is.
    static int32_t getTextRenderingMode();
    static void setTextRenderingMode(int32_t mode);

    /// The rendering style is not compared.
    bool isEqual(ZKObject* object) override;
    uint32_t getHash() override;
    void awakeFromCoder(ZKCoder* coder) override;

private:
    ZKRef<ZKFont> _font;
    ZKRef<ZKColor> _textColor;
    int32_t _renderingStyle = 0;
    ZKRef<ZKFontDescription> _fontDescription;
};
