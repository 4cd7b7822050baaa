#pragma once

#include "Common/UserInterface/Representations/SXNoteDisplayRep.h"

#include <vector>

/// Shows a note in the instrument's editor: a band a semitone high, at the pitch that the note belongs to, and how loud
/// it is, at the pitch that it has. The pointer hits the band.
///
/// While the view selects whole groups of notes, the main note stands for its group.
class OVEditorNoteRep : public SXNoteDisplayRep {
    ZK_OBJECT(OVEditorNoteRep, SXNoteDisplayRep)
public:
    OVEditorNoteRep() : SXNoteDisplayRep(OVEditorNoteRepType) {}

    static bool showsGroups(ZTRepresentationView* view);

    bool recordsHitPosition() override { return true; }
    void noteDidChange() override { invalidate(Everything, OnlyThis); }

protected:
    void layout() override;
    void drawItem(ZKGraphicsContext* context, ZKRect rect) override;

private:
    struct Span;
    Span getSpan();
    /// Half the height of each column of pixels.
    void updateOutline();

    ZKRect _tubeBounds;
    std::vector<float> _outline; ///< empty until it is drawn
    float _energyScale = 0;      ///< in pixels
};
