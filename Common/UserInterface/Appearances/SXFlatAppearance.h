/*
 * Answers the drawing and colour calls of SXAppearance with a flat look, so that code which draws
 * through the base class needs no branches of its own. The object holds its palette in references,
 * and the short getters hand out plain pointers to these colours without making new ones. What
 * draws a lane, a ruler or a note works within the same object and so can share that one palette.
 */
#pragma once

#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "ZKFoundation/Runtime/ZKRef.h"

/// The look of the windows around: one colour for each surface, and the notes are the brightest thing on them. What is
/// selected has the accent.
///
/// The colours are those of the current skin.
class SXFlatAppearance : public SXAppearance {
    ZK_OBJECT(SXFlatAppearance, SXAppearance)
public:
    void initObject() override;
    void handleNotification(ZKNotification* notification) override;

    void drawLaneBackground(float width, float height, Shade shade, bool isSubdued, LaneMode mode) override;
    void drawTintedRulerBackground(float width, float height, bool isSubdued, Shade shade, bool isTinted) override;
    void drawGridLine(float x1, float y1, float x2, float y2, LaneMode mode) override;
    void drawOctaveLine(float x1, float y1, float x2, float y2) override;
    void dimLane(ZKRect rect) override;
    void drawPlayRange(ZKRect rect) override;
    // The odd width has a middle column, with three columns on each side of it.
    ZKSize getPlayPositionFlagSize() override { return {7, 8}; }
    void drawEtchedLine(float x1, float y1, float x2, float y2) override;
    void drawRulerMark(float x, float top, float bottom, bool isMarked) override;
    void drawRulerEdge(float x1, float y1, float x2, float y2) override;
    void drawRulerKey(ZKRect row, bool isBlack, bool isSubdued) override;
    void drawRulerKeyName(ZKString* name, ZKRect rect, RulerKey key, bool isSubdued) override;
    ZKFont* getRulerKeyFont(float height) override;

    void drawNoteBlobInRect(ZKSize size, Envelope envelope, NoteState state, bool isMuted, bool isActive,
                            float amplitudeScale, float pitchScale, ZKRect clipRect) override;
    void strokeNoteOutlineInRect(ZKSize size, Envelope envelope, float columnsPerValue, ZKRect clipRect) override;
    void strokeCurvePath(ZKDrawPath* path, bool isHighlighted, ZKDrawPath* note, bool isNoteSelected) override;
    void drawFormantBar(ZKRect rect, bool isMarked) override;
    void setTransitionColor(bool isInner, bool isMarked) override;

    // The pointer is borrowed from the palette. Who needs the colour for longer than a drawing
    // should hold a reference of its own.
    ZKColor* getCanvasColor() override { return _panel; }
    ZKColor* getRulerTextColor() override { return _ink3; }
    ZKColor* getPencilColor(float lightness) override;
    ZKColor* getSeparationColor(float lightness) override;
    ZKColor* getHighlightColor() override { return _accent; }
    ZKColor* getPlayPositionColor() override;
    ZKColor* getMarkColor(Mark mark) override;
    bool isFlat() override { return true; }

    // Both colours come from the same palette, so that the overview changes together with the rest
    // of the look.
    ZKColor* getOverviewColor(bool isSeen) override { return isSeen ? _wave : _track; }
    void fillOverviewFrame(ZKRect frame) override;
    void strokeOverviewFrame(ZKRect frame) override;

protected:
    void startObservingPreferences() override;

private:
    // Plain pointers, which keep nothing alive: some other owner has to hold the two colours for
    // as long as the pair is used.
    struct NoteColors {
        ZKColor* inside;
        ZKColor* outline;
    };
    void loadColors();
    void fillLane(ZKRect rect, bool isDark);
    NoteColors getNoteColors(NoteState state) const;

    ZKRef<ZKColor> _ground;
    ZKRef<ZKColor> _panel;
    ZKRef<ZKColor> _raised;
    ZKRef<ZKColor> _line;
    ZKRef<ZKColor> _track;
    ZKRef<ZKColor> _edge;
    ZKRef<ZKColor> _ink;
    ZKRef<ZKColor> _ink2;
    ZKRef<ZKColor> _ink3;
    ZKRef<ZKColor> _accent;
    ZKRef<ZKColor> _deep;
    ZKRef<ZKColor> _wave;
    ZKRef<ZKColor> _crest;
};
