#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorHandleRep.h"

/// The handle at the end of the last note before a silence. Its arm reaches back into the note.
class SXEditorNoteBackHandleRep : public SXEditorHandleRep {
    ZK_OBJECT(SXEditorNoteBackHandleRep, SXEditorHandleRep)
public:
    SXEditorNoteBackHandleRep() : SXEditorHandleRep(SXEditorNoteBackHandleRepType) {}

    ZKPoint getBackArmEnd() const { return _armEnd; }
    bool isArmEndAt(ZKPoint point) const { return isNear(_armEnd, point); }

protected:
    void placeItem() override;
    void paintItem(ZKGraphicsContext* context) override;

private:
    ZKPoint _armEnd;
};
