#pragma once

#include "Common/UserInterface/Views/SXSecondaryView.h"

class SXMelodyNote;
class SXEditorView;

/// Shows the current melody of a note editor as a score, below it. Notes can be moved there in time and pitch, with the
/// editor's tool.
class SXScoreNoteView : public SXSecondaryView {
    ZK_OBJECT(SXScoreNoteView, SXSecondaryView)
public:
    /// Not retained.
    void setEditorView(SXEditorView* view) { _editorView = view; }
    SXEditorView* getEditorView() const { return _editorView; }

    void showMelody(SXMelody* melody) override;
    /// Where second 0 and the staff's middle line are.
    ZKPoint getStaffOrigin();
    /// Whether its notes have pitches, and so a staff of five lines.
    bool showsPitches();

    int32_t getRepresentationMode() override { return ScoreMode; }
    bool linksItemToCurrentRepresentation() override { return false; }
    void drawBackground(ZKRect rect) override;

    bool tracksMouse() override { return true; }

private:
    SXEditorView* _editorView = nullptr;
    ZKRef<SXMelodyNote> _hitNote;
};
