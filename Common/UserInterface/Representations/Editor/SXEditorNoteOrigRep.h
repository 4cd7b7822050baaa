#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorNoteBoxRep.h"

/// Where a note of a recording was before its bars were edited, at the same place of the bars as they are now.
class SXEditorNoteOrigRep : public SXEditorNoteBoxRep {
    ZK_OBJECT(SXEditorNoteOrigRep, SXEditorNoteBoxRep)
public:
    SXEditorNoteOrigRep() : SXEditorNoteBoxRep(SXEditorNoteOrigRepType) {}

    /// It lies where the note was before.
    bool mayTouchRect(ZKRect rect) override { return true; }

protected:
    void placeItem() override;
    void paintItem(ZKGraphicsContext* context) override;

private:
    double _timeRatio = 1; ///< of that length to the played one
};
