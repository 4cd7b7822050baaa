/*
 * Places and draws the anchor of a note's time handle and its two arms, which share one angle but
 * have lengths of their own. placeItem keeps the ends of the arms, and both the painting and the
 * hit tests read them from there.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorNoteTimeHandleRep.h"

#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXEditorNoteTimeHandleRep);

void SXEditorNoteTimeHandleRep::placeItem() {
    const SXBezierTimeHandle* handle = getNote() ? getNote()->getTimeHandle() : nullptr;
    if (!handle)
        return;
    const double angle = handle->getManualEditedSpeedAngle();
    placeAnchor(handle->getBezierSegment()->getStartPoint().x);
    _incomingArmEnd = getArmEnd(angle, handle->getPreviousEndArmLength(), Direction::Back);
    _outgoingArmEnd = getArmEnd(angle, handle->getStartArmLength(), Direction::Forward);
    placeArms(_incomingArmEnd, _outgoingArmEnd);
}

void SXEditorNoteTimeHandleRep::paintItem(ZKGraphicsContext* context) {
    drawArm(context, _outgoingArmEnd);
    if (hasIncomingArm())
        drawArm(context, _incomingArmEnd);
    drawAnchor(context);
}

bool SXEditorNoteTimeHandleRep::hasIncomingArm() { return getNote() && getNote()->getPreviousNoteInSegment(); }

bool SXEditorNoteTimeHandleRep::isIncomingArmEndAt(ZKPoint point) {
    // placeItem works out this end for a first note too, so the arm's existence must be checked
    // before the distance.
    return hasIncomingArm() && isNear(_incomingArmEnd, point);
}
