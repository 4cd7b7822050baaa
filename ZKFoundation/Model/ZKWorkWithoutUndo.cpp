#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"

constinit thread_local const ZKUndoPause* ZKUndoPause::_innermost = nullptr;

bool ZKUndoPause::isPaused(const ZKUndoManager* undoManager) {
    for (const ZKUndoPause* pause = _innermost; pause; pause = pause->_outer)
        if (pause->_undoManager == undoManager)
            return true;
    return false;
}
