#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// A place in a line that a tab may lead to. Kept with the paragraph; lines do not use it.
class ZKParagraphTab : public ZKObject {
    ZK_OBJECT(ZKParagraphTab, ZKObject)
public:
    virtual void setPosition(float position) { _position = position; }
    virtual float getPosition() { return _position; }
    virtual void setTabType(int32_t type) { _type = type; }
    virtual int32_t getTabType() { return _type; }

private:
    float _position = 0;
    int32_t _type = 0;
};

/// How paragraphs are set.
class ZKParagraphFormat : public ZKObject {
    ZK_OBJECT(ZKParagraphFormat, ZKObject)
public:
    /// What the low four bits of an alignment say.
    enum Alignment : int32_t { Left = 0, Right = 1, Center = 2, Justified = 3, AlignmentMask = 0xF };

    virtual void setTextAlignment(int32_t alignment) { _textAlignment = alignment; }
    virtual int32_t getTextAlignment() { return _textAlignment; }
    /// That of all text without a format of its own.
    virtual void setDefaultCharacterFormat(ZKCharacterFormat* format) { _defaultCharacterFormat = format; }
    virtual ZKCharacterFormat* getDefaultCharacterFormat() { return _defaultCharacterFormat; }
    /// Pixels below each line.
    virtual void setLineSpacing(float spacing) { _lineSpacing = spacing; }
    virtual float getLineSpacing() { return _lineSpacing; }
    virtual void addTab(ZKParagraphTab* tab) { _tabs.add(tab); }
    virtual void removeTab(ZKParagraphTab* tab) { _tabs.remove(tab); }
    virtual void setTabs(ZKList* tabs) { _tabs->setList(tabs); }
    virtual ZKList* getTabs() { return _tabs; }

private:
    int32_t _textAlignment = Left;
    ZKRef<ZKCharacterFormat> _defaultCharacterFormat;
    float _lineSpacing = 2;
    ZKListOf<ZKParagraphTab> _tabs;
};
