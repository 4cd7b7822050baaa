#pragma once

#include "Common/UserInterface/Views/Gestures/SXNoteGesture.h"

/// Drags a beat of the tempo map to another time. With Alt, those behind it stay where they are. The notes follow when
/// the button is released.
class SXTempoGesture : public SXNoteGesture {
public:
    /// Null where there is no beat that can be grabbed.
    static std::shared_ptr<SXNoteGesture> createAtPoint(SXEditorView* view, ZKPoint point, SXNoteTool tool);
    explicit SXTempoGesture(SXEditorView* view);
    /// For changes that notes can't follow: all is as it was, without a step of undo.
    static void takeChangeBack(SXArrangement* arrangement);

    void drag(const Movement& movement) override;
    void finish() override;
    void tellFailure() override;

private:
    const ZKRef<SXArrangement> _arrangement;
    bool _beatHasStopped = false;
    bool _notesCannotFollow = false;
};
