/*
 * Takes the end of a note's time handle and shows it as an anchor with a single arm, worked out
 * while placing and kept in _armEnd for painting.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorNoteBackHandleRep.h"

#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

ZK_DESCRIBE(SXEditorNoteBackHandleRep);

void SXEditorNoteBackHandleRep::placeItem() {
    const SXBezierTimeHandle* handle = getNote() ? getNote()->getTimeHandle() : nullptr;
    if (!handle)
        return;
    placeAnchor(handle->getBezierSegment()->getEndPoint().x);
    // A slope of 1 with a tempo compensation of 2 gives atan(0.5), about 27 degrees.
    _armEnd = getArmEnd(std::atan(handle->getEndSlope() / handle->getTempoCompensation()), handle->getEndArmLength(),
                        Direction::Back);
    placeArms(_armEnd, _anchor);
}

void SXEditorNoteBackHandleRep::paintItem(ZKGraphicsContext* context) {
    drawArm(context, _armEnd);
    drawAnchor(context);
}
