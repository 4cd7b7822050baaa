#pragma once

#include "ZKUserInterface/Controls/ZKControl.h"

/// A text that the user reads and does not change. A formatter turns any object into it.
class ZKLabel : public ZKControl {
    ZK_OBJECT(ZKLabel, ZKControl)
public:
    ZKLabel();

    void setFormatter(ZKFormatter* formatter) { _formatter = formatter; }
    ZKFormatter* getFormatter() const { return _formatter; }

    /// Without a formatter only strings.
    void setObjectValue(ZKObject* object) override;
    ZKSize getContentSize() override;
    void drawRect(ZKRect rect) override;
    void dragExited(ZKDraggingInfo* info) override {}
    /// A text that is dropped becomes the title.
    void concludeDrop(ZKDraggingInfo* info) override;

private:
    ZKRef<ZKFormatter> _formatter;
};
