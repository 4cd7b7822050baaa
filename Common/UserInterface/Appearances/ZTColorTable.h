#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// A row of colours to choose from by a fraction: that of the way from the edge of a note to its middle.
class ZTColorTable : public ZKObject {
    ZK_OBJECT(ZTColorTable, ZKObject)
public:
    /// A hundred colours, which are black and not valid yet.
    void initDefault();
    int32_t getNumberOfColors() const { return _colors.getCount(); }
    void setColorAtIndex(ZKColor* color, int32_t index);
    bool areColorsValid() const { return _colorsAreValid; }
    void setColorsValid(bool areValid) { _colorsAreValid = areValid; }
    /// From 0 to 1; beyond lie the first and the last colour. Null when there is none.
    ZKColor* getColorAtFraction(float fraction) const;

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    ZKListOf<ZKColor> _colors;
    bool _colorsAreValid = false;
};
