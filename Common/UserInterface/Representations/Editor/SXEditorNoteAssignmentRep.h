#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorNoteBoxRep.h"

/// A box a semitone high at the pitch of the scale note that the note belongs to.
class SXEditorNoteAssignmentRep : public SXEditorNoteBoxRep {
    ZK_OBJECT(SXEditorNoteAssignmentRep, SXEditorNoteBoxRep)
public:
    SXEditorNoteAssignmentRep() : SXEditorNoteBoxRep(SXEditorNoteAssignmentRepType) {}

    /// While it is dragged: without the box.
    void drawEnvelopeCurveAt(ZKPoint point);

protected:
    void placeItem() override;
    void paintItem(ZKGraphicsContext* context) override;

private:
    void updateOutline();
};
