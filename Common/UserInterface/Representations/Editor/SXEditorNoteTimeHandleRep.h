#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorHandleRep.h"

/// The handle at a note's time anchor. Its arms reach back to the note before and into the note itself.
class SXEditorNoteTimeHandleRep : public SXEditorHandleRep {
    ZK_OBJECT(SXEditorNoteTimeHandleRep, SXEditorHandleRep)
public:
    SXEditorNoteTimeHandleRep() : SXEditorHandleRep(SXEditorNoteTimeHandleRepType) {}

    ZKPoint getIncomingArmEnd() const { return _incomingArmEnd; }
    ZKPoint getOutgoingArmEnd() const { return _outgoingArmEnd; }
    /// The first note of a sound has no incoming arm.
    bool isIncomingArmEndAt(ZKPoint point);
    bool isOutgoingArmEndAt(ZKPoint point) const { return isNear(_outgoingArmEnd, point); }

protected:
    void placeItem() override;
    void paintItem(ZKGraphicsContext* context) override;

private:
    bool hasIncomingArm();

    ZKPoint _incomingArmEnd;
    ZKPoint _outgoingArmEnd;
};
