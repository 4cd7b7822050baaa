#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <vector>

/// The folders in which the user has been, one after the other, and where he is among them.
class SXVisitedFolders {
public:
    /// Forgets those that he had gone back from.
    void visit(ZKFilePath* folder);
    bool canGo(int32_t distance) const;
    /// Back for a negative distance. Answers the folder there.
    ZKFilePath* go(int32_t distance);

private:
    std::vector<ZKRef<ZKFilePath>> _folders;
    int32_t _current = -1;
};
