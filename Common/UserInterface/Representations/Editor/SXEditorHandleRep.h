#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorItemRep.h"

/// The base of the handles by which the speed of a note is bent: a point on the curve of time with arms that lie along
/// it. An arm is level where the sound plays as fast as it was recorded.
class SXEditorHandleRep : public SXEditorItemRep {
    ZK_OBJECT(SXEditorHandleRep, SXEditorItemRep)
public:
    using SXEditorItemRep::SXEditorItemRep;

    bool recordsHitPosition() override { return true; }
    ZKPoint getAnchor() const { return _anchor; }

protected:
    enum class Direction { Back, Forward };

    void placeAnchor(double playTime);
    /// The speed as an angle, and the length in seconds.
    ZKPoint getArmEnd(double speedAngle, double length, Direction direction) const;
    /// Around the arms, the left one first.
    void placeArms(ZKPoint left, ZKPoint right);
    void drawArm(ZKGraphicsContext* context, ZKPoint end) const;
    void drawAnchor(ZKGraphicsContext* context) const;
    static bool isNear(ZKPoint end, ZKPoint point);

    ZKPoint _anchor;
};
