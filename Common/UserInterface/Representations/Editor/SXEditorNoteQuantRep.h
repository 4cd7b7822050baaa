#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorNoteBoxRep.h"

/// Where a note would be if it were played exactly as written.
class SXEditorNoteQuantRep : public SXEditorNoteBoxRep {
    ZK_OBJECT(SXEditorNoteQuantRep, SXEditorNoteBoxRep)
public:
    SXEditorNoteQuantRep() : SXEditorNoteBoxRep(SXEditorNoteQuantRepType) {}

    /// It lies where the note is written.
    bool mayTouchRect(ZKRect rect) override { return true; }

protected:
    void placeItem() override;
    void paintItem(ZKGraphicsContext* context) override;

private:
    double _timeRatio = 1; ///< of the written to the played length
};
