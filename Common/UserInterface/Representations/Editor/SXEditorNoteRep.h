#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorItemRep.h"
#include "Common/UserInterface/Representations/Editor/SXNoteOutline.h"

/// Shows a note as a blob: at its time and its pitch, and as high as it is loud. Over the notes of the current melody
/// lies the curve of their pitch, while the tool has to do with it.
class SXEditorNoteRep : public SXEditorItemRep {
    ZK_OBJECT(SXEditorNoteRep, SXEditorItemRep)
public:
    explicit SXEditorNoteRep(ZTRepresentationType type = SXEditorNoteRepType) : SXEditorItemRep(type) {}

    bool recordsHitPosition() override { return true; }
    /// With the pitch curve.
    ZKRect getExtendedBounds() override;
    void curveDidChange() override;
    void noteDidChange() override { invalidate(Everything, OnlyThis); }

    // -- While it is dragged

    ZKRect getDragRect() const { return _dragRect; }
    void setDragRect(float x, float y, float width, float height) { _dragRect = {x, y, width, height}; }
    /// As wide and as high as the drag rectangle.
    void drawDragOutline(float x, float y);
    void drawPlainSelectedBody(float x, float y);

protected:
    void placeItem() override;
    void paintItem(ZKGraphicsContext* context) override;

    struct Body {
        SXAppearance::NoteState state;
        bool isActive = true;
    };
    /// The same whatever is selected, for tools that don't work on notes.
    static constexpr Body plainBody{SXAppearance::SelectedNote, false};
    virtual Body getBody();
    Body getUsualBody();

private:
    float getShownPitch();
    Body getAssignmentBody();
    void drawBody(float x, float y, Body body);
    void updateOutline();
    void markNoteType(ZKGraphicsContext* context);

    bool showsPitchCurve();
    void updatePitchCurve();
    ZKRect getPitchCurveArea();
    void drawPitchCurve(ZKGraphicsContext* context, bool isOnSelectedNote);

    ZKRect _dragRect;
    SXNoteOutline _outline;
    float _energyScale = 0; ///< in pixels

    /// From the note's start and from pitch 0 on. It is interrupted where there is nothing to be heard.
    std::vector<ZKRef<ZKDrawPath>> _pitchCurvePaths;
    ZKRect _curveRect;
    bool _pitchCurvePathIsValid = false;
};
