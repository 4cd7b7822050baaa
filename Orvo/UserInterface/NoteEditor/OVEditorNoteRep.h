#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorItemRep.h"
#include "Common/UserInterface/Representations/Editor/SXNoteOutline.h"

/// Shows a note in the instrument's editor: a band a semitone high, at the pitch that the note belongs to, and how loud
/// it is, at the pitch that it has. The pointer hits the band.
///
/// While the view selects whole groups of notes, the main note stands for its group.
class OVEditorNoteRep : public SXEditorItemRep {
    ZK_OBJECT(OVEditorNoteRep, SXEditorItemRep)
public:
    OVEditorNoteRep() : SXEditorItemRep(OVEditorNoteRepType) {}

    static bool showsGroups(ZTRepresentationView* view);

    bool recordsHitPosition() override { return true; }
    void noteDidChange() override { invalidate(Everything, OnlyThis); }

protected:
    void placeItem() override;
    void paintItem(ZKGraphicsContext* context) override;

private:
    struct Span;
    Span getSpan();
    void updateOutline();

    ZKRect _tubeBounds;
    SXNoteOutline _outline;
    float _energyScale = 0; ///< in pixels
};
