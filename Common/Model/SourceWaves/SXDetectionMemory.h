#pragma once

#include "ZKFoundation/ZKForward.h"

class ZKSoundFile;

// The longer a sound is, the more memory its detection takes. A lack of it is a ZKOutOfMemoryException, whose reason is
// for the user.

/// The system would end the whole program without a word.
void SXRequireMemoryForDetection(ZKSoundFile* soundFile);

/// Called inside a catch block: what has ended a detection goes on to the caller.
[[noreturn]] void SXRethrowFromDetection(ZKFilePath* soundFilePath);
