#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <vector>

/// A text with the containers that it fills. It is laid out when somebody asks for a place in it.
class ZKTypographicLayout : public ZKObject {
    ZK_OBJECT(ZKTypographicLayout, ZKObject)
public:
    void initObject() override;

    // -- Text

    /// An editable layout copies the text, any other one keeps the string itself.
    virtual void assignString(ZKString* string);
    virtual void setString(ZKString* string);
    virtual ZKString* getString() { return _string; }
    virtual void replaceCharactersInRange(int32_t location, int32_t length, ZKString* string) = 0;
    virtual ZKRange getCharacterRange() = 0;
    virtual void setCharacterFormatInRange(ZKCharacterFormat* format, int32_t location, int32_t length) = 0;
    /// The range, which may be null, is that of all characters around it with the same format.
    virtual ZKCharacterFormat* getCharacterFormatAtIndex(int32_t index, ZKRange* range) = 0;
    void setEditable(bool isEditable) { _isEditable = isEditable; }
    bool isEditable() const { return _isEditable; }

    // -- Layout

    virtual void layoutCharactersInRange(int32_t location, int32_t length) = 0;
    /// For characters that look otherwise now.
    virtual void invalidateLayoutInRange(int32_t location, int32_t length) = 0;
    virtual void ensureLayoutForRange(int32_t location, int32_t length) = 0;
    virtual void ensureLayoutForRect(ZKRect rect) { ensureLayout(); }
    virtual void ensureLayout() { ensureLayoutForRange(0, getCharacterRange().length); }
    /// Null unless there is exactly one.
    ZKLayoutContainer* getContainer() const;

    // -- Places

    virtual ZKRect getUsedRect() = 0;
    virtual std::vector<ZKRect> getUsedRects() = 0;
    virtual int32_t getLineCount() = 0;
    /// -1 for the end of the text.
    virtual int32_t getLineIndexForCharacterIndex(int32_t index) = 0;
    virtual ZKRect getRectForCharacterAtIndex(int32_t index) = 0;

    // -- Drawing

    virtual void setGraphicsContext(ZKGraphicsContext* context) { _graphicsContext = context; }
    /// The current one unless another was set.
    virtual ZKGraphicsContext* getGraphicsContext();

protected:
    ZKRef<ZKString> _string;
    ZKListOf<ZKLayoutContainer> _containers;

private:
    ZKRef<ZKGraphicsContext> _graphicsContext;
    bool _isEditable = true;
};
