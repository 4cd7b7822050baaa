#pragma once

#include "ZKFoundation/ZKForward.h"

/// What the folder holds, by name, whatever its case. New and autoreleased; empty for what is no folder.
ZKList* SXGetSortedFolderContent(ZKFilePath* folder);
