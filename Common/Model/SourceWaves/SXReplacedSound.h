#pragma once

#include "ZKFoundation/ZKForward.h"

class ZKSoundFile;

// For who writes a sound under a name that the user has chosen.

/// An open song would play what is written to this file, in place of its recording.
bool SXIsPlayedBySong(ZKFilePath* path);
/// When the sound is written: the analysis beside a file that was replaced is that of the former one. A copy
/// stays of what somebody may have corrected.
void SXRemoveFormerAnalysis(ZKSoundFile* file);
