#pragma once

#include "ZKFoundation/Model/ZKUndoManager.h"

/// While one lives, what its thread does is not recorded, whatever steps are closed or begun meanwhile. A step that is
/// only complete says `disableUndoRegistration`, and that ends with its frame.
class ZKUndoPause {
public:
    /// The undo manager may be null.
    explicit ZKUndoPause(ZKUndoManager* undoManager) : _undoManager(undoManager), _outer(_innermost) {
        _innermost = this;
    }
    ~ZKUndoPause() { _innermost = _outer; }
    ZKUndoPause(const ZKUndoPause&) = delete;
    ZKUndoPause& operator=(const ZKUndoPause&) = delete;

    static bool isPaused(const ZKUndoManager* undoManager);

private:
    static constinit thread_local const ZKUndoPause* _innermost;

    const ZKRef<ZKUndoManager> _undoManager;
    const ZKUndoPause* const _outer;
};

/// Nothing is recorded meanwhile. The undo manager may be null.
template <class Work>
void ZKWorkWithoutUndo(ZKUndoManager* undoManager, Work&& work) {
    const ZKUndoPause pause(undoManager);
    work();
}
