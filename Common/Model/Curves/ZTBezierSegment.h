#pragma once

#include "Common/Model/Curves/ZTBezierPoint.h"
#include "Common/Model/Curves/ZTPlaceInList.h"
#include "ZKFoundation/Model/ZKModelObject.h"

class ZTBezierCurve;

/// One cubic Bezier segment, alone or as a link of a curve.
///
/// From its start point an arm leads to the start control point, from its end point one to the end control point. In
/// a curve the end point of a segment is the start point of the next: operations that move a joint keep it closed, and
/// a smooth one smooth.
class ZTBezierSegment : public ZKModelObject {
    ZK_OBJECT(ZTBezierSegment, ZKModelObject)
public:
    static constexpr int32_t usualRefinements = 21;
    enum Handle : int32_t { StartPoint, StartControlPoint, EndControlPoint, EndPoint };

    static ZKModelObjectChangeKind* getSegmentDidChangeKind();

    /// The straight line, with arms of a third of its length.
    ZTBezierSegment* initLinear(double startX, double startY, double endX, double endY);
    ZTBezierSegment* initWithPoints(double startX, double startY, double startControlX, double startControlY,
                                    double endControlX, double endControlY, double endX, double endY);
    /// The straight line that goes on from a segment's end, with a corner between the two. Null without a segment.
    ZTBezierSegment* initAfterEndOfSegment_toEndPoint(ZTBezierSegment* previous, double x, double y);
    /// The same shape and flags, in no curve and without an owner.
    ZTBezierSegment* copy();
    void copyValuesFrom(ZTBezierSegment* other);

    // -- Shape

    ZTBezierPoint getStartPoint() const { return _startPoint; }
    ZTBezierPoint getStartControlPoint() const { return _startControlPoint; }
    ZTBezierPoint getEndControlPoint() const { return _endControlPoint; }
    ZTBezierPoint getEndPoint() const { return _endPoint; }
    ZTBezierPoint getStartArm() const { return _startControlPoint - _startPoint; }
    ZTBezierPoint getEndArm() const { return _endControlPoint - _endPoint; }
    bool isStartPointSmooth() const { return _startPointSmooth; }
    bool isEndPointSmooth() const { return _endPointSmooth; }
    /// A linear segment is evaluated as the straight line between its ends; it keeps its control points.
    bool isLinear() const { return _isLinear; }
    /// Whether edits must leave x and y rising along the segment and its neighbours.
    bool keepsIncreasing() const { return _keepsIncreasing; }

    // Undoable, as is every edit below.
    void _setStartPoint(double x, double y);
    void _setStartControlPoint(double x, double y);
    void _setEndControlPoint(double x, double y);
    void _setEndPoint(double x, double y);
    void _setStartPointSmooth(bool smooth);
    void _setEndPointSmooth(bool smooth);
    void _setIsLinear(bool linear);
    void setStartPoint(ZTBezierPoint point) { _setStartPoint(point.x, point.y); }
    void setStartControlPoint(ZTBezierPoint point) { _setStartControlPoint(point.x, point.y); }
    void setEndControlPoint(ZTBezierPoint point) { _setEndControlPoint(point.x, point.y); }
    void setEndPoint(ZTBezierPoint point) { _setEndPoint(point.x, point.y); }
    void moveStartPointBy(double dx, double dy);
    void moveStartControlPointBy(double dx, double dy);
    void moveEndControlPointBy(double dx, double dy);
    void moveEndPointBy(double dx, double dy);

    /// Keeps the four points, to be brought back by `restoreGeometry`.
    void saveGeometry();
    void restoreGeometry();

    // -- Evaluation; t runs from 0 to 1

    ZTBezierPoint getPointAt(double t);
    /// Searches until x is met within the tolerance. Before the start and behind the end the y of that end holds.
    double getYForX(double x, double tolerance);
    /// The t where the curve, which must rise, has that y within the tolerance.
    double findParameterForY(double y, double tolerance, int32_t maximumRefinements = usualRefinements);
    /// Brings the polynomials up to date. Evaluation does it by itself.
    void updateCoefficients();
    /// The segment when one of its points lies within the radius, or null.
    ZTBezierSegment* hitTest(float radius, float x, float y, int32_t* handle);

    // -- Its place in a curve. Not undoable: owners build their curves anew.

    ZTBezierCurve* getContainingBezierCurve() const { return _containingBezierCurve; }
    void _insertInBezierCurveAtIndex(ZTBezierCurve* curve, int32_t index);
    void _removeFromBezierCurve();
    void appendToBezierCurve(ZTBezierCurve* curve);
    /// At the curve's start when there is no previous segment.
    void insertInBezierCurveAfterSegment(ZTBezierCurve* curve, ZTBezierSegment* previous);
    ZTBezierSegment* getPreviousSegment();
    ZTBezierSegment* getNextSegment();

    // -- Editing

    bool isStrictlyIncreasing();
    bool isStrictlyIncreasingWithNeighbours();
    /// Off while an edit passes through shapes that do not rise.
    void setIncreasingCheckEnabled(bool enabled) { _increasingCheckEnabled = enabled; }
    /// Moves one of the four points and what hangs on it, also in the neighbours. False when the curve would not rise
    /// any more: then nothing has moved.
    bool moveHandle(int32_t handle, double dx, double dy);
    /// Moves the one point and nothing else.
    void moveHandleBy(int32_t handle, double dx, double dy);
    void setStartArmLength(double length);
    void setEndArmLength(double length);
    /// Ends this segment at t and answers a new one, in no curve yet, for the rest. Arms are as long as a part of their
    /// segment's span, within limits: the forward values are for start arms, the backward ones for end arms.
    ZTBezierSegment* splitSmoothlyAt(double t, double forwardRatio, double backwardRatio, double forwardLimit,
                                     double backwardLimit);
    /// Slides the joint with the previous segment along the curve, which keeps its shape.
    bool moveStartPointAlongCurveToY(double y, double tolerance);
    bool makeJointSmooth(int32_t handle);

    // -- Object

    /// The object that hears of changes. Not retained; undoable.
    void _setSuperobject(ZKModelObject* superobject);
    /// For an owner that goes.
    void forgetSuperobject() { _superobject = nullptr; }
    bool hasSuperobject() override { return _superobject; }
    ZKModelObject* getSuperobject() override { return _superobject; }
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    friend class ZTBezierCurve;

    struct Points {
        ZTBezierPoint start, startControl, endControl, end;
    };
    /// x and y as polynomials of t, without their constant.
    struct Coefficients {
        ZTBezierPoint a, b, c;
    };

    template <auto Setter>
    void changePoint(ZTBezierPoint& point, double x, double y);
    template <auto Setter>
    void changeFlag(bool& flag, bool value);
    void setPoints(const Points& points);
    ZTBezierPoint getPoint(int32_t handle) const;
    void setPoint(int32_t handle, ZTBezierPoint point);

    /// Halves the way to where the curve, which must rise, has that x or y.
    double findParameter(double ZTBezierPoint::*axis, double value, double tolerance, int32_t maximumRefinements);
    double getBackwardDirectionAt(double t, double nearness);
    void smoothEndJoint(ZTBezierSegment* next);
    static ZTBezierPoint decodePoint(ZKCoder* coder, int32_t version);

    ZTBezierPoint _startPoint{0, 0};
    ZTBezierPoint _startControlPoint{0.2, 0.2};
    ZTBezierPoint _endControlPoint{0.8, 0.8};
    ZTBezierPoint _endPoint{1, 1};
    bool _startPointSmooth = true;
    bool _endPointSmooth = true;
    bool _isLinear = false;
    bool _keepsIncreasing = true;
    bool _increasingCheckEnabled = true;
    bool _coefficientsValid = false;
    ZKModelObject* _superobject = nullptr;
    Coefficients _coefficients;
    ZTBezierCurve* _containingBezierCurve = nullptr; ///< holds the segment, and clears this when it goes
    ZTPlaceInList _placeInCurve;
    Points _savedPoints;
};
