#pragma once

#include "ZKUserInterface/Controls/ZKControl.h"

/// Shows how one value becomes another: a curve between two limits. The user drags the limits, and bends the curve.
class SXValueMapView : public ZKControl {
    ZK_OBJECT(SXValueMapView, ZKControl)
public:
    /// The limits lie from 0 to 1.
    void setMap(double lowLimit, double highLimit, double exponent);
    /// The three, in this order.
    ZKList* getMapValues() const;

    void drawRect(ZKRect rect) override;
    void handleEvent(ZKEvent* event) override;

private:
    enum class Handle { LowLimit, HighLimit, Curve };
    Handle findHandle(float y);
    void drag(Handle handle, float dy);

    double _lowLimit = 0;
    double _highLimit = 1;
    double _exponent = 1;
};
