#pragma once

#include "Common/Model/Curves/ZTBezierSegment.h"

#include <numbers>

/// How a note's stretch of the recording is laid out in time: a Bezier segment whose x is play time and whose y is
/// source time, both in seconds.
///
/// The segment begins at the note's time anchor, and its first arm gives the speed there. That speed is the one which
/// the user chose, an angle (pi / 4 is the speed of the recording), times a tempo compensation. The wave segment
/// strings the segments of its notes into one curve, so an edit here also bends the neighbours. Edits answer false when
/// the curve would not rise any more; the point in question then stays where it was.
class SXBezierTimeHandle : public ZKModelObject {
    ZK_OBJECT(SXBezierTimeHandle, ZKModelObject)
public:
    static ZKModelObjectChangeKind* getTimeHandleDidChangeKind();

    /// With a copy of the segment, and without an owner.
    SXBezierTimeHandle* copy();

    ZTBezierSegment* getBezierSegment() const { return _bezierSegment; }
    double getManualEditedSpeedAngle() const { return _manualEditedSpeedAngle; }
    double getTempoCompensation() const { return _tempoCompensation; }
    // Undoable, as is every edit below.
    void _setBezierSegment(ZTBezierSegment* segment);
    void _setManualEditedSpeedAngle(double angle);
    void _setTempoCompensation(double compensation);

    // -- Shape. Slopes are source seconds per play second.

    double getStartSlope() const;
    double getEndSlope() const;
    double getStartArmLength() const;
    double getEndArmLength() const;
    /// The arm that reaches the note's anchor from behind; 0 without a previous segment.
    double getPreviousEndArmLength() const;
    /// Play seconds per source second, from end to end.
    double getStretch() const;

    // -- Arms

    bool setStartArmAngle(double angle);
    bool setStartArmLength(double length);
    bool setEndArmAngle(double angle);
    bool setEndArmLength(double length);
    /// Turns both arms at the note's anchor, and gives the one behind it, or the one before it, that length.
    bool setStartTangent(double length, double angle);
    bool setStartTangentWithPreviousArm(double previousArmLength, double angle);
    bool setEndTangent(double length, double angle);

    // -- Speed

    bool editSpeedAngle(double lengthFactor, double angleDelta);
    bool editSpeedAngleWithPreviousArm(double lengthFactor, double angleDelta);
    bool editEndSpeedAngle(double lengthFactor, double angleDelta);
    bool resetSpeedAngle();
    bool setTempoCompensationAndAdapt(double compensation);
    /// For a time scale that a change of tempo stretches by the factor.
    bool adaptArmsToTimeScale(double factor);
    /// Takes from both arms until the segment rises; false when it still does not.
    bool shortenArmsUntilIncreasing();

    // -- Ends

    /// Moves the anchor along the line from end to end, so that its source time changes by that much.
    bool moveStartAlongChordBy(double sourceTimeDelta);
    bool setEndX(double playTime);
    /// Moves the next segment as a whole, or the end of the last one.
    bool moveNextSegmentBy(double playTimeDelta);
    bool moveNextSegmentDiagonallyBy(double delta);
    /// Lets the segment of a handle that is in no curve yet reach this one smoothly.
    bool adaptPreviousEndPoint(SXBezierTimeHandle* previous);

    // -- Object

    /// The note. Not retained; undoable.
    void _setSuperobject(ZKModelObject* superobject);
    /// For an owner that goes.
    void forgetSuperobject() { _superobject = nullptr; }
    bool hasSuperobject() override { return true; }
    bool hasSubobjects() override { return true; }
    ZKModelObject* getSuperobject() override { return _superobject; }
    ZKList* getSubobjects() override;
    void observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) override;
    void initObject() override;
    void initForDecoding(ZKCoder* coder) override;
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void finishDecodingWithCoder(ZKCoder* coder) override;

private:
    double getEffectiveAngle(double angle) const;
    bool moveNextSegment(ZTBezierPoint delta);

    double _manualEditedSpeedAngle = std::numbers::pi / 4;
    double _tempoCompensation = 1;
    ZKRef<ZTBezierSegment> _bezierSegment;
    ZKModelObject* _superobject = nullptr;
};
