#pragma once

#include "Common/UserInterface/Views/Gestures/SXNoteGesture.h"

/// Draws a rectangle from the press to the pointer, and selects the notes in it.
class SXSelectionGesture : public SXNoteGesture {
public:
    /// Tools for time need all notes between the first and the last one.
    SXSelectionGesture(SXEditorView* view, ZKPoint start, bool selectsWholeRange)
        : SXNoteGesture(view), _start(start), _selectsWholeRange(selectsWholeRange) {}

    void drag(const Movement& movement) override;
    void finish() override;
    void viewDidZoom() override;

private:
    const ZKPoint _start;
    const bool _selectsWholeRange;
    bool _isDragging = false;
    bool _isOver = false;
};
