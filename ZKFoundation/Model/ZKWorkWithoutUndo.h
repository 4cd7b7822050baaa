#pragma once

#include "ZKFoundation/Model/ZKUndoManager.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"

/// Nothing is recorded meanwhile. The undo manager may be null.
template <class Work>
void ZKWorkWithoutUndo(ZKUndoManager* recorder, Work&& work) {
    const ZKRef<ZKUndoManager> undoManager = recorder;
    const bool isRecording = undoManager && !undoManager->isUndoRegistrationDisabled();
    if (isRecording)
        undoManager->disableUndoRegistration();
    const ZKScopeExit end([&] {
        if (isRecording)
            undoManager->enableUndoRegistration();
    });
    work();
}
