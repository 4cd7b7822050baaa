#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

// What a folder of phrases holds, on the disk or in a soundbank. New lists are autoreleased, and in the order of the
// folder unless something else is said.

/// Folders and sound files; what else there is does not show.
ZKList* OVGetFoldersAndPhrases(ZKFilePath* folder);
/// The sound files alone.
ZKList* OVGetPhraseFiles(ZKFilePath* folder);
/// The same as the soundbank's author wants them on the keys: the nearest "sort.plist", here or in a folder around,
/// lists under "sort" how the names begin.
ZKList* OVGetSortedPhraseFiles(ZKFilePath* folder);
