#pragma once

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Model/ZKUndoManager.h"

#include <vector>

/// The pitches of notes before they are dragged up and down. A click that slips is no edit: the notes have never left
/// their steps of the scale, or the pointer has brought them back.
class SXDraggedPitches {
public:
    SXDraggedPitches(ZKList* notes, ZKUndoManager* undoManager);

    /// When the drag is over. Leaves nothing to undo where all notes are as they were.
    void finish() const;

private:
    std::vector<float> getPitches() const;
    ZKUndoStackFrame* getLastStep() const { return _undoManager ? _undoManager->getLastUndoFrame() : nullptr; }

    ZKRef<ZKList> _notes;
    std::vector<float> _formerPitches;
    ZKRef<ZKUndoManager> _undoManager;
    ZKRef<ZKUndoStackFrame> _formerStep;
};
