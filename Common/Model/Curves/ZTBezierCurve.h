#pragma once

#include "Common/Model/Curves/ZTBezierSegment.h"
#include "ZKFoundation/Collections/ZKListOf.h"

/// Bezier segments in a row, each of which begins where the one before it ends.
class ZTBezierCurve : public ZKModelObject {
    ZK_OBJECT(ZTBezierCurve, ZKModelObject)
public:
    /// In curve order. Segments enter and leave through their own operations.
    ZKList* bezierSegments() const { return _segments; }
    ZTBezierSegment* getFirstSegment() const { return _segments.getFirst(); }
    ZTBezierSegment* getLastSegment() const { return _segments.getLast(); }

    /// The straight line x = y from -length to twice the length, in three segments. Not undoable.
    void resetToIdentity(double length);
    void appendIdentitySegments(double length);
    void removeAllSegments();

    /// Cuts the segment at y, and answers the new one behind the cut; null when y lies outside the curve.
    ZTBezierSegment* insertSmoothPointAtY(double y, double tolerance, double forwardRatio, double backwardRatio,
                                          double forwardLimit, double backwardLimit);
    /// Puts one segment in the place of some that follow each other; null, and nothing done, when they do not.
    ZTBezierSegment* mergeSegments(ZKList* segments);

    /// Before the start and behind the end the y of that end holds.
    double getYForX(double x, double tolerance);
    /// The first segment that has a point within the radius, or null.
    ZTBezierSegment* hitTest(float radius, float x, float y, int32_t* handle);

    void releaseObjects() override;

private:
    /// Where the segments stand in a row, or -1.
    int32_t findRun(ZKList* segments) const;

    ZKListOf<ZTBezierSegment> _segments;
};
