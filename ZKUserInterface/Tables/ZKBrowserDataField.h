#pragma once

#include "ZKUserInterface/Tables/ZKTableDataField.h"

/// A row of a column browser: a title, and a triangle where there is more to the right.
class ZKBrowserDataField : public ZKTableDataField {
    ZK_OBJECT(ZKBrowserDataField, ZKTableDataField)
public:
    virtual void setIsLeaf(bool isLeaf) { _isLeaf = isLeaf; }
    virtual bool isLeaf() { return _isLeaf; }

    void drawRect(ZKRect rect) override;

private:
    bool _isLeaf = true;
};
