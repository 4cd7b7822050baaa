#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <vector>

/// What was typed into a text since its editing began, so that it can be taken back. Characters that were typed one
/// after another count as one change.
class ZKTextChanges {
public:
    struct Change {
        int32_t location = 0;
        ZKRef<ZKString> removed;
        ZKRef<ZKString> inserted;
        ZKRange selection; ///< before it
    };

    void record(Change change);
    bool canUndo() const { return _done > 0; }
    bool canRedo() const { return _done < _changes.size(); }
    /// The change that has to be taken back, or made again, by the caller.
    const Change& takeBack();
    const Change& makeAgain();
    /// What is typed from now on is a change of its own.
    void closeChange() { _isOpen = false; }
    void removeAll();

private:
    bool continuesLastChange(const Change& change) const;

    std::vector<Change> _changes;
    size_t _done = 0; ///< those behind have been taken back
    bool _isOpen = false;
};
