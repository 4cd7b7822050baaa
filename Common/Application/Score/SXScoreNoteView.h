#pragma once

#include "Common/UserInterface/Views/SXSecondaryView.h"

class SXMelodyNote;

/// Shows the current melody of a note editor as a score, below it, at the same places in time. Notes can be moved there
/// in time and pitch, with the editor's tool.
class SXScoreNoteView : public SXSecondaryView {
    ZK_OBJECT(SXScoreNoteView, SXSecondaryView)
public:
    void showMelody(SXMelody* melody) override;
    /// Whether the melody's notes have pitches, and so a staff of five lines.
    bool hasFiveLines() const;
    /// Where second 0 and the staff's middle line are.
    ZKPoint getStaffOrigin();

    int32_t getRepresentationMode() override { return ScoreMode; }
    bool linksItemToCurrentRepresentation() override { return false; }
    void representationDidChange(ZTDisplayRep* representation, ZTDisplayRep* part) override;
    void setNeedsDisplay() override;
    void drawBackground(ZKRect rect) override;

    /// Empty space, gradient and lines, from the left of the rectangle to its right.
    static void drawStaff(ZKRect rect, float height, bool hasFiveLines);

    bool tracksMouse() override { return true; }
    void mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) override;
    void mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) override;
    void mouseUp(ZKPoint point, int32_t flags) override;

private:
    void drawBarLines(ZKRect rect);
    double getScoreTime(SXMelodyNote* note);
    void dragInTime(ZKPoint point, int32_t flags);
    /// -1, 0 or 1: a step for the way from one line to the next.
    int32_t takePitchSteps(ZKPoint point);

    ZKRef<SXMelodyNote> _hitNote;
};
