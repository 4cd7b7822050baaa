#pragma once

#include "Platform/UserInterface/DrawingPath.h"
#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"

/// An outline that is kept, to be filled, stroked or used as a clip (see ZKGraphicsContext).
class ZKDrawPath : public ZKObject {
    ZK_OBJECT(ZKDrawPath, ZKObject)
public:
    /// Joined to what is there already by a line: a path is one figure.
    void moveTo(float x, float y) { _path.lineTo(x, y); }
    void moveToPoint(ZKPoint point) { moveTo(point.x, point.y); }
    void lineTo(float x, float y) { _path.lineTo(x, y); }
    void lineToPoint(ZKPoint point) { lineTo(point.x, point.y); }
    /// Angles in radians, from the x axis towards the y axis, which points down. Two equal angles make a full circle.
    void appendArc(float centerX, float centerY, float radius, float startAngle, float endAngle,
                   bool isCounterclockwise);
    /// A stroke then ends where it began, in a corner like the others.
    void close() { _path.closeFigure(); }

    /// With the current context's colour and line width.
    void stroke();
    /// Of the points alone.
    ZKRect getBounds() const;
    /// Belongs to the caller.
    ZKObject* createNewInstance() override;

    const platform::DrawingPath& getPath() const { return _path; }

    /// From the start angle to the end angle, in the direction that is asked for.
    static double getSweep(double startAngle, double endAngle, bool isCounterclockwise);

private:
    platform::DrawingPath _path;
};
