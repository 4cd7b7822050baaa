#pragma once

#include "ZKFoundation/ZKFoundation.h"

/// An object at the top of a tree, whose edits can be undone.
class SampleDocument : public ZKModelObject {
    ZK_OBJECT(SampleDocument, ZKModelObject)
public:
    ZKUndoManager* getUndoManager() override { return _undoManager; }
    void undo() {
        _undoManager->closeCurrentFrame();
        _undoManager->undo();
    }

    ZKRef<ZKUndoManager> _undoManager = ZKNew<ZKUndoManager>();
};
