#pragma once

#include "Common/UserInterface/Representations/Editor/SXNoteOutline.h"
#include "Common/UserInterface/Representations/SXNoteDisplayRep.h"

class SXArrangementMelodyRep;

/// Shows a note in the lane of its track: at its time, as high as it is loud, and the higher up the higher it sounds.
class SXArrangementNoteRep : public SXNoteDisplayRep {
    ZK_OBJECT(SXArrangementNoteRep, SXNoteDisplayRep)
public:
    SXArrangementNoteRep() : SXNoteDisplayRep(SXArrangementNoteRepType) {}

    bool recordsHitPosition() override { return true; }
    void noteDidChange() override { invalidate(Everything, OnlyThis); }

    /// While it is dragged.
    void drawDragOutline(float x, float y);

protected:
    void layout() override;
    void drawItem(ZKGraphicsContext* context, ZKRect rect) override;

private:
    SXArrangementMelodyRep* getMelodyRep() const;
    /// With the loudness, which takes the most time: an edit of the lanes alone leaves it as it is.
    void updateHeight(float usualHeight, float greatestHeight);
    SXAppearance::NoteState getState();
    void drawBlob(float x, float y, SXAppearance::NoteState state, bool isActive);

    SXNoteOutline _outline;
    float _pixelsPerEnergy = 0;
};
