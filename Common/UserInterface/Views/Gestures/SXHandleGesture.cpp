/*
 * Bends the speed of notes by comparing an arm before and after each movement. The arm is chosen
 * once, at the press, and stays the same until the release. Each movement yields a length factor
 * and a turn for the melody, and finish() closes the series of edits.
 */
#include "Common/UserInterface/Views/Gestures/SXHandleGesture.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteBackHandleRep.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteTimeHandleRep.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <cmath>

SXHandleGesture::SXHandleGesture(SXEditorView* view, ZKPoint point) : SXNoteGesture(view), _arm(findArm(point)) {}

// The outgoing arm is asked first and wins where both ends are at the point. None turns the whole
// gesture into one that does nothing.
SXHandleGesture::Arm SXHandleGesture::findArm(ZKPoint point) const {
    if (auto* handle = ZKCast<SXEditorNoteTimeHandleRep>(getGrabbedRep())) {
        if (handle->isOutgoingArmEndAt(point))
            return Arm::Outgoing;
        return handle->isIncomingArmEndAt(point) ? Arm::Incoming : Arm::None;
    }
    const auto* handle = ZKCast<SXEditorNoteBackHandleRep>(getGrabbedRep());
    return handle && handle->isArmEndAt(point) ? Arm::Back : Arm::None;
}

ZKPoint SXHandleGesture::getArmVector(ZKPoint movement) const {
    ZTDisplayRep* grabbed = getGrabbedRep();
    grabbed->getBounds(); // lays it out
    const auto* handle = static_cast<const SXEditorHandleRep*>(grabbed);
    const ZKPoint anchor = handle->getAnchor();
    ZKPoint end = _arm == Arm::Back       ? ZKCast<SXEditorNoteBackHandleRep>(grabbed)->getBackArmEnd()
                  : _arm == Arm::Incoming ? ZKCast<SXEditorNoteTimeHandleRep>(grabbed)->getIncomingArmEnd()
                                          : ZKCast<SXEditorNoteTimeHandleRep>(grabbed)->getOutgoingArmEnd();
    end = {end.x + movement.x, end.y + movement.y};
    // Arms that reach back are mirrored, so one calculation serves all. With the anchor at (100,
    // 50), an outgoing end at (130, 40) and an incoming one at (70, 60) both give (30, 10).
    return _arm == Arm::Outgoing ? ZKPoint{end.x - anchor.x, anchor.y - end.y}
                                 : ZKPoint{anchor.x - end.x, end.y - anchor.y};
}

void SXHandleGesture::drag(const Movement& movement) {
    static constexpr double shortestArm = 1;
    if (_arm == Arm::None || !getGrabbedRep())
        return;
    const ZKPoint from = getArmVector({});
    const ZKPoint to = getArmVector({movement.getDx(), movement.getDy()});
    // At least one pixel, so that an arm without length neither divides by zero nor shrinks the
    // curve to nothing.
    const auto getLength = [](ZKPoint arm) { return std::max(std::hypot(double(arm.x), double(arm.y)), shortestArm); };
    const double lengthFactor = getLength(to) / getLength(from);
    // In radians, positive for a turn upwards. From (30, 0) to (30, 30) the turn is about 0.785
    // and the length factor about 1.41.
    const double turn = _view->allowsTimeHandleRotation() ? std::atan2(to.y, to.x) - std::atan2(from.y, from.x) : 0;
    edit(_arm == Arm::Back ? "Changing Note Decay" : "Changing Note Attack", [&](SXMelody* melody) {
        // The back arm changes the grabbed note alone, the others change all selected notes.
        if (_arm == Arm::Back)
            melody->changeNoteEndSpeedCurve(getGrabbedNote(), lengthFactor, turn);
        else
            melody->changeSelectedSpeedCurves(_arm == Arm::Outgoing, lengthFactor, turn);
    });
}

void SXHandleGesture::finish() {
    if (_arm != Arm::None && getMelody())
        getMelody()->finishSpeedCurveEdit();
}
