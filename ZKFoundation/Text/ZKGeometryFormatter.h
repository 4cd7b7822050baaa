#pragma once

#include "ZKFoundation/Text/ZKFormatter.h"
#include "ZKFoundation/Values/ZKGeometry.h"

#include <vector>

/// Shows chosen components of points, sizes and rectangles in one text: "300, 40". What it reads changes these
/// components of the value that it showed last.
class ZKGeometryFormatter : public ZKFormatter {
    ZK_OBJECT(ZKGeometryFormatter, ZKFormatter)
public:
    ZKString* getStringForObjectValue(ZKObject* value) override;
    ZKObject* getObjectValueForString(ZKString* string) override;

    virtual void setShowsX(bool showsX);
    virtual bool getShowsX();
    virtual void setShowsY(bool showsY);
    virtual bool getShowsY();
    virtual void setShowsWidth(bool showsWidth);
    virtual bool getShowsWidth();
    virtual void setShowsHeight(bool showsHeight);
    virtual bool getShowsHeight();

private:
    ZKValue* getGeometry(ZKObject* object) const;
    std::vector<float ZKRect::*> getShownComponents() const;

    bool _showsX = false;
    bool _showsY = false;
    bool _showsWidth = false;
    bool _showsHeight = false;
    ZKRef<ZKValue> _lastValue;
};
