#pragma once

#include "Common/Model/Arrangements/SXArrangement.h"
#include "ZKFoundation/Model/ZKUndoManager.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"

/// For what the instrument asks of the phrase: an undo in the editor does not take that back.
template <class Change>
void OVChangeWithoutUndo(SXArrangement* phrase, Change&& change) {
    const ZKRef<ZKUndoManager> undoManager = phrase->getUndoManager();
    const bool isRegistering = undoManager && !undoManager->isUndoRegistrationDisabled();
    if (isRegistering)
        undoManager->disableUndoRegistration();
    const ZKScopeExit endOfChange([&] {
        if (isRegistering)
            undoManager->enableUndoRegistration();
    });
    change();
}
