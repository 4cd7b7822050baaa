#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

class SXArrangement;

// How files become phrases. Each answers null for what holds no analysed sound; what is not analysed yet is analysed,
// and the analysis kept beside the sound where that is possible.

/// A sound file, an arrangement, or a folder of sound files, on the disk or in a soundbank. The phrase loops.
ZKRef<SXArrangement> OVNewPhraseWithFilePath(ZKFilePath* path);
/// One track for each sound file of the folder.
ZKRef<SXArrangement> OVNewPhraseWithFolder(ZKFilePath* folder);
