#pragma once

#include "Platform/UserInterface/Font.h"
#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/Graphics/ZKFontDescription.h"

/// A typeface at one height, in pixels. The same name, style and height always give the same object.
class ZKFont : public ZKObject {
    ZK_OBJECT(ZKFont, ZKObject)
public:
    enum Style : int32_t { Plain = 0, Bold = 1, Italic = 2 };

    static ZKFont* fontWithNameStyleHeight(ZKString* name, int32_t style, float height);
    /// The desktop's own typeface; 0 is its own height.
    static ZKFont* defaultFontWithHeight(float height);
    static ZKFont* getDefaultFont() { return defaultFontWithHeight(0); }
    static ZKFont* ansiVariableFontWithHeight(float height);
    /// That of the current appearance.
    static ZKFont* getUserFont();
    static void releaseFontCaches();

    ZKFont* fontWithHeight(float height);
    /// Adds the style, unless the font has a part of it already.
    ZKFont* fontWithStyle(int32_t style);

    /// As it was asked for, whatever stands in for it on this machine.
    ZKString* getName() const;
    int32_t getStyle() const;
    float getSize() const;
    float getAscender() const;
    float getDescender() const { return getSize() - getAscender(); }
    /// Of a line of text: what stands above the baseline and below it.
    float getLineHeight() const;
    /// Where a line of text begins in a rectangle, whether it is a title or being edited. The alignment is that of a
    /// graphics context.
    float getTopInRect(ZKRect rect, int32_t alignment) const;
    ZKFontDescription* getFontDescription() const { return _description; }

    ZKSize getStringWidth(ZKString* string) const;
    /// Of the first character where the other follows; 0 stands for a blank.
    ZKSize getCharacterSize(char16_t character, char16_t nextCharacter) const;
    /// What is drawn in a cell of that width.
    ZKString* fitString(ZKString* string, float width, int32_t alignment) const { return string; }
    /// Makes it the current context's font.
    void set();

    const platform::Font& getPlatformFont() const { return *_font; }

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    static ZKFont* makeFont(ZKString* name, int32_t style, float height);

    std::shared_ptr<const platform::Font> _font;
    ZKRef<ZKFontDescription> _description;
};
